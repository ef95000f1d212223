#include "ui/toolkit/places.h"

#include <algorithm>
#include <cmath>
#include <unordered_map>
#include <utility>
#include <vector>

#include "ui/toolkit/inside.h"
#include "ui/toolkit/widgets.h"

// Finds the rectangle of each widget while the sizes of later widgets are still unknown.
//
// The problem: a widget is drawn as soon as it is laid out, so it needs its rectangle at once. But
// a field that takes the rest of a row has to know how wide the widgets after it are. So each
// region, such as a row, uses the sizes that its widgets had in the last frame.
//
// 1. `begin_region` looks up what the region has measured in the last frame: `OpenRegion::before`.
// 2. `offer` returns the rectangle of the next widget. If the widget takes free space, it gets its
//    share of the space that was free in the last frame.
// 3. `accept` adds the size that the widget has asked for to `OpenRegion::now`.
// 4. `end_region` keeps `now` for the next frame. If `now` differs from `before`, another frame
//    follows at once. If the region is new and has no `before`, this frame is not drawn at all.
//
// Example: a row of 300 points has a field and a button with a gap of 8 points between them. The
// field needs at least 80 points and takes the rest of the row. The button needs 60. In the first
// frame, the field gets 80 points, and the row measures 80 + 8 + 60 = 148. In the second frame, the
// field gets 80 + (300 - 148) = 232.
namespace quv::ui {
namespace {

/// The sizes of a region's widgets, measured while the widgets are laid out.
struct Measure {
    SizeRequest request;         // the room that all widgets need together
    int sharers = 0;             // number of widgets that share the free space
    float shrinkable_width = 0;  // total width of the widgets that can become narrower
    float labels = 0;            // width of the longest label

    friend bool operator==(const Measure&, const Measure&) = default;
};

/// A region while its widgets are laid out.
struct OpenRegion : Region {
    ImGuiID id = 0;
    ImRect place;  // the rectangle of the region
    Size room;     // size for the widgets; a height of 0: as high as they need
    /// `corner` is where the first widget begins, and `next` is where the next widget begins.
    /// `reached` is the lower right end of all widgets so far.
    ImVec2 corner, next, reached;
    float line = 0;  // height of the current line of widgets
    int column = 0;
    /// `regions` counts the regions, such as rows and forms, that were begun inside this region so
    /// far. `widgets` counts everything that was laid out inside it: widgets and regions.
    ImGuiID regions = 0;
    int widgets = 0;
    bool fits_content = false;  // the window becomes as wide as its content
    /// Whether the region is in a table. A frame in which a new region has only a guessed size is
    /// usually not drawn. Regions in a table are an exception, since new ones appear whenever the
    /// table scrolls.
    bool in_table = false;
    bool in_chosen_row = false;
    Measure before, now;

    void begin_at(ImVec2 at) { corner = next = reached = at; }
    /// Returns the rectangle that the next widget would get.
    ImRect offer(const SizeRequest& request) const;
    /// Notes that a widget has taken this rectangle, so that the next widget follows it.
    void accept(const ImRect& taken, const SizeRequest& request);
    /// Returns the size that this region needs in the region around it. `content` is the size that
    /// the widgets inside need together.
    SizeRequest request_for(const SizeRequest& content) const;

