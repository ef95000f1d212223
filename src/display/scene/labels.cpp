/*
 * Gathers labels either from the one reference whose part the chunk holds or from its member
 * entities, leaving out entities that are missing or invisible.
 */
#include "display/scene/state.h"
#include "display/tess/block_parts.h"

// Collects the texts that a chunk shows.
namespace quv {

std::vector<TextLabel> Scene::labels(const SceneChunk& chunk, const Document& document,
                                     DisplayToggles toggles) const {
    const StyleContext& styles = this->styles(document, toggles);
    std::vector<TextLabel> labels;
    const auto add = [&](EntityIndex index, const auto& collect) {
        const Entity* entity = document.entity(index);
        if (entity && styles.is_visible(*entity))
            collect(*entity, tess::color_word(*entity, styles));
    };
    if (chunk.part) {
        add(chunk.reference, [&](const Entity& entity, ColorWord color) {
            tess::collect_labels(entity, *chunk.part, styles, color, labels);
        });
        return labels;
    }
    for (const EntityIndex index : *chunk.members) {
        // An entity with its own parts is drawn by other chunks, which supply its labels through
        // the branch above.
        if (state_->parts.contains(index)) continue;
        add(index, [&](const Entity& entity, ColorWord color) {
            tess::collect_labels(entity, styles, color, labels);
        });
    }
    if (chunk.place.max_inner_depth > 0) {
        std::erase_if(labels, [&](const TextLabel& label) {
            // Greater depths count as the maximum. With a maximum of 2, a label at depth 5 stays
            // only if the chunk's inner depth is 2.
            return std::min(label.depth, chunk.place.max_inner_depth) != chunk.inner_depth;
        });
    }
    return labels;
}

}  // namespace quv
