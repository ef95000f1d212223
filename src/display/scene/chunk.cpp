/*
 * Turns one chunk into vertex lists for lines, fills, styled lines and markers. `tessellate_chunk`
 * draws into borrowed scratch lists, through `show_members` for ordinary chunks or `show_part` for
 * a part of a large block, and both gather bounds, extents and layers in a separate `ChunkFacts`.
 * Only when memory for all four lists is secured are the lists and facts of the chunk replaced.
 * Chunks may be tessellated at the same time, so the scratch lists are behind a mutex and
 * `left_out` is atomic.
 */
#include "display/scene/chunk.h"

#include <algorithm>

#include "base/tasks.h"
#include "display/scene/specks.h"
#include "display/tess/block.h"
#include "display/tess/block_parts.h"
#include "display/tess/looks.h"
#include "model/geometry/geom.h"
#include "platform/memory.h"

namespace quv {
namespace {

tess::Looks looks_of(const Entity& entity, const StyleContext& styles) {
    // The empty `Looks` has `visible` false, which the callers test before they draw.
    if (!entity_shows(entity, styles.layers, styles.hidden_layers, false, false)) return {};
    return {true, tess::resolve_line_style(entity, styles.layers, false),
            tess::color_word(entity, styles)};
}

/// Notes what a chunk has to know about one of its entities: the layers of the entity and of its
/// block, and whether the entity depends on the annotation scale.
void note_needs(ChunkFacts& chunk, const Entity& entity, const StyleContext& styles) {
    // Callers do this before they test visibility, so the layers of hidden entities are noted too.
    chunk.layers.add(entity.layer);
    const tess::BlockFacts* facts = tess::shown_block(entity, styles);
    if (facts) chunk.layers.add(facts->layers);
    chunk.annotative |= tess::follows_annotation_scale(entity, facts);
}

/// Copies a scratch list into the vertex list of a chunk. The constructor gets all memory that is
/// needed, so `finish` can't fail. The old list of the chunk is overwritten if nothing else uses it
/// and its size is right. Otherwise the chunk gets a new list.
template <class Vertex>
class Storing {
  public:
    using List = std::shared_ptr<const VertexBuffer<Vertex>>;
    Storing(List& list, const VertexBuffer<Vertex>& scratch) : list_(list), scratch_(scratch) {
        // With a use count of 1, only this chunk has the list, so nobody else sees it overwritten.
        // The shared list of `nothing` never qualifies, because its static pointer counts as well.
        // For 1000 vertices, a list with a capacity from 1000 to 2000 is used again. A larger one
        // would waste memory.
        const bool serves = list && list.use_count() == 1 && list->capacity() >= scratch.size() &&
                            list->capacity() <= 2 * scratch.size();
        room_ = serves ? std::const_pointer_cast<VertexBuffer<Vertex>>(list)
                       : std::make_shared<VertexBuffer<Vertex>>();
        room_->reserve(scratch.size());
    }
    void finish() {
        // The old vertices are dropped only here and not in the constructor, so they survive if a
        // later constructor throws. The capacity is already reserved, so `add` needs no new
        // memory.
        room_->clear();
        Vertex* place = room_->add(scratch_.size());
        tasks::in_pieces(scratch_.size(), 1 << 17, [&](std::size_t begin, std::size_t end) {
            std::copy(scratch_.begin() + begin, scratch_.begin() + end, place + begin);
        });
        list_ = std::move(room_);
    }

