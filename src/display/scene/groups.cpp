#include <algorithm>
#include <atomic>
#include <new>

#include "base/tasks.h"
#include "display/scene/chunk.h"
#include "display/scene/state.h"
#include "display/tess/block_parts.h"
#include "model/geometry/spatial_order.h"
#include "platform/memory.h"

// Decides which entities share a chunk (`SceneChunk`), and tessellates the chunks.
//
// Three things matter for this:
// - A scene should have few chunks, since the GPU needs time for each. But an edit of one entity
//   tessellates its whole chunk, so chunks must not be too large.
// - The entities of a chunk should be neighbours. Then the chunk can be skipped when it is out of
//   view.
// - Entities that cover one another may need different chunks, to be painted in the right order
//   (paint_order.h).
//
// The steps:
// 1. `group_all` makes the chunks of a new scene. It gets the entities sorted by place, and sorts
//    them by their `ChunkKey`. Then it cuts the list into chunks. A new chunk begins where the key
//    changes, after 4096 entities, or earlier if the entities draw very many lines.
// 2. After an edit, `regroup` marks the chunks of the edited entities as dirty. An entity that is
//    new, or whose key has changed, joins another chunk with its key, or a new chunk if all of
//    these are full.
// 3. `tessellate_dirty` tessellates the dirty chunks on all cores.
//
// An example: a drawing has 10,000 lines and 50 small hatches, and ten of the hatches lie on
// others. So these ten have to be painted later. They get coat 1, a higher place in the order of
// painting, and all other entities have coat 0. So there are three chunks of coat 0, with 4096,
// 4096 and 1848 entities, and one chunk of coat 1 with ten entities.
namespace quv {
namespace {

/// About the largest number of chunks in a scene. In very large drawings, chunks get larger
/// instead, since the GPU would need too long for more of them.
constexpr double most_chunks = 4000;

}  // namespace

/// Sorts entities by their `ChunkKey`, since only entities with the same key can share a chunk.
/// `order` has their slots, which are their indices in the document. Entities with the same key
/// keep their order, so neighbours stay together. Returns whether there are several keys.
bool Scene::State::sort_by_key(std::vector<EntityIndex>& order) const {
    struct Place {
        ChunkKey key;
        std::uint32_t place;
        EntityIndex slot;
    };
    if (order.empty()) return false;
    const ChunkKey first = key(order[0]);
    const auto is_like_first = [&](EntityIndex slot) { return key(slot) == first; };
    if (std::ranges::all_of(order, is_like_first)) return false;
    RawVector<Place> places(order.size());
    tasks::for_each_index(
        order.size(),
        [&](std::size_t i) {
            places[i] = {key(order[i]), static_cast<std::uint32_t>(i), order[i]};
        },
        1024);
    tasks::sort(places.begin(), places.end(), [](const Place& a, const Place& b) {
        return a.key != b.key ? a.key < b.key : a.place < b.place;
    });
    for (std::size_t i = 0; i < order.size(); ++i) order[i] = places[i].slot;
    return true;
}

SceneChunk Scene::State::new_chunk(std::uint64_t id, ChunkKey key) const {
    SceneChunk chunk;
    chunk.id = id;
    chunk.tolerance = tolerance;
    chunk.patterns.window = window;
    chunk.pattern_budget = pattern_budget;
    chunk.place = key.place;
    chunk.depends_on_zoom = key.depends_on_zoom;
    return chunk;
}

void Scene::State::group_all(std::vector<EntityIndex> order) {
    const bool several = sort_by_key(order);
    double total = 0;
    for (const EntityIndex slot : order) total += weight(slot);
    full_weight = std::max(SceneChunk::usual_full_weight, total / most_chunks);
    std::vector<std::size_t> starts;
    ChunkKey last{};
    total = 0;
    for (std::size_t i = 0; i < order.size(); ++i) {
        const bool full =
            i == 0 || (!last.place.goes_by_order() &&
                       (i - starts.back() == SceneChunk::most_members || total >= full_weight));
        if (full || (several && key(order[i]) != last)) {
            starts.push_back(i);
            last = key(order[i]);
            total = 0;
        }
        total += weight(order[i]);
    }
    starts.push_back(order.size());

    const std::size_t count = starts.size() - 1;
    const std::uint64_t first_id = next_render_serial(count + 1);
    pattern_budget = pattern_budget_for(count);
    chunks.clear();
    deeper_chunks.clear();
    chunks.resize(count);
    chunk_of.assign(bounds.size(), -1);
    reference_budget = std::clamp<std::size_t>(whole_budget / std::max<std::size_t>(count, 1),
                                               100'000, display_budget);
    tasks::for_each_index(count, [&](std::size_t i) {
        chunks[i] = std::make_shared<SceneChunk>(new_chunk(first_id + i, key(order[starts[i]])));
        SceneChunk& chunk = *chunks[i];
        std::vector<EntityIndex>& members = chunk.members.edit();
        members.assign(order.begin() + starts[i], order.begin() + starts[i + 1]);
        std::ranges::sort(members);
        for (const EntityIndex slot : members) {
            chunk_of[slot] = static_cast<std::int32_t>(i);
            chunk.weight += weight(slot);
        }
    });
}

void Scene::State::regroup(const Document& document, const std::vector<EntityIndex>& slots) {
    if (chunk_of.size() < document.entities.size()) chunk_of.resize(document.entities.size(), -1);
    // Finds out on all cores which entities have to leave their chunk or have none yet. Usually
    // these are few.
    RawVector<std::uint8_t> moves(slots.size());
    tasks::for_each_index(
        slots.size(),
        [&](std::size_t i) {
            const Entity* entity = document.entity(slots[i]);
            const std::int32_t place = chunk_of[slots[i]];
            if (place < 0) {
                moves[i] = entity != nullptr;
                return;
            }
            SceneChunk& chunk = *chunks[place];
            std::atomic_ref<bool>(chunk.dirty).store(true, std::memory_order_relaxed);
            moves[i] = !entity || key(slots[i]) != key_of(chunk);
        },
        4096);

    std::vector<EntityIndex> arrivals;
    std::set<std::int32_t> left;
    for (std::size_t i = 0; i < slots.size(); ++i) {
        if (!moves[i]) continue;
        std::int32_t& place = chunk_of[slots[i]];
        if (place >= 0) left.insert(place);
        place = -1;
        if (document.entity(slots[i])) arrivals.push_back(slots[i]);
    }
    for (const std::int32_t place : left) {
        SceneChunk& chunk = *chunks[place];
        std::erase_if(chunk.members.edit(), [&](EntityIndex slot) { return chunk_of[slot] < 0; });
        chunk.weight = 0;
        for (const EntityIndex slot : *chunk.members) chunk.weight += weight(slot);
    }
    if (!arrivals.empty()) join_chunks(std::move(arrivals));
}

void Scene::State::join_chunks(std::vector<EntityIndex> arrivals) {
    std::sort(arrivals.begin(), arrivals.end());
    arrivals.erase(std::unique(arrivals.begin(), arrivals.end()), arrivals.end());
    if (arrivals.size() > SceneChunk::most_members) order_by_place(arrivals, bounds);

    // For each `ChunkKey`, the index of the chunk that receives new entities until it is full.
    std::map<ChunkKey, std::size_t> open;
    const auto chunk_for = [&](ChunkKey own) {
        const auto takes = [&](std::size_t place) {
            const SceneChunk& chunk = *chunks[place];
            if (chunk.for_parts || chunk.inner_depth > 0 || key_of(chunk) != own) return false;
            return own.place.goes_by_order() ||
                   (chunk.members->size() < SceneChunk::most_members && chunk.weight < full_weight);
        };
        const auto known = open.find(own);
        if (known != open.end() && takes(known->second)) return known->second;
        std::size_t place = chunks.size();
        while (place > 0 && !takes(place - 1)) --place;
        if (place == 0) {
            chunks.push_back(std::make_shared<SceneChunk>(new_chunk(next_render_serial(), own)));
            place = chunks.size();
        }
        return open[own] = place - 1;
    };
    std::set<std::size_t> joined;
    std::size_t last = chunks.size();
    for (const EntityIndex slot : arrivals) {
        const std::size_t place = chunk_for(key(slot));
        SceneChunk& chunk = *chunks[place];
        chunk.members.edit().push_back(slot);
        chunk.dirty = true;
        chunk.weight += weight(slot);
        chunk_of[slot] = static_cast<std::int32_t>(place);
        if (place != last) joined.insert(last = place);
    }
    for (const std::size_t place : joined) {
        std::ranges::sort(chunks[place]->members.edit());
    }
}

void Scene::State::follow_inner_depths() {
    for (std::size_t place = 0; place < chunks.size(); ++place) {
        const SharedChunk first = chunks[place];
        if (first->place.max_inner_depth == 0 || first->inner_depth > 0 || !first->dirty) continue;
        std::vector<std::size_t>& deeper = deeper_chunks[place];
        for (std::uint32_t inner_depth = 1; inner_depth <= first->place.max_inner_depth;
             ++inner_depth) {
            if (deeper.size() < inner_depth) {
                deeper.push_back(chunks.size());
                chunks.push_back(
                    std::make_shared<SceneChunk>(new_chunk(next_render_serial(), key_of(*first))));
                chunks.back()->inner_depth = inner_depth;
                chunks.back()->depth = {inner_depth, inner_depth};
            }
            SceneChunk& chunk = *chunks[deeper[inner_depth - 1]];
            chunk.members = first->members;
            chunk.weight = first->weight;
            chunk.dirty = true;
        }
    }
}

void Scene::State::tessellate_dirty(const Document& document, const StyleContext& styles) {
    follow_inner_depths();
    std::vector<SceneChunk*> dirty;
    for (const SharedChunk& chunk : chunks) {
        if (chunk->dirty) dirty.push_back(chunk.get());
    }
    tessellate(document, styles, dirty);
}

void Scene::State::draw_when_seen(const Document& document, const StyleContext& styles,
                                  const std::vector<SharedChunk>& some) {
    const auto extents_of = [&](EntityIndex slot, const BBox& known) {
        const Entity* entity = document.entity(slot);
        if (!entity || entity->as<Insert>() || entity->as<Spline>() || marks[slot] & Construction)
            return entity ? tess::extents(*entity, styles, known) : BBox{};
        const bool shows = entity_shows(*entity, styles.layers, {}, false, false);
        return shows ? bounds[slot] : BBox{};
    };
    tasks::for_each_index(some.size(), [&](std::size_t i) {
        SceneChunk& chunk = *some[i];
        chunk.blank = true;
        chunk.state = next_render_serial();
        chunk.extents = {};
        for (const EntityIndex slot : *chunk.members)
            chunk.extents.add(extents_of(slot, chunk.extents));
    });
    generation = next_render_serial();
}

void Scene::State::leave_for_later(const Document& document, SceneChunk& chunk, P origin) {
    make_blank(chunk);
    chunk.bounds = everywhere;
    chunk.extents = chunk.part ? chunk.part->box : BBox{};
    for (const EntityIndex slot : *chunk.members) {
        if (!(marks[slot] & Construction)) chunk.extents.add(bounds[slot]);
        if (const Entity* entity = document.entity(slot)) chunk.layers.add(entity->layer);
    }
    chunk.origin = origin;
    chunk.state = next_render_serial();
    chunk.dirty = false;
    short_of_memory = true;
}

void Scene::State::tessellate(const Document& document, const StyleContext& styles,
                              const std::vector<SceneChunk*>& some) {
    if (some.empty()) return;
    ScratchLists for_once;
    ChunkPass pass{document, look_at(document), styles, bounds, reference_budget, parts, for_once};
    // An edit has set a `MemoryLimit` before it comes here. If memory runs out, the exception
    // leaves this function, and the edit is undone. Other work, such as an UNDO, has set no limit
    // and can't be undone. For such work, this function sets a limit itself, and chunks for which
    // there is not enough memory stay blank.
    std::optional<platform::MemoryLimit> limit;
    if (!memory_allowance) limit.emplace(platform::MemoryLimit::For::Saving);
    tasks::for_each_index(some.size(), [&](std::size_t i) {
        SceneChunk& chunk = *some[i];
        const P origin = chunk.version > 0 ? chunk.origin
                         : chunk.part      ? chunk.part->box.center()
                                           : origin_amid(*chunk.members, bounds);
        try {
            tessellate_chunk(chunk, pass, chunk.tolerance, origin);
        } catch (const std::bad_alloc&) {
            if (!limit) throw;
            leave_for_later(document, chunk, origin);
        }
    });
    if (pass.left_out) left_out = true;
    generation = next_render_serial();
}

}  // namespace quv
