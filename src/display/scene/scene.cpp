/*
 * Keeps the chunks of a scene in step with its document. `rebuild` starts from nothing: it
 * measures all entities, groups them into chunks and tessellates these. `apply` first works out
 * which entities and chunks an edit affects through layers, styles and blocks, then hands the
 * slots to `State::follow`, which `sync` and `resync_all` also use. `is_whole` is false while
 * `rebuild` or `apply` runs, so if an exception ends one of them early, the next `apply` rebuilds
 * everything.
 */
#include "display/scene/scene.h"

#include <algorithm>
#include <atomic>
#include <numeric>

#include "base/tasks.h"
#include "display/scene/chunk.h"
#include "display/scene/state.h"
#include "display/tess/around_all.h"
#include "display/tess/block_table.h"

namespace quv {
namespace {

std::vector<EntityIndex> all_slots(const Document& document) {
    std::vector<EntityIndex> slots(document.entities.size());
    std::iota(slots.begin(), slots.end(), 0);
    return slots;
}

/// Adds the slots (indices in the document) of all entities for which `accept` returns true. Calls
/// `accept` on all cores.
template <class Accept>
void add_slots(const Document& document, std::vector<EntityIndex>& slots, const Accept& accept) {
    // One byte per entity, so that several cores can write neighbouring results at once. Bits
    // packed into shared words would race. The loop below then collects the slots on one thread,
    // in ascending order.
    RawVector<std::uint8_t> taken(document.entities.size());
    tasks::for_each_index(
        taken.size(),
        [&](std::size_t i) {
            const Entity* entity = document.entity(i);
            taken[i] = entity && accept(*entity);
        },
        4096);
    for (std::size_t i = 0; i < taken.size(); ++i) {
        if (taken[i]) slots.push_back(static_cast<EntityIndex>(i));
    }
}

/// If a change of layers affects at most this number of chunks, they are tessellated immediately.
/// If it affects more, each chunk waits until it comes into view.
constexpr std::size_t most_at_once = 16;

/// Whether the size or the place of an entity may depend on the styles of the drawing.
bool follows_styles(const Entity& entity) {
    // The kinds listed here always count. Any other entity counts only if it has special
    // properties, so a change of styles doesn't measure plain lines again.
    switch (entity.kind()) {
        case GeomKind::Text:
        case GeomKind::Point:
        case GeomKind::Insert:
        case GeomKind::Hatch:
        case GeomKind::Leader:
        case GeomKind::Dim:
        case GeomKind::Table:
            return true;
        default:
            return entity.props.present();
    }
}

}  // namespace

std::uint64_t next_render_serial(std::uint64_t count) {
    static std::atomic<std::uint64_t> serial = 0;
    // Returns the value before the addition: if `serial` is 7 and `count` is 3, the caller gets 7
    // and owns 7 to 9, and the next call gets 10. Relaxed order is enough, since the numbers only
    // have to be unique and no other data is published through them.
    return serial.fetch_add(count, std::memory_order_relaxed);
}

// These members are defined here because `State` is incomplete in the header, and
// `std::unique_ptr` can delete only a complete type.
Scene::Scene() : state_(std::make_unique<State>()) {}
Scene::~Scene() = default;
Scene::Scene(Scene&&) noexcept = default;
Scene& Scene::operator=(Scene&&) noexcept = default;

const StyleContext& Scene::State::styles(const Document& document, DisplayToggles toggles) {
    // Deletes the recordings of blocks as soon as they take too much memory. They are the lines and
    // triangles that blocks have drawn at earlier zooms.
    if (cache.state().recorded > 2 * display_budget) cache.clear_looks();
    return tables.styles(document, look_at(document), cache, toggles);
}

void Scene::rebuild(const Document& document, Resolution resolution, DisplayToggles toggles) {
    State& s = *state_;
    s.is_whole = false;
    s.clear_looks();
    s.look = SceneLook::of(document);
    s.resolution = resolution;
    s.left_out = s.told = false;
    const StyleContext& styles = s.styles(document, toggles);
    s.tables.remember(document, styles);
    // Must come before `drawing_extents`, which reads the boxes and the index filled here. The
    // returned order has neighbouring entities close together, and `group_all` forms the chunks
    // from it.
    std::vector<EntityIndex> order = s.place_all(document, styles);

    const BBox extents = s.drawing_extents();
    s.center = extents.valid() ? extents.center() : P{};
    if (resolution.fixed_tolerance) {
        s.tolerance = *resolution.fixed_tolerance;
    } else if (extents.valid()) {
        // The size of a pixel when the whole drawing fills the view: a width of 3200 in a view of
        // 1600 pixels gives 2 units, which `pixel_share` then scales. The lower limits prevent a
        // division by zero for an empty view, and a tolerance of 0 for a drawing that is a single
        // point.
        const double size = std::fmax(extents.width(), extents.height());
        s.tolerance = std::max(size / std::max(resolution.view_size, 100.0) * pixel_share, 1e-9);
    } else {
        s.tolerance = 0.1;
    }
    s.overview = s.tolerance;
    s.window.reset();
    s.group_all(order);
    s.parts.clear();
    s.spare_parts.clear();
    s.weight_in_parts = 0;
    s.follow_parts(document, styles, order);
    s.tessellate_dirty(document, styles);
    s.generation = next_render_serial();
    s.is_whole = true;
}

void Scene::State::follow(const Document& document, const std::vector<EntityIndex>& slots,
                          DisplayToggles toggles, bool only_looks) {
    const StyleContext& context = styles(document, toggles);
    std::vector<EntityIndex> moved;
    // A change of looks alone moves nothing, so measuring is skipped. But entities that are new to
    // the scene have no entry in `bounds` yet, and must be placed in any case.
    if (!only_looks || bounds.size() < document.entities.size())
        moved = place(document, context, slots);
    raise_parts(moved);
    // `place` returns the slots that `paint_order` reports, which needn't include every edited
    // one. Both groups must be regrouped, and a slot may occur twice.
    moved.insert(moved.end(), slots.begin(), slots.end());
    regroup(document, moved);
    follow_parts(document, context, slots);
    tessellate_dirty(document, context);
}

void Scene::apply(const Document& document, const Changes& changes, DisplayToggles toggles) {
    State& s = *state_;
    if (changes.everything || !s.is_whole) return rebuild(document, s.resolution, toggles);
    s.is_whole = false;
    s.take_look(document, {}, toggles);
    std::vector<EntityIndex> slots = changes.slots;
    bool boxes = !changes.only_looks;
    const bool all_look_different = s.tables.toggles_changed(toggles);
    const LayerSet layers = changes.layers ? s.tables.changed_layers(document) : LayerSet();
    if (all_look_different || !layers.empty()) s.clear_looks();
    // Holds shared pointers, so these chunks stay alive even if `follow` drops some of them from
    // the scene.
    std::vector<SharedChunk> other_looks;
    for (const SharedChunk& chunk : s.chunks) {
        if (all_look_different || chunk->layers.meets(layers)) other_looks.push_back(chunk);
    }
    // With 16 chunks, all are marked dirty now, before `follow` ends with `tessellate_dirty`. With
    // 17, none is marked here, and `draw_when_seen` gets them after `follow`.
    const bool at_once = other_looks.size() <= most_at_once;
    if (at_once) {
        for (const SharedChunk& chunk : other_looks) chunk->dirty = true;
    }
    if (s.tables.styles_changed(document)) {
        s.clear_looks();
        add_slots(document, slots, follows_styles);
        // Styles can change the size of an entity, so boxes must be measured even if the edit
        // itself changed only looks.
        boxes = true;
    }
    if (const auto names = s.tables.changed_blocks(s.styles(document, toggles)); !names.empty()) {
        add_slots(document, slots, [&](const Entity& entity) {
            const Insert* insert = entity.as<Insert>();
            return insert && names.contains(insert->name.view());
        });
        boxes = true;
    }
    // Leaves out entities that don't exist: an edit may have added them, but was undone before the
    // scene saw them.
    const std::size_t known = std::max(s.bounds.size(), document.entities.size());
    std::erase_if(slots, [known](EntityIndex slot) { return slot >= known; });
    s.follow(document, slots, toggles, !boxes);
    if (!at_once) s.draw_when_seen(document, s.styles(document, toggles), other_looks);
    s.is_whole = true;
}

void Scene::sync(const Document& document, const std::vector<EntityIndex>& slots,
                 DisplayToggles toggles) {
    state_->follow(document, slots, toggles, false);
}

void Scene::resync_all(const Document& document, DisplayToggles toggles) {
    State& s = *state_;
    s.take_look(document, {}, toggles);
    s.clear_looks();
    s.tables.remember(document, s.styles(document, toggles));
    for (const SharedChunk& chunk : s.chunks) chunk->dirty = true;
    s.follow(document, all_slots(document), toggles, false);
}

SceneChunks Scene::chunks() const { return SceneChunks(state_->chunks); }

BBox Scene::extents() const {
    BBox all;
    for (const SceneChunk& chunk : chunks()) all.add(chunk.extents);
    return all.valid() ? all : state_->drawing_extents();
}

BBox Scene::plotted_extents(const Document& document) const {
    // A separate cache, so that nothing recorded with `plotting` switched on gets into the cache
    // that the scene uses for display.
    TessCache cache;
    StyleContext styles = StyleContext::from_document(document, &cache);
    styles.plotting = true;
    const BBox all =
        tess::around_all(document.entities.size(), [&](std::size_t i, const BBox& known) {
            const Entity* entity = document.entities.at(i);
            return entity ? tess::extents(*entity, styles, known) : BBox{};
        });
    return all.valid() ? all : extents();
}

BBox Scene::bounds(std::size_t slot) const {
    return slot < state_->bounds.size() ? state_->bounds[slot] : BBox{};
}

double Scene::tolerance() const { return state_->tolerance; }
std::uint64_t Scene::generation() const { return state_->generation; }
TessCache& Scene::cache() const { return state_->cache; }

void Scene::lie_among(const Document& document, const Scene& others) {
    for (const SharedChunk& chunk : state_->chunks) {
        // A chunk that shows a part of a block reference has no members, so `front` would be
        // invalid for it. For other chunks, the draw order of the first member decides the place
        // of the whole chunk. That entity must still exist in `document`.
        const EntityIndex first = chunk->part ? chunk->reference : chunk->members->front();
        const std::uint32_t max_inner_depth = chunk->place.max_inner_depth;
        chunk->place = others.state_->paint_order.place_above(document.entity(first)->dorder);
        // `place_above` replaces the whole place, but the greatest inner depth belongs to the
        // chunk's own blocks, so the earlier value is put back.
        chunk->place.max_inner_depth = max_inner_depth;
    }
}

std::optional<std::string> Scene::take_message() {
    // Reads and clears the flag in one step, so this message can come again after a later
    // shortage. The message below comes once until `rebuild` resets `told`. If both are due, it
    // waits for the next call.
    if (state_->short_of_memory.exchange(false)) {
        return "There is not enough memory to show everything in detail.";
    }
    if (!state_->left_out || state_->told) return std::nullopt;
    state_->told = true;
    return "Some block references contain too many objects and are shown as boxes.";
}

}  // namespace quv