  private:
    List& list_;
    const VertexBuffer<Vertex>& scratch_;
    std::shared_ptr<VertexBuffer<Vertex>> room_;
};

void show_members(const SceneChunk& chunk, ChunkFacts& facts, const ChunkPass& pass,
                  double tolerance, SceneSink& sink) {
    tess::LooksFinder finder([&](const Entity& entity) { return looks_of(entity, pass.styles); });
    constexpr std::size_t ahead = 12;
    const std::vector<EntityIndex>& members = *chunk.members;
    for (std::size_t i = 0; i < members.size(); ++i) {
        // Fetches an entity and its box some steps before they are needed, so that the loop waits
        // less for memory.
        if (i + ahead < members.size()) {
            const EntityIndex soon = members[i + ahead];
            pass.document.entities.fetch(soon);
            if (!pass.bounds.empty()) __builtin_prefetch(&pass.bounds[soon]);
        }
        const EntityIndex index = members[i];
        const Entity* entity = pass.document.entity(index);
        if (!entity) continue;
        const BBox box =
            pass.bounds.empty() ? tess::bounds(*entity, pass.styles) : pass.bounds[index];
        facts.bounds.add(box);
        const auto endless = entity->props.present() ? geom::construction_line(*entity)
                                                     : std::optional<geom::ConstructionLine>();
        // A construction line widens the bounds up to its far ends, so that the chunk isn't taken
        // to be out of view. A visible one adds nothing to the extents below, unless it is a
        // spline.
        if (endless) facts.bounds.add(BBox::around(endless->far_start(), endless->far_end()));
        note_needs(facts, *entity, pass.styles);
        const tess::Looks& looks = finder.of(*entity);
        const bool is_reference = entity->kind() == GeomKind::Insert;
        if (is_reference || entity->as<Spline>() || !looks.visible) {
            facts.extents.add(tess::extents(*entity, pass.styles, facts.extents));
        } else if (!endless) {
            facts.extents.add(box);
        }
        // References in `in_parts` are drawn by chunks of their own. Here they only count for the
        // bounds, extents and layers.
        if (!looks.visible || (is_reference && pass.in_parts.contains(index))) continue;
        sink.set_line_style(looks.style);
        tess::tessellate(*entity, pass.styles, tolerance, sink, looks.color);
    }
}

void show_part(const SceneChunk& chunk, ChunkFacts& facts, const ChunkPass& pass, double tolerance,
               SceneSink& sink) {
    const Entity& reference = *pass.document.entity(chunk.reference);
    facts.bounds = chunk.part->box;
    facts.layers.add(reference.layer);
    tess::each_object(*chunk.part,
                      [&](const Entity& object) { note_needs(facts, object, pass.styles); });
    if (facts.annotative) {
        const bool is_new = chunk.dirty || chunk.blank;
        // `facts` later replaces the facts of the chunk, so bounds that were measured before have
        // to be carried over here.
        facts.bounds = is_new ? tess::bounds(reference, *chunk.part, pass.styles) : chunk.bounds;
    }
    const tess::Looks looks = looks_of(reference, pass.styles);
    // The facts are complete at this point, so a hidden reference gives a chunk with empty lists
    // but with its bounds and layers.
    if (!looks.visible) return;
    // Limits the lines and triangles of this chunk. The block references of the whole scene have
    // another limit, `whole_budget`.
    sink.room = display_budget;
    tess::draw_part(reference, *chunk.part, pass.styles, tolerance, sink, looks.color);
}

template <class Vertex>
std::shared_ptr<const VertexBuffer<Vertex>> nothing() {
    // All blank chunks share this one empty list for each type of vertex, so blanking a chunk
    // allocates nothing once it exists.
    static const auto none = std::make_shared<const VertexBuffer<Vertex>>();
    return none;
}

}  // namespace

SceneSink::Lists ScratchLists::take() {
    SceneSink::Lists lists;
    {
        const std::lock_guard lock(mutex_);
        if (spare_.empty()) return lists;
        lists = std::move(spare_.back());
        spare_.pop_back();
    }
    // This happens outside the lock, so other threads needn't wait. If it throws, the lists have
    // already left `spare_` and their memory is freed.
    platform::take_memory(lists.bytes());
    lists.clear();
    return lists;
}

void ScratchLists::give_back(SceneSink::Lists lists) {
    const std::lock_guard lock(mutex_);
    spare_.push_back(std::move(lists));
}

void make_blank(SceneChunk& chunk) {
    chunk.plain_lines = chunk.fills = nothing<PlainVertex>();
    chunk.styled_lines = nothing<StyledLine>();
    chunk.markers = nothing<MarkerLine>();
    chunk.blank = true;
}

void tessellate_chunk(SceneChunk& chunk, ChunkPass& pass, double tolerance, P origin) {
    SceneSink::Lists lists = pass.scratch.take();
    SceneSink sink(lists, origin, std::max(10000 * tolerance, 1e-6));
    sink.room = pass.reference_budget;
    sink.coarse = true;
    sink.patterns.window = chunk.patterns.window;
    sink.patterns.room = chunk.pattern_budget;
    sink.depth_range.first = chunk.inner_depth;
    // Each chunk but the deepest draws a single depth. If the maximum is 2, the chunks for 0 and 1
    // draw just that depth, and the chunk for 2 keeps the default end of the range.
    if (chunk.inner_depth < chunk.place.max_inner_depth) sink.depth_range.last = chunk.inner_depth;
    ChunkFacts facts;
    if (chunk.part) {
        show_part(chunk, facts, pass, tolerance, sink);
    } else {
        show_members(chunk, facts, pass, tolerance, sink);
    }
    // Merging changes the list of lines, so it comes before `Storing` reserves memory for the size
    // of that list.
    const bool merged = merge_specks(lists.lines, tolerance / pixel_share);
    Storing lines(chunk.plain_lines, lists.lines);
    Storing fills(chunk.fills, lists.fills);
    Storing styled(chunk.styled_lines, lists.styled);
    Storing markers(chunk.markers, lists.markers);
    // Only the code above this line can run out of memory. If that happens, the chunk stays as it
    // was.
    lines.finish();
    fills.finish();
    styled.finish();
    markers.finish();
    // Assigns only the `ChunkFacts` base of the chunk. The members of `SceneChunk` itself, such as
    // its lists, keep their values.
    static_cast<ChunkFacts&>(chunk) = std::move(facts);
    chunk.patterns = sink.patterns;
    chunk.merged = merged;
    chunk.too_fine = 0;
    // The lists can go back only now, since the `Storing` objects read from them until `finish`.
    pass.scratch.give_back(std::move(lists));
    if (sink.left_out) pass.left_out = true;
    chunk.tolerance = tolerance;
    chunk.version = next_render_serial();
    if (chunk.dirty) chunk.state = chunk.version;
    // A new tolerance alone changes `version` but not `content_version`. These tests need the old
    // flags and the old origin, so they come before the lines that overwrite them.
    if (chunk.dirty || chunk.blank || origin != chunk.origin) chunk.content_version = chunk.version;
    chunk.look = chunk.part_of(pass.look);
    chunk.origin = origin;
    chunk.dirty = chunk.blank = false;
}

P origin_amid(const std::vector<EntityIndex>& members, std::span<const BBox> bounds) {
    for (std::size_t i = 0; i < members.size(); ++i) {
        // Starts in the middle of the list and wraps around: five members are tried in the order
        // 2, 3, 4, 0, 1. Entities without a valid box or with an infinite center are passed over.
        // If none is left, the origin is the default point.
        const BBox& box = bounds[members[(members.size() / 2 + i) % members.size()]];
        if (box.valid() && finite(box.center())) return box.center();
    }
    return {};
}

}  // namespace quv
