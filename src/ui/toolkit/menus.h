#pragma once

#include <cstddef>
#include <iterator>
#include <optional>
#include <string_view>

#include "ui/toolkit/theme.h"
#include "ui/toolkit/widgets.h"

// Menus and drop-down lists. A menu closes when the user chooses a row or clicks elsewhere. The
// caller lays out the rows only while the menu is open: `if (menu) …`.
namespace quv::ui {

/// A menu, which opens when `open` is true. It stands beside the widget that was laid out last, or
/// at the pointer. A menu beside a widget scrolls to the current choice and takes the keyboard. A
/// menu closes by itself if a frame no longer lays it out.
class Menu {
  public:
    enum class At { Widget, Pointer };
    /// `most_height` is the greatest height of all rows together. With 0, the menu may be as high
    /// as the window.
    Menu(std::string_view id, bool open, At at = At::Widget, float least_width = 0,
         float most_height = 0);
    ~Menu();
    explicit operator bool() const { return shown_; }
    Menu(const Menu&) = delete;
    Menu& operator=(const Menu&) = delete;

  private:
    bool shown_ = false;
};
/// Returns the menu that opens when the user right-clicks the widget that was laid out last.
inline Menu context_menu(std::string_view id) {
    return {id, is_clicked(platform::Button::Right), Menu::At::Pointer};
}

/// If the menu has just opened, scrolls it to the row that was laid out last, and gives this row
/// the keyboard focus. `menu_row` itself calls this for rows that are `checked` or `highlighted`.
void begin_menu_here();

struct MenuRowLook {
    std::string_view shortcut = {};
    bool enabled = true;
    bool checked = false;
    bool highlighted = false;  // looks as if the pointer were on the row
    bool has_mark = true;      // leaves room for a tick, icon or colour, which other rows may have
    std::string_view icon = {};
    std::optional<Rgba> swatch = {};
    std::string_view tooltip = {};
    bool closes = true;  // pressing the row closes the menu
};
bool menu_row(std::string_view label, const MenuRowLook& look = {});

/// A menu row that opens another menu beside it, while the pointer is on the row.
class SubMenu {
  public:
    explicit SubMenu(std::string_view label);
    ~SubMenu();
    explicit operator bool() const { return shown_; }
    SubMenu(const SubMenu&) = delete;
    SubMenu& operator=(const SubMenu&) = delete;

  private:
    bool shown_ = false;
};

struct ChoiceLook {
    float width = 0;  // 0: all the width that is available
    bool enabled = true;
    std::optional<Rgba> swatch = {};
    float line = 0;  // thickness of a sample line before the text; 0: none
    std::string_view tooltip = {};
    float most_height = 0;  // greatest height of the list; 0: as high as the window allows
};
/// A field that shows the current choice and opens a menu. The caller lays out the rows of the
/// menu. Typed letters move the focus to the row that begins with them.
class DropDown {
  public:
    DropDown(std::string_view label, std::string_view chosen, const ChoiceLook& look = {});
    explicit operator bool() const { return bool(menu_); }

  private:
    static bool field_is_pressed(std::string_view label, std::string_view chosen,
                                 const ChoiceLook& look);
    static float box_width();
    Menu menu_;
};

/// Lays out a drop-down list of texts. Returns the index of the row that the user has chosen in
/// this frame.
template <class Rows>
std::optional<std::size_t> choice(std::string_view label, std::string_view chosen, const Rows& rows,
                                  const ChoiceLook& look = {}) {
    std::optional<std::size_t> picked;
    if (const DropDown list(label, chosen, look); list) {
        for (std::size_t i = 0; i < std::size(rows); ++i) {
            if (menu_row(rows[i], {.checked = rows[i] == chosen})) picked = i;
        }
    }
    return picked;
}

/// A button with an arrow beside it, which opens a menu of variants. The caller lays out the rows
/// of this menu: `if (split_button) …`.
class SplitButton {
  public:
    explicit SplitButton(std::string_view label, const ButtonLook& look = {});
    bool pressed() const { return parts_.button; }
    explicit operator bool() const { return bool(menu_); }

  private:
    struct Parts {
        bool button, arrow;
    };
    static Parts lay_out(std::string_view label, const ButtonLook& look);
    Parts parts_;
    Menu menu_;
};

bool menu_is_open();
/// Whether the menu that is being laid out has just opened.
bool menu_opens();
void close_menus();
/// Closes the menu that is being laid out. If it is a submenu, the menu around it closes, too.
void close_menu();
/// Closes the menu in front, which may be a submenu.
void close_top_menu();

/// Whether the click of this frame has closed a menu. The drawing ignores such a click. Everything
/// else reacts to it.
bool click_closes_menu();

}  // namespace quv::ui
