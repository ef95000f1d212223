#pragma once

#include <imgui.h>

#include <string_view>

#include "app/view/view.h"
#include "ui/toolkit/theme.h"

struct ImGuiWindow;

// The regions in which widgets stand. Each is an object that lasts for as long
// as its content is laid out.
namespace quv::ui {

/// A fixed part of the program's window.
class Panel {
  public:
    struct Look {
        ImU32 fill = theme::panel;
        ImVec2 margins{8, 4};
    };
    Panel(std::string_view id, const ScreenRect& place, const Look& look);
    ~Panel();
    Panel(const Panel&) = delete;
    Panel& operator=(const Panel&) = delete;
};

/// A small window over the canvas, as high as its content.
class FloatingWindow {
  public:
    struct Look {
        ImVec2 place{0, 0};
        ImVec2 pivot{0,
                     0};  // which part of the window stands there; (0.5, 1) is below, in the middle
        float width = 0;  // 0: as the content needs
        ImU32 fill = theme::panel;
        ImVec2 margins{10, 8};
        bool movable = false;
        bool only_looks = false;  // clicks go to what lies behind
    };
    FloatingWindow(std::string_view id, const Look& look);
    ~FloatingWindow();
    FloatingWindow(const FloatingWindow&) = delete;
    FloatingWindow& operator=(const FloatingWindow&) = delete;
};

/// A part of a window that scrolls. With `follow` it stays at its end while text
/// is added there.
class ScrollArea {
  public:
    ScrollArea(std::string_view id, ImVec2 size, bool follow = false);
    ~ScrollArea();
    ScrollArea(const ScrollArea&) = delete;
    ScrollArea& operator=(const ScrollArea&) = delete;

  private:
    bool follow_;
};

/// A dialog in the middle of the window: everything behind it is out of reach.
/// It is there for as long as it is laid out; the last one is in front.
class Modal {
  public:
    explicit Modal(std::string_view title, float width = 0);
    ~Modal();
    Modal(const Modal&) = delete;
    Modal& operator=(const Modal&) = delete;
};

/// Rows that open once `open` has been true and close when one is chosen or the
/// user clicks elsewhere. Opens beside the widget before it, or at the pointer.
class Menu {
  public:
    enum class At { Widget, Pointer };
    Menu(std::string_view id, bool open, At at = At::Widget);
    ~Menu();
    explicit operator bool() const { return shown_; }
    Menu(const Menu&) = delete;
    Menu& operator=(const Menu&) = delete;

  private:
    bool shown_;
};

bool menu_is_open();
void close_menus();

/// In the window of the dialog in front.
bool in_top_modal();
bool modal_is_open();

// --- for the frame ---------------------------------------------------------

void forget_windows();  // a new frame begins
/// Dialogs over everything, their menus over them.
void put_windows_in_order();
/// What lies between the dialog in front and everything else; null without one.
const ImGuiWindow* top_shade();

}  // namespace quv::ui
