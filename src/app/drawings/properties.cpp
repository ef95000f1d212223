/*
 * Keeps only the picked objects on unlocked layers, reports how many were left out, and changes
 * the rest in one edit; if none remain, no edit is begun.
 */
#include "app/drawings/properties.h"

#include "app/app.h"
#include "model/annotation.h"

namespace quv::properties {

void change(App& app, const Picks& objects, const std::function<void(Entity&)>& change,
            std::optional<EditRun> run) {
    const Picks open = app.space().doc.unlocked_only(objects);
    if (open.size() < objects.size()) {
        app.say(annotate::left_locked_message(objects.size() - open.size()));
    }
    if (open.empty()) return;
    app.edit(
        "Properties", [&](EditContext& edit) { edit.change_entities(open, change); }, run);
}

}  // namespace quv::properties
