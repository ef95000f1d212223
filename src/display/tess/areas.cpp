#include <algorithm>

#include "display/hatch/hatch.h"
#include "display/tess/curves.h"
#include "display/tess/parts.h"

// Finds out which objects fill an area, and whether that hides what lies below.
namespace quv::tess {
namespace {

constexpr double all_of_it = std::numeric_limits<double>::infinity();

/// Returns the width of a shape where it is narrowest: the least distance between two parallel
/// lines with all corners between them.
double narrowest(const Points& corners) {
    double least = all_of_it;
    for (const P a : corners) {
        for (const P b : corners) {
            if (a == b) continue;
            double left = 0, right = 0;
            const P across = left_of(unit_towards(a, b));
            for (const P p : corners) {
                left = std::max(left, dot(p - a, across));
                right = std::max(right, dot(a - p, across));
            }
            least = std::min(least, left + right);
        }
    }
    return least;
}

double narrowest(const Table& table) {
    const auto total = [&](const std::vector<double>& sizes) {
        double sum = 0;
        for (const double size : sizes) sum += size * table.s;
        return sum;
    };
    return std::min(total(table.rows), total(table.cols));
}

/// Returns the width of the area that an object fills or frames; 0 if there is none.
double width_of_area(const Entity& entity) {
    if (entity.hatch() || entity.as<Wipeout>()) return all_of_it;
    if (entity.as<Pline>()) return 2 * half_width(entity.props);
    if (const Solid* solid = entity.as<Solid>()) return narrowest(solid->pts);
    if (const Donut* donut = entity.as<Donut>())
        return donut->ri > 0 ? donut->ro - donut->ri : 2 * donut->ro;
    if (const Table* table = entity.table()) return narrowest(*table);
    return 0;
}

bool hides_what_is_below(const Entity& entity, const StyleContext& styles) {
    if (entity.as<Wipeout>()) return true;
    if (entity.table() || color_word(entity, styles) >> 24 != 255) return false;
    const Hatch* hatch = entity.hatch();
    if (!hatch) return true;
    const bool shows_through = styles.toggles.transparency && hatch->transp > 0;
    return !shows_through && hatch::fills(*hatch);
}

}  // namespace

std::optional<Area> area_of(const Entity& entity, const StyleContext& styles) {
    const double width = width_of_area(entity);
    if (!(width > 0)) return {};
    return Area{width, hides_what_is_below(entity, styles)};
}

}  // namespace quv::tess
