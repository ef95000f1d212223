/*
 * Lays out a table by walking its row heights and column widths, multiplied by `table.s`, while
 * running sums track the current edge. Grid lines and texts are placed in the table's own axes,
 * then turned and moved into the drawing by one shared mapping. The search for a cell goes the
 * opposite way, with dot products. All three treat the first row of a table with a title as one
 * cell, so a change to that rule must be made in each.
 */
#include <algorithm>
#include <cmath>

#include "display/tess/parts.h"
#include "display/tess/tess.h"
#include "model/geometry/geom.h"

// Draws the grid and the texts of tables, and finds the cell at a point. The coordinates of a table
// begin at its top left corner. x runs along its rows, and y upwards, so y is negative inside the
// table.
namespace quv {
namespace {

double total(const std::vector<double>& sizes, double scale) {
    double sum = 0;
    for (const double size : sizes) sum += size * scale;
    return sum;
}

class Placing {
  public:
    explicit Placing(const Table& table) : origin_(table.p), along_(at_angle(table.rot)) {}
    P operator()(double x, double y) const { return origin_ + along_ * x + left_of(along_) * y; }

  private:
    P origin_, along_;
};

}  // namespace

namespace table {

std::vector<std::pair<P, P>> grid_lines(const Table& table) {
    const Placing at(table);
    const double width = total(table.cols, table.s), height = total(table.rows, table.s);
    std::vector<std::pair<P, P>> lines;
    // Counts the top and right borders, and for each row its lower line and one left edge per
    // column. With 3 rows and 2 columns this is 2 + 3 * 3 = 11; a title would leave out one of
    // them.
    lines.reserve(2 + table.rows.size() * (1 + table.cols.size()));
    lines.emplace_back(at(0, 0), at(width, 0));
    double top = 0;
    for (std::size_t row = 0; row < table.rows.size(); ++row) {
        const double bottom = top - table.rows[row] * table.s;
        lines.emplace_back(at(0, bottom), at(width, bottom));
        const bool one_cell = table.title && row == 0;
        double x = 0;
        for (std::size_t column = 0; column < table.cols.size(); ++column) {
            if (column == 0 || !one_cell) lines.emplace_back(at(x, bottom), at(x, top));
            x += table.cols[column] * table.s;
        }
        top = bottom;
    }
    lines.emplace_back(at(width, 0), at(width, -height));
    return lines;
}

std::optional<Cell> cell_at(const Table& table, P point) {
    const P along = at_angle(table.rot);
    const double x = dot(point - table.p, along), down = -dot(point - table.p, left_of(along));
    // Written as a negation so that NaN coordinates are rejected too.
    if (!(x >= 0 && down >= 0)) return std::nullopt;
    const auto place = [&](const std::vector<double>& sizes, double where) {
        std::size_t i = 0;
        for (double edge = 0; i < sizes.size(); ++i) {
            edge += sizes[i] * table.s;
            // A point on an edge belongs to the cell before it. With widths 10 and 20 and a scale
            // of 1, x = 10 gives column 0 and x = 11 column 1. x = 31 gives 2, the number of
            // columns, which means outside.
            if (where <= edge) break;
        }
        return i;
    };
    const Cell cell{place(table.rows, down), place(table.cols, x)};
    if (cell.row == table.rows.size() || cell.column == table.cols.size()) return std::nullopt;
    return table.title && cell.row == 0 ? Cell{0, 0} : cell;
}

}  // namespace table

namespace tess {

void add_table_labels(const Table& table, const TextLabel& looks, std::vector<TextLabel>& labels) {
    const Placing at(table);
    const P middle = geom::axes_of(table).middle;
    const double width = total(table.cols, table.s);
    double top = 0;
    for (std::size_t row = 0; row < std::min(table.rows.size(), table.cells.size()); ++row) {
        const double height = table.rows[row] * table.s;
        const bool title = table.title && row == 0, heading = table.title && row == 1;
        const double size = table::text_size(table, row) * table.s;
        const std::size_t columns =
            std::min({table.cols.size(), table.cells[row].size(), title ? 1 : table.cols.size()});
        double left = 0;
        for (std::size_t column = 0; column < columns; ++column) {
            const double span = title ? width : table.cols[column] * table.s;
            // An empty cell gets no label, but its width still counts for the cells after it.
            if (!table.cells[row][column].empty()) {
                TextLabel& label = labels.emplace_back(looks);
                label.text = table.cells[row][column];
                label.height = size;
                label.rotation = table.rot;
                label.table_middle = middle;
                label.align = title || heading ? TextAlign::Center : TextAlign::Left;
                // Centres the text vertically in its row. If the text has several lines, centres
                // them together.
                const auto more_lines =
                    static_cast<double>(std::ranges::count(table.cells[row][column], '\n'));
                // In a row of height 10, one line of size 4 has its baseline at top - 5 - 2, so it
                // reaches from 7 to 3 below the top. Each further line raises the first baseline
                // by half a line pitch.
                label.p = at(left + (title || heading ? span / 2 : size / 2),
                             top - 0.5 * height + 0.5 * size * (Text::line_pitch * more_lines - 1));
            }
            left += span;
        }
        top -= height;
    }
}

}  // namespace tess
}  // namespace quv
