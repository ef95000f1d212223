#pragma once

#include <imgui.h>
#include <imgui_internal.h>

#include <cstdint>
#include <string_view>

#include "ui/toolkit/theme.h"

// Finds a place for each widget: its rectangle on the screen. The regions of layout.h, such as rows
// and forms, get a place like a widget, and divide it among the widgets inside.
namespace quv::ui {

/// The size that a widget asks for: a least size, and whether the widget also takes the width
/// (`fills`) or the height (`grows`) that other widgets leave.
struct SizeRequest {
    float width = 0, height = 0;
    bool fills = false, grows = false;
    bool gives_way = false;  // gets narrower in a row that is too long
    bool at_top = false;     // stands at the top of a row, not in the middle

    friend bool operator==(const SizeRequest&, const SizeRequest&) = default;
};

/// Returns the rectangle of the next widget.
ImRect place_widget(const SizeRequest& request);
/// Returns the rectangle of the next field. In a form, also draws the label to the left of the
/// field.
ImRect place_field(std::string_view label, const SizeRequest& request, bool enabled = true);
/// Leaves `size` screen points of empty space before the next widget. `leave_rest` leaves all the
/// space that the other widgets don't need.
void leave_gap(float size);
void leave_rest();

struct Region {
    enum Kind : std::uint8_t {
        Column,   // widgets stand one below the other
        Row,      // widgets stand side by side
        Wrapped,  // widgets stand side by side, and continue below when the width is used up
        Cells,
        TableRow,  // widgets stand in the columns of a Dear ImGui table
    } kind = Column;
    SizeRequest own = {};  // fixed sizes of the region; 0: as its content needs
    float gap = 0;
    float margin = 0;  // left and right of the content
    int columns = 1;
    bool dense = false;  // the widgets in the region are less high than usual, as in a table
    bool is_form = false;
    float labels = 0;             // in a form: the least width of the label column
    float fields = 0;             // in a form: the greatest width of a field; 0: no limit
    std::string_view label = {};  // in a form: the text to the left of the region
};
/// Begins a region inside the current one. Returns the rectangle of the new region.
ImRect begin_region(const Region& region);
void end_region();
/// Returns whether a region of this height would be out of view. If so, leaves empty space for it.
bool leave_hidden_region(float height);

/// Begins to lay out a window, or a part of a window that scrolls. `room` is the size for the
/// widgets. With a height of 0, the window is as high as its content. With a width of 0, it is as
/// wide as its content, but at least `least_width`.
void begin_places(Size room, float gap, float least_width = 0);
/// Begins to lay out widgets side by side, such as tabs. Together they may be wider than the
/// window, which then scrolls.
void begin_row(float height, float gap);
/// Ends the layout that `begin_places` or `begin_row` has begun. Returns the size of all its
/// widgets together.
Size end_places();
/// Keeps this frame from being drawn. Called for a window that gets its right size only in the next
/// frame.
void hide_first_size();
/// Begins a table row. Each widget takes the next column of the Dear ImGui table.
void begin_table_row(ImGuiID row, float height, bool chosen = false);
void end_table_row();

/// Returns the width at which the next text wraps; 0 if it doesn't wrap.
float wrap_width();
bool in_table();
/// Whether the next widget stands in a chosen row of a table, which is filled with the accent
/// colour.
bool in_chosen_row();
/// Returns the usual height of the next widget, which is lower in a table.
float widget_height();
/// Returns the height of the row in which the next widget stands; 0 if it doesn't stand in a row.
float row_height();
/// Returns the width that a form has for the next field beside its labels; 0 if there is no limit.
float field_width();
/// Whether the next widget stands in a form, which shows its label to the left.
bool label_is_beside();

void forget_places();  // called when a frame begins, before widgets are placed

}  // namespace quv::ui
