#pragma once

#include <cstddef>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "platform/window.h"
#include "ui/toolkit/menus.h"

namespace quv::ui {

struct TableColumn {
    std::string_view title;
    float width = 0;     // initial width; 0: the column shares the width that other columns leave
    float least = 40;    // least width of a column that shares the remaining width
    bool fixed = false;  // the user can't drag the column wider
    bool sorts = false;  // a click on the title sorts by this column
};
struct TableSorting {
    std::size_t column = 0;
    bool descending = false;
};
struct TableLook {
    float height = 0;  // 0: the remaining height of the window
    float row_height = 24;
    bool titles = true;
    TableSorting* sorting = nullptr;  // the current sort order, which a click on a title changes
    std::vector<std::size_t>* chosen = nullptr;  // the chosen items; null: none can be chosen
    /// The item at which a choice with Shift begins. If this is null, only one row can be chosen.
    std::size_t* range_anchor = nullptr;
    bool menu_chooses = true;  // a right click chooses the row, and then opens its menu
    /// An item that the table has to show. The table scrolls to this item whenever it is another
    /// one than in the last frame.
    std::optional<std::size_t> in_sight = {};
};

/// A table of any length, of which only the rows in view are laid out. The caller passes the
/// numbers of the items in the order in which the table shows them. Each widget, or each `Row`,
/// takes one cell:
///
///     DataTable table("layers", columns, listed, {.chosen = &chosen});
///     while (const auto layer = table.next()) {
///         text(layers[*layer].name);
///         toggle("On", layers[*layer].on);
///         if (const Menu menu = table.row_menu(); menu) …
///     }
class DataTable {
  public:
    DataTable(std::string_view id, std::span<const TableColumn> columns,
              std::span<const std::size_t> items, const TableLook& look = {});
    ~DataTable();
    DataTable(const DataTable&) = delete;
    DataTable& operator=(const DataTable&) = delete;

    /// Ends the current row and begins the next one. Returns the item of the new row, or nothing
    /// after the last.
    std::optional<std::size_t> next();

    /// Lays out a cell with the name of the item. The name becomes a field if `renamed` is this
    /// item, or if the user clicks the name while only this row is chosen. Returns whether the user
    /// has changed the name.
    bool name(std::string_view label, std::string& name, std::optional<std::size_t>& renamed,
              bool can_change = true);

    // --- after the cells of a row ---
    /// Whether the user has double-clicked the row outside of its widgets, or pressed Enter on it.
    bool pressed_twice() const;
    /// Returns the menu that a right click on the row opens.
    Menu row_menu();

  private:
    struct State;
    void lay_out_titles(std::span<const TableColumn> columns);
    void bring_into_sight(std::optional<std::size_t> item);
    void find_rows();
    int next_shown(int from) const;
    void skip_to(int row);
    void begin_row(std::size_t item);
    bool take_clicks();
    void choose(platform::Modifiers held);
    bool show_choice(bool hovered);
    bool name_is_pressed(std::string_view label);
    void note_slow_click() const;
    bool is_opened_slowly() const;
    void end_row();

    std::span<const std::size_t> items_;
    TableLook look_;
    std::unique_ptr<State> state_;
};

/// Changes which items are chosen when the user clicks `item`. A plain click chooses this item
/// alone. With Ctrl, the item is added or removed. With Shift, all items from `range_anchor` to
/// `item` are chosen. `range_anchor` is the item that was last chosen without Shift.
void choose_item(std::vector<std::size_t>& chosen, std::size_t& range_anchor,
                 std::span<const std::size_t> items, std::size_t item, platform::Modifiers held);

}  // namespace quv::ui
