#include <algorithm>
#include <cmath>
#include <limits>

#include "display/hatch/hatch.h"
#include "display/tess/block.h"
#include "display/tess/parts.h"
#include "model/geometry/geom.h"

// Measures how far a point is from an entity.
namespace quv::tess {
namespace {

Nearest nearer(const Nearest& a, const Nearest& b) { return b.distance < a.distance ? b : a; }

double distance_to_box(P p, const BBox& box) {
    if (!box.valid()) return std::numeric_limits<double>::infinity();
    return length({std::max({box.min.x - p.x, p.x - box.max.x, 0.0}),
                   std::max({box.min.y - p.y, p.y - box.max.y, 0.0})});
}

/// Finds the point nearest to a given point on everything that is drawn into this sink. If the
/// given point lies inside a triangle, it is itself the nearest one.
class DistanceSink : public DisplaySink {
  public:
    explicit DistanceSink(P point) : point_(point) {}
    Nearest nearest;

    void line(P a, P b, ColorWord) override {
        const P at = geom::nearest_on_segment(point_, a, b);
        nearest = nearer(nearest, {distance(point_, at), at});
    }
    void mask_triangle(P a, P b, P c) override {
        const double ab = cross(b - a, point_ - a), bc = cross(c - b, point_ - b),
                     ca = cross(a - c, point_ - c);
        if ((ab >= 0 && bc >= 0 && ca >= 0) || (ab <= 0 && bc <= 0 && ca <= 0)) {
            // A triangle without area has no inside.
            if (cross(b - a, c - a) != 0) nearest = {0, point_};
        }
        line(a, b, 0);
        line(b, c, 0);
        line(c, a, 0);
    }
    void triangle(P a, P b, P c, ColorWord) override { mask_triangle(a, b, c); }
    void shaded_triangle(const P (&p)[3], const ColorWord (&)[3]) override {
        mask_triangle(p[0], p[1], p[2]);
    }
    void set_line_style(const LineStyle&) override {}

  private:
    P point_;
};

Nearest to_construction_line(const geom::ConstructionLine& line, P point) {
    double along = dot(point - line.origin, line.direction);
    if (line.ray) along = std::max(along, 0.0);
    const P at = line.origin + line.direction * along;
    return {distance(point, at), at};
}

Nearest to_loops(std::span<const hatch::Loop> loops, P point) {
    if (hatch::point_in_loops(loops, point)) return {0, point};
    DistanceSink sink(point);
    for (const hatch::Loop& loop : loops) {
        for (std::size_t i = 0; i < loop.size(); ++i) {
            sink.line(loop[i], loop[i + 1 < loop.size() ? i + 1 : 0], 0);
        }
    }
    return sink.nearest;
}

/// Returns the place in the texts of an entity that is nearest to `point`. Each text counts as a
/// filled box.
Nearest to_labels(const Entity& entity, const StyleContext& styles, P point) {
    std::vector<TextLabel> labels;
    collect_labels(entity, styles, 0, labels);
    DistanceSink sink(point);
    for (const TextLabel& label : labels) {
        const auto box = text::rotated_box(label.font, label.p, label.height, label.rotation,
                                           label.text, label.align);
        sink.mask_triangle(box[0], box[1], box[2]);
        sink.mask_triangle(box[2], box[3], box[0]);
    }
    return sink.nearest;
}

/// Returns the point nearest to a given point on a block reference. Goes through the items of an
/// array by the distance of their boxes. Stops as soon as the next box is farther away than the
/// nearest point so far.
Nearest to_reference(const Entity& entity, const Insert& insert, const StyleContext& context,
                     P point, double tolerance) {
    Nearest nearest;
    with_cache(context, [&](const StyleContext& styles) {
        const BlockFacts* facts = block_table(styles).find(insert.name.view());
        if (!facts || !facts->box.valid()) return;
        const std::vector<Affine> placements =
            geom::instance_transforms(insert, facts->block->base);
        std::vector<std::pair<double, const Affine*>> items;
        items.reserve(placements.size());
        for (const Affine& placement : placements) {
            items.emplace_back(distance_to_box(point, placement.box_of(facts->box)), &placement);
        }
        std::sort(items.begin(), items.end());
        const double scale = std::max({std::abs(insert.sx), std::abs(insert.sy), 1e-12});
        DistanceSink sink(point);
        const BlockRecording& recording =
            block_recording(*facts, styles, tolerance, scale, 0, sink);
        for (const auto& [away, placement] : items) {
            if (away >= sink.nearest.distance) break;
            replay(recording, *placement, {}, sink);
        }
        nearest = sink.nearest;
        if (nearest.distance > 0 && facts->has_texts) {
            nearest = nearer(nearest, to_labels(entity, styles, point));
        }
    });
    return nearest;
}

}  // namespace

Nearest nearest_to(const Entity& entity, const StyleContext& styles, P point, double tolerance) {
    if (const auto line = geom::construction_line(entity))
        return to_construction_line(*line, point);
    const Shown shown(entity, styles);
    if (!shown) return {};
    if (const Insert* insert = shown->as<Insert>()) {
        return to_reference(*shown, *insert, styles, point, tolerance);
    }
    if (const Hatch* hatch = shown->hatch()) return to_loops(hatch->loops, point);
    if (const Wipeout* wipeout = shown->as<Wipeout>()) {
        const hatch::Loop outline = wipeout->pts.copy();
        return to_loops({&outline, 1}, point);
    }
    const Nearest text = carries_text(shown->kind()) ? to_labels(*shown, styles, point) : Nearest();
    if (text.distance == 0 || shown->kind() == GeomKind::Text) return text;
    DistanceSink sink(point);
    tessellate(*shown, styles, tolerance, sink, 0);
    return nearer(text, sink.nearest);
}

double distance_to(const Entity& entity, const StyleContext& styles, P point, double tolerance) {
    if (entity.kind() == GeomKind::Table && bounds(entity, styles).contains(point)) return 0;
    return nearest_to(entity, styles, point, tolerance).distance;
}

}  // namespace quv::tess
