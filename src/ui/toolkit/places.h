#pragma once

#include <imgui.h>
#include <imgui_internal.h>

#include <cstdint>
#include <string_view>

#include "ui/toolkit/theme.h"

// Finds a place for every widget, and for the regions of layout.h, which stand like
// widgets in each other.
namespace quv::ui {

/// What somebody would like: a least size, and whether to take what others leave of
/// the width and of the height.
struct SizeRequest {
    float width = 0, height = 0;
    bool fills = false, grows = false;
    bool gives_way = false;  // in a row that is too long
    bool at_top = false;     // of a row, not in its middle

    friend bool operator==(const SizeRequest&, const SizeRequest&) = default;
};

/// The place of the next widget.
ImRect place_widget(const SizeRequest& request);
/// The same for a field: in a form, its label stands to its left.
ImRect place_field(std::string_view label, const SizeRequest& request, bool enabled = true);
/// Leaves some room before the next widget, or all that the others don't need.
void leave_gap(float size);
void leave_rest();

struct Region {
    enum Kind : std::uint8_t {
        Lines,    // one below the other
        Line,     // side by side
        Wrapped,  // side by side, and further below when the width is used up
        Cells,
        TableRow,  // in the columns of the toolkit's own table
    } kind = Lines;
    SizeRequest own = {};  // sizes that don't depend on the content
    float gap = 0;
    float margin = 0;  // at both ends
    int columns = 1;
    bool dense = false;  // with low widgets, as everything in it
    bool is_form = false;
    float labels = 0;             // the least width of their column in a form
    float fields = 0;             // the most of the fields; 0: as the content needs
    std::string_view label = {};  // within a form
};
/// As the next widget of the region around it. Where it stands.
ImRect begin_region(const Region& region);
void end_region();
/// In place of a region of this height that would be out of sight, if it is.
bool leave_hidden_region(float height);

/// The widgets of a window, or of a part that scrolls, begin here. A height of 0
/// goes with the content, as does a width of 0, which is at least as wide as that.
void begin_places(Size room, float gap, float least_width = 0);
/// The same for widgets side by side in a window that may be too narrow for them.
void begin_line(float height, float gap);
/// How large all of them are together.
Size end_places();
/// The window that is laid out finds its size in the next frame: only that one is to be shown.
void hide_first_size();
/// Each widget stands in the next column of the toolkit's table.
void begin_table_row(ImGuiID row, float height, bool chosen = false);
void end_table_row();

/// How wide a text may be before it goes on in another line; 0: as it likes.
float wrap_width();
bool in_table();
/// … in a row of it that is filled, as it is chosen.
bool in_chosen_row();
/// The usual height of a widget there.
float widget_height();
/// Of the row in which widgets stand side by side; 0 elsewhere.
float row_height();
/// … beside the labels of a form; 0 where there is no end.
float field_width();
/// A form shows the labels beside its fields.
bool label_is_beside();

void forget_places();  // a new frame begins

}  // namespace quv::ui
