#pragma once

#include <imgui.h>

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "ui/toolkit/theme.h"

// The interface says what it means in one line: `if (button("OK")) …`. Labels
// may be any text, names from drawings too: they are never ids or formats of the
// toolkit.
namespace quv::ui {

struct TextLook {
    TextSize size = TextSize::Body;
    ImU32 color = theme::text;
    float wrap_width = 0;  // 0: one line for each line of the text
    float height = 0;      // of the row in whose middle it stands; 0: its own
};
void text(std::string_view shown, const TextLook& look = {});
ImVec2 text_extent(std::string_view shown, TextSize size = TextSize::Body);

struct ButtonLook {
    enum Style : std::uint8_t { Framed, Flat, Main } style = Framed;
    float width = 0;  // 0: as wide as the text needs
    float height = theme::row_height;
    TextSize size = TextSize::Body;
    std::optional<ImU32> color;  // of the text
    bool enabled = true;
    bool selected = false;   // stays filled
    std::string_view shown;  // when it is not the label: "×" for "Close"
    std::string_view tooltip;
};
/// The main button of a dialog is also pressed by Enter.
bool button(std::string_view label, const ButtonLook& look = {});
/// A button that stays down while `on`.
bool toggle_button(std::string_view label, bool on, const ButtonLook& look = {});

/// A check box; whether it has changed.
bool toggle(std::string_view label, bool& on, bool enabled = true);

struct FieldLook {
    float width = 200;
    float label_width = 0;  // 0: the label is not shown
    std::string_view hint;
    bool enabled = true;
    bool take_focus = false;
    int lines = 1;
};
struct FieldState {
    bool changed = false;  // in this frame
    bool left = false;     // somebody has edited it and is done
};
FieldState field(std::string_view label, std::string& content, const FieldLook& look = {});

/// The field with the keyboard has several lines, and Enter makes another one.
bool field_takes_enter();

/// A field for a whole number; whether it has changed.
bool count_field(std::string_view label, int& count, int most, const FieldLook& look = {});

/// One of several: shows the chosen text and, pressed, the list. The row that
/// was chosen in this frame.
std::optional<std::size_t> choice(std::string_view label, std::string_view chosen,
                                  std::span<const std::string> rows, const FieldLook& look = {});

struct MenuRowLook {
    std::string_view shortcut;
    bool enabled = true;
    bool checked = false;
    bool highlighted = false;  // by the keyboard
};
bool menu_row(std::string_view label, const MenuRowLook& look = {});
void separator();

/// For the widget before it.
void tooltip(std::string_view shown);

/// Asks for another frame after so many seconds at the latest, for something
/// that appears with time.
void repaint_in(double seconds);

// --- for the frame ---------------------------------------------------------

void begin_widgets(bool enter_pressed);
/// The soonest wish for another frame; infinite without one.
double end_widgets();

}  // namespace quv::ui
