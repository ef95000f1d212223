#include "ui/toolkit/layout.h"

#include <algorithm>
#include <cmath>
#include <string>
#include <unordered_map>
#include <utility>
#include <vector>

#include "ui/toolkit/inside.h"
#include "ui/toolkit/widgets.h"

// Regions are laid out with the sizes that their content had in the last frame.
// What appears with guessed sizes isn't shown before the next one.
namespace quv::ui {
namespace {

/// A region knows only at its end how large its content is.
struct Measure {
    Wish wish;         // of the whole content
    int sharers = 0;   // widgets that take what the others leave
    float soft = 0;    // the width of those that give way
    float labels = 0;  // the longest

    friend bool operator==(const Measure&, const Measure&) = default;
};
std::unordered_map<ImGuiID, Measure> measured, last_measured;
bool guessed = false;

enum class Kind : std::uint8_t { Lines, Line, Wrapped, Cells, Table };

/// One region while it is laid out.
struct Flow {
    Kind kind = Kind::Lines;
    ImGuiID id = 0;
    Wish own;      // sizes that were given
    ImRect place;  // in the region around
    ImVec2 corner, next, reached;
    Size room;  // a height of 0 goes with the content, and so does a width of 0
    float gap = 0;
    float line = 0;  // the height of the line that is being filled
    int columns = 1, column = 0;
    bool loose = false;     // the window becomes as wide as its content
    bool in_table = false;  // where rows come and go while one scrolls
    bool is_form = false;
    FormLook form;
    int regions = 0, widgets = 0;
    Measure before, now;

    void begin_at(ImVec2 at) { corner = next = reached = at; }
    ImRect offer(const Wish& wish) const;
    void accept(const ImRect& taken, const Wish& wish);

    /// What it asks of the region around.
    Wish wish_for(const Wish& content) const {
        Wish wish = content;
        if (own.width > 0) wish = {own.width, wish.height, false, wish.grows};
        if (own.height > 0) wish = {wish.width, own.height, wish.fills, false};
        wish.fills |= own.fills;
        return wish;
    }

