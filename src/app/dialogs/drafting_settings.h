#pragma once

#include "app/pointer/drafting_aids.h"
#include "model/styles/styles.h"

namespace quv {

/// The dialog with the drafting aids, such as grid and object snap, and with related settings of
/// the drawing.
struct DraftingSettings {
    bool snap = false, grid = true, ortho = false, object_snap = true;
    std::uint16_t snap_modes = 0;
    double autosave_minutes = 10;  // minutes between two autosaves; 0: never

    // The settings below are stored in the drawing.
    double snap_spacing = 10, grid_spacing = 10, text_height = 2.5, point_size = 8;
    PointStyle point_style = PointStyle::Cross;
};

namespace drafting {

void open_settings(App& app);
void apply(App& app, const DraftingSettings& chosen);

}  // namespace drafting
}  // namespace quv
