#pragma once

#include <cstddef>
#include <iterator>
#include <optional>
#include <string_view>

#include "ui/toolkit/theme.h"
#include "ui/toolkit/widgets.h"

// Rows that open and close again with a choice, or with a click elsewhere. One
// lays them out `if (menu)`.
namespace quv::ui {

/// Opens once `open` has been true, beside the widget before it or at the pointer. Beside a
/// widget it begins at the present choice, and has the keyboard. It closes when nobody lays
/// it out any more.
class Menu {
  public:
    enum class At { Widget, Pointer };
    /// `most_height` is that of its content; 0: as the window has room.
    Menu(std::string_view id, bool open, At at = At::Widget, float least_width = 0,
         float most_height = 0);
    ~Menu();
    explicit operator bool() const { return shown_; }
    Menu(const Menu&) = delete;
    Menu& operator=(const Menu&) = delete;

  private:
    bool shown_ = false;
};
/// The menu that a right click on the widget before it opens.
inline Menu context_menu(std::string_view id) {
    return {id, is_clicked(platform::Button::Right), Menu::At::Pointer};
}

/// A menu that opens shows the widget before, and its keys go on from there. Rows that are
/// `checked` or `highlighted` say so themselves.
void begin_menu_here();

struct MenuRowLook {
    std::string_view shortcut = {};
    bool enabled = true;
    bool checked = false;
    bool highlighted = false;  // by the keyboard
    bool has_mark = true;      // room for a tick, an icon or a colour, as the rows around
    std::string_view icon = {};
    std::optional<Rgba> swatch = {};
    std::string_view tooltip = {};
    bool closes = true;  // the menu; else one may press several
};
bool menu_row(std::string_view label, const MenuRowLook& look = {});

/// A row that opens a menu of its own beside it, while the pointer is there.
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
    float width = 0;  // 0: as its place
    bool enabled = true;
    std::optional<Rgba> swatch = {};
    float line = 0;  // the sample of one before the text, so thick
    std::string_view tooltip = {};
    float most_height = 0;  // of the list; 0: as the window has room
};
/// A field that shows what is chosen and opens a menu of one's own. What is typed while that is
/// open leads to its rows.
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

/// One of several texts; the row that was chosen in this frame.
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

/// A button with an arrow beside it that opens a menu of its variants.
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
/// The one that is laid out now does so for the first time.
bool menu_opens();
void close_menus();
/// Only the one that is laid out now.
void close_menu();
/// … the one in front.
void close_top_menu();

/// The click of this frame has closed a menu. Elsewhere than over a drawing it does what it
/// hits all the same.
bool click_closes_menu();

}  // namespace quv::ui
