#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

#include "app/view/view.h"
#include "ui/toolkit/theme.h"

struct ImGuiWindow;

// The windows in which widgets stand. While the object of a window exists, all widgets are laid out
// in this window.
namespace quv::ui {

/// A fixed area of the program's window, such as the ribbon.
class Panel {
  public:
    struct Look {
        Rgba fill = theme::panel;
        Size margins{8, 4};
    };
    Panel(std::string_view id, const ScreenRect& place, const Look& look);
    ~Panel();
    /// Lets the user drag the left edge of the panel. `width` becomes the distance from this edge
    /// to `right`.
    void let_drag_left_edge(float& width, float right, float least, float most) const;
    Panel(const Panel&) = delete;
    Panel& operator=(const Panel&) = delete;
};

/// Returns the id of a panel. The widgets in the panel have this id as `Widget::window`.
std::uint32_t panel_window(std::string_view id);

/// A small window over the drawing. It is as large as its content, or has a size that the user can
/// change by dragging its edges.
class FloatingWindow {
  public:
    struct Look {
        ScreenPoint place = {};
        /// The point of the window that is put at `place`: (0, 0) is the upper left corner of the
        /// window, and (0.5, 1) is the middle of its lower edge.
        ScreenPoint pivot = {};
        float width = 0;  // 0: as wide as the content needs
        Size size = {};   // size when the window opens; 0: as its content needs
        Size least{240, 160};
        Rgba fill = theme::panel;
        Size margins{10, 8};
        bool movable = false;  // the user can drag the window by any part without widgets
        bool stays = false;    // opens again where the user has left it, in the same size
        float least_y = 0;     // the window moves down if its upper edge lies above this
        /// Until the user moves or resizes the window, it stands at `place` and is as high as its
        /// content. After that, it stays where the user has put it, but always within this area.
        std::optional<ScreenRect> within = {};
        float most_height = 0;  // greatest height until the user resizes the window; 0: no limit
        bool ignores_input = false;    // clicks go to what lies behind the window
        bool on_top = false;           // stays in front of the other windows
        std::string_view behind = {};  // name of the window behind which this one opens
    };
    FloatingWindow(std::string_view id, const Look& look);
    ~FloatingWindow();
    /// Returns where the window stands now.
    ScreenRect place() const;
    FloatingWindow(const FloatingWindow&) = delete;
    FloatingWindow& operator=(const FloatingWindow&) = delete;
};

/// After each click, sets `here` to whether the click has hit the window that is being laid out, or
/// one of its menus. Clicks in dialogs don't count.
void track_last_click(bool& here);

/// The options of a `ScrollArea`, a part of a window that scrolls.
struct ScrollLook {
    float height = 0;  // 0: the remaining height of the window
    Rgba fill = 0;
    float gap = 6;        // between two widgets
    bool follow = false;  // if scrolled to its end, stays there while text is added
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

/// The options of a `Modal`, a dialog in front of all other windows. The user can't reach these
/// windows until the dialog is closed. The dialog stays open while every frame lays it out, and
/// closes with the first frame that doesn't. Of several dialogs, the one that is laid out last is
/// in front.
struct ModalLook {
    float opacity = 1;
    float top = 0;        // y of the upper edge; 0: in the middle of the screen
    bool darkens = true;  // darkens what lies behind the dialog
    /// The dialog opens without the user's doing. Clicks in its first second have no effect,
    /// because they were meant for something that the dialog now covers.
    bool comes_unasked = false;
};
class Modal {
  public:
    /// `width` is the width of the content, without the margins.
    explicit Modal(std::string_view title, float width = 380, const ModalLook& look = {});
    ~Modal();
    /// Whether the user has clicked beside the dialog.
    bool clicked_beside() const;
    Modal(const Modal&) = delete;
    Modal& operator=(const Modal&) = delete;
};

/// Whether the next widget stands in the dialog in front.
bool in_top_modal();
bool modal_is_open();

/// Notes whether the dialog that is laid out next has just opened. A new dialog doesn't take over
/// the keyboard focus and the double clicks of an earlier dialog with the same title.
void begin_dialog(bool is_new);
/// Returns how many dialogs have opened since the program began.
std::uint64_t dialogs_so_far();

// --- for the frame ---------------------------------------------------------

void forget_windows();  // called when a frame begins, before dialogs are laid out
/// Puts dialogs in front of all other windows, and menus in front of dialogs.
void put_windows_in_order();
/// Returns the window that covers everything behind the front dialog, and usually darkens it.
/// Returns null if no dialog is open.
const ImGuiWindow* top_shade();
std::uint32_t top_modal_id();
bool top_modal_takes_clicks();

}  // namespace quv::ui
