/*
 * Tests an entity against a box by drawing it into a sink that keeps no graphics, only whether a
 * line or triangle has hit the box. Construction lines are clipped instead, and hatches are tested
 * by their area. Labels are collected and tested only if nothing drawn has hit.
 */
#include <algorithm>
#include <array>

#include "display/hatch/hatch.h"
#include "display/tess/block.h"
#include "display/tess/parts.h"
#include "model/geometry/geom.h"

// Finds out whether an entity reaches into a rectangle.
namespace quv::tess {
namespace {

class MeetsSink : public DisplaySink {
  public:
    explicit MeetsSink(const BBox& box) : box_(box) {}
    bool met = false;

    void line(P a, P b, ColorWord) override {
        met = met || (BBox::around(a, b).meets(box_) && geom::segment_hits_box(a, b, box_));
    }
    void mask_triangle(P a, P b, P c) override {
        if (met) return;
        const std::array<P, 3> triangle{a, b, c};
        BBox around;
        for (const P p : triangle) around.add(p);
        // The first test covers the directions of the box's sides, so only the triangle's edges
        // are left to try as separating lines.
        met = around.meets(box_) && !separates(triangle, box_.corners());
    }
    void triangle(P a, P b, P c, ColorWord) override { mask_triangle(a, b, c); }
    void shaded_triangle(const P (&p)[3], const ColorWord (&)[3]) override {
        mask_triangle(p[0], p[1], p[2]);
    }
    void set_line_style(const LineStyle&) override {}

  private:
    BBox box_;
};

/// Whether the area of a hatch reaches into a box. Its pattern doesn't matter.
bool area_meets(const Hatch& hatch, const BBox& box) {
    MeetsSink edges(box);
    for (const auto& loop : hatch.loops) {
        for (std::size_t i = 0; i < loop.size(); ++i) {
            edges.line(loop[i], loop[i + 1 < loop.size() ? i + 1 : 0], 0);
        }
    }
    // If no edge hits the box, it lies wholly inside or wholly outside the area, so one corner
    // decides for all of it.
    return edges.met || hatch::point_in_loops(hatch.loops, box.min);
}

}  // namespace

bool meets(const Entity& entity, const StyleContext& styles, const BBox& box, double tolerance) {
    if (geom::construction_line(entity)) {
        return geom::clip_construction_line(entity, box).has_value();
    }
    const Shown shown(entity, styles);
    if (!shown) return false;
    if (const Hatch* hatch = shown->hatch()) return area_meets(*hatch, box);
    MeetsSink sink(box);
    tessellate(entity, styles, tolerance, sink, 0);
    if (sink.met) return true;
    std::vector<TextLabel> labels;
    collect_labels(entity, styles, 0, labels);
    return std::ranges::any_of(labels, [&](const TextLabel& label) {
        const auto around = text::rotated_box(label.font.view(), label.p, label.height,
                                              label.rotation, label.text.view(), label.align);
        // Either shape may own the edge that parts them, so both orders are tried. A rotated label
        // has no upright box test before this.
        return !separates(around, box.corners()) && !separates(box.corners(), around);
    });
}

}  // namespace quv::tess
