/*
 * Turns the layout objects into pairs of calls: a constructor opens a region or pushes an id or a
 * reason, and the destructor undoes it. Widgets laid out in between depend on that state, so the
 * objects must end in the reverse order of their creation, as local variables do. `Disabled`
 * shares its stack of reasons with `is_enabled` and `why_disabled`.
 */
#include "ui/toolkit/layout.h"

#include <string>
#include <vector>

#include "ui/toolkit/inside.h"
#include "ui/toolkit/widgets.h"

namespace quv::ui {
namespace {

PerToolkit<std::vector<std::string>> reasons;  // the `why` of each `Disabled` that exists now

}  // namespace

// The number of reasons decides, not their text: a `Disabled` with an empty `why` still disables
// widgets.
bool is_enabled(bool wanted) { return wanted && reasons->empty(); }
std::string_view why_disabled() { return reasons->empty() ? std::string_view() : reasons->back(); }

// --- the regions ---------------------------------------------------------------

Row::Row(const RowLook& look) {
    const ImRect place = begin_region({.kind = look.wraps ? Region::Wrapped : Region::Row,
                                       .own = {.height = look.height},
                                       .gap = look.gap,
                                       .margin = look.margin,
                                       .label = look.label});
    // Drawn before the widgets of the row, so that they appear on top of it.
    if (look.fill) fill_box(place, look.fill);
}
Row::~Row() { end_region(); }

Column::Column(const ColumnLook& look) {
    begin_region({.own = {.width = look.width, .fills = look.width <= 0},
                  .gap = look.gap,
                  .dense = look.dense});
}
Column::~Column() { end_region(); }

Grid::Grid(int columns, float gap) {
    begin_region({.kind = Region::Cells, .own = {.fills = true}, .gap = gap, .columns = columns});
}
Grid::~Grid() { end_region(); }

Form::Form(const FormLook& look) {
    begin_region({.own = {.fills = true},
                  .gap = look.gap,
                  .is_form = true,
                  .labels = look.labels,
                  .fields = look.fields});
}
Form::~Form() { end_region(); }

Section::Section(std::string_view title, bool open_at_first) {
    const ImRect place = place_widget({text_extent(title).width + 30, theme::row_height, true});
    const Pressable part(title, place);
    // The window stores the state under the id of the title, and `open_at_first` counts only until
    // a state exists.
    int* open = ImGui::GetStateStorage()->GetIntRef(part.id, open_at_first);
    if (part.pressed) *open = !*open;
    open_ = *open;
    note_widget(Widget::Toggle, title, open_ ? "on" : "off", rect_of(place));
    if (part.visible) {
        fill_box(place, part.hovered ? theme::hovered : theme::selected);
        draw_arrow({place.Min.x + 13, place.GetCenter().y}, theme::muted,
                   open_ ? ImGuiDir_Down : ImGuiDir_Right);
        draw_text_in({{place.Min.x + 26, place.Min.y}, place.Max}, theme::text, title);
    }
    // The destructor pops an id even if the section is closed, so one is pushed in both cases.
    ImGui::PushOverrideID(part.id);
}
Section::~Section() { ImGui::PopID(); }

void gap(float size) { leave_gap(size); }

void spring() { leave_rest(); }

bool skip_if_out_of_view(float height) {
    // While `a_widget_is_wanted` returns true, no row is skipped, not even one that is out of
    // view.
    return !a_widget_is_wanted() && leave_hidden_region(height);
}

void separator() {
    if (ImGui::GetCurrentWindow()->SkipItems) return;
    if (const float height = row_height(); height > 0) {
        const ImRect place = place_widget({.width = separator_width, .height = height});
        ImGui::ItemSize(place.GetSize());
        // Of the width of 7, the line takes 1 and leaves 3 on each side.
        const float x = place.Min.x + 3;
        return fill_box({{x, place.Min.y + 2}, {x + 1, place.Max.y - 2}}, theme::separator, 0);
    }
    const ImRect place = place_widget({.height = separator_width, .fills = true});
    ImGui::ItemSize(place.GetSize());
    const float y = place.Min.y + 3;
    fill_box({{place.Min.x, y}, {place.Max.x, y + 1}}, theme::separator, 0);
}

Scope::Scope(std::uint64_t what) {
    // The hash starts from the id on top of the stack, so the same `what` gives different ids
    // within different outer scopes.
    ImGui::PushOverrideID(
        ImHashData(&what, sizeof what, ImGui::GetCurrentWindow()->IDStack.back()));
}
Scope::Scope(std::string_view what) {
    ImGui::PushOverrideID(
        ImHashData(what.data(), what.size(), ImGui::GetCurrentWindow()->IDStack.back()));
}
Scope::~Scope() { ImGui::PopID(); }

Disabled::Disabled(bool disabled, std::string_view why) : disabled_(disabled) {
    if (disabled) reasons->emplace_back(why);
}
Disabled::~Disabled() {
    if (disabled_) reasons->pop_back();
}

}  // namespace quv::ui
