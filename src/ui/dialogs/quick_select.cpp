/*
 * Edits a filter that picks objects by type and by the value of a property, in the entire drawing
 * or in the current selection. The rows write straight into the filter, from top to bottom, since
 * the operators on offer depend on the property chosen above them. OK passes the filter to
 * quick_select::apply.
 */
#include "app/drawings/quick_select.h"

#include "app/app.h"
#include "ui/dialogs/dialogs.h"
#include "ui/toolkit/fields.h"
#include "ui/toolkit/layout.h"
#include "ui/toolkit/menus.h"
#include "ui/toolkit/widgets.h"
#include "ui/toolkit/windows.h"

namespace quv::ui {
namespace {

void place_row(const App& app, QuickSelect& filter) {
    constexpr std::string_view all = "Entire drawing", selection = "Current selection";
    const DropDown list("Apply to", filter.in_selection ? selection : all);
    // A closed list shows its present value and has no rows to draw.
    if (!list) return;
    if (menu_row(all, {.checked = !filter.in_selection})) filter.in_selection = false;
    if (menu_row(selection,
                 {.enabled = !app.space().selection.empty(), .checked = filter.in_selection})) {
        filter.in_selection = true;
    }
}

void type_row(QuickSelect& filter) {
    // The same vector is shown and then indexed with the chosen row: row 0 is the entry for every
    // type, and row 1 is filter.types[0].
    std::vector<std::string_view> types{quick_select::every_type};
    types.insert(types.end(), filter.types.begin(), filter.types.end());
    if (const auto row = choice("Object type", filter.type, types)) filter.type = types[*row];
}

void value_rows(QuickSelect& filter) {
    // The choice is applied after the loop, so filter.property stays the same while the rows
    // compare themselves with it for the check mark.
    const quick_select::Property* chosen = nullptr;
    if (const DropDown list("Property", filter.property->name); list) {
        for (const quick_select::Property& property : quick_select::properties()) {
            if (menu_row(property.name, {.checked = &property == filter.property}))
                chosen = &property;
        }
    }
    if (chosen) filter.choose(*chosen);
    // Read after the property is applied, so that a new property brings its own operators in the
    // same frame.
    const auto comparisons = filter.property->comparisons();
    if (const auto row = choice("Operator", filter.comparison, comparisons))
        filter.comparison = comparisons[*row];
    field(filter.property->name == "Lineweight" ? "Value (mm)" : "Value", filter.value,
          {.enabled = filter.comparison != quick_select::every_value});
}

}  // namespace

void show_dialog(Frame& frame, QuickSelect& filter) {
    App& app = frame.app;
    const Modal modal("Quick Select", 342);
    {
        const Form form;
        place_row(app, filter);
        type_row(filter);
        value_rows(filter);
    }
    separator();
    option("Include in new selection set", filter.excludes, false);
    option("Exclude from new selection set", filter.excludes, true);
    toggle("Append to current selection set", filter.appends);
    muted_text("Hidden and locked objects are skipped.");
    if (!filter.refusal.empty()) text(filter.refusal, {.color = theme::refusal});
    const Answer answer = ok_cancel();
    if (answer == Answer::None) return;
    // If apply returns false, the dialog stays open with the filter as the user left it. Cancel
    // never gets as far as apply.
    if (answer == Answer::Ok && !quick_select::apply(app, filter)) return;
    app.dialogs.close<QuickSelect>();
}

}  // namespace quv::ui
