#include "formats/output/ink.h"

#include <algorithm>
#include <cmath>
#include <span>

#include "base/fonts/fonts.h"
#include "formats/output/marks.h"
#include "model/geometry/clip.h"

namespace quv::output {
namespace {

/// Tolerance for points on the edge of the plotted area, in millimetres: rounding errors may put
/// them outside.
constexpr double rounding = 0.01;
/// Least distance, in millimetres, between a line and the edge of the plotted area after
/// `with_whole_edge` has enlarged this area. PDF viewers leave out thin lines that lie right beside
/// the edge.
constexpr double least_room = 0.25;
/// Greatest width, in millimetres, of a triangle that may belong to a wide polyline. A larger
/// triangle counts as part of a filled area.
constexpr double widest_polyline = 10;
/// How far the marker of a point may reach over the edge of the plotted area, in millimetres. A
/// line that reaches farther over the edge can't be part of a marker, and counts as a construction
/// line.
constexpr double largest_mark = 10;

void add_letters(const PlotText& text, BBox& ink) {
    const P along = at_angle(text.rotation), up = left_of(along);
    for (const TextRun& piece : text_runs(text)) {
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

/// Whether a text is so near to the edge of `box`, the plotted area, that it may reach over it.
/// Only the characters of such a text are measured.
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

BBox with_whole_edge(const PlotGroup& group, const BBox& box) {
    BBox whole = box;
    const BBox inside = box.grown(rounding);
    const auto let_out_to_x = [&](double x) { whole.add(P{x, box.min.y}); };
    const auto let_out_to_y = [&](double y) { whole.add(P{box.min.x, y}); };
    const auto add_line = [&](P a, P b, double width) {
        const BBox line = BBox::around(a, b), ink = line.grown(std::max(width / 2, least_room));
        if (box.contains(ink) || !geom::clip_line(a, b, inside)) return;
        // The plotted area is enlarged only at sides that the line doesn't cross. Where the line
        // crosses a side, it may be cut off.
        if (line.min.x >= inside.min.x) let_out_to_x(ink.min.x);
        if (line.max.x <= inside.max.x) let_out_to_x(ink.max.x);
        if (line.min.y >= inside.min.y) let_out_to_y(ink.min.y);
        if (line.max.y <= inside.max.y) let_out_to_y(ink.max.y);
    };
    // A wide polyline is drawn as triangles. If it runs along an edge of the plotted area, half of
    // its width lies outside, and would be cut off. Its triangles are recognised by their centres,
    // which then lie on the edge. So the plotted area is enlarged to include the whole of each such
    // triangle.
    const auto add_triangle = [&](const P* corners) {
        BBox area;
        for (const P p : std::span(corners, 3)) area.add(p);
        if (box.contains(area) || !area.meets(inside)) return;
        const P middle = area.center();
        const auto lies_on = [](double edge, double middle, double width) {
            return width <= widest_polyline && std::abs(middle - edge) <= rounding;
        };
        if (lies_on(box.min.x, middle.x, area.width())) let_out_to_x(area.min.x);
        if (lies_on(box.max.x, middle.x, area.width())) let_out_to_x(area.max.x);
        if (lies_on(box.min.y, middle.y, area.height())) let_out_to_y(area.min.y);
        if (lies_on(box.max.y, middle.y, area.height())) let_out_to_y(area.max.y);
    };
    for (const PlotItem& item : group.items) {
        if (const auto* stroke = std::get_if<PlotStroke>(&item)) {
            const P* p = &group.points[stroke->points.first];
            for (std::size_t i = 1; i < stroke->points.count; ++i)
                add_line(p[i - 1], p[i], stroke->width);
        } else if (const auto* fill = std::get_if<PlotFill>(&item)) {
            for (std::size_t i = 0; i < fill->corners.count; i += 3)
                add_triangle(&group.points[fill->corners.first + i]);
        }
    }
    return whole;
}

}  // namespace quv::output
