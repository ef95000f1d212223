#include "app/input/shortcuts.h"
#include "app/interface/interface_options.h"
#include "ui/dialogs/dialogs.h"
#include "ui/frame/frame.h"
#include "ui/toolkit/layout.h"
#include "ui/toolkit/menus.h"
#include "ui/toolkit/picture.h"
#include "ui/toolkit/widgets.h"
#include "ui/toolkit/windows.h"

// The label in the upper left corner of the canvas that says how the drawing is seen: "[–] [Top]
// [2D Wireframe]". Each part opens a menu.
namespace quv::ui {
namespace {

constexpr float word_height = 20;

bool word(std::string_view label) {
    return button(label,
                  {.style = ButtonLook::Flat, .height = word_height, .size = TextSize::Small});
}

void controls_menu(Frame& frame) {
    const InterfaceState& shown = *frame.app.interface;
    const auto row = [&](std::string_view label, std::string_view state, std::string_view command) {
        if (menu_row(label, {.shortcut = state})) frame.start(command);
    };
    row("UCS Icon", shown.axis_icon ? "On" : "Off", "UCSICON");
    row("Navigation Bar", shown.navigation_bar ? "On" : "Off", "NAVBAR");
    row("Clean Screen", shortcuts::of("CLEANSCREEN"), "CLEANSCREEN");
    menu_row("ViewCube", {.shortcut = "2D only", .enabled = false});
}

/// Lays out the rows of a menu. Only the first row can be chosen, because the other rows need three
/// dimensions.
void only_choice(std::initializer_list<std::string_view> names) {
    for (const std::string_view name : names) {
        const bool is_chosen = name == *names.begin();
        menu_row(name, {.enabled = is_chosen,
                        .checked = is_chosen,
                        .tooltip = is_chosen ? "" : "quvCAD draws in 2D"});
    }
}

}  // namespace

void viewport_label(Frame& frame) {
    constexpr float least_width = 200;
    const ScreenRect& canvas = frame.ui.canvas_place;
    if (frame.app.interface->clean_screen || canvas.width() < least_width ||
        a_dialog_is_open(frame.app))
        return;
    const FloatingWindow window(
        "viewport-label",
        {.place = {canvas.left + 6, canvas.top + 3}, .fill = 0, .margins = {0, 0}});
    // The label needs a dark background, as it may lie over white paper.
    ScreenRect ground = window.place();
    ground.bottom = ground.top + word_height;
    Pen().fill(ground, theme::canvas & theme::rgb(255, 255, 255, 170), theme::rounding);
    const Row row({.gap = 0});
    if (const Menu menu("viewport-controls", word("[–]"), Menu::At::Widget, 200); menu)
        controls_menu(frame);
    if (const Menu menu("viewport-view", word("[Top]"), Menu::At::Widget, 180); menu)
        only_choice({"Top", "Bottom", "Left", "Right", "Front", "Back", "SW Isometric"});
    if (const Menu menu("viewport-style", word("[2D Wireframe]"), Menu::At::Widget, 180); menu)
        only_choice({"2D Wireframe", "Conceptual", "Hidden", "Realistic", "Shaded"});
}

}  // namespace quv::ui
