/*
 * Switches drafting aids through pointers to the bool members of `DraftingAids`, so one function
 * serves them all. `toggle` goes through `set`, which stores the value and then logs it if asked.
 * Transparency is kept in `app.toggles` instead and is passed on to the scenes of all drawings.
 */
#include "app/pointer/drafting_aids.h"

#include <algorithm>

#include "app/app.h"
#include "base/text.h"

namespace quv::drafting {
namespace {

struct Name {
    Aid aid;
    std::string_view text;
};
// `set` uses the result of its search here unchecked, so an aid without an entry, such as
// `pick_add`, must be set with `Tell::Nothing`.
constexpr Name names[]{
    {&DraftingAids::grid, "Grid"},
    {&DraftingAids::snap, "Snap"},
    {&DraftingAids::ortho, "Ortho"},
    {&DraftingAids::isometric, "Isometric drafting"},
    {&DraftingAids::object_snap, "Object snap"},
    {&DraftingAids::polar, "Polar"},
    {&DraftingAids::tracking, "Object snap tracking"},
    {&DraftingAids::dynamic_input, "Dynamic input"},
    {&DraftingAids::selection_cycling, "Selection cycling"},
    {&DraftingAids::lineweights, "Lineweights"},
};

}  // namespace

bool is_on(const App& app, Aid aid) { return (*app.aids).*aid; }

void set(App& app, Aid aid, bool on, Tell tell) {
    (*app.aids).*aid = on;
    if (tell == Tell::Nothing) return;
    app.say(message("<{} {}>", std::ranges::find(names, aid, &Name::aid)->text, on ? "on" : "off"));
}

void toggle(App& app, Aid aid, Tell tell) { set(app, aid, !is_on(app, aid), tell); }

void show_transparency(App& app, bool shown) {
    app.toggles.transparency = shown;
    // Must run after the toggle is stored, as `apply` gets `app.toggles`.
    const auto follow = [&](Space& space) { space.scene.apply(space.doc, {}, app.toggles); };
    for (const auto& drawing : app.drawings) {
        follow(drawing->model);
        if (drawing->sheet) follow(*drawing->sheet);
        if (drawing->block) follow(*drawing->block);
    }
}

}  // namespace quv::drafting
