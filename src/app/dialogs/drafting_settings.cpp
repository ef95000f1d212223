#include "app/dialogs/drafting_settings.h"

#include "app/app.h"
#include "app/files/files.h"
#include "app/pointer/object_snap.h"
#include "base/json.h"
#include "model/settings.h"

namespace quv::drafting {
namespace {

/// Each mode by its key: {"end": true, …}
Json modes_to_json(SnapModes modes) {
    Json stored = Json::object();
    for (const SnapMode& mode : object_snap_modes) {
        stored[std::string(mode.key)] = (modes & mode.bit()) != 0;
    }
    return stored;
}

}  // namespace

void open_settings(App& app) {
    const DraftingAids& aids = *app.aids;
    const Document& doc = app.space().doc;
    app.dialogs.open(
        DraftingSettings{.snap = aids.snap,
                         .grid = aids.grid,
                         .ortho = aids.ortho,
                         .object_snap = aids.object_snap,
                         .snap_modes = aids.snap_modes,
                         .autosave_minutes = app.files->autosave_minutes,
                         .snap_spacing = setting::number(doc.settings, "snap"),
                         .grid_spacing = setting::number(doc.settings, "grid"),
                         .text_height = setting::number(doc.settings, "textH"),
                         .point_size = setting::number(doc.settings, "psize"),
                         .point_style = point_style_named(setting::text(doc.settings, "ptype"))});
}

void apply(App& app, const DraftingSettings& chosen) {
    set(app, &DraftingAids::snap, chosen.snap);
    set(app, &DraftingAids::grid, chosen.grid);
    set(app, &DraftingAids::ortho, chosen.ortho);
    set(app, &DraftingAids::object_snap, chosen.object_snap);
    app.aids->snap_modes = chosen.snap_modes;
    app.files->autosave_minutes = chosen.autosave_minutes;

    app.edit("Drafting settings", [&](EditContext& edit) {
        setting::set(edit, "snap", chosen.snap_spacing);
        setting::set(edit, "grid", chosen.grid_spacing);
        setting::set(edit, "textH", chosen.text_height);
        setting::set(edit, "psize", chosen.point_size);
        setting::set(edit, "ptype",
                     point_style_names[static_cast<std::size_t>(chosen.point_style)]);
        edit.set_setting("osnapModes", modes_to_json(chosen.snap_modes));
    });
}

}  // namespace quv::drafting
