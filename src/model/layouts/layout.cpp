#include "model/layouts/layout.h"

#include <algorithm>
#include <array>
#include <chrono>
#include <cmath>

#include "base/fonts.h"
#include "base/json.h"
#include "base/numbers.h"
#include "base/text.h"
#include "model/layouts/plot_set.h"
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

/// What is too long for its cell is written smaller.
double height_in_cell(const Cell& cell, double strip_width, std::string_view value) {
    constexpr double usual = 5;
    const double room = (cell.right - cell.left) * strip_width - 2 * cell_margin;
    const double width = fonts::line_width(fonts::default_family, value, usual);
    return width > room && room > 0 ? usual * room / width : usual;
}

std::string today_text() {
    using namespace std::chrono;
    const auto day = std::max(floor<days>(platform::today()), sys_days{});
    const year_month_day date(day);
    const auto padded = [](unsigned value, std::size_t digits) {
        std::string text = std::to_string(value);
        return std::string(digits - std::min(digits, text.size()), '0') + text;
    };
    return padded(static_cast<unsigned>(static_cast<int>(date.year())), 4) + "-" +
           padded(static_cast<unsigned>(date.month()), 2) + "-" +
           padded(static_cast<unsigned>(date.day()), 2);
}

Entity title_block_part(Geom geom) {
    Entity part;
    part.geom = std::move(geom);
    part.props.set_flag("tb", true);
    return part;
}

bool belongs_to_title_block(const Entity& entity) { return entity.props.is_true("tb"); }

}  // namespace

const std::array<StandardScale, 14> standard_scales{{{10, "10:1"},
                                                     {5, "5:1"},
                                                     {2, "2:1"},
                                                     {1, "1:1"},
                                                     {0.5, "1:2"},
                                                     {0.25, "1:4"},
                                                     {0.2, "1:5"},
                                                     {0.1, "1:10"},
                                                     {0.05, "1:20"},
                                                     {0.02, "1:50"},
                                                     {0.01, "1:100"},
                                                     {0.005, "1:200"},
                                                     {0.002, "1:500"},
                                                     {0.001, "1:1000"}}};

std::string scale_label(double scale) {
    for (const auto& [value, label] : standard_scales) {
        if (std::abs(value - scale) < 1e-6 * scale) return std::string(label);
    }
    std::string ratio = format_fixed_decimals(scale >= 1 ? scale : 1 / scale, 2);
    if (ratio.find('.') != ratio.npos) {
        ratio.erase(ratio.find_last_not_of('0') + 1);
        if (ratio.ends_with('.')) ratio.pop_back();
    }
    return scale >= 1 ? ratio + ":1" : "1:" + ratio;
}

void fit_viewport(Viewport& viewport, const BBox& model_extents) {
    if (!std::isfinite(model_extents.width()) || !std::isfinite(model_extents.height()) ||
        !model_extents.valid()) {
        viewport.cx = viewport.cy = 0;
        viewport.scale = 1;
        return;
    }
    const double across = (viewport.x2 - viewport.x1) / std::max(model_extents.width(), 1e-9);
    const double upward = (viewport.y2 - viewport.y1) / std::max(model_extents.height(), 1e-9);
    viewport.scale = 0.92 * std::fmin(across, upward);
    viewport.cx = model_extents.center().x;
    viewport.cy = model_extents.center().y;
    viewport.fit = true;
}

std::optional<std::size_t> find(const std::vector<Layout>& layouts, LayoutNumber number) {
    const auto found = std::ranges::find(layouts, number, &Layout::number);
    if (found == layouts.end()) return {};
    return static_cast<std::size_t>(found - layouts.begin());
}

const Layout* numbered(const std::vector<Layout>& layouts, LayoutNumber number) {
    const auto place = find(layouts, number);
    return place ? &layouts[*place] : nullptr;
}

const Layout* find_layout(const std::vector<Layout>& layouts, std::string_view name) {
    const auto found = std::ranges::find_if(
        layouts, [&](const Layout& layout) { return equal_ignoring_case(layout.name, name); });
    return found == layouts.end() ? nullptr : &*found;
}

BBox viewport_area(const Layout& layout) {
    const auto [width, height] = sheet_size(layout);
    return BBox::around({12, 40}, {width - 12, height - 12});
}

std::optional<std::size_t> viewport_at(const Layout& layout, P point) {
    for (std::size_t i = layout.viewports.size(); i-- > 0;) {
        const Viewport& viewport = layout.viewports[i];
        if (BBox{{viewport.x1, viewport.y1}, {viewport.x2, viewport.y2}}.contains(point)) return i;
    }
    return {};
}

