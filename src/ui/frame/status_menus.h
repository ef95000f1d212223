#pragma once

// What the arrows and buttons of the status bar open. A choice of one closes its menu; of
// what can be combined, several are chosen in a row.
namespace quv {

class App;

namespace ui {

void object_snap_menu(App& app);
void polar_angle_menu(App& app);
void annotation_scale_menu(App& app);
void selection_filter_menu(App& app);

}  // namespace ui
}  // namespace quv
