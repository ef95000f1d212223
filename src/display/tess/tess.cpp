/*
 * Breaks an entity down into the lines and triangles that a `DisplaySink` accepts. `show` serves
 * entities outside of blocks: it sets the line style, picks the colour and calls `tessellate`,
 * which chooses the variant for the annotation scale and then dispatches on the kind of geometry.
 * Curves become chords within the tolerance, and block references are handed on together with
 * their depth. Texts yield nothing here, neither text objects nor the texts of dimensions.
 */
#include "display/tess/tess.h"

#include <cmath>

#include "display/hatch/hatch.h"
#include "display/tess/block.h"
#include "display/tess/curves.h"
#include "display/tess/parts.h"
#include "model/geometry/geom.h"

namespace quv::tess {
namespace {

// Joins the last point to the first. Without points it draws nothing, and a single point gives a
// line of length zero.
void draw_closed(DisplaySink& sink, std::span<const P> points, ColorWord color) {
    for (std::size_t i = 0; i < points.size(); ++i) {
        sink.line(points[i], points[i + 1 < points.size() ? i + 1 : 0], color);
    }
}

void draw_chain(DisplaySink& sink, std::span<const P> points, ColorWord color) {
    for (std::size_t i = 1; i < points.size(); ++i) sink.line(points[i - 1], points[i], color);
}

/// Draws one entity, which must already have its sizes at the current annotation scale.
struct Drawer {
    const Entity& entity;
    const StyleContext& styles;
    double tolerance;
    DisplaySink& sink;
    ColorWord color;
    int depth;

    void operator()(const Line& line) const {
        sink.line(line.a, line.b, color);
        // Inside a block, a construction line is drawn only between its two stored points.
        if (depth > 0 || !entity.props.present()) return;
        if (const auto endless = geom::construction_line(entity)) {
            // A construction line goes on beyond its two stored points. Draws this rest as separate
            // lines, so that the part between the stored points stays exact.
            sink.line(line.b, endless->far_end(), color);
            // A ray goes on beyond its second point only, so it gets no line on this side.
            if (!endless->ray) sink.line(line.a, endless->far_start(), color);
        }
    }
    void operator()(const Circle& circle) const {
        draw_arc(sink, circle.c, circle.r, 0, 2 * pi, tolerance, color);
    }
    void operator()(const Arc& arc) const {
        draw_arc(sink, arc.c, arc.r, arc.a1, sweep_between(arc.a1, arc.a2), tolerance, color);
    }
    void operator()(const Pline& pline) const {
        draw_polyline(sink, pline, half_width(entity.props), tolerance, color);
    }
    void operator()(const Ellipse& ellipse) const {
        draw_chain(sink, ellipse_chords(ellipse, tolerance), color);
    }
    void operator()(const Text&) const {}
    void operator()(const Point& point) const { draw_marker(point.p); }
    void operator()(const Spline& spline) const {
        draw_chain(sink, spline_chords(spline, tolerance), color);
    }
    void operator()(const Insert& insert) const {
        draw_reference(entity, insert, styles, tolerance, sink, color, depth);
    }
    void operator()(const Shared<Hatch>& hatch) const {
        const std::size_t room = sink.patterns.room;
        // An infinite limit skips the estimate. Otherwise the strokes inside the sink's window are
        // counted at the sink's pixel size and compared with the limit.
        const bool is_too_large =
            std::isfinite(styles.largest_pattern) &&
            hatch::stroke_count(*hatch, styles.unit_factor, sink.pattern_pixel(tolerance),
                                sink.patterns.window) > styles.largest_pattern;
        // The room is set to 0 for this one hatch. The sink goes on to serve other entities, so
        // the old value must be put back afterwards, or later hatches would find no room either.
        if (is_too_large) sink.patterns.room = 0;
        hatch::tessellate_hatch(*hatch, styles.unit_factor, tolerance, color, sink,
                                styles.plotting || styles.toggles.transparency);
        if (is_too_large) sink.patterns.room = room;
    }
    void operator()(const Solid& solid) const {
        const Points& p = solid.pts;
        if (p.size() == 3) {
            sink.triangle(p[0], p[1], p[2], color);
        } else if (p.size() == 4) {  // the corners lie in two rows, not in a circle
            // The corners run 0, 1 in one row and 2, 3 in the other, so the outline is 0, 1, 3, 2.
            // Both triangles share the diagonal from 0 to 3. Taking the points in stored order as
            // a ring would give a bow tie instead.
            sink.triangle(p[0], p[1], p[3], color);
            sink.triangle(p[0], p[3], p[2], color);
        }
    }
    void operator()(const Donut& donut) const { draw_donut(sink, donut, tolerance, color); }
    void operator()(const Wipeout& wipeout) const {
        const hatch::Loop outline = wipeout.pts.copy();
        for (const hatch::Triangle& t : hatch::triangulate_fill({&outline, 1})) {
            sink.mask_triangle(t.a, t.b, t.c);
        }
        // Follows the masks, so that a sink that paints in order doesn't hide the outline under
        // them.
        draw_closed(sink, outline, color);
    }
    void operator()(const Leader& leader) const {
        // The arrowhead takes its direction from the first two points, so a shorter leader can't
        // be drawn.
        if (leader.pts.size() < 2) return;
        draw_chain(sink, leader.pts, color);
        const DimStyle& style = styles.current_dim_style;
        // The tip lies on the first point and points away from the second. The size grows with
        // `leader.h`, whereas the arrowheads of a dimension grow with the scale of its style.
        draw_arrow(sink, leader.pts[0], direction(leader.pts[0] - leader.pts[1]),
                   style.in_text_heights(style.arrow_size) * leader.h, color);
    }
    void operator()(const Shared<Dim>& dim) const {
        const DimStyle style = styles.dim_style(*dim);
        const DimGraphics graphics = dimension_graphics(*dim, style, styles.text_font(entity));
        for (const auto& [a, b] : graphics.lines) sink.line(a, b, color);
        for (const DimGraphics::Arc& arc : graphics.arcs) {
            draw_arc(sink, arc.c, arc.r, arc.start, sweep_between(arc.start, arc.end), tolerance,
                     color);
        }
        for (const DimGraphics::Arrow& arrow : graphics.arrows) {
            draw_arrow(sink, arrow.tip, arrow.angle, style.arrow_size * style.scale, color);
        }
    }
    void operator()(const Shared<Table>& table) const {
        // The same axes go with each grid line, so that the sink knows which table a line belongs
        // to and how that table is turned.
        const TableAxes axes = geom::axes_of(*table);
        for (const auto& [a, b] : table::grid_lines(*table)) sink.table_line(a, b, axes, color);
    }
    void operator()(const Other&) const {}

