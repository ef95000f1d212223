#pragma once

// The menus that the buttons of the status bar open. Choosing one of several alternatives closes
// the menu. Check boxes leave it open, so that the user can change several of them.
namespace quv {

class App;

namespace ui {

void object_snap_menu(App& app);
void polar_angle_menu(App& app);
void annotation_scale_menu(App& app);
void selection_filter_menu(App& app);

}  // namespace ui
}  // namespace quv
