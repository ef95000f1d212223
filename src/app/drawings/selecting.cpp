#include "app/drawings/selecting.h"

#include "app/app.h"
#include "app/interface/drafting_aids.h"

namespace quv::selecting {

void pick(App& app, Picks picked, bool shift) {
    if (!app.active || !app.active->command.prompt().ignores_groups) {
        picked = with_groups(app.space().doc, std::move(picked), app.aids->filter);
    }
    // A command that asks for objects gathers them, whatever PICKADD says.
    app.space().selection.pick(picked, {.shift = shift, .add = app.aids->pick_add || app.active});
}

Picks all(const App& app) {
    const Document& doc = app.space().doc;
    return doc.indices_matching([&](const Entity& entity) {
        return doc.is_visible(entity) && !filtered_out(entity, app.aids->filter);
    });
}

}  // namespace quv::selecting
