#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

#include "app/view/view.h"
#include "ui/toolkit/theme.h"

struct ImGuiWindow;

// The windows in which widgets stand. Each is an object that lasts for as long as
// its content is laid out.
namespace quv::ui {

/// A fixed part of the program's window.
class Panel {
  public:
    struct Look {
        Rgba fill = theme::panel;
        Size margins{8, 4};
    };
    Panel(std::string_view id, const ScreenRect& place, const Look& look);
    ~Panel();
    /// The width is counted from the edge up to `right`.
    void let_drag_left_edge(float& width, float right, float least, float most) const;
    Panel(const Panel&) = delete;
    Panel& operator=(const Panel&) = delete;
};

/// As its widgets know it (`Widget::window`).
std::uint32_t panel_window(std::string_view id);

/// A small window over the canvas: as large as its content, or of a size of its
/// own, which can be dragged at its edges.
class FloatingWindow {
  public:
    struct Look {
        ScreenPoint place = {};
        ScreenPoint pivot = {};  // what of it stands there; (0.5, 1): its end, in the middle
        float width = 0;         // 0: as the content needs
        Size size = {};          // of its own, when it appears
        Size least{240, 160};
        Rgba fill = theme::panel;
        Size margins{10, 8};
        bool movable = false;  // by any part that is no widget
        bool stays = false;    // comes back where it was moved to, and as large
        float highest = 0;     // what has appeared above this pushes it down
        /// It follows its place, and its height its content, until somebody has moved or
        /// resized it; then it is kept in here.
        std::optional<ScreenRect> within = {};
        float most_height = 0;         // until somebody has resized it; 0: as its content needs
        bool only_looks = false;       // clicks go to what lies behind
        bool on_top = false;           // stays before the other ones
        std::string_view behind = {};  // appears behind this one
    };
    FloatingWindow(std::string_view id, const Look& look);
    ~FloatingWindow();
    /// Where it stands now.
    ScreenRect place() const;
    FloatingWindow(const FloatingWindow&) = delete;
    FloatingWindow& operator=(const FloatingWindow&) = delete;
};

/// Keeps in `here` whether the last click has hit the window that is laid out, or one of its
/// menus. Dialogs that come and go in between don't count.
void follow_clicks(bool& here);

/// A part of a window that scrolls.
struct ScrollLook {
    float height = 0;  // 0: what is left of the window
    Rgba fill = 0;
    float gap = 6;        // between the widgets
    bool follow = false;  // stays at its end while text is added there
};
class ScrollArea {
  public:
    explicit ScrollArea(std::string_view id, const ScrollLook& look = {});
    ~ScrollArea();
    ScrollArea(const ScrollArea&) = delete;
    ScrollArea& operator=(const ScrollArea&) = delete;

  private:
    bool follow_;
};

/// A dialog in the middle of the window: everything behind it is out of reach.
/// It is there for as long as it is laid out; the last one is in front.
struct ModalLook {
    float opacity = 1;
    float top = 0;        // 0: it stands in the middle
    bool darkens = true;  // what lies behind it
    /// Nobody has asked for it: a click in its first second was meant for what it covers.
    bool comes_unasked = false;
};
class Modal {
  public:
    /// The width is that of its content.
    explicit Modal(std::string_view title, float width = 380, const ModalLook& look = {});
    ~Modal();
    /// A click has hit what lies behind it.
    bool clicked_beside() const;
    Modal(const Modal&) = delete;
    Modal& operator=(const Modal&) = delete;
};

/// In the window of the dialog in front.
bool in_top_modal();
bool modal_is_open();

/// Whether the dialog that is laid out now has just opened. It may follow another one of its
/// kind, in the same place: neither focus nor clicks carry over.
void begin_dialog(bool is_new);
/// That have appeared since the program has begun.
std::uint64_t dialogs_so_far();

// --- for the frame ---------------------------------------------------------

void forget_windows();  // a new frame begins
/// Dialogs over everything, their menus over them.
void put_windows_in_order();
/// What lies between the dialog in front and everything else; null without one.
const ImGuiWindow* top_shade();
std::uint32_t top_modal_id();
bool top_modal_takes_clicks();

}  // namespace quv::ui