    void draw_marker(P at) const {
        // `d` is half the point size: with a size of 8, the arms of a cross reach from -4 to 4.
        // The ends of the lines are offsets from `at`, which the sink gets separately along with
        // the size of a pixel. The dot alone ignores the point size.
        const double d = styles.point_size / 2, pixel = tolerance / pixel_share;
        const auto line = [&](P from, P to) { sink.marker_line(at, from, to, pixel, color); };
        switch (styles.point_style) {
            case PointStyle::Dot:  // two short lines, one above the other, that form a square dot
                for (const double y : {-0.3, 0.3}) line({-0.3, y}, {0.3, y});
                break;
            case PointStyle::Cross:
                line({-d, 0}, {d, 0});
                line({0, -d}, {0, d});
                break;
            case PointStyle::X:
                line({-d, -d}, {d, d});
                line({-d, d}, {d, -d});
                break;
            case PointStyle::Circle: {
                // Each chord spans 15 degrees and strays from the circle by less than 1 % of its
                // radius, whatever the tolerance is.
                constexpr int chords = 24;
                const auto place = [&](int i) { return at_angle(i * 2 * pi / chords) * d; };
                for (int i = 0; i < chords; ++i) line(place(i), place(i + 1));
                break;
            }
            case PointStyle::Square: {
                const P corners[] = {{-d, -d}, {d, -d}, {d, d}, {-d, d}};
                for (int i = 0; i < 4; ++i) line(corners[i], corners[(i + 1) % 4]);
                break;
            }
        }
    }
};

}  // namespace

void draw_box(DisplaySink& sink, const BBox& box, ColorWord color) {
    if (box.valid()) draw_closed(sink, box.corners(), color);
}

void draw_arrow(DisplaySink& sink, P tip, double angle, double size, ColorWord color) {
    const P along = at_angle(angle);
    // The base is a third as wide as the arrow is long. With size 6, angle 0 and the tip at (0,
    // 0), its corners are (-6, -1) and (-6, 1).
    const P base = tip - along * size, side = left_of(along) * (size / 6);
    sink.triangle(tip, base - side, base + side, color);
}

void tessellate(const Entity& entity, const StyleContext& styles, double tolerance,
                DisplaySink& sink, ColorWord color, int depth) {
    // Has to outlive the visit, because the drawer only holds a reference to the entity, which may
    // be the variant stored in here.
    const Shown shown(entity, styles);
    if (!shown) return;
    std::visit(Drawer{*shown, styles, tolerance, sink, color, depth}, shown->geom);
}

double stroke_count(const Entity& entity, const StyleContext& styles, double pixel,
                    const std::optional<BBox>& window) {
    // Tested first, so that other kinds of entities don't cost the search for a variant.
    if (!entity.hatch()) return 0;
    const Shown shown(entity, styles);
    return shown ? hatch::stroke_count(*shown->hatch(), styles.unit_factor, pixel, window) : 0;
}

void show(const Entity& entity, const StyleContext& styles, double tolerance, DisplaySink& sink) {
    // Must come before the drawing, since the sink applies its current style to what follows.
    // `false` says that the entity lies in no block, which matches the default depth of 0 below.
    sink.set_line_style(resolve_line_style(entity, styles.layers, false));
    tessellate(entity, styles, tolerance, sink, color_word(entity, styles));
}

}  // namespace quv::tess
