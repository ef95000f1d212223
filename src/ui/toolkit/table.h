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
    float width = 0;     // at first; 0: shares what the others leave
    float least = 40;    // of a column that shares
    bool fixed = false;  // can't be dragged wider
    bool sorts = false;  // a click on its title does
};
struct TableSorting {
    std::size_t column = 0;
    bool descending = false;
};
struct TableLook {
    float height = 0;  // 0: what is left of the window
    float row_height = 24;
    bool titles = true;
    TableSorting* sorting = nullptr;             // shown, and changed by the titles
    std::vector<std::size_t>* chosen = nullptr;  // items
    std::size_t* run_begin = nullptr;            // see choose_item; none: one is chosen alone
    bool menu_chooses = true;                    // a right click first chooses its row
    std::optional<std::size_t> in_sight = {};    // scrolls to this item when it is another
};

/// A table of any length: only the rows that can be seen are laid out. The caller
/// says which items stand in it, in their order; each widget (or Row) is a cell.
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

    /// The item of the next row; the row before it ends.
    std::optional<std::size_t> next();

    /// A cell with a name. A second click on the only chosen row, or whoever sets
    /// `renamed` to the item, makes it a field. Whether somebody has changed it.
    bool name(std::string_view label, std::string& name, std::optional<std::size_t>& renamed,
              bool can_change = true);

    // --- after the cells of a row ---
    /// On no widget of the row.
    bool pressed_twice() const;
    /// Opens with a right click.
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

/// What a click on an item does to the chosen ones: alone it takes their place, with
/// Ctrl it joins or leaves them, with Shift all from `run_begin` to it are chosen. That is
/// the item which was last chosen without Shift.
void choose_item(std::vector<std::size_t>& chosen, std::size_t& run_begin,
                 std::span<const std::size_t> items, std::size_t item, platform::Modifiers held);

}  // namespace quv::ui
