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
#include "model/styles/styles.h"
#include "platform/clock.h"

namespace quv::layout {

namespace {

/// Distance from the edge of a sheet to its border, in millimetres. The strip with the cells of the
/// title block lies along the lower side of the border.
constexpr double border = 10;
constexpr double strip_top = 38;

/// A cell of the title strip. `left` and `right` are the positions of its sides, as shares of the
/// strip's width: 0.5 is the middle of the strip. `label` is the text above the value. `field`
/// tells which value the cell shows.
struct Cell {
    double left, right;
    std::string_view label, field;
};
constexpr std::array<Cell, 4> cells{{{0, 0.45, "PROJECT", "name"},
                                     {0.45, 0.65, "SHEET", "sheet"},
                                     {0.65, 0.82, "SCALE", "scale"},
                                     {0.82, 1, "DATE", "date"}}};
constexpr double cell_margin = 2.5;
constexpr double value_line = 17;  // height of the value's first baseline above the sheet's edge
constexpr double usual_height = 5;

double strip_width(const Layout& layout) { return sheet_size(layout).first - 2 * border; }

/// Returns the text height for a value in the title block. It is smaller than usual if the text is
/// too wide for its cell, or has too many lines.
double height_in_cell(const Cell& cell, double strip_width, std::string_view font,
                      std::string_view text) {
    const double room = (cell.right - cell.left) * strip_width - 2 * cell_margin;
    const std::vector<std::string_view> lines = split(text, '\n');
    double height = usual_height;
    for (const std::string_view line : lines) {
        const double width = fonts::line_width(font, line, usual_height);
        if (width > room && room > 0) height = std::min(height, usual_height * room / width);
    }
    constexpr double below_line = 0.3;  // room for descenders, as in "g", as a share of the height
    const double needed = Text::line_pitch * static_cast<double>(lines.size() - 1) + below_line;
    return std::min(height, (value_line - border) / needed);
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

/// Whether a text is a date in the format of `today_text`, such as "2024-05-31".
bool is_day(std::string_view text) {
    constexpr std::string_view form = "0000-00-00";
    return std::ranges::equal(
        text, form, [](char c, char wanted) { return wanted == '0' ? is_digit(c) : c == wanted; });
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

/// Properties of a cell of the title block: the text and the text height that the program has given
/// it last. If the cell has another text or height now, the user has changed it.
constexpr std::string_view last_value_key = "told", last_height_key = "givenHeight";

void note(Entity& cell, std::string_view last_value, double height) {
    cell.props.set_text(last_value_key, last_value);
    cell.props.set_number(last_height_key, height);
}

bool has_title_block(const EntityStore& sheet) {
    return sheet.any([](const Entity& entity) {
        return belongs_to_title_block(entity) && field_of(entity).empty();
    });
}

std::string scale_text(const Layout& layout, double unit_factor) {
    if (layout.viewports.empty()) return {};
    return scale_label(layout.viewports.front().scale / unit_factor);
}

/// Copies the texts of an old title block into a new one, because the user may have changed them.
/// In both title blocks, the label of a cell comes directly before its value.
void keep_texts(std::span<const Entity> old, std::span<Entity> fresh) {
    for (std::size_t i = 1; i < fresh.size(); ++i) {
        const std::string_view field = field_of(fresh[i]);
        if (field.empty()) continue;
        const auto value = std::ranges::find(old, field, field_of);
        if (value == old.end()) continue;
        Text& text = std::get<Text>(fresh[i].geom);
        text.s = value->as<Text>()->s;
        text.h = value->as<Text>()->h;
        fresh[i].props = value->props;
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
        const double size = height_in_cell(cell, inner, fonts::default_family, values[i]);
        parts.push_back(title_block_part(Text{.p = {x, 32}, .h = 2.5, .s = cell.label}));
        parts.push_back(title_block_part(Text{.p = {x, value_line}, .h = size, .s = values[i]}));
        parts.back().props.set_text("field", cell.field);
        note(parts.back(), values[i], size);
    }
    return parts;
}

void refresh_title_block(Layout& layout, const Document& drawing) {
    if (!has_title_block(layout.entities)) return;
    const std::vector<EntityIndex> places = layout.entities.indices_where(belongs_to_title_block);
    std::vector<Entity> old;
    for (const EntityIndex place : places) old.push_back(*layout.entities.at(place));
    const auto [width, height] = sheet_size(layout);
    std::vector<Entity> fresh = default_title_block(width, height, drawing.name, layout.name,
                                                    scale_text(layout, drawing.unit_factor()));
    keep_texts(old, fresh);
    // The new parts take the slots of the old ones. So objects that were drawn on the title block
    // still cover it.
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

namespace {

/// Returns the present value for a cell. Returns nothing for the date, which doesn't change: it is
/// the day on which the sheet was made.
std::optional<std::string> value_of(std::string_view field, const Layout& layout,
                                    const Document& drawing) {
    if (field == "name") return drawing.name;
    if (field == "sheet") return layout.name;
    if (field == "scale") return scale_text(layout, drawing.unit_factor());
    return {};
}

/// Whether a text seems to contain a scale, such as "1:50", "1/50" or `1/4" = 1'-0"`: it has two
/// numbers or more.
bool names_scale(std::string_view text) {
    std::size_t numbers = 0;
    for (std::size_t i = 0; i < text.size(); ++i)
        numbers += is_digit(text[i]) && (i == 0 || !is_digit(text[i - 1]));
    return numbers >= 2;
}

void update(Entity& part, const std::optional<std::string>& value, const Cell& cell,
            double strip_width, std::string_view font) {
    const Text& shown = std::get<Text>(part.geom);
    const auto fitting = [&] { return height_in_cell(cell, strip_width, font, shown.s); };
    // `last_value` and `last_height` are the text and the text height that the program has last
    // given the cell. Older files don't store them, so they are guessed for cells from such files.
    const std::string now = value.value_or(shown.s.str());
    std::string last_value(part.props.text(last_value_key).value_or(now));
    double last_height =
        part.props.number(last_height_key).value_or(shown.h == fitting() ? shown.h : usual_height);
    // Whether the cell gets the text `now`. A text that the user has typed into a cell usually
    // stays. A typed scale, such as "1:50 and 1:10", is replaced when the scale of the sheet
    // changes, since it is probably wrong then.
    const bool follows =
        shown.s.view() == last_value ||
        (cell.field == "scale" && last_value != now && names_scale(shown.s.view()));
    if (follows) geom::set_text(part.geom, now);
    // If the user has typed a text into the cell, the cell keeps it until the program would write
    // the same text. From then on, the program updates the cell again. Only the cell for the
    // drawing's name keeps a typed text even then.
    if (follows || cell.field != "name") last_value = now;
    if (shown.h == last_height) std::get<Text>(part.geom).h = last_height = fitting();
    note(part, last_value, last_height);
}

}  // namespace

bool update_cells(std::vector<Layout>& layouts, const Document& drawing) {
    std::optional<StyleContext> styles;
    bool changed = false;
    for (Layout& layout : layouts) {
        const auto is_cell = [](const Entity& entity) { return !field_of(entity).empty(); };
        for (const EntityIndex place : layout.entities.indices_where(is_cell)) {
            const Entity& before = *layout.entities.at(place);
            const auto cell = std::ranges::find(cells, field_of(before), &Cell::field);
            if (cell == cells.end()) continue;
            if (!styles) styles = StyleContext::from_document(drawing, nullptr);
            Entity now = before;
            update(now, value_of(cell->field, layout, drawing), *cell, strip_width(layout),
                   styles->text_font(now));
            if (now == before) continue;
            layout.entities.put(place, std::move(now));
            changed = true;
        }
    }
    return changed;
}

void restore_cell_value(Layout& layout, std::string_view field) {
    const auto last_value_of = [](const Entity& cell) {
        return cell.props.text(last_value_key).value_or("");
    };
    const auto is_typed = [&](const Entity& entity) {
        return field_of(entity) == field && entity.as<Text>()->s != last_value_of(entity);
    };
    layout.entities.edit_all(
        layout.entities.indices_where(is_typed),
        [&](EntityIndex, Entity& cell) { geom::set_text(cell.geom, last_value_of(cell)); });
}

std::string why_title_block_is_hidden(const Layout& layout, const std::vector<Layer>& layers) {
    const Layer* hidden = nullptr;
    layout.entities.any([&](const Entity& part) {
        const bool is_frame = belongs_to_title_block(part) && part.as<Pline>();
        if (is_frame && part.layer < layers.size()) hidden = &layers[part.layer];
        return is_frame;
    });
    if (!hidden || hidden->shown()) return {};
    return message("Layer {} is {}, so the frame and title block are hidden.", hidden->name,
                   hidden->on ? "frozen" : "off");
}

void rename_drawing(Document& drawing, std::string name) {
    drawing.name = std::move(name);
    update_cells(drawing.layouts, drawing);
}

// --- parts that come to another sheet ----------------------------------------

bool is_title_block_part(const Entity& entity) {
    return entity.props.has("tb") || entity.props.has("field");
}

void leave_title_block(Entity& part) {
    if (!is_title_block_part(part)) return;
    for (const std::string_view key :
         {std::string_view("tb"), std::string_view("field"), last_value_key, last_height_key})
        part.props.erase(key);
    if (part.props.empty()) part.props.reset();
}

void ComingParts::settle(std::span<Entity> coming) {
    if (std::ranges::none_of(coming, is_title_block_part)) return;
    if (!std::exchange(knows_sheet_, true)) {
        has_title_block_ = has_title_block(sheet_);
        sheet_.for_each([&](EntityIndex, const Entity& entity) {
            if (const std::string_view field = field_of(entity); !field.empty())
                fields_.emplace(field);
        });
    }
    const auto is_border = [](const Entity& entity) {
        return belongs_to_title_block(entity) && entity.as<Pline>();
    };
    const bool is_whole = !has_title_block_ && std::ranges::any_of(coming, is_border);
    has_title_block_ |= is_whole;
    for (Entity& part : coming) {
        const std::string_view field = field_of(part);
        const bool stays = field.empty() ? is_whole : fields_.emplace(field).second;
        if (!stays) leave_title_block(part);
        // When the cell is copied to another sheet, the program replaces its text, such as the
        // scale, unless the user has typed the text. Cells of older files don't store who has
        // written their text, so it counts as written by the program.
        if (stays && (field == "sheet" || field == "scale") && !part.props.has(last_value_key))
            part.props.set_text(last_value_key, part.as<Text>()->s);
    }
}

void take_today(Entity& part) {
    if (field_of(part) != "date" || !is_day(part.as<Text>()->s.view())) return;
    std::get<Text>(part.geom).s = today_text();
}

}  // namespace quv::layout
