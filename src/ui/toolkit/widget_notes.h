#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "app/view/view.h"

// Notes the widgets that a frame has laid out. With these notes, a test can press "OK" and read a
// dialog as a user does.
namespace quv::ui {

struct Widget {
    enum Kind : std::uint8_t { Button, Toggle, Field, Text } kind = Text;
    std::string label;
    std::string state;  // the content of a field, and "on" or "off" for a toggle
    ScreenRect place;   // the part of the widget that is in view
    bool enabled = true;
    bool hidden = false;       // scrolled out of view
    std::uint32_t window = 0;  // id of the window in which the widget stands
};

/// Returns the widgets that the user could reach in the last frame: those of the front window
/// first, and those of each window in reading order. Behind a dialog nothing can be reached.
std::vector<Widget> visible_widgets();

/// Returns a line such as `button "OK"`, `toggle "Grid" = on` or `field "Name" = "Plan" off`. The
/// last "off" means that the widget is disabled.
std::string describe(const Widget& widget);

/// Makes the next frame scroll to the widget with this label.
void scroll_to_widget(std::string label);
/// Whether `scroll_to_widget` looks for a widget. Lists then lay out all their rows.
bool a_widget_is_wanted();

// --- for the widgets -------------------------------------------------------

void forget_widgets();  // called when a frame begins, before widgets are noted
void note_widget(Widget::Kind kind, std::string_view label, std::string_view state,
                 const ScreenRect& place, bool enabled = true);

}  // namespace quv::ui
