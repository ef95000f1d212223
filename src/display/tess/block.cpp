#include "display/tess/block.h"

#include <algorithm>
#include <bit>
#include <cmath>

#include "base/numbers.h"
#include "display/hatch/hatch.h"
#include "display/tess/block_parts.h"
#include "display/tess/curves.h"
#include "display/tess/looks.h"
#include "display/tess/parts.h"
#include "display/tess/recorder.h"
#include "model/geometry/geom.h"
#include "model/geometry/inverse.h"

// Draws block references.
//
// The problem: thousands of references may show the same block. To draw the objects of the block
// anew for each reference would take too long.
//
// The steps:
// 1. Record: the first reference draws the objects of its block into a `BlockRecording`. This is a
//    list of lines and triangles, in coordinates of the block. If the block contains references to
//    other blocks, the recordings of these blocks are copied into the list.
// 2. Store: the recording is kept for other references. It is made for a certain tolerance. This
//    tolerance is a power of two, so that references with similar scales need the same one.
// 3. Replay: each reference transforms the recorded lines and triangles to its own place. Lines and
//    triangles that are "by block" get the colour and the line style of the reference.
//
// If a plot shows only a part of a block, these steps aren't used. Then only the objects in this
// part are drawn.
//
// An example: curves have to be drawn with a tolerance of 0.2 drawing units. A reference shows its
// block at the scale 50, so in the block, the tolerance is 0.2 / 50 = 0.004. The block is recorded
// with the next lower power of two, which is 2^-8 = 0.0039. This recording is right for all
// references with scales from 26 to 51.
namespace quv::tess {

LineStyle combined(const LineStyle& recorded, const LineStyle& reference) {
    LineStyle style = recorded;
    style.lt_scale *= reference.lt_scale;
    if (style.pattern == 255) style.pattern = reference.pattern;
    if (style.width == 255) style.width = reference.width;
    if (style.lw == lineweight::by_block) style.lw = reference.lw;
    if (style.adaptive == adapts::by_block) style.adaptive = reference.adaptive;
    if (style.adaptive == adapts::area_by_block && reference.adaptive != adapts::by_block) {
        const bool stays_dark = reference.adaptive == adapts::like_dark_line;
        style.adaptive = stays_dark ? adapts::never : reference.adaptive;
    }
    style.own_transparency |= reference.own_transparency;
    return style;
}

BlockWindow::BlockWindow(const Affine& placement, const BBox& block, const BBox& window,
                         const BlockWindow* around)
    : placement_(around ? around->placement_ * placement : placement),
      window_(around ? around->window_ : window) {
    const BBox shown = placement_.box_of(block);
    const auto back = geom::inverse(placement_);
    if (back) inside_ = back->box_of(window_);
    shows_ = !shown.meets(window_)              ? Shows::Nothing
             : window_.contains(shown) || !back ? Shows::All
                                                : Shows::Part;
}

namespace {

/// Draws the objects of a block into `recorder`, which stores their lines and triangles in
/// `recording`. If a plot shows only a part of the block, `window` tells which part this is. Then
/// objects outside of this part are left out.
void record(const BlockFacts& facts, const StyleContext& styles, double tolerance, int depth,
            Recorder& recorder, BlockRecording& recording, const BlockWindow* window = nullptr) {
    LooksFinder looks([&](const Entity& entity) { return looks_in_block(entity, styles); });
    const BlockStyles inside(*facts.block, styles);
    const auto show = [&](std::size_t i) {
        const Entity& entity = facts.block->entities[i];
        const Looks& own = looks.of(entity);
        if (!own.visible || (window && !window->shows(bounds(entity, *inside)))) return;
        recorder.object = facts.depth(i);
        recorder.begin_object();
        recorder.set_line_style(own.style);
        const Shown shown(entity, *inside);
        const Insert* reference = window && shown ? shown->as<Insert>() : nullptr;
        if (reference) {
            draw_reference(*shown, *reference, *inside, tolerance, recorder, own.color, depth + 1,
                           window);
        } else {
            tessellate(entity, *inside, tolerance, recorder, own.color, depth + 1);
        }
    };
    for (std::size_t i = 0; i < facts.block->entities.size(); ++i) show(i);
    recording.left_out = recorder.left_out;
    recording.patterns = recorder.patterns;
}

}  // namespace

const BlockRecording& block_recording(const BlockFacts& facts, const StyleContext& styles,
                                      double tolerance, double scale, int depth,
                                      const DisplaySink& reader) {
    const int resolution = resolution_of(tolerance / scale);
    const double pixel = reader.pattern_pixel(tolerance) / scale;
    // References that are nested too deep aren't drawn. So a block that lies deep inside other
    // blocks may show less, and needs a separate recording.
    const BlockFacts::Detail detail{resolution, std::min(facts.levels, deepest_reference - depth),
                                    reader.room_in_blocks, reader.coarse, reader.whole_gradients};
    const auto suits = [&](const BlockRecording& kept) { return kept.patterns.suit(pixel); };
    if (const BlockRecording* kept = facts.recordings.find(detail, suits)) return *kept;
    BlockRecording recording;
    const double finer = std::ldexp(1.0, resolution);
    Recorder recorder(recording, finer, reader);
    recorder.patterns.pixel = pixel;  // decides which hatch patterns are too dense to be drawn
    record(facts, styles, finer, depth, recorder, recording);
    styles.cache->state().recorded += recording.count;
    return facts.recordings.add(detail, std::move(recording));
}

namespace {

void replay_table_line(const P (&points)[4], const Affine& placement, ColorWord color,
                       DisplaySink& sink) {
    const TableAxes table{points[2], points[3]};
    const Affine at = table.placed_by(placement);
    sink.table_line(at(points[0]), at(points[1]), table.moved(at), color);
}

void replay_mixed(const P (&corners)[3], const ColorWord* colors, ColorWord reference,
                  DisplaySink& sink) {
    const float shares[]{std::bit_cast<float>(colors[0]), std::bit_cast<float>(colors[1]),
                         std::bit_cast<float>(colors[2])};
    const ColorWord rest = veiled(colors[3], reference);
    if (is_by_block(reference)) return sink.mixed_triangle(corners, shares, rest);
    const ColorWord own = with_alpha(reference, alpha_of(rest));
    sink.shaded_triangle(corners,
                         {hatch::mixed(rest, own, shares[0]), hatch::mixed(rest, own, shares[1]),
                          hatch::mixed(rest, own, shares[2])});
}

}  // namespace

void replay(const BlockRecording& recording, const Affine& placement, const ReferenceLooks& looks,
            DisplaySink& sink) {
    const P* p = recording.points.data();
    const ColorWord* c = recording.colors.data();
    const double pixel = recording.pixel * geom::length_factor(placement);
    using Kind = BlockRecording::Kind;
    std::optional<LineStyle> current;
    for (const BlockRecording::Run& run : recording.runs) {
        const BlockRecording::Size size = BlockRecording::size_of(run.kind);
        if (!sink.depth_range.include(run.depth)) {
            p += run.count * size.points;
            c += run.count * size.colors;
            continue;
        }
        const LineStyle style = combined(run.style, looks.style);
        if (current != style) {
            sink.set_line_style(style);
            current = style;
        }
        const ColorWord given = given_by(looks.color, run.style.own_transparency);
        const auto shown = [&](ColorWord color) { return shown_by(given, color); };
        sink.set_depth(run.depth);
        if (run.begins_object) sink.begin_object();
        for (std::size_t i = 0; i < run.count; ++i, p += size.points, c += size.colors) {
            switch (run.kind) {
                case Kind::Lines:
                    sink.line(placement(p[0]), placement(p[1]), shown(*c));
                    break;
                case Kind::HatchLines:
                case Kind::HatchDashes:
                    sink.hatch_line(placement(p[0]), placement(p[1]), run.kind == Kind::HatchLines,
                                    shown(*c));
                    break;
                case Kind::TableLines:
                    replay_table_line({p[0], p[1], p[2], p[3]}, placement, shown(*c), sink);
                    break;
                case Kind::Markers:
                    sink.marker_line(placement(p[0]), p[1], p[2], pixel, shown(*c));
                    break;
                case Kind::Triangles:
                    sink.triangle(placement(p[0]), placement(p[1]), placement(p[2]), shown(*c));
                    break;
                case Kind::Shaded:
                    sink.shaded_triangle({placement(p[0]), placement(p[1]), placement(p[2])},
                                         {shown(c[0]), shown(c[1]), shown(c[2])});
                    break;
                case Kind::Mixed:
                    replay_mixed({placement(p[0]), placement(p[1]), placement(p[2])}, c, given,
                                 sink);
                    break;
                case Kind::Gradients:
                    sink.gradient_triangle({placement(p[0]), placement(p[1]), placement(p[2])},
                                           recording.gradients[*c].placed(placement, given));
                    break;
                case Kind::Masks:
                    sink.mask_triangle(placement(p[0]), placement(p[1]), placement(p[2]));
                    break;
            }
        }
    }
    sink.set_depth(0);
}

namespace {

/// Draws one block reference.
class ReferenceDrawer {
  public:
    ReferenceDrawer(const Entity& entity, const Insert& insert, const BlockFacts& facts,
                    const StyleContext& styles, double tolerance, DisplaySink& sink,
                    ColorWord color, int depth, const BlockWindow* around)
        : insert_(insert),
          facts_(facts),
          styles_(styles),
          tolerance_(tolerance),
          scale_(std::max({std::abs(insert.sx), std::abs(insert.sy), 1e-12})),
          sink_(sink),
          looks_{resolve_line_style(entity, styles.layers, depth != 0), color},
          depth_(depth),
          around_(around),
          placements_(geom::instance_transforms(insert, facts.block->base)) {}

