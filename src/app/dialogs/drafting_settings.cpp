/*
 * Fills the drafting settings dialog from the present state and applies what the user has chosen.
 * Aids and the autosave interval belong to the program and are set directly, while the values in
 * `kept` are stored in the drawing by one edit. The snap modes belong to both sides: the aids get
 * them at once, and the drawing stores them as JSON.
 */
#include "app/dialogs/drafting_settings.h"

#include <tuple>

#include "app/app.h"
#include "app/files/files.h"
#include "app/pointer/object_snap.h"
#include "base/json.h"
#include "model/settings.h"
#include "model/styles/style_records.h"

namespace quv::drafting {
namespace {

/// Returns a JSON object that tells for each object snap mode whether it is on: {"end": true, …}
Json modes_to_json(SnapModes modes) {
    Json stored = Json::object();
    for (const SnapMode& mode : object_snap_modes) {
        // A mode that is off is written as false, not left out.
        stored[std::string(mode.key)] = (modes & mode.bit()) != 0;
    }
    return stored;
}

DraftingSettings present_settings(const App& app) {
    const DraftingAids& aids = *app.aids;
    const Document& doc = app.space().doc;
    return DraftingSettings{.snap = aids.snap,
                            .grid = aids.grid,
                            .ortho = aids.ortho,
                            .object_snap = aids.object_snap,
                            .snap_modes = aids.snap_modes,
                            .autosave_minutes = app.files->autosave_minutes,
                            .snap_spacing = setting::number(doc.settings, "snap"),
                            .grid_spacing = setting::number(doc.settings, "grid"),
                            .text_height = styles::text_height(doc),
                            .point_size = setting::number(doc.settings, "psize"),
                            .point_style = point_style_named(setting::text(doc.settings, "ptype"))};
}

/// Returns the settings that are stored in the drawing, as a tuple that can be compared.
auto kept(const DraftingSettings& settings) {
    // The tuple holds references, so the settings must outlive it. A value that is stored in the
    // drawing has to be listed here, or else a change to it alone makes no edit.
    return std::tie(settings.snap_modes, settings.snap_spacing, settings.grid_spacing,
                    settings.text_height, settings.point_size, settings.point_style);
}

}  // namespace

void open_settings(App& app) { app.dialogs.open(present_settings(app)); }

void apply(App& app, const DraftingSettings& chosen) {
    // Must be read before the assignments below. The present snap modes come from the aids, so a
    // later reading would already equal the choice, and a change of the modes alone would never
    // reach the drawing.
    const DraftingSettings before = present_settings(app);
    set(app, &DraftingAids::snap, chosen.snap);
    set(app, &DraftingAids::grid, chosen.grid);
    set(app, &DraftingAids::ortho, chosen.ortho);
    set(app, &DraftingAids::object_snap, chosen.object_snap);
    app.aids->snap_modes = chosen.snap_modes;
    app.files->autosave_minutes = chosen.autosave_minutes;

    // Without this, changing only the autosave interval from 10 to 5 minutes would also start an
    // edit of the drawing.
    if (kept(chosen) == kept(before)) return;
    app.edit("Drafting settings", [&](EditContext& edit) {
        setting::set(edit, "snap", chosen.snap_spacing);
        setting::set(edit, "grid", chosen.grid_spacing);
        styles::set_text_height(edit, chosen.text_height);
        setting::set(edit, "psize", chosen.point_size);
        // The value of the style serves as the index of its name, so the enum and the list of
        // names must keep the same order.
        setting::set(edit, "ptype",
                     point_style_names[static_cast<std::size_t>(chosen.point_style)]);
        edit.set_setting("osnapModes", modes_to_json(chosen.snap_modes));
    });
}

}  // namespace quv::drafting
