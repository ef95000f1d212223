#pragma once

#include <cstdint>
#include <string_view>

#include "ui/toolkit/theme.h"

// How widgets stand. By themselves they follow each other downwards, and fields
// are as wide as their place. Each of these regions is an object that lasts for
// as long as its content is laid out, and stands itself like one widget:
//
//     const Row row;
//     button("Select all");
//     button("Clear all");
namespace quv::ui {

/// Side by side, each in the middle of the row's height. Fields share the width
/// that the others leave.
struct RowLook {
    std::string_view label = {};  // in a Form it stands beside the row, like a field's
    float height = 0;             // 0: that of the highest widget
    float gap = 8;
    float margin = 0;    // at both ends
    Rgba fill = 0;       // behind the widgets
    bool wraps = false;  // goes on below when the width is used up
};
class Row {
  public:
    explicit Row(const RowLook& look = {});
    ~Row();
    Row(const Row&) = delete;
    Row& operator=(const Row&) = delete;
};

/// In a row: a part whose widgets follow each other downwards.
struct ColumnLook {
    float width = 0;  // 0: shares what the others leave
    float gap = 6;
    bool dense = false;  // its widgets are as low as in a table
};
class Column {
  public:
    explicit Column(const ColumnLook& look = {});
    ~Column();
    Column(const Column&) = delete;
    Column& operator=(const Column&) = delete;
};

/// Cells of equal width, filled row by row; each widget or Row is a cell.
class Grid {
  public:
    explicit Grid(int columns, float gap = 8);
    ~Grid();
    Grid(const Grid&) = delete;
    Grid& operator=(const Grid&) = delete;
};

/// Shows the labels of fields, choices and toggles in a column of their own.
/// What has no label takes the whole width.
struct FormLook {
    float labels = 0;  // the least width of their column, in which the longest fits
    float fields = 0;  // the widest that a field becomes; 0: as its place
    float gap = 6;
};
class Form {
  public:
    explicit Form(const FormLook& look = {});
    ~Form();
    Form(const Form&) = delete;
    Form& operator=(const Form&) = delete;
};

/// A title that opens and closes what is laid out only `if (section)`.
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

/// Room between two widgets, beside the usual.
void gap(float size = 6);
/// What follows stands at the other end of the row, or of a window with a fixed
/// height.
void spring();
/// In a long list that scrolls: leaves the room of a Row of this height where nobody would see
/// it. Whether it did, so that the row needn't be laid out.
bool leave_unseen(float height);
/// A line between what stands above and below, or in a row between its neighbours.
void separator();
inline constexpr float separator_width = 7;

/// What fields, sections and menus remember holds for one object: with another
/// `what`, everything in this scope begins anew.
class Scope {
  public:
    explicit Scope(std::uint64_t what);
    explicit Scope(std::string_view what);
    ~Scope();
    Scope(const Scope&) = delete;
    Scope& operator=(const Scope&) = delete;
};

/// While `disabled`, nothing in it can be used, and its tooltips say why not.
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
