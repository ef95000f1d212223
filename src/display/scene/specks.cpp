#include "display/scene/specks.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <vector>

#include "base/tasks.h"
#include "model/point.h"

namespace quv {
namespace {

P place(const PlainVertex& v) { return {v.x, v.y}; }

/// A grid of square cells over an area. Each cell stores the index of the last line that was drawn
/// into it.
class Grid {
  public:
    Grid(const BBox& area, double cell)
        : corner_(area.min), cell_(cell), columns_(count(area.width())) {
        lines_.resize(columns_ * count(area.height()), nothing);
    }

    void touch(P p, std::uint32_t line) {
        std::uint32_t& cell =
            lines_[nearest(p.y - corner_.y) * columns_ + nearest(p.x - corner_.x)];
        std::atomic_ref(cell).store(line, std::memory_order_relaxed);
    }
    void touch_all(P a, P b, std::uint32_t line) {
        const double steps = std::ceil(distance(a, b) / cell_) + 1;
        for (double i = 0; i <= steps; ++i) touch(a + (b - a) * (i / steps), line);
    }
    std::size_t touched() const {
        const auto untouched = std::count(lines_.begin(), lines_.end(), nothing);
        return lines_.size() - static_cast<std::size_t>(untouched);
    }

    /// Replaces the drawn lines by horizontal lines that look the same on the screen. Calls
    /// `emit(line, from, to)` for each horizontal line, where `line` is the index of a drawn line
    /// of the same colour. `same(a, b)` tells whether two drawn lines look alike.
    template <class Same, class Emit>
    void each_row(const Same& same, const Emit& emit) const {
        constexpr std::size_t widest_gap = 2;
        for (std::size_t start = 0; start < lines_.size(); start += columns_) {
            const std::uint32_t* row = &lines_[start];
            const double y = corner_.y + static_cast<double>(start / columns_) * cell_;
            for (std::size_t x = 0; x < columns_; ++x) {
                if (row[x] == nothing) continue;
                std::size_t last = x;
                for (std::size_t next = x + 1; next < columns_ && next <= last + 1 + widest_gap;
                     ++next) {
                    if (row[next] == nothing) continue;
                    if (!same(row[x], row[next])) break;
                    last = next;
                }
                emit(row[x], P{at(x), y}, P{at(last), y});
                x = last;
            }
        }
    }

  private:
    static constexpr std::uint32_t nothing = ~0u;

    std::size_t nearest(double way) const { return static_cast<std::size_t>(way / cell_ + 0.5); }
    std::size_t count(double size) const { return nearest(size) + 2; }
    double at(std::size_t column) const { return corner_.x + static_cast<double>(column) * cell_; }

    P corner_;
    double cell_;
    std::size_t columns_;
    std::vector<std::uint32_t> lines_;
};

/// Finds the specks in a list of lines. Specks are lines that are at most 4 pixels long on the
/// screen.
class Specks {
  public:
    Specks(const VertexBuffer<PlainVertex>& lines, double pixel) : lines_(lines), pixel_(pixel) {
        struct Some {
            BBox area;
            std::size_t count = 0;
        };
        std::vector<Some> pieces((lines.size() + piece - 1) / piece);
        tasks::for_each_index(pieces.size(), [&](std::size_t i) {
            Some found;
            each_in(i, [&](P a, P b, std::uint32_t) {
                found.area.add(a);
                found.area.add(b);
                ++found.count;
            });
            pieces[i] = found;
        });
        for (const Some& some : pieces) {
            area_.add(some.area);
            count_ += some.count;
        }
    }

    bool includes(P a, P b) const {
        const P way = b - a;
        return dot(way, way) <= longest * longest * pixel_ * pixel_;
    }
    template <class Visit>
    void each(const Visit& visit) const {
        for (std::size_t i = 0; i * piece < lines_.size(); ++i) each_in(i, visit);
    }
    /// Whether the specks, which are tiny lines, clearly outnumber the pixels of the places where
    /// they lie.
    bool are_crowded() const {
        constexpr double tile = 4;  // side of a square tile, in pixels
        constexpr std::size_t fewest = 2000;
        const double tiles =
            (area_.width() / pixel_ / tile + 2) * (area_.height() / pixel_ / tile + 2);
        if (count_ < fewest || !(tiles < static_cast<double>(count_))) return false;
        Grid grid(area_, tile * pixel_);
        tasks::for_each_index((lines_.size() + piece - 1) / piece, [&](std::size_t i) {
            each_in(i, [&](P a, P, std::uint32_t line) { grid.touch(a, line); });
        });
        return static_cast<double>(count_) >
               1.4 * tile * tile * static_cast<double>(grid.touched());
    }
    const BBox& area() const { return area_; }

  private:
    static constexpr double longest = 4;  // length of the longest speck (a tiny line), in pixels
    static constexpr std::size_t piece = 1 << 17;

    template <class Visit>
    void each_in(std::size_t part, const Visit& visit) const {
        const std::size_t end = std::min((part + 1) * piece, lines_.size());
        for (std::size_t i = part * piece; i < end; i += 2) {
            const P a = place(lines_[i]), b = place(lines_[i + 1]);
            if (includes(a, b)) visit(a, b, static_cast<std::uint32_t>(i));
        }
    }

    const VertexBuffer<PlainVertex>& lines_;
    double pixel_;
    BBox area_;
    std::size_t count_ = 0;
};

}  // namespace

bool merge_specks(VertexBuffer<PlainVertex>& lines, double pixel) {
    const Specks specks(lines, pixel);
    if (!specks.are_crowded()) return false;

    Grid grid(specks.area(), pixel / 2);
    specks.each([&](P a, P b, std::uint32_t line) { grid.touch_all(a, b, line); });
    const auto look_alike = [&](std::uint32_t a, std::uint32_t b) {
        return lines[a].color == lines[b].color && lines[a].adaptive() == lines[b].adaptive();
    };
    std::vector<PlainVertex> rows;
    grid.each_row(look_alike, [&](std::uint32_t like, P from, P to) {
        for (const P end : {from, to}) {
            rows.push_back({static_cast<float>(end.x), static_cast<float>(end.y), lines[like].color,
                            lines[like].adaptive()});
        }
    });
    // Specks are lines of at most 4 pixels. `rows` has the horizontal lines that would replace
    // them. Where specks fill an area, these lines are long. But if the specks form curves, such as
    // contour lines, the horizontal lines are short, and the curves would look jagged. So if the
    // lines in `rows` are short on average, the specks aren't replaced.
    constexpr std::size_t shortest_row = 6;
    if (rows.size() / 2 * shortest_row > grid.touched()) return false;

    std::vector<PlainVertex> others;
    for (const PlainVertex* line = lines.begin(); line != lines.end(); line += 2) {
        if (!specks.includes(place(line[0]), place(line[1]))) {
            others.insert(others.end(), line, line + 2);
        }
    }
    lines.clear();
    for (const auto* list : {&others, &rows}) {
        std::copy(list->begin(), list->end(), lines.add(list->size()));
    }
    return true;
}

}  // namespace quv
