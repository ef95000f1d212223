#pragma once

#include <cstdint>
#include <string_view>

#include "ui/toolkit/theme.h"

// Arranges widgets. By default, widgets stand one below the other, and fields take the whole width.
// A `Row`, `Column`, `Grid` or `Form` arranges the widgets that are laid out while its object
// exists. These objects can be nested: a row may contain a column.
//
//     const Row row;
//     button("Select all");
//     button("Clear all");
namespace quv::ui {

/// The options of a `Row`, which places widgets side by side and centres them vertically. Fields
/// share the width that the other widgets leave.
struct RowLook {
    std::string_view label = {};  // in a form: shown to the left, like the label of a field
    float height = 0;             // 0: as high as the highest widget
    float gap = 8;
    float margin = 0;    // left and right of the widgets
    Rgba fill = 0;       // background colour; 0: none
    bool wraps = false;  // widgets that don't fit go on another line
};
class Row {
  public:
    explicit Row(const RowLook& look = {});
    ~Row();
    Row(const Row&) = delete;
    Row& operator=(const Row&) = delete;
};

/// The options of a `Column`, a part of a row in which widgets stand one below the other.
struct ColumnLook {
    float width = 0;  // 0: shares the width that the other widgets leave
    float gap = 6;
    bool dense = false;  // makes widgets as low as in a table
};
class Column {
  public:
    explicit Column(const ColumnLook& look = {});
    ~Column();
    Column(const Column&) = delete;
    Column& operator=(const Column&) = delete;
};

/// Places widgets in cells of equal width, row by row. A `Row` inside the grid takes one cell.
class Grid {
  public:
    explicit Grid(int columns, float gap = 8);
    ~Grid();
    Grid(const Grid&) = delete;
    Grid& operator=(const Grid&) = delete;
};

/// The options of a `Form`, which shows the labels of fields, choices and toggles in a column of
/// their own. A widget without a label takes the whole width.
struct FormLook {
    float labels = 0;  // least width of the label column; long labels make it wider
    float fields = 0;  // greatest width of a field; 0: no limit
    float gap = 6;
};
class Form {
  public:
    explicit Form(const FormLook& look = {});
    ~Form();
    Form(const Form&) = delete;
    Form& operator=(const Form&) = delete;
};

/// A title that the user can open and close. The caller lays out the content below the title only
/// while it is open: `if (section) …`.
class Section {
  public:
    explicit Section(std::string_view title, bool open_at_first = true);
    ~Section();
    explicit operator bool() const { return open_; }
    Section(const Section&) = delete;
    Section& operator=(const Section&) = delete;

  private:
    bool open_;
};

/// Leaves extra room before the next widget.
void gap(float size = 6);
/// Moves the next widgets to the other end of the row, or to the lower end of a window with a fixed
/// height.
void spring();
/// Returns whether a row of this height would be out of view. If so, leaves empty space for the
/// row, and the caller skips it. This keeps long lists fast.
bool skip_if_out_of_view(float height);
/// Draws a horizontal line between two widgets or, in a row, a vertical line.
void separator();
inline constexpr float separator_width = 7;

/// Gives widgets a separate state for each thing that they show, such as a layer or a file. `what`
/// identifies the thing whose widgets are laid out while this object exists. For example, if `what`
/// is the id of a layer, a field doesn't show what the user has typed for another layer.
class Scope {
  public:
    explicit Scope(std::uint64_t what);
    explicit Scope(std::string_view what);
    ~Scope();
    Scope(const Scope&) = delete;
    Scope& operator=(const Scope&) = delete;
};

/// If `disabled` is true, disables all widgets that are laid out while this object exists. Their
/// tooltips then say `why`.
class Disabled {
  public:
    explicit Disabled(bool disabled, std::string_view why = {});
    ~Disabled();
    Disabled(const Disabled&) = delete;
    Disabled& operator=(const Disabled&) = delete;

  private:
    bool disabled_;
};

}  // namespace quv::ui
