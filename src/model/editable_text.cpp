/*
 * Reads and replaces the text that belongs to a geometry, and fits line breaks and table sizes to
 * it. `set_text` chooses the path by kind: a multiline text goes through `wrap_to_width`, which
 * fills `s` while `src` keeps the text as entered, and a table cell is stored and then measured by
 * `make_room`. `visit_texts` writes changes back through `set_text`, so they follow the same path.
 * In tables, the row height limits the text size, and the text size decides the column width, so a
 * row is raised before its columns are measured.
 */
#include "model/editable_text.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <span>

#include "base/fonts/fonts.h"
#include "base/fonts/text_breaks.h"
#include "base/fonts/text_order.h"
#include "base/text.h"
#include "model/geom_parts.h"

namespace quv {
namespace geom {
namespace {

// A multiline text without a recorded source falls back to `s`, whose line breaks may come from
// wrapping.
const SharedText& entered(const Text& text) {
    return text.multiline() && text.has_src ? text.src : text.s;
}

void enter(Text& text, std::string_view content) {
    if (text.multiline()) {
        text.s = text::wrap_to_width(content, text.h, text.mw);
        text.src = content;
        text.has_src = true;
    } else {
        text.s = content;
    }
}

// Returns null for a cell beyond the stored texts. The lists can be shorter than the table, and
// rows can differ in length.
const std::string* cell_of(const Table& table, table::Cell cell) {
    if (cell.row >= table.cells.size()) return nullptr;
    const auto& row = table.cells[cell.row];
    return cell.column < row.size() ? &row[cell.column] : nullptr;
}

/// Returns a reference to the text of a cell. If the list of texts is too short for this cell,
/// extends the list first.
std::string& cell_at(Table& table, table::Cell cell) {
    if (cell.row >= table.cells.size()) table.cells.resize(cell.row + 1);
    auto& row = table.cells[cell.row];
    if (cell.column >= row.size()) row.resize(cell.column + 1);
    return row[cell.column];
}

double widest_line(std::string_view text, double height) {
    double widest = 0;
    for (const std::string_view line : split(text, '\n'))
        widest = std::max(widest, fonts::line_width(fonts::default_family, line, height));
    return widest;
}

// Needs a valid row and column, which `make_room` checks first. The margins are one text height in
// total: with size 2.5, a widest line of 20 and a column of 15, 20 + 2.5 - 15 = 7.5 is missing,
// and the column grows to 22.5. For a title, the sum of the columns is compared instead, and the
// last column takes the whole difference.
void widen(Table& table, table::Cell cell) {
    const bool is_title = table.title && cell.row == 0;  // the title spans all columns
    const std::string* text = is_title && cell.column > 0 ? nullptr : cell_of(table, cell);
    if (!text || text->empty()) return;
    const double size = table::text_size(table, cell.row), margins = size;
    double& width = table.cols[cell.column];
    const double present =
        is_title ? std::accumulate(table.cols.begin(), table.cols.end(), 0.0) : width;
    const double missing = widest_line(*text, size) + margins - present;
    if (missing > 0) (is_title ? table.cols.back() : width) += missing;
}

void make_room(Table& table, table::Cell cell) {
    const std::string* text = cell_of(table, cell);
    // A text can be stored outside the rows and columns of the table. It has no size to adjust,
    // and the lookups below would go out of range.
    if (!text || cell.row >= table.rows.size() || cell.column >= table.cols.size()) return;
    const auto more_lines = static_cast<double>(std::ranges::count(*text, '\n'));
    const double needed = table.th * (2 + Text::line_pitch * more_lines);
    // The size is taken before the row can grow, to be compared with the size afterwards.
    const double size = table::text_size(table, cell.row);
    if (more_lines > 0) table.rows[cell.row] = std::max(table.rows[cell.row], needed);
    // If the row is unchanged, or its text had already reached `th`, the size is exactly the same
    // and just this cell has to be measured.
    if (table::text_size(table, cell.row) == size) return widen(table, cell);
    // The row has become higher and its text larger, so each cell may need more width.
    for (std::size_t column = 0; column < table.cols.size(); ++column)
        widen(table, {cell.row, column});
}

}  // namespace

std::optional<std::string> editable_text(const Geom& geom, std::optional<table::Cell> cell) {
    if (const auto* text = std::get_if<Text>(&geom)) return entered(*text).str();
    if (const auto* leader = std::get_if<Leader>(&geom)) return leader->s.str();
    if (const auto* dim = std::get_if<Shared<Dim>>(&geom)) {
        const auto& over = content(*dim).over;
        return over ? over->str() : std::string();
    }
    const auto* table = std::get_if<Shared<Table>>(&geom);
    // A table without a given cell has no single text, so the result is nothing. A cell that has
    // no stored text yet gives an empty string instead, because it can still be edited.
    if (!table || !cell) return {};
    const std::string* found = cell_of(content(*table), *cell);
    return found ? *found : std::string();
}

void set_text(Geom& geom, std::string_view text, std::optional<table::Cell> cell) {
    if (auto* own = std::get_if<Text>(&geom)) {
        enter(*own, text);
    } else if (auto* leader = std::get_if<Leader>(&geom)) {
        leader->s = text;
    } else if (auto* dim = std::get_if<Shared<Dim>>(&geom)) {
        const bool is_measured = text.empty() || text == "<>";
        dim->edit().over = is_measured ? std::nullopt : std::optional(SharedText(text));
    } else if (auto* table = std::get_if<Shared<Table>>(&geom); table && cell) {
        Table& changed = table->edit();
        // The text has to be stored before `make_room`, which reads it back from the table.
        cell_at(changed, *cell) = text;
        make_room(changed, *cell);
    }
}

// Table cells come row by row, empty ones included. A dimension without its own text contributes
// nothing.
std::vector<std::string_view> texts_of(const Geom& geom) {
    if (const auto* text = std::get_if<Text>(&geom)) return {entered(*text)};
    if (const auto* leader = std::get_if<Leader>(&geom)) return {leader->s};
    std::vector<std::string_view> texts;
    if (const auto* dim = std::get_if<Shared<Dim>>(&geom)) {
        if (const auto& over = content(*dim).over) texts.push_back(*over);
    } else if (const auto* table = std::get_if<Shared<Table>>(&geom)) {
        for (const auto& row : content(*table).cells) {
            texts.insert(texts.end(), row.begin(), row.end());
        }
    }
    return texts;
}

void visit_texts(Geom& geom, const std::function<void(std::string&)>& visit) {
    if (const auto* table = std::get_if<Shared<Table>>(&geom)) {
        // This is a copy, because `set_text` changes the table during the loop. Each cell is
        // therefore compared with its text from before the visit.
        const auto cells = content(*table).cells;
        for (std::size_t row = 0; row < cells.size(); ++row) {
            for (std::size_t column = 0; column < cells[row].size(); ++column) {
                std::string edited = cells[row][column];
                visit(edited);
                // Unchanged cells are skipped, so a visit that changes nothing leaves column
                // widths and row heights as they are.
                if (edited != cells[row][column]) set_text(geom, edited, table::Cell{row, column});
            }
        }
        return;
    }
    // Objects other than tables have at most one text, so the first one is enough. The view stays
    // valid until `set_text` replaces the text.
    const std::vector<std::string_view> texts = texts_of(geom);
    if (texts.empty()) return;
    std::string edited(texts.front());
    visit(edited);
    if (edited != texts.front()) set_text(geom, edited);
}

}  // namespace geom

// `row` must be a valid index into `rows`. With a share of 45 % and `th` 2.5, a row of height 5
// gives 2.25, while a row of height 6 would give 2.7 and is limited to 2.5.
double table::text_size(const Table& table, std::size_t row) {
    return std::fmin(Table::text_share * table.rows[row], table.th);
}

void table::make_room(Table& table) {
    // Goes from the last row to the first, because the first row can be the title. The title spans
    // all columns, and these may have become wide enough for it already.
    for (std::size_t row = table.cells.size(); row-- > 0;) {
        for (std::size_t column = 0; column < table.cells[row].size(); ++column)
            geom::make_room(table, {row, column});
    }
}

void table::make_room_for_letters(Table& table) {
    // How high a row must be for texts in their full size, as a multiple of the text height. In a
    // lower row, texts are made smaller, because they take at most 45 % of its height
    // (`Table::text_share`).
    constexpr double high_enough = 2.25;
    // 2.25 * 0.45 is 1.0125, so `text_size` returns the full `th` for such a row. The small
    // surplus keeps rounding from pushing the result below `th`.
    static_assert(high_enough * Table::text_share > 1);
    // Rows come first, because `make_room` measures texts in the size that the row height allows.
    for (double& height : table.rows) height = std::max(height, high_enough * table.th);
    make_room(table);
}

// Fills lines greedily: a piece joins the current line if the result still fits, otherwise it
// starts the next line. Existing line breaks stay, and an empty paragraph gives an empty line.
// Leading and repeated spaces within a paragraph are dropped.
std::string text::wrap_to_width(std::string_view text, double height, double width) {
    // Written as a negation so that NaN also leaves the text unwrapped.
    if (!(width > 0)) return std::string(text);
    std::vector<std::string> lines;
    for (std::string_view paragraph : split(text, '\n')) {
        const std::size_t first = lines.size();
        std::string line;
        const auto add = [&](std::string_view piece, std::string_view blank) {
            // The first piece is taken without measuring, so a piece wider than `width` stays
            // whole on its own line.
            if (line.empty()) {
                line = piece;
                return;
            }
            std::string longer = line + std::string(blank) + std::string(piece);
            std::string_view measured = longer;
            // Text with "\r\n" line ends keeps its '\r' after the split. It stays in the line but
            // must not add to the measured width.
            if (measured.ends_with('\r')) measured.remove_suffix(1);
            const double needed = fonts::line_width(fonts::default_family, measured, height);
            // The lower bound of 0.3 text heights applies even if the measured width is smaller.
            // With height 10 and width 2, 2 < 3 holds, so each piece gets its own line.
            if (width < std::max(needed, 0.3 * height)) {
                lines.push_back(std::move(line));
                line = piece;
            } else {
                line = std::move(longer);
            }
        };
        for (const std::string_view word : split(paragraph, ' ')) {
            if (word.empty()) continue;
            std::size_t begin = 0;
            for (const std::size_t end : line_ends(word)) {
                // Only the first piece of a word is preceded by a space. Later pieces continue the
                // same word and join without one.
                add(word.substr(begin, end - begin), begin == 0 ? " " : "");
                begin = end;
            }
            add(word.substr(begin), begin == 0 ? " " : "");
        }
        lines.push_back(std::move(line));
        // Passes just the lines of this paragraph, as earlier paragraphs have been handled
        // already.
        keep_direction(std::span(lines).subspan(first));
    }
    return join(lines, "\n");
}

}  // namespace quv
