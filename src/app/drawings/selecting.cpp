/*
 * Turns picked or found objects into the selection of the present space, and reports how many a
 * running command has so far or how many were left out as hidden.
 */
#include "app/drawings/selecting.h"

#include "app/app.h"
#include "app/pointer/drafting_aids.h"
#include "base/numbers.h"
#include "base/text.h"

namespace quv::selecting {

void pick(App& app, Picks picked, bool shift) {
    // Groups are left out only while the prompt of a running command asks for that.
    if (!app.active || !app.active->command.prompt().ignores_groups) {
        picked = with_groups(app.space().doc, std::move(picked), app.aids->filter);
    }
    Selection& selection = app.space().selection;
    const std::uint64_t before = selection.version();
    // While a command asks for objects, each pick adds to the selection, even if PICKADD is off.
    selection.pick(picked, {.shift = shift, .add = app.aids->pick_add || app.active});
    // The version shows whether the pick changed anything; if not, the count isn't repeated.
    if (!app.active || selection.version() == before) return;
    const std::size_t count = selection.size();
    app.say(message("{} object{} selected.{}", fmt_thousands(count), plural(count),
                    count > 0 ? " Press Enter to go on." : ""));
}

std::string select_shown(App& app, Picks objects) {
    const Document& doc = app.space().doc;
    // Indices without an object must go first, since the next test dereferences each one and
    // `hidden` should count only existing objects.
    std::erase_if(objects, [&](EntityIndex index) { return !doc.entity(index); });
    const std::size_t hidden = std::erase_if(
        objects, [&](EntityIndex index) { return !doc.is_visible(*doc.entity(index)); });
    app.space().selection.set(std::move(objects));
    if (hidden == 0) return {};
    return message("{} {} hidden.", fmt_thousands(hidden), hidden == 1 ? "is" : "are");
}

Picks all(const App& app) {
    const Document& doc = app.space().doc;
    return doc.indices_matching([&](const Entity& entity) {
        return doc.is_visible(entity) && !filtered_out(entity, app.aids->filter);
    });
}

}  // namespace quv::selecting
