#include "formats/output/ink.h"

#include <algorithm>
#include <span>

#include "base/fonts.h"
#include "formats/output/marks.h"

namespace quv::output {
namespace {

/// The ends of objects that lie on the box's edge but for rounding.
constexpr double rounding = 0.01;
/// The marks of points reach at most so far over the edge; what goes on beyond is a
/// construction line.
constexpr double largest_mark = 10;

void add_letters(const PlotText& text, BBox& ink) {
    const P along = at_angle(text.rotation), up = left_of(along);
    for (const Lettering& piece : lettering(text)) {
        P at = piece.p;
        for (const char32_t character : piece.characters) {
            const fonts::Glyph& glyph = fonts::glyph(*piece.face, character);
            for (const auto& contour : glyph.contours) {
                for (const auto [x, y] : contour)
                    ink.add(at + along * (x * text.height) + up * (y * text.height));
            }
            at = at + along * (glyph.advance * text.height);
        }
    }
}

/// A text that can't reach over the edge needs no look at its letters.
bool may_reach_over(const PlotText& text, const BBox& box) {
    const double letters = static_cast<double>(text.text.view().size()) + 1;
    return !box.grown(-2 * text.height * letters).contains(text.p);
}

}  // namespace

BBox ink_of(const PlotGroup& group, const BBox& box) {
    BBox ink = box;
    const BBox inside = box.grown(rounding), reach = box.grown(largest_mark);
    const auto points_of = [&](PointRange range) {
        return std::span(group.points).subspan(range.first, range.count);
    };
    const auto add_area = [&](std::span<const P> corners) {
        const auto is_inside = [&](P p) { return inside.contains(p); };
        if (std::ranges::none_of(corners, is_inside)) return;
        for (const P p : corners) ink.add(p);
    };
    for (const PlotItem& item : group.items) {
        if (const auto* stroke = std::get_if<PlotStroke>(&item)) {
            const auto points = points_of(stroke->points);
            const auto in_reach = [&](P p) { return reach.contains(p); };
            const BBox& counted = std::ranges::all_of(points, in_reach) ? reach : inside;
            for (const P p : points) {
                if (counted.contains(p)) ink.add(BBox{p, p}.grown(stroke->width / 2));
            }
        } else if (const auto* fill = std::get_if<PlotFill>(&item)) {
            add_area(points_of(fill->corners));
        } else if (const auto* gradient = std::get_if<PlotGradient>(&item)) {
            for (const PointRange loop : gradient->loops) add_area(points_of(loop));
        } else if (const auto* text = std::get_if<PlotText>(&item)) {
            if (inside.contains(text->p) && may_reach_over(*text, box)) add_letters(*text, ink);
        }
    }
    return ink;
}

}  // namespace quv::output
