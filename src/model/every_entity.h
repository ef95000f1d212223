#pragma once

#include <cstdint>
#include <functional>
#include <span>
#include <string_view>
#include <vector>

#include "base/tasks.h"
#include "model/edit.h"

// Goes through all entities of a drawing: those of the model, of all sheets and of all blocks.
namespace quv {

/// A range of entities that lie side by side in memory: all entities of a block, or those of one
/// page of the model or of a sheet. A page has up to 4096 slots (`EntityStore`).
struct EntitySpan {
    enum class In : std::uint8_t { Model, Sheet, Block } in = In::Model;
    std::string_view name;             // name of the sheet or block; empty for the model
    std::span<const Entity> entities;  // may include empty slots, but not in a block
    /// The index of `entities[0]` among all entities of the model or of the sheet. 0 for a block,
    /// since `entities` has all entities of the block.
    std::size_t first = 0;
};
/// Returns all entities of a drawing: first those of the model, then those of the sheets, then
/// those of the blocks. The results refer to the memory of the drawing, so they are valid until it
/// changes.
std::vector<EntitySpan> entity_spans(const Document& document);
/// Returns all entities of a drawing except those of attached drawings, which can only be changed
/// in their own files.
std::vector<EntitySpan> own_entity_spans(const Document& document);

/// Calls `look(entity, span, found)` for every entity, on all cores. `look` stores its results in
/// `found`. There is one `found` for each range of entities (`EntitySpan`), so threads share none.
/// Returns the `found` of all ranges, in their order.
template <class Found, class Look>
std::vector<Found> look_through(const std::vector<EntitySpan>& spans, const Look& look) {
    std::vector<Found> found(spans.size());
    tasks::for_each_index(spans.size(), [&](std::size_t i) {
        for (const Entity& entity : spans[i].entities) {
            if (entity.live()) look(entity, spans[i], found[i]);
        }
    });
    return found;
}
template <class Found, class Look>
std::vector<Found> look_through(const Document& document, const Look& look) {
    return look_through<Found>(entity_spans(document), look);
}

/// Calls `change` for every entity of a drawing for which `concerns` returns true. Sheets and
/// blocks without such entities are not copied. Both functions run on several threads at once, so
/// they must not share data between entities.
void change_everywhere(EditContext& edit, const std::function<bool(const Entity&)>& concerns,
                       const std::function<void(Entity&)>& change);

}  // namespace quv
