/*
 * Holds the conversations that change drafting settings. Each one awaits an answer and then acts
 * on it: lasting values such as the spacing, the plane or the tiling are written to the document
 * settings through the answer's edit, while switching the grid, snap or isometric mode is handed
 * to the app as a `SetDraftingToggle` request. The group box is the exception, an on/off state
 * kept as a setting.
 */
#include "base/numbers.h"
#include "base/text.h"
#include "commands/conversations.h"
#include "commands/view/isoplane.h"
#include "model/settings.h"

namespace quv::commands {

using What = SetDraftingToggle::What;
using To = SetDraftingToggle::To;

Conversation grid_or_snap(CommandStart start) {
    const bool grid = start.name == "GRID";
    const What what = grid ? What::Grid : What::Snap;
    // Any command name other than "GRID" works on snap.
    const setting::Key<double> key = grid ? setting::Key<double>("grid") : "snap";
    const double present = setting::number(start.document.settings, key);
    Prompt next = ask::number(message("Specify {} spacing <{}>", key.name(),
                                      format_fixed_decimals(present, 4)),
                              {"ON", "OFF"})
                      .above(0)
                      .enter_ends()
                      .else_say("Type a spacing, ON or OFF.");
    Answer a = co_await next;
    // ON, OFF and Enter leave the stored spacing alone, so it is still there when the grid or snap
    // is switched on again.
    if (a.is_number()) setting::set(a.edit(), key, a.number());
    // Everything except OFF switches on: typing 0.5 stores 0.5 and also turns the grid on.
    a.ask_app(SetDraftingToggle{what, a.chose("OFF") ? To::Off : To::On});
}

Conversation isometric_drafting(CommandStart) {
    Prompt next =
        ask::option("Enter isometric drafting option <Top>", {"Left", "Top", "Right", "Off"})
            .with_default("Top")
            .else_say("Choose Left, Top, Right or Off.");
    Answer a = co_await next;
    if (a.chose("Off")) {
        a.ask_app(SetDraftingToggle{What::Isometric, To::Off});
        a.say("Isometric drafting is off.");
        co_return;
    }
    // The options are capitalised, but `choose` takes the plane in lower case: "Top" is passed as
    // "top".
    a.say(isoplane::choose(a.edit(), ascii_lower(a.option()), isoplane::Undo::Step));
    a.ask_app(SetDraftingToggle{What::Isometric, To::On});
}

Conversation group_box(CommandStart) {
    Answer a = co_await at_once();
    const bool on = !setting::flag(a.document().settings, "groupBox");
    setting::set(a.edit(), "groupBox", on);
    a.say(message("Group bounding box is {}.", on ? "on" : "off"));
}

Conversation tile_model_space(CommandStart) {
    Prompt next =
        ask::option("Configure model viewports", {"Single", "Vertical", "Horizontal", "Four"})
            .else_say("Choose a viewport configuration.");
    for (;;) {
        Answer a = co_await next;
        // An annotation scale for the viewport is taken as the sign that the user works inside a
        // layout viewport; there, as on a layout, the answer is refused and the same prompt comes
        // again.
        const bool in_viewport = a.document().viewport_anno_scale.has_value();
        if (!a.here().layout && !in_viewport) {
            setting::set(a.edit(), "modelTiles", a.option());
            co_return;
        }
        a.refuse("Use MVIEW for layout viewports.");
    }
}

}  // namespace quv::commands