ViewportView view_of(const Viewport& viewport) {
    return {{viewport.cx, viewport.cy}, viewport.scale, viewport.fit};
}

void write_view(Layout& layout, std::size_t viewport, const ViewportView& view,
                double unit_factor) {
    Viewport& changed = layout.viewports[viewport];
    changed.cx = view.center.x;
    changed.cy = view.center.y;
    changed.scale = view.scale;
    changed.fit = view.fit;
    if (viewport == 0) {
        set_field_text(layout, "scale", scale_label(view.scale / unit_factor));
    }
}

Layout new_layout(std::string_view name, const Document& drawing, const BBox& model_extents) {
    Layout layout;
    layout.name = name;
    const auto [width, height] = sheet_size(layout);
    const BBox frame = viewport_area(layout);
    Viewport viewport;
    viewport.x1 = frame.min.x;
    viewport.y1 = frame.min.y;
    viewport.x2 = frame.max.x;
    viewport.y2 = frame.max.y;
    fit_viewport(viewport, model_extents);
    layout.entities = EntityStore::of(default_title_block(
        width, height, drawing.name, name, scale_label(viewport.scale / drawing.unit_factor())));
    layout.viewports.push_back(std::move(viewport));
    return layout;
}

void default_layouts(Document& document) {
    if (!document.layouts.empty()) return;
    for (const std::string_view name : {"Layout1", "Layout2"}) {
        document.layouts.push_back(new_layout(name, document, BBox::around({0, 0}, {420, 297})));
        document.layouts.back().entities = {};
    }
}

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

void set_field_text(Layout& layout, std::string_view field, std::string_view text,
                    std::optional<std::string_view> old) {
    const double strip_width = sheet_size(layout).first - 2 * border;
    const auto cell = std::ranges::find(cells, field, &Cell::field);
    const auto change = [&](Text& shown) {
        // A height that the user has chosen stays.
        if (cell != cells.end() && shown.h == height_in_cell(*cell, strip_width, shown.s.view())) {
            shown.h = height_in_cell(*cell, strip_width, text);
        }
        shown.s = text;
    };
    const auto shows_another = [&](const Entity& entity) {
        const Text* shown = entity.as<Text>();
        return shown && entity.props.text("field") == field && shown->s != text &&
               (!old || shown->s == *old);
    };
    EntityStore& entities = layout.entities;
    entities.edit_all(entities.indices_where(shows_another),
                      [&](EntityIndex, Entity& entity) { change(std::get<Text>(entity.geom)); });
}

void follow_name(std::vector<Layout>& layouts, std::string_view old, std::string_view name) {
    if (old == name) return;
    for (Layout& layout : layouts) set_field_text(layout, "name", name, old);
}

void refresh_title_block(Layout& layout, const Document& drawing) {
    const std::vector<EntityIndex> old = layout.entities.indices_where(belongs_to_title_block);
    if (old.empty()) return;
    const auto [width, height] = sheet_size(layout);
    std::string scale;
    if (layout.active_viewport < layout.viewports.size()) {
        const double shown = layout.viewports[layout.active_viewport].scale;
        scale = scale_label(shown / drawing.unit_factor());
    }
    // In the old one's place, so that what was drawn on it stays on top.
    std::vector<Entity> fresh =
        default_title_block(width, height, drawing.name, layout.name, scale);
    for (std::size_t i = 0; i < std::max(old.size(), fresh.size()); ++i) {
        if (i >= fresh.size()) {
            layout.entities.put(old[i], std::nullopt);
        } else if (i >= old.size()) {
            layout.entities.append(std::move(fresh[i]));
        } else {
            fresh[i].id = layout.entities.at(old[i])->id;
            layout.entities.put(old[i], std::move(fresh[i]));
        }
    }
}

std::uint64_t give_missing_ids(Layout& layout, std::uint64_t next) {
    layout.entities.for_each([&](EntityIndex, const Entity& entity) {
        next = std::max(next, Document::after(entity.id));
    });
    const std::vector<EntityIndex> nameless =
        layout.entities.indices_where([](const Entity& entity) { return entity.id == 0; });
    for (const EntityIndex index : nameless) {
        Entity entity = *layout.entities.at(index);
        entity.id = std::exchange(next, Document::after(next));
        layout.entities.put(index, std::move(entity));
    }
    return next;
}

}  // namespace quv::layout
