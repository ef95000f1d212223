#pragma once

#include <cstdint>
#include <functional>
#include <span>
#include <string_view>
#include <vector>

#include "base/tasks.h"
#include "model/edit.h"

// Every entity of a drawing, wherever it stands: in the model, on a sheet or in a
// block.
namespace quv {

/// Entities that lie side by side.
struct EntityRun {
    enum class In : std::uint8_t { Model, Sheet, Block } in = In::Model;
    std::string_view name;             // of the sheet or the block
    std::span<const Entity> entities;  // outside of blocks also empty slots …
    std::size_t first = 0;             // … of which this is the first one's
};
/// The model, the sheets, the blocks, each in their order. Valid until the drawing
/// changes.
std::vector<EntityRun> entity_runs(const Document& document);
/// Without what belongs to attached drawings, which nobody can mend here.
std::vector<EntityRun> own_entity_runs(const Document& document);

/// Looks at every entity, on all cores: `look(entity, run, found)` notes what it
/// finds. Each run has a `Found` of its own; they come in the order of the runs.
template <class Found, class Look>
std::vector<Found> look_through(const std::vector<EntityRun>& runs, const Look& look) {
    std::vector<Found> found(runs.size());
    tasks::for_each_index(runs.size(), [&](std::size_t i) {
        for (const Entity& entity : runs[i].entities) {
            if (entity.live()) look(entity, runs[i], found[i]);
        }
    });
    return found;
}
template <class Found, class Look>
std::vector<Found> look_through(const Document& document, const Look& look) {
    return look_through<Found>(entity_runs(document), look);
}

/// Changes the entities that it concerns. Sheets and blocks without one stay as
/// they are. Neither function may keep anything between two entities.
void change_everywhere(EditContext& edit, const std::function<bool(const Entity&)>& concerns,
                       const std::function<void(Entity&)>& change);

}  // namespace quv
