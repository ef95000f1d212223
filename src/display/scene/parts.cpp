#include "display/scene/chunk.h"
#include "display/scene/state.h"
#include "display/tess/block_parts.h"

// Draws references with very large blocks, such as attached plans, in several chunks. Each chunk
// shows a part of the block. So only the parts in view have to be tessellated finely.
namespace quv {
namespace {

/// About the largest number of parts into which all very large block references of a scene together
/// are divided. With more parts, the GPU would need too long.
constexpr double most_parts = 2000;
constexpr double usual_portion = 4096;

}  // namespace

void Scene::State::follow_parts(const Document& document, const StyleContext& styles,
                                const std::vector<EntityIndex>& slots) {
    for (const EntityIndex slot : slots) {
        const bool has_parts = marks[slot] & InParts;
        if (!has_parts && (parts.empty() || !parts.contains(slot))) continue;
        show_in_parts(document, styles, slot, has_parts);
    }
}

void Scene::State::raise_parts(const std::vector<EntityIndex>& slots) {
    for (const EntityIndex slot : slots) {
        const auto raised = parts.find(slot);
        if (raised == parts.end()) continue;
        for (const std::size_t place : raised->second.chunks)
            chunks[place]->place = paint_order.place(slot);
        generation = next_render_serial();
    }
}

/// Gives each part of a large block reference a chunk: first the chunks that the reference already
/// has, then unused ones, then new ones.
void Scene::State::show_in_parts(const Document& document, const StyleContext& styles,
                                 EntityIndex slot, bool has_parts) {
    PartsOfReference& own = parts[slot];
    weight_in_parts -= std::exchange(own.weight, 0);
    std::vector<tess::ReferencePart> now;
    if (has_parts) {
        const Entity& reference = *document.entity(slot);
        const double weight = tess::drawn_in_parts(reference, styles)->weight;
        const double all = weight_in_parts + weight;
        // Divides the reference into parts only if the lines of all divided references together
        // stay within this limit. Otherwise, the reference shares a chunk with other entities, and
        // is shown as a box if it has too many lines.
        if (all <= double{whole_budget}) {
            const double portions = std::ceil(all / usual_portion / most_parts);
            now = tess::parts_of_reference(reference, styles, static_cast<std::size_t>(portions));
            weight_in_parts = all;
            own.weight = weight;
        }
    }
    while (own.chunks.size() < now.size()) own.chunks.push_back(chunk_for_part());
    for (std::size_t i = 0; i < own.chunks.size(); ++i) {
        SceneChunk& chunk = *chunks[own.chunks[i]];
        chunk.part = {};
        chunk.dirty = true;
        if (i < now.size()) {
            chunk.place = paint_order.place(slot);
            chunk.depth = now[i].depth;
            chunk.version = 0;  // makes `tessellate` choose a new `origin`, near the part
            chunk.part = std::make_shared<const tess::ReferencePart>(std::move(now[i]));
            chunk.reference = slot;
        } else {
            spare_parts.push_back(own.chunks[i]);
        }
    }
    own.chunks.resize(now.size());
    if (own.chunks.empty()) parts.erase(slot);
}

std::size_t Scene::State::chunk_for_part() {
    if (!spare_parts.empty()) {
        const std::size_t place = spare_parts.back();
        spare_parts.pop_back();
        return place;
    }
    chunks.push_back(std::make_shared<SceneChunk>(new_chunk(next_render_serial(), {})));
    chunks.back()->for_parts = true;
    return chunks.size() - 1;
}

}  // namespace quv
