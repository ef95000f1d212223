#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "app/view/view.h"

// What a frame has shown, noted by the widgets themselves, so that a test
// presses "OK" and reads a dialog like a person.
namespace quv::ui {

struct Widget {
    enum Kind : std::uint8_t { Button, Toggle, Field, Text } kind = Text;
    std::string label;
    std::string state;  // of a field its content, of a toggle "on" or "off"
    ScreenRect place;   // the part that can be seen
    bool enabled = true;
    bool hidden = false;       // scrolled out of sight
    std::uint32_t window = 0;  // in which it stands
};

/// What a person could see and reach in the last frame: the front window first,
/// each in reading order. Behind a modal window nothing is in reach.
std::vector<Widget> visible_widgets();

/// `button "OK"`, `toggle "Grid" = on`, `field "Name" = "Plan" off`.
std::string describe(const Widget& widget);

/// The next frame scrolls to where the widget with this label can be seen.
void scroll_to_widget(std::string label);
/// Lists lay out all their rows then.
bool a_widget_is_wanted();

// --- for the widgets -------------------------------------------------------

void forget_widgets();  // a new frame begins
void note_widget(Widget::Kind kind, std::string_view label, std::string_view state,
                 const ScreenRect& place, bool enabled = true);

}  // namespace quv::ui
