#pragma once

#include <imgui.h>
#include <imgui_internal.h>

#include <cstdint>
#include <string>
#include <string_view>
#include <utility>

#include "app/view/view.h"
#include "platform/window.h"
#include "ui/toolkit/characters.h"
#include "ui/toolkit/focus.h"
#include "ui/toolkit/places.h"
#include "ui/toolkit/theme.h"
#include "ui/toolkit/widget_notes.h"

// Declarations that only the files of this folder use.
namespace quv::ui {

inline ImVec2 vec(ScreenPoint p) { return {p.x, p.y}; }
inline ImVec2 vec(Size s) { return {s.width, s.height}; }
inline ScreenRect rect_of(const ImRect& box) {
    return {box.Min.x, box.Min.y, box.Max.x, box.Max.y};
}
inline ImRect box_of(const ScreenRect& place) {
    return {place.left, place.top, place.right, place.bottom};
}

void apply_theme(ImGuiStyle& style);
/// Whether there is a graphics context to draw with. Tests only lay the interface out.
bool has_gpu();

/// Returns the font for a text size, such as `TextSize::Label`. Each text size has a font of its
/// own. The pointer is valid during one frame.
ImFont* font(TextSize size);
/// Shows all texts in the given text size while this object exists.
struct Fonted {
    explicit Fonted(TextSize size) { ImGui::PushFont(font(size)); }
    ~Fonted() { ImGui::PopFont(); }
};

// --- what lasts from frame to frame -----------------------------------------------

/// The base class of all `PerToolkit` variables. `renew_all` resets all of these variables.
class Renewable {
  public:
    static void renew_all() {
        for (Renewable* each = last_; each; each = each->before_) each->renew();
    }

  protected:
    Renewable() : before_(std::exchange(last_, this)) {}
    ~Renewable() = default;

  private:
    virtual void renew() = 0;

    static inline Renewable* last_ = nullptr;
    Renewable* before_;
};

/// Global variables of a source file, such as which widget has the focus. Each new `Toolkit` resets
/// them. Tests run several `Program` objects one after another in the same process, and none must
/// find the values that an earlier one has left.
template <class Variables>
class PerToolkit : Renewable {
  public:
    Variables& operator*() { return variables_; }
    Variables* operator->() { return &variables_; }

  private:
    void renew() override { variables_ = Variables(); }

    Variables variables_{};
};

// --- keys ------------------------------------------------------------------------

/// What the keyboard does to a widget in this frame.
struct KeyTouch {
    bool focused = false;  // the widget has the keyboard focus, and the focus is visible
    bool reached = false;  // a key has moved the focus to the widget in this frame
    bool pressed = false;
    bool by_enter = false;  // pressed by Enter, not by Space
};
/// Lets Tab and the arrow keys reach a widget, and returns what the keyboard does to the widget.
/// Every widget that can be used calls this when it is laid out.
KeyTouch key_stop(ImGuiID widget, const ImRect& box, KeyRole role);
/// Gives a widget the keyboard focus, so that the next Tab starts there. The focus doesn't become
/// visible.
void take_key_focus(ImGuiID widget, bool is_field = false);
/// Whether the arrow keys have moved the focus from the open field to a list beside it. The field
/// stays open.
bool keys_lead_beside(ImGuiID field);
/// Whether a key such as Page Down may move the focus to a table row out of view. Tables then lay
/// out all their rows.
bool keys_lead_far();
/// Whether a key has moved the focus to the widget in this frame.
bool is_reached_by_keys(ImGuiID widget);
void forget_key_focus(ImGuiID window);
/// Gives a name to the widget that has called `key_stop` last, if the widget is a row in a list of
/// choices. When the user types letters, the focus moves to the row whose name begins with them.
void name_stop(std::string_view name);

/// Makes the keyboard focus visible in the menu that opens now: Enter and Space then press its rows
/// instead of going to the command line.
void give_keys_to_menu();
/// Gives the keyboard focus to the first row of the menu that is being laid out, since a key has
/// opened it.
void enter_menu();
/// Whether the user has moved the pointer since the last arrow key or Tab.
bool pointer_moved_last();

void draw_key_focus(const ImRect& box);

/// Stores which modifier keys are held. `held_keys` returns them.
void note_held_keys(platform::Modifiers mods);

// --- a widget that can be pressed ---------------------------------------------

/// Handles the mouse and the keyboard for a widget that can be pressed, such as a button.
struct Pressable {
    ImRect box;
    ImGuiID id;
    bool visible, hovered = false, held = false, pressed = false;
    bool has_focus = false;

    /// Lays out the widget at `place`. The label is not drawn: it identifies the widget.
    Pressable(std::string_view label, const ImRect& place, bool enabled = true,
              KeyRole role = KeyRole::Plain);
    /// Draws the keyboard focus over the widget, if the widget has it.
    ~Pressable();
};

/// Whether the user has clicked or pressed a key since the pointer last moved. If so, nothing opens
/// merely because the pointer is over it.
bool pointer_is_stale();
/// Returns the number of clicks, keys and turns of the wheel so far. As long as it stays the same,
/// the user has done nothing.
std::uint64_t acts_so_far();

/// Returns `wanted`, but false inside a disabled region.
bool is_enabled(bool wanted = true);
/// Returns why the region around the next widget is disabled; empty if it is not.
std::string_view why_disabled();

/// Whether the open field lies within a box, such as that of a table row.
bool field_is_open_in(const ImRect& box);

/// Returns the id of the next widget with this label. It is the same in every frame. A second
/// widget with the same label gets another id.
ImGuiID widget_id(std::string_view label);

// --- drawing -------------------------------------------------------------------

void draw_text(ImVec2 at, Rgba color, std::string_view shown);
/// Draws a line of text, vertically centred in the box. A text that is too wide ends in "…".
/// Returns whether all of it is shown. `align` is 0 for left, 0.5 for centred and 1 for right.
bool draw_text_in(const ImRect& box, Rgba color, std::string_view shown, float align = 0);
void fill_box(const ImRect& box, Rgba color, float rounding = theme::rounding);
void draw_frame(const ImRect& box, Rgba color, float rounding = theme::rounding);
/// Draws a sample of a colour. An outline around it keeps dark colours visible.
void draw_swatch(const ImRect& box, Rgba color);
void draw_arrow(ImVec2 middle, Rgba color, ImGuiDir direction = ImGuiDir_Down);
void draw_tick(ImVec2 middle, Rgba color);

/// Shows a tooltip when the pointer rests on the box.
void tooltip_for(const ImRect& box, std::string_view shown);

}  // namespace quv::ui
