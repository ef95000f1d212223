#include "display/hatch/placed_pattern.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "display/hatch/loop_cutter.h"

namespace quv::hatch {
namespace {

/// Returns `value`, or `least` if the value is smaller or not a number.
double at_least(double value, double least) { return value > least ? value : least; }

Pattern user_pattern(const Hatch& hatch) {
    const double spacing = at_least(std::abs(hatch.spacing), 1e-9);
    Pattern pattern;
    pattern.lines.push_back({0, {}, {0, spacing}, {}});
    if (hatch.double_) pattern.lines.push_back({90, {}, {0, -spacing}, {}});
    return pattern;
}

/// Returns the box around all strokes of a tile, the small drawing that a pattern repeats. Some
/// strokes may reach over the edges of the tile.
BBox content_box(const PatternTile& tile) {
    BBox box;
    for (const auto& [a, b] : tile.segments) {
        box.add(a);
        box.add(b);
    }
    for (const P dot : tile.dots) box.add(dot);
    return box;
}

/// Draws one copy of a tile, the small drawing that a pattern repeats. Leaves out everything that
/// lies outside of the hatch.
void draw_tile(const PatternTile& tile, const Affine& place, const BBox& content,
               const LoopCutter& cutter, Strokes& out) {
    const BBox box = place.box_of(content);
    const bool cuts = cutter.may_cut(box);
    if (!cuts && !cutter.is_inside(box.center())) return;
    const auto add = [&out](P from, P to) { out.add(from, to); };
    for (const auto& [a, b] : tile.segments) {
        cuts ? cutter.cut(place(a), place(b), add) : add(place(a), place(b));
    }
    for (const P p : tile.dots) {
        const P dot = place(p);
        if (!cuts || cutter.is_inside(dot)) out.add_dot(dot);
    }
}

}  // namespace

PlacedPattern::PlacedPattern(const Hatch& hatch, double unit_factor)
    : frame_(hatch.origin.value_or(P{}), 1, hatch.angle) {
    const bool user = hatch.htype == HatchType::User;
    const Pattern own = user ? user_pattern(hatch) : Pattern{};
    const Pattern& pattern = user ? own : drawn_pattern(hatch.pattern);
    if (!user) {
        const double unit = pattern.metric ? 1 : 25.4 / at_least(unit_factor, 1e-12);
        frame_ = PatternFrame(frame_.origin, at_least(hatch.scale, 1e-9) * unit, hatch.angle);
        if (pattern.tile) tile_ = &*pattern.tile;
    }
    for (const PatternLine& line : pattern.lines) {
        const LineFamily family(line, frame_);
        if (family.draws()) families_.push_back(family);
    }
}

double PlacedPattern::items_in_tile() const {
    return static_cast<double>(tile_->segments.size() + tile_->dots.size());
}

double PlacedPattern::coarsest_pixel() const {
    double coarsest = std::numeric_limits<double>::infinity();
    for (const LineFamily& family : families_) {
        coarsest = std::min(coarsest, family.coarsest_pixel());
    }
    if (tile_) {
        constexpr double smallest_tile = 5;  // least width and height, in pixels
        /// The least area for each stroke of a tile, the small drawing that a pattern repeats. With
        /// less room, the strokes would merge into one bright area.
        constexpr double room_for_stroke = 4;  // square pixels
        const double room = tile_->width * tile_->height / items_in_tile();
        coarsest = std::min({coarsest, tile_->width * frame_.scale / smallest_tile,
                             tile_->height * frame_.scale / smallest_tile,
                             std::sqrt(room / room_for_stroke) * frame_.scale});
    }
    return coarsest;
}

double PlacedPattern::strokes_in(std::span<const Loop> loops, const std::optional<BBox>& window,
                                 double area) const {
    double strokes = 0;
    for (const LineFamily& family : families_) strokes += family.strokes_in(loops, window, area);
    if (tile_) {
        const double tile_area = tile_->width * tile_->height * frame_.scale * frame_.scale;
        strokes += area / tile_area * items_in_tile();
    }
    return strokes;
}

std::optional<PatternStrokes> PlacedPattern::draw(std::span<const Loop> loops,
                                                  const std::optional<BBox>& window,
                                                  double dot_size) const {
    PatternStrokes strokes(dot_size);
    for (const LineFamily& family : families_) {
        if (!family.draw(loops, window, strokes)) return {};
    }
    if (tile_ && !draw_tiles(loops, window, strokes)) return {};
    return strokes;
}

/// Returns the box around the loops, the outlines of a hatch, in pattern units. `window` is a
/// rectangle of the drawing: if it is given, returns only the part of the box inside it.
BBox PlacedPattern::seen_part(std::span<const Loop> loops,
                              const std::optional<BBox>& window) const {
    BBox part;
    for (const Loop& loop : loops) {
        for (const P p : loop) part.add(frame_.to_pattern(p));
    }
    if (!window) return part;
    BBox seen;
    for (const P corner : window->corners()) seen.add(frame_.to_pattern(corner));
    return part.common(seen);
}

bool PlacedPattern::draw_tiles(std::span<const Loop> loops, const std::optional<BBox>& window,
                               PatternStrokes& out) const {
    const PatternTile& tile = *tile_;
    const BBox part = seen_part(loops, window);
    if (window && !part.valid()) return true;
    const double columns = part.width() / tile.width + 3, rows = part.height() / tile.height + 3;
    // A tile is the small drawing that the pattern repeats. There may be more tiles than strokes,
    // because tiles outside of the hatch draw no strokes.
    constexpr double most_tiles = 4 * Strokes::most_strokes;
    if (!(columns * rows <= most_tiles)) return false;
    if (!countable(part.min.x / tile.width, part.max.x / tile.width) ||
        !countable(part.min.y / tile.height, part.max.y / tile.height)) {
        return false;
    }

    const double margin = 3 * (tile.width + tile.height);
    const LoopCutter cutter(loops, frame_.place.box_of(part.grown(margin)));
    const BBox content = content_box(tile);
    const auto draw_row = [&](double r, Strokes& strokes) {
        const double shift = r * tile.row_shift;
        const double last_column = std::ceil((part.max.x - shift) / tile.width) + 1;
        double c = std::floor((part.min.x - shift) / tile.width) - 1;
        for (; c <= last_column && strokes.size() <= Strokes::most_strokes; ++c) {
            const P corner{c * tile.width + shift, r * tile.height};
            draw_tile(tile, frame_.place * Affine::move(corner), content, cutter, strokes);
        }
    };
    const double first_row = std::floor(part.min.y / tile.height) - 1;
    const double last_row = std::ceil(part.max.y / tile.height) + 1;
    const auto in_row = saturate<std::size_t>(columns * items_in_tile());
    return out.add_rows(
        saturate<std::size_t>(last_row - first_row + 1), false, [&](std::size_t) { return in_row; },
        [&](std::size_t i, std::size_t end, Strokes& strokes) {
            for (; i < end; ++i) draw_row(first_row + static_cast<double>(i), strokes);
            return true;
        });
}

}  // namespace quv::hatch