  private:
    float share(float room, float used) const {
        return before.sharers > 0 ? std::floor(std::max(room - used, 0.0f) / before.sharers) : 0;
    }
    float width_in_line(const Wish& wish) const {
        const float lacking = before.wish.width - room.width;
        if (lacking <= 0 || loose)
            return wish.width + (wish.fills ? share(room.width, before.wish.width) : 0);
        if (!wish.gives_way || before.soft <= 0) return wish.width;
        return std::round(wish.width * std::max(1 - lacking / before.soft, 0.0f));
    }
    float cell_width() const { return std::floor((room.width - gap * (columns - 1)) / columns); }
    float middle(const Wish& wish) const {
        return std::max(std::floor((line - wish.height) / 2), 0.0f);
    }
};
std::vector<Flow> flows;

ImRect box_at(ImVec2 at, float width, float height) { return {at, {at.x + width, at.y + height}}; }

float width_within(float room, const Wish& wish) {
    return room > 0 && (wish.fills || wish.width > room) ? room : wish.width;
}

ImRect Flow::offer(const Wish& wish) const {
    switch (kind) {
        case Kind::Lines:
            return box_at(next, width_within(room.width, wish),
                          wish.height + (wish.grows ? share(room.height, before.wish.height) : 0));
        case Kind::Line:
            return box_at({next.x, corner.y + (wish.at_top || wish.grows ? 0 : middle(wish))},
                          width_in_line(wish), wish.grows ? line : wish.height);
        case Kind::Wrapped: {
            const float end = corner.x + room.width;
            const bool fits = next.x == corner.x || next.x + wish.width <= end;
            const ImVec2 at = fits ? next : ImVec2(corner.x, next.y + line + 2);
            return box_at({at.x, at.y + middle(wish)},
                          wish.fills ? end - at.x : width_within(room.width, wish), wish.height);
        }
        case Kind::Cells:
            return box_at({corner.x + static_cast<float>(column) * (cell_width() + gap), next.y},
                          width_within(cell_width(), wish), wish.height);
        case Kind::Table:
            break;
    }
    ImGui::TableSetColumnIndex(column);
    const ImVec2 at = ImGui::GetCursorScreenPos();
    return box_at({at.x, at.y + middle(wish)}, width_within(ImGui::GetContentRegionAvail().x, wish),
                  wish.height);
}

void Flow::accept(const ImRect& taken, const Wish& wish) {
    Wish& all = now.wish;
    const float before_it = widgets++ > 0 ? gap : 0;
    reached = {std::max(reached.x, taken.Max.x), std::max(reached.y, taken.Max.y)};
    all.fills |= wish.fills;
    all.grows |= wish.grows;
    switch (kind) {
        case Kind::Lines:
            next.y = taken.Max.y + gap;
            all.width = std::max(all.width, wish.width);
            all.height += before_it + wish.height;
            now.sharers += wish.grows;
            break;
        case Kind::Line:
            next.x = taken.Max.x + gap;
            all.width += before_it + wish.width;
            all.height = std::max(all.height, wish.height);
            now.sharers += wish.fills;
            if (wish.gives_way) now.soft += wish.width;
            break;
        case Kind::Wrapped:
            next = {taken.Max.x + gap, taken.Min.y - middle(wish)};
            all.height = next.y + line - corner.y;
            all.fills = true;
            break;
        case Kind::Cells:
            all.width = std::max(all.width, (wish.width + gap) * static_cast<float>(columns) - gap);
            line = std::max(line, taken.GetHeight());
            all.height = next.y + line - corner.y;
            if (++column < columns) break;
            column = 0;
            next.y += std::exchange(line, 0.0f) + gap;
            break;
        case Kind::Table:
            ++column;
            break;
    }
}

void recall(Flow& flow) {
    const auto found = last_measured.find(flow.id);
    if (found != last_measured.end()) {
        flow.before = found->second;
    } else {
        guessed |= !flow.in_table;
    }
}

/// What has been laid out with other sizes than it has now is laid out once more.
void keep(const Flow& done) {
    measured[done.id] = done.now;
    if (done.now != done.before) repaint_in(0);
}

/// The label of a field in a form; what is left for the field.
ImRect beside_label(Flow& form, ImRect place, std::string_view label, bool enabled) {
    constexpr float between = 12;
    form.now.labels = std::max(form.now.labels, text_extent(label).width + between);
    float width = form.form.labels > 0 ? form.form.labels : form.before.labels;
    if (form.room.width > 0) width = std::min(width, std::floor(form.room.width * 0.6f));
    const float height = std::min(place.GetHeight(), theme::row_height);
    const ImRect beside = box_at(place.Min, width - between / 2, height);
    const bool whole = draw_text_in(beside, enabled ? theme::muted : theme::disabled, label);
    if (!whole) tooltip_for(beside, label);
    place.Min.x += width;
    if (form.form.fields > 0) place.Max.x = std::min(place.Max.x, place.Min.x + form.form.fields);
    return place;
}

/// A region is the next widget of the one around it.
Flow& begin_flow(Flow flow, std::string_view label = {}) {
    Flow& around = flows.back();
    flow.id = ImHashData(&around.regions, sizeof around.regions, around.id);
    ++around.regions;
    flow.loose = around.loose;
    flow.in_table = around.in_table;
    if (around.kind == Kind::Table) flow.own.height = around.line;
    recall(flow);
    Wish wish = flow.wish_for(flow.before.wish);
    wish.at_top = flow.kind != Kind::Line;
    if (around.kind != Kind::Line && flow.own.width <= 0) wish.fills = true;
    flow.place = around.offer(wish);
    ImRect inside = flow.place;
    if (around.is_form && !label.empty())
        inside = beside_label(around, inside, label, is_enabled());
    flow.begin_at(inside.Min);
    flow.room = {inside.GetWidth(), wish.grows ? inside.GetHeight() : 0};
    if (flow.kind == Kind::Line) flow.line = inside.GetHeight();
    flows.push_back(std::move(flow));
    return flows.back();
}

void end_flow() {
    const Flow done = std::move(flows.back());
    flows.pop_back();
    keep(done);
    const Wish wish = done.wish_for(done.now.wish);
    ImRect taken(done.place.Min, done.reached);
    if (wish.fills || done.own.width > 0) taken.Max.x = done.place.Max.x;
    if (wish.grows || done.own.height > 0) taken.Max.y = done.place.Max.y;
    flows.back().accept(taken, wish);
}

std::vector<std::string> reasons;  // of the disabled regions around

}  // namespace

// --- for the widgets -----------------------------------------------------------

ImRect place_widget(const Wish& wish) {
    Flow& flow = flows.back();
    const ImRect place = flow.offer(wish);
    flow.accept(place, wish);
    ImGui::GetCurrentWindow()->DC.CursorPos = place.Min;
    return place;
}

ImRect place_field(std::string_view label, const Wish& wish, bool enabled) {
    if (!flows.back().is_form) return place_widget(wish);
    Wish with_label = wish;
    with_label.width += flows.back().before.labels;
    with_label.fills = true;
    const ImRect place = place_widget(with_label);
    ImRect field = beside_label(flows.back(), place, label, enabled);
    if (!wish.fills) field.Max.x = std::min(field.Max.x, field.Min.x + wish.width);
    ImGui::GetCurrentWindow()->DC.CursorPos = field.Min;
    return field;
}

float wrap_width() {
    const Flow& flow = flows.back();
    return flow.kind == Kind::Lines && !flow.loose ? flow.room.width : 0;
}

bool in_table() { return flows.back().in_table; }
float widget_height() { return in_table() ? theme::cell_height : theme::row_height; }
bool label_is_beside() { return flows.back().is_form; }

void begin_places(Size room, float gap) {
    Flow flow{
        .id = ImGui::GetCurrentWindow()->ID, .room = room, .gap = gap, .loose = room.width <= 0};
    recall(flow);
    if (flow.loose) flow.room.width = flow.before.wish.width;
    flow.begin_at(ImGui::GetCursorScreenPos());
    flows.push_back(std::move(flow));
}

void begin_line(float height, float gap) {
    begin_places({}, gap);
    flows.back().kind = Kind::Line;
    flows.back().line = height;
}

void end_places() {
    keep(flows.back());
    flows.pop_back();
}

void begin_table_row(ImGuiID row, float height) {
    flows.push_back({.kind = Kind::Table, .id = row, .line = height, .in_table = true});
}
void end_table_row() { flows.pop_back(); }

bool is_still_settling() { return guessed; }

void forget_places() {
    guessed = false;
    last_measured = std::exchange(measured, {});
}

bool is_enabled(bool wanted) { return wanted && reasons.empty(); }
std::string_view why_disabled() { return reasons.empty() ? std::string_view() : reasons.back(); }

// --- the regions ---------------------------------------------------------------

Row::Row(const RowLook& look) {
    Flow& flow = begin_flow({.kind = look.wraps ? Kind::Wrapped : Kind::Line,
                             .own = {.height = look.height},
                             .gap = look.gap,
                             .line = look.wraps ? theme::row_height : 0},
                            look.label);
    if (look.fill) fill_box(flow.place, look.fill);
    flow.next.x += look.margin;
    flow.room.width -= 2 * look.margin;
}
Row::~Row() { end_flow(); }

Column::Column(const ColumnLook& look) {
    begin_flow({.own = {.width = look.width, .fills = look.width <= 0}, .gap = look.gap});
}
Column::~Column() { end_flow(); }

Grid::Grid(int columns, float gap) {
    begin_flow({.kind = Kind::Cells, .own = {.fills = true}, .gap = gap, .columns = columns});
}
Grid::~Grid() { end_flow(); }

Form::Form(const FormLook& look) {
    begin_flow({.own = {.fills = true}, .gap = look.gap, .is_form = true, .form = look});
}
Form::~Form() { end_flow(); }

Section::Section(std::string_view title, bool open_at_first) {
    const ImRect place = place_widget({text_extent(title).width + 30, theme::row_height, true});
    const Pressable part(title, place);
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
    ImGui::PushOverrideID(part.id);
}
Section::~Section() { ImGui::PopID(); }

void gap(float size) {
    Flow& flow = flows.back();
    const bool across = flow.kind == Kind::Line || flow.kind == Kind::Wrapped;
    (across ? flow.next.x : flow.next.y) += size;
    (across ? flow.now.wish.width : flow.now.wish.height) += size;
}

void spring() {
    const bool across = flows.back().kind == Kind::Line;
    place_widget({.fills = across, .grows = !across});
}

void separator() {
    if (ImGui::GetCurrentWindow()->SkipItems) return;
    const ImRect place = place_widget({.height = 7, .fills = true});
    ImGui::ItemSize(place.GetSize());
    const float y = place.Min.y + 3;
    fill_box({{place.Min.x, y}, {place.Max.x, y + 1}}, theme::separator, 0);
}

Scope::Scope(std::uint64_t what) {
    ImGui::PushOverrideID(
        ImHashData(&what, sizeof what, ImGui::GetCurrentWindow()->IDStack.back()));
}
Scope::Scope(std::string_view what) {
    ImGui::PushOverrideID(
        ImHashData(what.data(), what.size(), ImGui::GetCurrentWindow()->IDStack.back()));
}
Scope::~Scope() { ImGui::PopID(); }

Disabled::Disabled(bool disabled, std::string_view why) : disabled_(disabled) {
    if (disabled) reasons.emplace_back(why);
}
Disabled::~Disabled() {
    if (disabled_) reasons.pop_back();
}

}  // namespace quv::ui
