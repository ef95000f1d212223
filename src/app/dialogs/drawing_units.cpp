/*
 * Opens the units dialog with the drawing's present format, and applies the chosen format as one
 * edit of the whole drawing. The dialog's state keeps the old unit beside the new format, which
 * decides whether lengths can be converted.
 */
#include "app/dialogs/drawing_units.h"

#include "app/app.h"
#include "app/sheets/viewport_editing.h"
#include "base/text.h"
#include "commands/drawing/drawing_unit.h"

namespace quv {

bool DrawingUnits::can_convert() const {
    return format.unit != unit_before && units::conversion(unit_before, format.unit);
}

namespace drawing_units {
namespace {

UnitFormat format_of(const App& app) {
    // Reads from the model even while the user sees a sheet or a block.
    return UnitFormat::from_settings(app.drawing().model.doc.settings);
}

}  // namespace

void open(App& app) {
    const UnitFormat format = format_of(app);
    app.dialogs.open(DrawingUnits{format, format.unit});
}

void apply(App& app, const DrawingUnits& chosen) {
    app.end_for_next_command();
    // An edited viewport is left first, since its view of the model is in the old unit.
    sheets::viewport_edit_exit(app);
    if (format_of(app) == chosen.format) return;
    bool converted = false;
    const bool made = app.edit_drawing("Units", [&](EditContext& edit) {
        // The user's wish to convert counts only if the unit has changed and a conversion between
        // the two exists.
        converted = drawing_unit::set(edit, chosen.format, chosen.converts && chosen.can_convert());
    });
    // `converted` may have been set before the edit failed and was taken back, so both are
    // checked.
    if (!made || !converted) return;
    app.say(message("Model geometry converted from {} to {}. Paper sizes are unchanged.",
                    chosen.unit_before, chosen.format.unit));
}

}  // namespace drawing_units
}  // namespace quv