  private:
    float share(float room, float used) const;
    float width_in_row(const SizeRequest& request) const;
    float cell_width() const;
    float middle(const SizeRequest& request) const {
        return std::max(std::floor((line - request.height) / 2), 0.0f);
    }
};

struct Places {
    std::unordered_map<ImGuiID, Measure> measured, last_measured;
    bool guessed = false;
    std::vector<OpenRegion> open;
};
PerToolkit<Places> places;

/// Returns the innermost region that is being laid out.
OpenRegion& here() { return places->open.back(); }

ImRect box_at(ImVec2 at, float width, float height) { return {at, {at.x + width, at.y + height}}; }

float width_within(float room, const SizeRequest& request) {
    return room > 0 && (request.fills || request.width > room) ? room : request.width;
}

float OpenRegion::share(float room, float used) const {
    return before.sharers > 0 ? std::floor(std::max(room - used, 0.0f) / before.sharers) : 0;
}

float OpenRegion::width_in_row(const SizeRequest& request) const {
    const float lacking = before.request.width - room.width;
    if (lacking <= 0 || fits_content)
        return request.width + (request.fills ? share(room.width, before.request.width) : 0);
    if (!request.gives_way || before.shrinkable_width <= 0) return request.width;
    return std::round(request.width * std::max(1 - lacking / before.shrinkable_width, 0.0f));
}

float OpenRegion::cell_width() const {
    const auto count = static_cast<float>(columns);
    return std::floor((room.width - gap * (count - 1)) / count);
}

ImRect OpenRegion::offer(const SizeRequest& request) const {
    if (kind == Column) {
        const float more = request.grows ? share(room.height, before.request.height) : 0;
        return box_at(next, width_within(room.width, request), request.height + more);
    }
    if (kind == Row) {
        const float down = request.at_top || request.grows ? 0 : middle(request);
        return box_at({next.x, corner.y + down}, width_in_row(request),
                      request.grows ? line : request.height);
    }
    if (kind == Wrapped) {
        const float end = corner.x + room.width;
        const bool fits = next.x == corner.x || next.x + request.width <= end;
        const ImVec2 at = fits ? next : ImVec2(corner.x, next.y + line + 2);
        const float width = request.fills ? end - at.x : width_within(room.width, request);
        return box_at({at.x, at.y + middle(request)}, width, request.height);
    }
    if (kind == Cells) {
        const float x = corner.x + static_cast<float>(column) * (cell_width() + gap);
        return box_at({x, next.y}, width_within(cell_width(), request), request.height);
    }
    ImGui::TableSetColumnIndex(column);
    const ImVec2 at = ImGui::GetCursorScreenPos();
    const float width = width_within(ImGui::GetContentRegionAvail().x, request);
    return box_at({at.x, at.y + middle(request)}, width, request.height);
}

void OpenRegion::accept(const ImRect& taken, const SizeRequest& request) {
    const float before_it = widgets++ > 0 ? gap : 0;
    reached = {std::max(reached.x, taken.Max.x), std::max(reached.y, taken.Max.y)};
    SizeRequest& all = now.request;
    all.fills |= request.fills || kind == Wrapped;
    all.grows |= request.grows;
    if (kind == Column) {
        next.y = taken.Max.y + gap;
        all.width = std::max(all.width, request.width);
        all.height += before_it + request.height;
        now.sharers += request.grows;
    } else if (kind == Row) {
        next.x = taken.Max.x + gap;
        all.width += before_it + request.width;
        all.height = std::max(all.height, request.height);
        now.sharers += request.fills;
        if (request.gives_way) now.shrinkable_width += request.width;
    } else if (kind == Wrapped) {
        next = {taken.Max.x + gap, taken.Min.y - middle(request)};
        all.height = next.y + line - corner.y;
    } else if (kind == Cells) {
        const auto count = static_cast<float>(columns);
        line = std::max(line, taken.GetHeight());
        all.width = std::max(all.width, (request.width + gap) * count - gap);
        all.height = next.y + line - corner.y;
        if (++column == columns) {
            column = 0;
            next.y += std::exchange(line, 0.0f) + gap;
        }
    } else {
        ++column;
    }
}

SizeRequest OpenRegion::request_for(const SizeRequest& content) const {
    SizeRequest request = content;
    if (own.width > 0) {
        request.width = own.width;
        request.fills = false;
    }
    if (own.height > 0) {
        request.height = own.height;
        request.grows = false;
    }
    request.fills |= own.fills;
    request.at_top = kind != Row;
    return request;
}

void recall(OpenRegion& region) {
    const auto found = places->last_measured.find(region.id);
    if (found != places->last_measured.end()) {
        region.before = found->second;
    } else {
        places->guessed |= !region.in_table;
    }
}

/// Keeps the measured sizes of a region for the next frame. If the region was laid out with
/// different sizes, requests another frame at once.
void keep(const OpenRegion& done) {
    places->measured[done.id] = done.now;
    if (done.now != done.before) repaint_in(0);
}

float width_of_labels(const OpenRegion& form) {
    constexpr float widest_share = 0.6f;
    const float width = std::max(form.labels, form.before.labels);
    return form.room.width > 0 ? std::min(width, std::floor(form.room.width * widest_share))
                               : width;
}

/// Draws the label of a field in a form. Returns the rectangle that is left for the field.
ImRect beside_label(OpenRegion& form, ImRect place, std::string_view label, bool enabled) {
    constexpr float between = 12;
    form.now.labels = std::max(form.now.labels, text_extent(label).width + between);
    const float width = width_of_labels(form);
    const float height = std::min(place.GetHeight(), theme::row_height);
    const ImRect beside = box_at(place.Min, width - between / 2, height);
    const bool whole = draw_text_in(beside, enabled ? theme::muted : theme::disabled, label);
    if (!whole) tooltip_for(beside, label);
    place.Min.x += width;
    if (form.fields > 0) place.Max.x = std::min(place.Max.x, place.Min.x + form.fields);
    return place;
}

}  // namespace

// --- widgets -------------------------------------------------------------------

ImRect place_widget(const SizeRequest& request) {
    OpenRegion& region = here();
    const ImRect place = region.offer(request);
    region.accept(place, request);
    ImGui::GetCurrentWindow()->DC.CursorPos = place.Min;
    return place;
}

ImRect place_field(std::string_view label, const SizeRequest& request, bool enabled) {
    if (!here().is_form) return place_widget(request);
    SizeRequest with_label = request;
    with_label.width += here().before.labels;
    with_label.fills = true;
    ImRect field = beside_label(here(), place_widget(with_label), label, enabled);
    if (!request.fills) field.Max.x = std::min(field.Max.x, field.Min.x + request.width);
    ImGui::GetCurrentWindow()->DC.CursorPos = field.Min;
    return field;
}

void leave_gap(float size) {
    OpenRegion& region = here();
    const bool across = region.kind == Region::Row || region.kind == Region::Wrapped;
    (across ? region.next.x : region.next.y) += size;
    (across ? region.now.request.width : region.now.request.height) += size;
}

void leave_rest() {
    const bool across = here().kind == Region::Row;
    place_widget({.fills = across, .grows = !across});
}

// --- regions -------------------------------------------------------------------

ImRect begin_region(const Region& asked) {
    OpenRegion region{asked};
    OpenRegion& around = here();
    // The id of a region is a hash of three numbers: the id of the region around it, its index in
    // that region, and the scope (`IDStack.back()`). The scope differs between two tabs of a
    // dialog. So their regions have different ids, and each region keeps its own sizes.
    //
    // The index has to stand between the other two numbers. These are equal if the region lies
    // directly in a window, and two equal numbers in succession would cancel each other out.
    const ImGuiID known_by[]{around.regions++, ImGui::GetCurrentWindow()->IDStack.back()};
    region.id = ImHashData(known_by, sizeof known_by, around.id);
    region.fits_content = around.fits_content;
    region.in_table = around.in_table;
    region.in_chosen_row = around.in_chosen_row;
    region.dense |= around.dense;
    if (around.kind == Region::TableRow) region.own.height = around.line;
    recall(region);

    SizeRequest request = region.request_for(region.before.request);
    request.fills |= around.kind != Region::Row && region.own.width <= 0;
    region.place = around.offer(request);
    ImRect inside = region.place;
    if (around.is_form && !region.label.empty())
        inside = beside_label(around, inside, region.label, is_enabled());
    region.begin_at({inside.Min.x + region.margin, inside.Min.y});
    region.room = {inside.GetWidth() - 2 * region.margin, request.grows ? inside.GetHeight() : 0};
    if (region.kind == Region::Row) region.line = inside.GetHeight();
    if (region.kind == Region::Wrapped) region.line = theme::row_height;
    places->open.push_back(std::move(region));
    return here().place;
}

void end_region() {
    const OpenRegion done = std::move(here());
    places->open.pop_back();
    keep(done);
    const SizeRequest request = done.request_for(done.now.request);
    ImRect taken(done.place.Min, done.reached);
    if (request.fills || done.own.width > 0) taken.Max.x = done.place.Max.x;
    if (request.grows || done.own.height > 0) taken.Max.y = done.place.Max.y;
    here().accept(taken, request);
}

bool leave_hidden_region(float height) {
    OpenRegion& around = here();
    const SizeRequest request{.height = height};
    const ImRect place = around.offer(request);
    ImGuiWindow& window = *ImGui::GetCurrentWindow();
    if (place.Max.y > window.ClipRect.Min.y && place.Min.y < window.ClipRect.Max.y) return false;
    ++around.regions;  // counts the skipped region, so that later ones keep their numbers
    around.accept(place, request);
    window.DC.CursorMaxPos.y = std::max(window.DC.CursorMaxPos.y, place.Max.y);
    return true;
}

void begin_places(Size room, float gap, float least_width) {
    OpenRegion region{{.gap = gap}};
    // Dear ImGui uses one window for all submenus. Only the id of the popup tells them apart.
    const ImGuiWindow& window = *ImGui::GetCurrentWindow();
    region.id = window.PopupId ? window.PopupId : window.ID;
    region.room = room;
    region.fits_content = room.width <= 0;
    recall(region);
    if (region.fits_content) region.room.width = std::max(region.before.request.width, least_width);
    region.begin_at(ImGui::GetCursorScreenPos());
    places->open.push_back(std::move(region));
}

void hide_first_size() {
    places->guessed = true;
    repaint_in(0);
}

void begin_row(float height, float gap) {
    begin_places({}, gap);
    here().kind = Region::Row;
    here().line = height;
}

Size end_places() {
    keep(here());
    const SizeRequest all = here().now.request;
    places->open.pop_back();
    return {all.width, all.height};
}

void begin_table_row(ImGuiID row, float height, bool chosen) {
    OpenRegion region{{.kind = Region::TableRow}};
    region.id = row;
    region.line = height;
    region.in_table = true;
    region.in_chosen_row = chosen;
    places->open.push_back(std::move(region));
}
void end_table_row() { places->open.pop_back(); }

// --- what a widget asks about its place ------------------------------------------

float wrap_width() {
    const OpenRegion& region = here();
    return region.kind == Region::Column && !region.fits_content ? region.room.width : 0;
}
float field_width() {
    const OpenRegion& region = here();
    return region.is_form && !region.fits_content ? region.room.width - width_of_labels(region) : 0;
}
bool in_table() { return here().in_table; }
bool in_chosen_row() { return here().in_chosen_row; }
float widget_height() {
    return in_table() || here().dense ? theme::cell_height : theme::row_height;
}
float row_height() { return here().kind == Region::Row ? here().line : 0; }
bool label_is_beside() { return here().is_form; }

bool is_still_settling() { return places->guessed; }

void forget_places() {
    places->guessed = false;
    places->last_measured = std::exchange(places->measured, {});
}

}  // namespace quv::ui
