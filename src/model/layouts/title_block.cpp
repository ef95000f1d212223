#include "model/layouts/title_block.h"

#include <algorithm>
#include <array>
#include <chrono>

#include "base/fonts/fonts.h"
#include "base/json.h"
#include "base/text.h"
#include "model/editable_text.h"
#include "model/layouts/layout.h"
#include "model/layouts/plot_set.h"
#include "model/styles/style_records.h"
#include "platform/clock.h"

namespace quv::layout {

namespace {

/// From the sheet's edge to its border; the title strip stands on the border.
constexpr double border = 10;
constexpr double strip_top = 38;

/// Of the title strip, from one part of its width to another.
struct Cell {
    double left, right;
    std::string_view label, field;
};
constexpr std::array<Cell, 4> cells{{{0, 0.45, "PROJECT", "name"},
                                     {0.45, 0.65, "SHEET", "sheet"},
                                     {0.65, 0.82, "SCALE", "scale"},
                                     {0.82, 1, "DATE", "date"}}};
constexpr double cell_margin = 2.5;

double strip_width(const Layout& layout) { return sheet_size(layout).first - 2 * border; }

/// What is too long for its cell is written smaller.
double height_in_cell(const Cell& cell, double strip_width, std::string_view value) {
    constexpr double usual = 5;
    const double room = (cell.right - cell.left) * strip_width - 2 * cell_margin;
    const double width = fonts::line_width(fonts::default_family, value, usual);
    return width > room && room > 0 ? usual * room / width : usual;
}

std::string today_text() {
    using namespace std::chrono;
    const year_month_day date = std::max(platform::calendar_day(), year_month_day(sys_days{}));
    const auto padded = [](unsigned value, std::size_t digits) {
        std::string text = std::to_string(value);
        return std::string(digits - std::min(digits, text.size()), '0') + text;
    };
    return padded(static_cast<unsigned>(static_cast<int>(date.year())), 4) + "-" +
           padded(static_cast<unsigned>(date.month()), 2) + "-" +
           padded(static_cast<unsigned>(date.day()), 2);
}

/// As `today_text` writes it.
bool is_day(std::string_view text) {
    constexpr std::string_view form = "0000-00-00";
    return std::ranges::equal(text, form, [](char c, char wanted) {
        return wanted == '0' ? c >= '0' && c <= '9' : c == wanted;
    });
}

Entity title_block_part(Geom geom) {
    Entity part;
    part.geom = std::move(geom);
    part.props.set_flag("tb", true);
    if (text_style_kind.concerns(part)) text_style_kind.set_name(part, "Standard");
    return part;
}

bool belongs_to_title_block(const Entity& entity) { return entity.props.is_true("tb"); }

std::string_view field_of(const Entity& entity) {
    return entity.as<Text>() ? entity.props.text("field").value_or("") : "";
}

/// A height that the user has chosen stays.
void write(Entity& part, std::string_view text, double strip_width) {
    Text& shown = std::get<Text>(part.geom);
    const auto cell = std::ranges::find(cells, field_of(part), &Cell::field);
    if (cell != cells.end() && shown.h == height_in_cell(*cell, strip_width, shown.s.view())) {
        shown.h = height_in_cell(*cell, strip_width, text);
    }
    geom::set_text(part.geom, text);
}

std::string scale_text(const Layout& layout, double unit_factor) {
    if (layout.viewports.empty()) return {};
    return scale_label(layout.viewports.front().scale / unit_factor);
}

/// What the cells of the old title block say stands in the new one, too; labels stand before
/// their values.
void keep_texts(std::span<const Entity> old, std::span<Entity> fresh, double strip_width) {
    for (std::size_t i = 1; i < fresh.size(); ++i) {
        const std::string_view field = field_of(fresh[i]);
        if (field.empty()) continue;
        const auto value = std::ranges::find(old, field, field_of);
        if (value == old.end()) continue;
        write(fresh[i], value->as<Text>()->s.view(), strip_width);
        if (value == old.begin()) continue;
        const Entity& before = *std::prev(value);
        const Text* label = before.as<Text>();
        if (label && field_of(before).empty()) std::get<Text>(fresh[i - 1].geom).s = label->s;
    }
}

}  // namespace

std::vector<Entity> default_title_block(double width, double height, std::string_view project,
                                        std::string_view sheet, std::string_view scale) {
    const double right = width - border;
    const double top = height - border;
    const double inner = width - 2 * border;
    std::vector<Entity> parts;
    parts.push_back(title_block_part(
        Pline{{P{border, border}, P{right, border}, P{right, top}, P{border, top}}, {}, true}));
    parts.back().lw = 50;
    parts.push_back(title_block_part(Line{{border, strip_top}, {right, strip_top}}));

    const std::string date = today_text();
    const std::array<std::string_view, cells.size()> values{project, sheet, scale, date};
    for (const Cell& cell : cells) {
        const double x = border + cell.left * inner;
        if (cell.left > 0) parts.push_back(title_block_part(Line{{x, border}, {x, strip_top}}));
    }
    for (std::size_t i = 0; i < cells.size(); ++i) {
        const Cell& cell = cells[i];
        const double x = border + cell.left * inner + cell_margin;
        const double size = height_in_cell(cell, inner, values[i]);
        parts.push_back(title_block_part(Text{.p = {x, 32}, .h = 2.5, .s = cell.label}));
        parts.push_back(title_block_part(Text{.p = {x, 17}, .h = size, .s = values[i]}));
        parts.back().props.set_text("field", cell.field);
    }
    return parts;
}

void refresh_title_block(Layout& layout, const Document& drawing) {
    const std::vector<EntityIndex> places = layout.entities.indices_where(belongs_to_title_block);
    if (places.empty()) return;
    std::vector<Entity> old;
    for (const EntityIndex place : places) old.push_back(*layout.entities.at(place));
    const auto [width, height] = sheet_size(layout);
    std::vector<Entity> fresh = default_title_block(width, height, drawing.name, layout.name,
                                                    scale_text(layout, drawing.unit_factor()));
    keep_texts(old, fresh, strip_width(layout));
    // In the old one's place, so that what was drawn on it stays on top.
    for (std::size_t i = 0; i < std::max(old.size(), fresh.size()); ++i) {
        if (i >= fresh.size()) {
            layout.entities.put(places[i], std::nullopt);
        } else if (i >= old.size()) {
            layout.entities.append(std::move(fresh[i]));
        } else {
            fresh[i].id = old[i].id;
            layout.entities.put(places[i], std::move(fresh[i]));
        }
    }
}

void set_field_text(Layout& layout, std::string_view field, std::string_view text,
                    std::optional<std::string_view> old) {
    const double width = strip_width(layout);
    const auto shows_another = [&](const Entity& entity) {
        if (field_of(entity) != field) return false;
        const std::string_view shown = entity.as<Text>()->s.view();
        return shown != text && (!old || shown == *old);
    };
    EntityStore& entities = layout.entities;
    entities.edit_all(entities.indices_where(shows_another),
                      [&](EntityIndex, Entity& entity) { write(entity, text, width); });
}

void write_scale(Layout& layout, double unit_factor) {
    if (layout.viewports.empty()) return;
    set_field_text(layout, "scale", scale_text(layout, unit_factor));
}

void follow_name(std::vector<Layout>& layouts, std::string_view old, std::string_view name) {
    if (old == name) return;
    for (Layout& layout : layouts) set_field_text(layout, "name", name, old);
}

void rename_drawing(Document& drawing, std::string name) {
    const std::string old = std::exchange(drawing.name, std::move(name));
    follow_name(drawing.layouts, old, drawing.name);
}

bool title_block_holds(const Layout& layout, std::string_view text) {
    const auto holds = [&](const Entity& entity) {
        const Text* shown = belongs_to_title_block(entity) ? entity.as<Text>() : nullptr;
        return shown && shown->s.view().find(text) != text.npos;
    };
    return !layout.entities.indices_where(holds).empty();
}

// --- parts that come to another sheet ----------------------------------------

bool is_title_block_part(const Entity& entity) {
    return entity.props.has("tb") || entity.props.has("field");
}

void leave_title_block(Entity& part) {
    if (!is_title_block_part(part)) return;
    part.props.erase("tb");
    part.props.erase("field");
    if (part.props.empty()) part.props.reset();
}

bool bring_title_block(std::span<const Entity> objects, const EntityStore& sheet) {
    const auto is_border = [](const Entity& entity) {
        return belongs_to_title_block(entity) && entity.as<Pline>();
    };
    return std::ranges::any_of(objects, is_border) &&
           sheet.indices_where(belongs_to_title_block).empty();
}

void follow_place(Entity& part, const TitlePlace& old, const TitlePlace& now) {
    const std::string_view field = field_of(part);
    const auto follow = [&](std::string_view before, std::string_view value) {
        if (part.as<Text>()->s != before || before == value) return;
        write(part, value, strip_width(old.sheet));
    };
    if (field == "name") follow(old.drawing, now.drawing);
    if (field == "sheet") follow(old.sheet.name, now.sheet.name);
    if (field == "scale") {
        follow(scale_text(old.sheet, old.unit_factor), scale_text(now.sheet, now.unit_factor));
    }
}

void take_today(Entity& part) {
    if (field_of(part) != "date" || !is_day(part.as<Text>()->s.view())) return;
    std::get<Text>(part.geom).s = today_text();
}

void take_place(Entity& part, const Document& drawing, const Layout& sheet) {
    const std::string_view field = field_of(part);
    if (field.empty()) return;
    const std::string_view shown = part.as<Text>()->s.view();
    const bool names_sheet = field == "sheet" && find_layout(drawing.layouts, shown);
    const bool is_plain_scale =
        field == "scale" && shown.find_first_not_of("0123456789.:") == shown.npos;
    if (names_sheet) return write(part, sheet.name, strip_width(sheet));
    if (is_plain_scale && !sheet.viewports.empty())
        write(part, scale_text(sheet, drawing.unit_factor()), strip_width(sheet));
}

}  // namespace quv::layout