    void draw_whole() {
        const BlockRecording& recording = whole();
        constexpr std::size_t very_much = 10'000;
        if (const auto& window = sink_.patterns.window; window && recording.count > very_much)
            sink_.patterns.cut |= leave_out_beside(*window);
        draw(recording, placements_);
    }
    void draw_seen(const BBox& window) {
        if (!has_room_to_look_at(placements_.size())) return;
        leave_out_beside(window);
        const auto copies = static_cast<double>(placements_.size());
        if (copies > 1 && copies * facts_.weight > static_cast<double>(sink_.room))
            return draw_only_box();
        for (const Affine& placement : placements_) {
            const BlockWindow part(placement, facts_.box, window, around_);
            if (part.shows() == BlockWindow::Shows::All) draw(whole(), {&placement, 1});
            if (part.shows() == BlockWindow::Shows::Part) draw_cut(placement, part);
        }
    }

  private:
    /// Removes the copies of the block that lie outside of `window`, the visible part of the
    /// drawing. An array has several copies, other references have one. Returns whether any were
    /// removed.
    bool leave_out_beside(const BBox& window) {
        const auto lies_elsewhere = [&](const Affine& placement) {
            return !placement.box_of(facts_.box).meets(window);
        };
        return std::erase_if(placements_, lies_elsewhere) > 0;
    }
    void draw_only_box() {
        draw_box(sink_, reference_box(insert_, &facts_), looks_.color);
        sink_.left_out = true;
    }
    /// Returns false if it would take too long to examine this number of objects. Nested arrays can
    /// contain billions of objects. Examining four objects counts as much as drawing one line.
    bool has_room_to_look_at(std::size_t objects) {
        const std::size_t price = 1 + objects / 4;
        if (sink_.room < price) sink_.left_out = true;
        sink_.room -= std::min(price, sink_.room);
        return !sink_.left_out;
    }
    void draw_cut(const Affine& placement, const BlockWindow& window) {
        if (!has_room_to_look_at(facts_.block->entities.size())) return;
        const double tolerance = tolerance_ / scale_;
        BlockRecording recording;
        Recorder recorder(recording, tolerance, sink_);
        recorder.patterns.pixel = sink_.pattern_pixel(tolerance_) / scale_;
        recorder.patterns.window = window.inside();
        recorder.room = sink_.room;
        record(facts_, styles_, tolerance, depth_, recorder, recording, &window);
        sink_.room = std::min(sink_.room, recorder.room + recording.count);
        draw(recording, {&placement, 1});
    }
    const BlockRecording& whole() const {
        return block_recording(facts_, styles_, tolerance_, scale_, depth_, sink_);
    }
    void draw(const BlockRecording& recording, std::span<const Affine> placements) {
        sink_.patterns.add_block(recording.patterns, scale_);
        sink_.left_out |= recording.left_out;
        if (recording.count == 0) return;
        if (placements.size() > sink_.room / recording.count) return draw_only_box();
        sink_.room -= placements.size() * recording.count;
        for (const Affine& placement : placements) replay(recording, placement, looks_, sink_);
        sink_.set_line_style(looks_.style);
    }

