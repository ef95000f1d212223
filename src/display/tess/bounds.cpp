/*
 * Each kind of geometry gets its own overload in `Measurer`, and `bounds` picks the right one with
 * `std::visit`. Straight shapes contribute their corner points. Curves also contribute the points
 * where they reach furthest along x or y, since their ends alone would give too small a box. Block
 * references get their box from the facts in the block table, while leaders and dimensions add the
 * boxes of the labels that `add_labels` makes for them. An entity without any points keeps the
 * empty box, which `valid()` reports as not valid.
 */
#include <algorithm>
#include <cmath>

#include "display/tess/block.h"
#include "display/tess/curves.h"
#include "display/tess/parts.h"
#include "display/tess/wide_polyline.h"
#include "model/geometry/path.h"

// Finds the bounding boxes of entities in the drawing.
namespace quv::tess {
namespace {

/// Extends a box so that it contains an arc. For this, adds the ends of the arc, and its points
/// that lie exactly to the right, above, to the left and below its centre.
void add_arc(BBox& box, P c, double r, double start, double sweep) {
    box.add(c + at_angle(start) * r);
    box.add(c + at_angle(start + sweep) * r);
    const P axes[] = {{r, 0}, {0, r}, {-r, 0}, {0, -r}};
    for (int i = 0; i < 4; ++i) {
        // Measures the angle from the start of the arc to the axis, counterclockwise within one
        // turn, so arcs that pass angle 0 work too. With a start of 270° and a sweep of 180°, the
        // axis at 0° is 90° away and counts, but the one at 180° is 270° away and doesn't. The
        // small tolerance keeps an axis that rounding would put just past the end.
        if (full_turn_remainder(i * pi / 2 - start) <= sweep + 1e-12) box.add(c + axes[i]);
    }
}

/// Returns the box around an ellipse or a part of one. It contains the ends of the curve, and the
/// points where x or y is greatest or smallest.
BBox around(const Ellipse& e) {
    const P x = at_angle(e.rot) * e.rx, y = left_of(at_angle(e.rot)) * e.ry;
    const double start = e.full() ? 0 : *e.a1;
    const double sweep = e.full() ? 2 * pi : sweep_between(*e.a1, *e.a2);
    BBox box;
    const auto add = [&](double t) { box.add(e.c + x * std::cos(t) + y * std::sin(t)); };
    add(start);
    add(start + sweep);
    // x(t) = x.x cos t + y.x sin t is greatest at t = atan2(y.x, x.x), and smallest half a turn
    // later. The second angle does the same for y. With rx = 4, ry = 2 and no rotation, the angles
    // are 0 and 90°, so a full ellipse reaches 4 to each side and 2 up and down.
    for (const double turn : {std::atan2(y.x, x.x), std::atan2(y.y, x.y)}) {
        for (const double t : {turn, turn + pi}) {
            if (full_turn_remainder(t - start) <= sweep + 1e-12) add(t);
        }
    }
    return box;
}

template <class List>
BBox box_of(const List& points) {
    BBox box;
    for (const P p : points) box.add(p);
    return box;
}

BBox around(P c, double r) {
    BBox box;
    box.add(c - P{r, r});
    box.add(c + P{r, r});
    return box;
}

struct Measurer {
    const Entity& entity;
    const StyleContext& styles;

