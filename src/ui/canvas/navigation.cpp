/*
 * Each button or menu row starts a command by name through `frame.start`, so nothing here changes
 * the view itself. `navigation_bar` builds the whole bar anew on each call, after `is_wanted` has
 * agreed.
 */
#include "app/interface/interface_options.h"
#include "app/pointer/pointer.h"
#include "ui/dialogs/dialogs.h"
#include "ui/frame/frame.h"
#include "ui/toolkit/layout.h"
#include "ui/toolkit/menus.h"
#include "ui/toolkit/widgets.h"
#include "ui/toolkit/windows.h"

// The navigation bar: buttons over the canvas that pan and zoom, for users without a wheel.
namespace quv::ui {
namespace {

struct Zoom {
    std::string_view label, action, icon;
};
// `action` is the command name that goes to `frame.start`.
constexpr Zoom zooms[]{
    {"Zoom Extents", "ZOOM_E", "zext"},
    {"Zoom Window", "ZOOM", "zwin"},
    {"Zoom In", "ZOOM_I", "zin"},
    {"Zoom Out", "ZOOM_O", "zout"},
};

// The option alone isn't enough: a canvas narrower than 200, a clean screen or an open dialog also
// hides the bar.
bool is_wanted(const Frame& frame) {
    constexpr float least_width = 200;
    const InterfaceState& interface = *frame.app.interface;
    return interface.navigation_bar && !interface.clean_screen &&
           frame.ui.canvas_place.width() >= least_width && !a_dialog_is_open(frame.app);
}

}  // namespace

void navigation_bar(Frame& frame) {
    if (!is_wanted(frame)) return;
    const ScreenRect& canvas = frame.ui.canvas_place;
    const FloatingWindow window(
        "navigation", {.place = {canvas.right - 40, canvas.top + 100}, .margins = {3, 3}});
    const Column column({.gap = 2});
    if (icon_toggle("move", "Pan", frame.app.cursor->pan_mode)) frame.start("PAN");
    if (icon_button("zext", "Zoom Extents")) frame.start("ZOOM_E");
    // `opens` is handed to the menu instead of guarding it, so the menu's rows don't depend on the
    // button being pressed in this same call.
    const bool opens = icon_button("", "More zoom options", {.shown = "▾"});
    if (const Menu menu("zooms", opens); menu) {
        for (const Zoom& zoom : zooms) {
            if (menu_row(zoom.label, {.icon = zoom.icon})) frame.start(zoom.action);
        }
    }
}

}  // namespace quv::ui