    const Insert& insert_;
    const BlockFacts& facts_;
    const StyleContext& styles_;
    double tolerance_, scale_;
    DisplaySink& sink_;
    ReferenceLooks looks_;
    int depth_;
    const BlockWindow* around_;
    std::vector<Affine> placements_;
};

}  // namespace

void draw_reference(const Entity& entity, const Insert& insert, const StyleContext& context,
                    double tolerance, DisplaySink& sink, ColorWord color, int depth,
                    const BlockWindow* around) {
    with_cache(context, [&](const StyleContext& styles) {
        if (!shows_anything(insert, styles, depth)) return;
        const BlockFacts& facts = *block_table(styles).find(insert.name.view());
        ReferenceDrawer drawer(entity, insert, facts, styles, tolerance, sink, color, depth,
                               around);
        if (styles.plotting && sink.patterns.window) {
            drawer.draw_seen(*sink.patterns.window);
        } else {
            drawer.draw_whole();
        }
    });
}

bool fills_area(const Entity& entity, const BlockFacts* inner) {
    switch (entity.kind()) {
        case GeomKind::Hatch:
        case GeomKind::Solid:
        case GeomKind::Donut:
        case GeomKind::Wipeout:
            return true;
        case GeomKind::Pline:
            return entity.props.present() && half_width(entity.props) > 0;
        default:
            return inner && inner->areas > 0;
    }
}

bool fills_area(const Entity& entity, const StyleContext& context) {
    const Insert* insert = entity.as<Insert>();
    if (!insert) return fills_area(entity, nullptr);
    bool fills = false;
    with_cache(context, [&](const StyleContext& styles) {
        fills = fills_area(entity, block_table(styles).find(insert->name.view()));
    });
    return fills;
}

double weight_of(const Entity& entity, const BlockFacts* inner, const StyleContext& styles) {
    switch (entity.kind()) {
        case GeomKind::Circle:
        case GeomKind::Arc:
        case GeomKind::Ellipse:
        case GeomKind::Donut:
        case GeomKind::Dim:
            return 16;
        case GeomKind::Spline:
            return 16 + 4 * static_cast<double>(entity.as<Spline>()->pts.size());
        case GeomKind::Pline:
            return 1 + static_cast<double>(entity.as<Pline>()->pts.size());
        case GeomKind::Hatch:
            return hatch::weight_of(*entity.hatch(), styles.unit_factor);
        case GeomKind::Insert: {
            const Insert& insert = *entity.as<Insert>();
            const std::size_t items = insert.arr ? insert.arr->item_count() : 1;
            return 1 + (inner ? inner->weight * static_cast<double>(items) : 0);
        }
        default:
            return 1;
    }
}

double beyond_box(const Affine& placement, const BlockFacts& facts) {
    if (facts.text_reach == 0 || geom::is_similarity(placement)) return 0;
    const P x = placement.turn({1, 0}), y = placement.turn({0, 1});
    const bool keeps_axes = std::abs(dot(x, y)) <= 1e-9 * length(x) * length(y);
    return geom::length_factor(placement) *
           (keeps_axes ? facts.slanted_text_reach : facts.text_reach);
}

BBox shown_box(const Insert& insert, const BlockFacts& facts, const BBox& box) {
    BBox all;
    if (!box.valid()) return all;
    for (const Affine& placement : geom::instance_transforms(insert, facts.block->base))
        all.add(placement.box_of(box).grown(beyond_box(placement, facts)));
    return all;
}

BBox reference_box(const Insert& insert, const BlockFacts* facts) {
    BBox all = facts ? shown_box(insert, *facts, facts->box) : BBox();
    if (!all.valid()) all.add(insert.p);
    return all;
}

BBox reach(const Entity& entity, const BlockFacts* inner, const StyleContext& styles,
           const BBox& bounds) {
    if (inner && inner->annotative) return shown_box(*entity.as<Insert>(), *inner, inner->reach);
    if (!entity.props.present()) return bounds;
    BBox all = bounds;
    for (const double scale : entity.anno_scales().value_or(std::vector<double>()))
        all.add(tess::bounds(styles.shown_at(entity, scale), styles));
    return all;
}

}  // namespace quv::tess
