#pragma once

// The menus that buttons of the status bar open. Choosing one of several alternatives closes the
// menu. Switching a check box leaves the menu open, so that the user can switch several boxes.
namespace quv {

class App;

namespace ui {

void object_snap_menu(App& app);
void polar_angle_menu(App& app);
void annotation_scale_menu(App& app);
void selection_filter_menu(App& app);

}  // namespace ui
}  // namespace quv
