/*
 * Edits the criteria of a layer filter in a modal dialog. The rows write straight into
 * `editor.filter`, and an unset criterion appears as "Any". The matching layers are counted after
 * the rows, so the number reflects what the user has just entered. OK passes the editor to
 * `layer_manager::accept` before the dialog closes.
 */
#include <algorithm>
#include <array>

#include "app/layers/layer_manager.h"
#include "base/text.h"
#include "ui/dialogs/dialogs.h"
#include "ui/toolkit/colors.h"
#include "ui/toolkit/fields.h"
#include "ui/toolkit/layout.h"
#include "ui/toolkit/menus.h"
#include "ui/toolkit/widgets.h"
#include "ui/toolkit/windows.h"

namespace quv::ui {
namespace {

// Offers the three states of an optional flag. `texts` and `values` share their order, so a flag
// of true is found at index 1 and shows `yes`. `values` holds each possible state, so the search
// can't run past the end.
void flag_choice(std::string_view label, std::optional<bool>& flag, std::string_view yes,
                 std::string_view no) {
    const std::array<std::string_view, 3> texts{"Any", yes, no};
    const std::array<std::optional<bool>, 3> values{std::nullopt, true, false};
    const auto now = std::ranges::find(values, flag) - values.begin();
    if (const auto picked = choice(label, texts[static_cast<std::size_t>(now)], texts))
        flag = values[*picked];
}

void linetype_choice(std::optional<std::string>& linetype) {
    const DropDown list("Linetype", linetype ? *linetype : "Any");
    if (!list) return;
    if (menu_row("Any", {.checked = !linetype})) linetype.reset();
    // Before `::`, C++ ignores variables in the name lookup, so `linetype::count` means the
    // namespace although the parameter has the same name. An unset `linetype` equals no name,
    // which leaves only "Any" checked.
    for (std::uint8_t i = 0; i < linetype::count; ++i) {
        const std::string_view name = linetype::name(i);
        if (menu_row(name, {.checked = linetype == name})) linetype = name;
    }
}

}  // namespace

void show_dialog(Frame& frame, LayerFilterEditor& editor) {
    App& app = frame.app;
    LayerFilter& filter = editor.filter;
    const Modal modal("Layer Filter Properties");
    {
        const Form form;
        field("Filter name", filter.name, {.returns_each_change = true});
        field("Layer name", filter.pattern,
              {.hint = "Any (wildcards * and ? work)", .returns_each_change = true});
        flag_choice("On", filter.on, "On", "Off");
        flag_choice("Freeze", filter.frozen, "Frozen", "Thawed");
        flag_choice("Lock", filter.locked, "Locked", "Unlocked");
        flag_choice("Plot", filter.plot, "Plots", "Does not plot");
        color_choice("Color", filter.color, {.no_color = "Any"});
        linetype_choice(filter.linetype);
    }
    const auto count =
        static_cast<std::size_t>(std::ranges::count(filter.accepted(app.space().doc.layers), true));
    muted_text(message("{} layer{} match now.", count, plural(count)));
    const Answer answer = ok_cancel();
    if (answer == Answer::None) return;
    if (answer == Answer::Ok) layer_manager::accept(app, editor);
    app.dialogs.close<LayerFilterEditor>();
}

}  // namespace quv::ui
