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

// What the files of this folder share. Whoever lays out an interface needs none
// of it.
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
/// There is something to draw on.
bool has_gpu();

/// The baked font of a size; valid during the frame.
ImFont* font(TextSize size);
struct Fonted {
    explicit Fonted(TextSize size) { ImGui::PushFont(font(size)); }
    ~Fonted() { ImGui::PopFont(); }
};

// --- what lasts from frame to frame -----------------------------------------------

/// See `PerToolkit`.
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

/// The variables of a file. They begin anew with each `Toolkit`, so that no program finds
/// what another one has left.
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

struct KeyTouch {
    bool focused = false;  // has the visible focus
    bool reached = false;  // in this frame
    bool pressed = false;
    bool by_enter = false;  // rather than by a blank
};
/// Every widget that can be used is a stop of Tab.
KeyTouch key_stop(ImGuiID widget, const ImRect& box, KeyRole role);
/// The next Tab goes on from here.
void take_key_focus(ImGuiID widget, bool is_field = false);
/// While somebody types into the field, the arrows have led on to a list.
bool keys_lead_beside(ImGuiID field);
/// Perhaps to a row that is out of sight.
bool keys_lead_far();
/// In this frame.
bool is_reached_by_keys(ImGuiID widget);
void forget_key_focus(ImGuiID window);
/// If it is a row in a list of choices, letters lead there.
void name_stop(std::string_view name);

/// Enter and Space act in the menu that opens now, not in the command line.
void give_keys_to_menu();
/// A menu that has just opened has the keyboard in its first row, as a key opened it.
void enter_menu();
/// The pointer was used since the last key.
bool pointer_leads();

void draw_key_focus(const ImRect& box);

/// `held_keys` returns these from now on.
void note_held_keys(platform::Modifiers mods);

// --- a widget that can be pressed ---------------------------------------------

struct Pressable {
    ImRect box;
    ImGuiID id;
    bool visible, hovered = false, held = false, pressed = false;
    bool has_focus = false;

    /// `place` is that of the widget; its label only tells it from others.
    Pressable(std::string_view label, const ImRect& place, bool enabled = true,
              KeyRole role = KeyRole::Plain);
    /// Over what the widget has drawn, where the keyboard is.
    ~Pressable();
};

/// Somebody has clicked or pressed a key since the pointer has moved: it lies where it was
/// left, and means nothing.
bool pointer_is_left();
/// Clicks, keys and turns of the wheel since the program has begun: as long as the number
/// stays, nothing has followed.
std::uint64_t acts_so_far();

/// Whether no region around it is disabled either.
bool is_enabled(bool wanted = true);
/// Why nothing here can be used; empty where it can.
std::string_view why_disabled();

/// Somebody types into a field that stands there.
bool field_is_open_in(const ImRect& box);

/// The same in every frame, and different for a second widget with the same label.
ImGuiID widget_id(std::string_view label);

// --- drawing -------------------------------------------------------------------

void draw_text(ImVec2 at, Rgba color, std::string_view shown);
/// In the middle of the height, ending in "…" where the width does; whether all of
/// it is there. `align` 0.5: in the middle, 1: at the right.
bool draw_text_in(const ImRect& box, Rgba color, std::string_view shown, float align = 0);
void fill_box(const ImRect& box, Rgba color, float rounding = theme::rounding);
void draw_frame(const ImRect& box, Rgba color, float rounding = theme::rounding);
/// The sample of a colour, in a frame, or dark ones would be lost.
void draw_swatch(const ImRect& box, Rgba color);
void draw_arrow(ImVec2 middle, Rgba color, ImGuiDir direction = ImGuiDir_Down);
void draw_tick(ImVec2 middle, Rgba color);

/// Shows a text when the pointer rests there.
void tooltip_for(const ImRect& box, std::string_view shown);

}  // namespace quv::ui
