#include "ui/toolkit/table.h"

#include <algorithm>
#include <utility>

#include "ui/toolkit/fields.h"
#include "ui/toolkit/inside.h"
#include "ui/toolkit/layout.h"

namespace quv::ui {
namespace {

constexpr float cell_margin = 4;
constexpr ImGuiTableFlags table_flags = ImGuiTableFlags_ScrollX | ImGuiTableFlags_ScrollY |
                                        ImGuiTableFlags_PadOuterX | ImGuiTableFlags_NoSavedSettings;
// Lines between the titles show where the user can drag columns wider.
constexpr ImGuiTableFlags with_titles =
    ImGuiTableFlags_Resizable | ImGuiTableFlags_BordersInnerV | ImGuiTableFlags_NoBordersInBody;

/// A click on the name in a row that was already the only chosen one. The click opens a field for
/// the name, but only after the time for a double click has passed. Until then, the pointer has to
/// rest on the row, and the user must not do anything else.
struct SlowClick {
    ImGuiID row = 0;
    double at = 0;
    std::uint64_t acts = 0;
};
PerToolkit<SlowClick> slow_click;

/// Returns the width that all columns need together. A column with a `TableColumn::width` needs its
/// present width, since the user may have dragged it wider. Any other column can shrink to
/// `TableColumn::least`.
float least_width(std::span<const TableColumn> columns, const ImGuiTable* last) {
    const bool is_known = last && last->ColumnsCount == static_cast<int>(columns.size());
    float width = 0;
    for (int i = 0; i < static_cast<int>(columns.size()); ++i) {
        const TableColumn& column = columns[static_cast<std::size_t>(i)];
        const float fixed = is_known ? last->Columns[i].MaxX - last->Columns[i].MinX : column.width;
        width += (column.width > 0 ? fixed : column.least) + 1;
    }
    return width;
}

void set_up(std::span<const TableColumn> columns) {
    for (const TableColumn& column : columns) {
        const ImGuiTableColumnFlags kind = column.width > 0 ? ImGuiTableColumnFlags_WidthFixed
                                                            : ImGuiTableColumnFlags_WidthStretch;
        const ImGuiTableColumnFlags size = column.fixed ? ImGuiTableColumnFlags_NoResize : 0;
        ImGui::TableSetupColumn("", kind | size, std::max(column.width - 2 * cell_margin, 0.0f));
    }
}

}  // namespace

struct DataTable::State {
    ImGuiID id = 0;
    bool shown = false;
    /// The table lays out the rows from `first_shown` to the one before `end_shown`. It also lays
    /// out the row `also_shown`, unless this is -1.
    int first_shown = 0, end_shown = 0, also_shown = -1;
    int row = 0;  // current row; all rows above were laid out or skipped
    std::size_t item = 0;
    ImGuiID row_id = 0;
    ImRect box;
    bool in_row = false;
    bool pressed = false, pressed_right = false;
    bool entered = false;        // the user has pressed Enter on the row
    bool pressed_again = false;  // the user has clicked the row while it was the only chosen one
    int open_row = -1;           // the row whose field is open; -1: none
};

DataTable::DataTable(std::string_view id, std::span<const TableColumn> columns,
                     std::span<const std::size_t> items, const TableLook& look)
    : items_(items), look_(look), state_(std::make_unique<State>()) {
    State& state = *state_;
    constexpr float least = 100;
    const ImRect place = place_widget({.width = 200,
                                       .height = look.height > 0 ? look.height : least,
                                       .fills = true,
                                       .grows = look.height <= 0});
    fill_box(place, theme::field);
    state.id = ImHashData(id.data(), id.size(), ImGui::GetCurrentWindow()->IDStack.back());
    ImGui::PushStyleVar(ImGuiStyleVar_CellPadding, {cell_margin, 0});
    const float room = place.GetWidth() - ImGui::GetStyle().ScrollbarSize;
    const float least_inside = least_width(columns, GImGui->Tables.GetByKey(state.id));
    state.shown = ImGui::BeginTableEx("table", state.id, static_cast<int>(columns.size()),
                                      table_flags | (look.titles ? with_titles : 0),
                                      place.GetSize(), std::max(room, least_inside));
    if (!state.shown) return;
    set_up(columns);
    ImGui::TableSetupScrollFreeze(0, look.titles ? 1 : 0);
    if (look.titles) lay_out_titles(columns);
    bring_into_sight(look.in_sight);
    find_rows();
}

/// Finds the rows to lay out: the rows in view, and a few others, such as the row with the field in
/// which the user types. Lays out all rows if Page Down or End may move the focus to any of them.
void DataTable::find_rows() {
    State& state = *state_;
    const int count = static_cast<int>(items_.size());
    // The row with the open field is always laid out. Otherwise the typed text would be lost.
    state.open_row = state.also_shown = ImGui::GetStateStorage()->GetInt(state.id, -1);
    state.end_shown = count;
    if (a_widget_is_wanted() || keys_lead_far()) return;
    // Also lays out one row above and one below the rows in view, so that Tab can reach them.
    const float top = ImGui::GetScrollY() / look_.row_height;
    const float height = ImGui::GetWindowHeight() / look_.row_height;
    state.first_shown = std::max(static_cast<int>(top) - 1, 0);
    state.end_shown = std::min(static_cast<int>(top + height) + 2, count);
}

/// Returns the first row from `from` on that has to be laid out, or the number of rows if there is
/// none.
int DataTable::next_shown(int from) const {
    const State& state = *state_;
    const int count = static_cast<int>(items_.size());
    const int in_sight = std::max(from, state.first_shown);
    const int next = in_sight < state.end_shown ? in_sight : count;
    return state.also_shown >= from ? std::min(next, state.also_shown) : next;
}

/// Skips the rows before `row`. The table leaves empty space for them.
void DataTable::skip_to(int row) {
    const int skipped = row - std::exchange(state_->row, row);
    if (skipped > 0) ImGui::TableNextRow(0, static_cast<float>(skipped) * look_.row_height);
}

DataTable::~DataTable() {
    if (state_->shown) {
        if (state_->in_row) end_row();
        skip_to(static_cast<int>(items_.size()));
        ImGui::EndTable();
    }
    ImGui::PopStyleVar();
}

void DataTable::lay_out_titles(std::span<const TableColumn> columns) {
    ImGui::TableNextRow(ImGuiTableRowFlags_Headers, look_.row_height);
    begin_table_row(state_->id, look_.row_height);
    for (std::size_t i = 0; i < columns.size(); ++i) {
        const TableColumn& column = columns[i];
        const ImRect box = place_widget({.height = look_.row_height, .fills = true});
        const Pressable part(column.title, box, column.sorts, KeyRole::Title);
        note_widget(column.sorts ? Widget::Button : Widget::Text, column.title, "", rect_of(box));
        if (part.pressed && look_.sorting) {
            const bool again = look_.sorting->column == i;
            *look_.sorting = {i, again && !look_.sorting->descending};
        }
        const Fonted fonted(TextSize::Label);
        draw_text_in(box, part.hovered ? theme::text : theme::muted, column.title);
        tooltip(column.title);
        if (!look_.sorting || look_.sorting->column != i || !column.sorts) continue;
        const float end = box.Min.x + text_extent(column.title, TextSize::Label).width;
        draw_arrow({end + 12, box.GetCenter().y}, theme::text,
                   look_.sorting->descending ? ImGuiDir_Down : ImGuiDir_Up);
    }
    end_table_row();
}

void DataTable::bring_into_sight(std::optional<std::size_t> item) {
    const int wanted = item ? static_cast<int>(*item) + 1 : 0;
    int* last = ImGui::GetStateStorage()->GetIntRef(state_->id + 1);
    if (std::exchange(*last, wanted) == wanted || !item) return;
    const auto row = std::ranges::find(items_, *item) - items_.begin();
    const float top = static_cast<float>(row) * look_.row_height;
    const float room = ImGui::GetWindowHeight() - (look_.titles ? 2 : 1) * look_.row_height;
    const float scroll = ImGui::GetScrollY();
    if (top < scroll || top > scroll + room) ImGui::SetScrollY(std::max(top - room / 2, 0.0f));
}

std::optional<std::size_t> DataTable::next() {
    State& state = *state_;
    if (!state.shown) return {};
    if (state.in_row) end_row();
    skip_to(next_shown(state.row));
    if (state.row == static_cast<int>(items_.size())) {
        state.shown = false;
        ImGui::EndTable();
        return {};
    }
    begin_row(items_[static_cast<std::size_t>(state.row)]);
    return state.item;
}

void DataTable::begin_row(std::size_t item) {
    State& state = *state_;
    state.in_row = true;
    state.entered = false;
    state.item = item;
    state.row_id = ImHashData(&item, sizeof item, state.id);
    ImGui::TableNextRow(0, look_.row_height);
    ImGui::TableSetColumnIndex(0);
    const ImGuiTable& table = *GImGui->CurrentTable;
    state.box = {{table.WorkRect.Min.x, table.RowPosY1},
                 {table.WorkRect.Max.x, table.RowPosY1 + look_.row_height}};
    const bool hovered = take_clicks();
    const bool is_chosen = look_.chosen && show_choice(hovered);
    ImGui::PushOverrideID(state.row_id);
    begin_table_row(state.row_id, look_.row_height, is_chosen);
}

/// Handles clicks on the row outside of its widgets. Returns whether the pointer is over the row.
bool DataTable::take_clicks() {
    State& state = *state_;
    ImGui::TablePushBackgroundChannel();
    ImGui::KeepAliveID(state.row_id);
    const ImGuiID under_pointer = GImGui->HoveredIdPreviousFrame;
    const bool is_free = under_pointer == 0 || under_pointer == state.row_id ||
                         GImGui->ActiveId == state.row_id;  // mouse button is held on the row
    bool hovered = false, held = false;
    state.pressed = is_free && ImGui::ButtonBehavior(state.box, state.row_id, &hovered, &held,
                                                     ImGuiButtonFlags_PressedOnClick);
    if (GImGui->HoveredId == state.row_id) GImGui->HoveredIdAllowOverlap = true;
    if (GImGui->ActiveId == state.row_id) GImGui->ActiveIdAllowOverlap = true;
    ImGui::TablePopBackgroundChannel();
    state.pressed_right = ImGui::IsMouseClicked(1) && ImGui::IsWindowHovered() &&
                          ImGui::IsMouseHoveringRect(state.box.Min, state.box.Max, false);
    return hovered;
}

/// Chooses the row if it was clicked. If the row is chosen, gives it a coloured background. Returns
/// whether the row is chosen.
bool DataTable::show_choice(bool hovered) {
    State& state = *state_;
    std::vector<std::size_t>& chosen = *look_.chosen;
    const auto is_chosen = [&] { return std::ranges::count(chosen, state.item) > 0; };
    state.pressed_again =
        state.pressed && held_keys() == platform::Modifiers() && chosen == std::vector{state.item};
    if (state.pressed) choose(held_keys());
    if (state.pressed_right && look_.menu_chooses && !is_chosen()) choose({});
    const bool chosen_now = is_chosen();
    if (chosen_now) {
        ImGui::TableSetBgColor(ImGuiTableBgTarget_RowBg0, theme::accent_fill);
    } else if (hovered) {
        ImGui::TableSetBgColor(ImGuiTableBgTarget_RowBg0, theme::selected);
    }
    return chosen_now;
}

void DataTable::choose(platform::Modifiers held) {
    if (look_.range_anchor) {
        choose_item(*look_.chosen, *look_.range_anchor, items_, state_->item, held);
    } else {
        *look_.chosen = {state_->item};
    }
}

void DataTable::end_row() {
    State& state = *state_;
    end_table_row();
    ImGui::PopID();
    state.in_row = false;
    const bool is_open = field_is_open_in(state.box);
    if (is_open != (state.open_row == state.row)) {
        state.open_row = is_open ? state.row : -1;
        ImGui::GetStateStorage()->SetInt(state.id, state.open_row);
    }
    ++state.row;
}

bool DataTable::name(std::string_view label, std::string& name, std::optional<std::size_t>& renamed,
                     bool can_change) {
    const State& state = *state_;
    if (can_change && is_opened_slowly()) renamed = state.item;
    if (renamed != state.item) {
        text(name);
        if (can_change) note_slow_click();
        if (name_is_pressed(label) && can_change) renamed = state.item;
        return false;
    }
    const bool was_open = field_is_open_in(state.box);
    const bool changed = field(label, name, {.take_focus = !was_open});
    if (was_open && !field_is_open_in(state.box)) renamed.reset();
    return changed;
}

/// Handles Enter and Space on the name in a row. Enter works like a double click, and Space chooses
/// the row. Returns true if Space is pressed in the only chosen row: a field for the name then
/// opens.
bool DataTable::name_is_pressed(std::string_view label) {
    const ImRect box = GImGui->LastItemData.Rect;
    const bool is_chosen = look_.chosen && std::ranges::count(*look_.chosen, state_->item) > 0;
    const KeyTouch keys =
        key_stop(widget_id(label), box, is_chosen ? KeyRole::MainRow : KeyRole::Row);
    if (keys.focused) draw_key_focus(box);
    if (!keys.pressed) return false;
    state_->entered = keys.by_enter;
    const bool again = !look_.chosen || *look_.chosen == std::vector{state_->item};
    if (!again) choose({});
    return again && !keys.by_enter;
}

void DataTable::note_slow_click() const {
    const State& state = *state_;
    const ImRect& name = GImGui->LastItemData.Rect;
    if (!state.pressed_again || pressed_twice() || !ImGui::IsMouseHoveringRect(name.Min, name.Max))
        return;
    *slow_click = {state.row_id, ImGui::GetTime(), acts_so_far()};
    repaint_in(ImGui::GetIO().MouseDoubleClickTime);
}

bool DataTable::is_opened_slowly() const {
    const State& state = *state_;
    if (slow_click->row != state.row_id) return false;
    const double left = slow_click->at + ImGui::GetIO().MouseDoubleClickTime - ImGui::GetTime();
    const bool still_waits = slow_click->acts == acts_so_far() &&
                             ImGui::IsMouseHoveringRect(state.box.Min, state.box.Max, false);
    if (still_waits && left > 0) {
        repaint_in(left);
        return false;
    }
    *slow_click = {};
    return still_waits;
}

bool DataTable::pressed_twice() const {
    return state_->entered || (state_->pressed && ImGui::IsMouseDoubleClicked(0));
}

Menu DataTable::row_menu() { return {"row", state_->pressed_right, Menu::At::Pointer}; }

void choose_item(std::vector<std::size_t>& chosen, std::size_t& range_anchor,
                 std::span<const std::size_t> items, std::size_t item, platform::Modifiers held) {
    if (held.ctrl && std::erase(chosen, item) > 0) return;
    const auto begin = std::ranges::find(items, range_anchor);
    if (held.shift && !held.ctrl && begin != items.end()) {
        const auto [first, last] = std::minmax({begin, std::ranges::find(items, item)});
        chosen.assign(first, last + 1);
        return;
    }
    if (!held.ctrl) chosen.clear();
    chosen.push_back(item);
    range_anchor = item;
}

}  // namespace quv::ui
