/*
 * Opens, switches and closes the panel beside the canvas, and selects the references of a block.
 * The state of the panel is in `app.palettes`, and `toggle` hands over to `show` unless the wanted
 * content is visible already.
 */
#include "app/interface/palettes.h"

#include "app/app.h"
#include "app/drawings/selecting.h"
#include "app/interface/interface_options.h"
#include "base/letters.h"
#include "base/text.h"

namespace quv {

bool Palettes::finds(std::string_view name) const {
    return search.empty() || folded(name).find(folded(search)) != std::string::npos;
}

namespace palettes {

void show(App& app, Palettes::Kind kind) {
    app.interface->clean_screen = false;
    app.palettes->open = app.palettes->asked_for = true;
    app.palettes->kind = kind;
    app.palettes->search.clear();
    app.palettes->named.clear();
    app.palettes->clicked_last = false;
}

void toggle(App& app, Palettes::Kind kind) {
    // An open panel doesn't count as shown while the clean screen is on, so `toggle` then brings
    // it back instead of closing it.
    const bool shown =
        app.palettes->open && app.palettes->kind == kind && !app.interface->clean_screen;
    if (!shown) return show(app, kind);
    app.palettes->open = false;
}

void select_references(App& app, std::string_view block) {
    Picks references = app.space().doc.indices_matching([&](const Entity& entity) {
        const Insert* insert = entity.as<Insert>();
        return insert && insert->name == block;
    });
    const std::string others = selecting::select_shown(app, std::move(references));
    // The message counts what is selected now, not what matched the name.
    const std::size_t count = app.space().selection.size();
    app.say(message("{} insert{} of {} selected.{}{}", count, plural(count), block,
                    others.empty() ? "" : " ", others));
}

}  // namespace palettes
}  // namespace quv