    BBox operator()(const Line& line) const { return BBox::around(line.a, line.b); }
    BBox operator()(const Circle& circle) const { return around(circle.c, circle.r); }
    BBox operator()(const Arc& arc) const {
        BBox box;
        add_arc(box, arc.c, arc.r, arc.a1, sweep_between(arc.a1, arc.a2));
        return box;
    }
    BBox operator()(const Pline& pline) const {
        BBox box = box_of(pline.pts);
        // The list of bulges may be shorter than the list of segments; segments without a bulge
        // are straight, and their ends are already in the box. The modulo leads the closing
        // segment of a closed polyline back to the first point.
        for (std::size_t i = 0; i < std::min(pline.segment_count(), pline.bulges.size()); ++i) {
            if (pline.bulges[i] == 0) continue;
            const PathSeg seg = path::bulge_segment(
                pline.pts[i], pline.pts[(i + 1) % pline.pts.size()], pline.bulges[i]);
            if (!seg.arc) continue;
            // `add_arc` needs a sweep that isn't negative. So a clockwise arc is described from
            // its other end: a start of 180° with a sweep of -90° becomes a start of 90° with a
            // sweep of 90°.
            const double first = seg.sweep < 0 ? seg.start + seg.sweep : seg.start;
            add_arc(box, seg.c, seg.r, first, std::abs(seg.sweep));
        }
        const double half = half_width(entity.props);
        // Written as a negation so that a width that is NaN also counts as no width. An empty box
        // must not be grown, since it has no place.
        if (!(half > 0) || !box.valid()) return box;
        box = box.grown(half);
        add_corners(box, pline, half);
        return box;
    }
    BBox operator()(const Ellipse& ellipse) const { return around(ellipse); }
    BBox operator()(const Text& text) const {
        return box_of(text::rotated_box(styles.text_font(entity), text.p, text.h, text.rot, text.s,
                                        text.align));
    }
    BBox operator()(const Point& point) const { return BBox::around(point.p, point.p); }
    BBox operator()(const Spline& spline) const { return box_of(spline.pts); }
    BBox operator()(const Insert& insert) const {
        BBox box;
        // The table may belong to a temporary cache that ends with this call. So the box is
        // calculated inside, and no pointer to the facts leaves the lambda. `find` returns null
        // for an unknown block, which is passed on to `reference_box`.
        with_cache(styles, [&](const StyleContext& context) {
            box = reference_box(insert, block_table(context).find(insert.name.view()));
        });
        return box;
    }
    BBox operator()(const Shared<Hatch>& hatch) const {
        BBox box;
        for (const auto& loop : hatch->loops) box.add(box_of(loop));
        return box;
    }
    BBox operator()(const Solid& solid) const { return box_of(solid.pts); }
    BBox operator()(const Donut& donut) const { return around(donut.c, donut.ro); }
    BBox operator()(const Wipeout& wipeout) const { return box_of(wipeout.pts); }
    BBox operator()(const Leader& leader) const {
        BBox box = box_of(leader.pts);
        box.add(text_boxes());
        return box;
    }
    BBox operator()(const Shared<Dim>& dim) const {
        const DimGraphics graphics =
            dimension_graphics(*dim, styles.dim_style(*dim), styles.text_font(entity));
        BBox box;
        for (const auto& [a, b] : graphics.lines) box.add(BBox::around(a, b));
        for (const DimGraphics::Arc& arc : graphics.arcs) {
            add_arc(box, arc.c, arc.r, arc.start, sweep_between(arc.start, arc.end));
        }
        // Only the tip counts, so the box doesn't depend on the size of the arrowhead.
        for (const DimGraphics::Arrow& arrow : graphics.arrows) box.add(arrow.tip);
        box.add(text_boxes());
        return box;
    }
    BBox operator()(const Shared<Table>& table) const {
        BBox box;
        for (const auto& [a, b] : table::grid_lines(*table)) box.add(BBox::around(a, b));
        return box;
    }
    BBox operator()(const Other&) const { return {}; }

    BBox text_boxes() const {
        std::vector<TextLabel> labels;
        TextLabel looks;
        looks.font = styles.text_font(entity);
        add_labels(entity, styles, looks, labels);
        BBox box;
        for (const TextLabel& label : labels) box.add(label_box(label));
        return box;
    }
};

}  // namespace

BBox label_box(const TextLabel& label) {
    return box_of(text::rotated_box(label.font, label.p, label.height, label.rotation, label.text,
                                    label.align));
}

BBox bounds(const Entity& entity, const StyleContext& styles) {
    // The measurer works on the entity that `shown` yields, not on the one passed in. If there is
    // none, the result is an empty box.
    const Shown shown(entity, styles);
    return shown ? std::visit(Measurer{*shown, styles}, shown->geom) : BBox{};
}

BBox text_frame(const Entity& entity, const StyleContext& styles, double air) {
    // The box of a text reaches from the baseline to the top of capitals. Characters such as "g"
    // and "Ä" reach beyond this box, but by less than this share of the text height.
    constexpr double beyond = 0.35;
    const Shown shown(entity, styles);
    // `entity` must show a text, since its height is read below. That happens only if the box is
    // valid, so `shown` is never dereferenced when it is empty. A height of 10 and an `air` of 2
    // move each side out by 5.5.
    const BBox box = bounds(entity, styles);
    return box.valid() ? box.grown(beyond * shown->as<Text>()->h + air) : box;
}

}  // namespace quv::tess
