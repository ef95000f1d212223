#include "display/tess/block.h"

#include <algorithm>
#include <cmath>
#include <unordered_set>

#include "base/numbers.h"
#include "display/hatch/hatch.h"
#include "display/tess/parts.h"
#include "model/geometry/geom.h"

namespace quv::tess {
namespace {

using Kind = BlockRecording::Kind;

class Recorder : public DisplaySink {
  public:
    Recorder(BlockRecording& recording, double tolerance, const DisplaySink& reader)
        : recording_(recording), cell_(4 * tolerance) {
        room = room_in_blocks = reader.room_in_blocks;
        coarse = reader.coarse;
    }

    void line(P a, P b, ColorWord color) override {
        if (coarse && !seen_apart(a, b)) return;
        note(Kind::Lines);
        recording_.points.insert(recording_.points.end(), {a, b});
        recording_.colors.push_back(color);
    }
    void mask_triangle(P a, P b, P c) override {
        note(Kind::Masks);
        recording_.points.insert(recording_.points.end(), {a, b, c});
    }
    void triangle(P a, P b, P c, ColorWord color) override {
        note(Kind::Triangles);
        recording_.points.insert(recording_.points.end(), {a, b, c});
        recording_.colors.push_back(color);
    }
    void shaded_triangle(const P (&corners)[3], const ColorWord (&colors)[3]) override {
        note(Kind::Shaded);
        recording_.points.insert(recording_.points.end(), std::begin(corners), std::end(corners));
        recording_.colors.insert(recording_.colors.end(), std::begin(colors), std::end(colors));
    }
    void set_line_style(const LineStyle& style) override { style_ = style; }

  private:
    /// A block of hundreds of lines is often just a few pixels wide. Of short
    /// lines that begin in one half of a pixel and end in one, the first will do.
    bool seen_apart(P a, P b) {
        const auto cell = [this](P p) {
            return P{std::floor(p.x / cell_), std::floor(p.y / cell_)};
        };
        const P from = cell(a), way = cell(b) - from;
        if (!(std::abs(way.x) + std::abs(way.y) < 8)) return true;
        return short_lines_.insert({from, way}).second;
    }
    void note(Kind kind) {
        auto& runs = recording_.runs;
        if (runs.empty() || runs.back().kind != kind || runs.back().style != style_) {
            runs.push_back({style_, kind, 0});
        }
        ++runs.back().count;
        ++recording_.count;
    }
    BlockRecording& recording_;
    double cell_;
    struct Place {
        P from, way;
        friend bool operator==(const Place&, const Place&) = default;
    };
    struct Hash {
        std::size_t operator()(const Place& p) const {
            std::size_t hash = 0;
            for (const double d : {p.from.x, p.from.y, p.way.x, p.way.y}) {
                hash = (hash ^ std::hash<double>()(d)) * 0x9E3779B97F4A7C15u;
                hash ^= hash >> 32;
            }
            return hash;
        }
    };
    std::unordered_set<Place, Hash> short_lines_;
    LineStyle style_;
};

LineStyle combined(const LineStyle& recorded, const LineStyle& reference) {
    LineStyle style = recorded;
    style.lt_scale *= reference.lt_scale;
    if (style.pattern == 255) style.pattern = reference.pattern;
    if (style.width == 255) style.width = reference.width;
    if (style.lw == lineweight::by_block) style.lw = reference.lw;
    if (style.adaptive == 2) style.adaptive = reference.adaptive;
    return style;
}

}  // namespace

const BlockRecording& block_recording(const BlockFacts& facts, const StyleContext& styles,
                                      double tolerance, int depth, const DisplaySink& reader) {
    const int resolution = saturate<int>(std::floor(std::log2(std::max(tolerance, 1e-12))));
    // What is cut off below depends on the depth, but only if something lies so deep.
    const BlockFacts::Detail detail{resolution, std::min(facts.levels, deepest_reference - depth),
                                    reader.room_in_blocks, reader.coarse};
    if (const BlockRecording* kept = facts.recordings.find(detail)) return *kept;

    BlockRecording recording;
    const double finer = std::ldexp(1.0, resolution);
    Recorder recorder(recording, finer, reader);
    for (const Entity& entity : facts.block->entities) {
        if (!styles.is_visible(entity)) continue;
        recorder.set_line_style(resolve_line_style(entity, styles.layers, true));
        tessellate(entity, styles, finer, recorder, block_color_word(entity, styles), depth + 1);
    }
    if (facts.covers) hide_covered_lines(recording);
    recording.left_out = recorder.left_out;
    styles.cache->state().recorded += recording.count;
    return facts.recordings.add(detail, std::move(recording));
}

void replay(const BlockRecording& recording, const Affine& placement, const ReferenceLooks& looks,
            DisplaySink& sink) {
    const auto shown = [&](ColorWord color) { return is_by_block(color) ? looks.color : color; };
    const P* p = recording.points.data();
    const ColorWord* c = recording.colors.data();
    std::optional<LineStyle> current;
    for (const BlockRecording::Run& run : recording.runs) {
        const LineStyle style = combined(run.style, looks.style);
        if (current != style) {
            sink.set_line_style(style);
            current = style;
        }
        switch (run.kind) {
            case Kind::Lines:
                for (std::size_t i = 0; i < run.count; ++i, p += 2) {
                    sink.line(placement(p[0]), placement(p[1]), shown(*c++));
                }
                break;
            case Kind::Triangles:
                for (std::size_t i = 0; i < run.count; ++i, p += 3) {
                    sink.triangle(placement(p[0]), placement(p[1]), placement(p[2]), shown(*c++));
                }
                break;
            case Kind::Shaded:
                for (std::size_t i = 0; i < run.count; ++i, p += 3, c += 3) {
                    sink.shaded_triangle({placement(p[0]), placement(p[1]), placement(p[2])},
                                         {shown(c[0]), shown(c[1]), shown(c[2])});
                }
                break;
            case Kind::Masks:
                for (std::size_t i = 0; i < run.count; ++i, p += 3) {
                    sink.mask_triangle(placement(p[0]), placement(p[1]), placement(p[2]));
                }
                break;
        }
    }
}

void draw_reference(const Entity& entity, const Insert& insert, const StyleContext& context,
                    double tolerance, DisplaySink& sink, ColorWord color, int depth) {
    if (depth > deepest_reference) return;
    with_cache(context, [&](const StyleContext& styles) {
        const BlockFacts* facts = block_table(styles).find(insert.name.view());
        if (!facts) return;
        const double scale = std::max({std::abs(insert.sx), std::abs(insert.sy), 1e-12});
        const BlockRecording& recording =
            block_recording(*facts, styles, tolerance / scale, depth, sink);
        sink.left_out |= recording.left_out;
        if (recording.count == 0) return;
        const ReferenceLooks looks{resolve_line_style(entity, styles.layers, depth != 0), color};

        std::vector<Affine> placements = geom::instance_transforms(insert, facts->block->base);
        constexpr std::size_t very_much = 10'000;
        if (const auto& window = sink.patterns.window; window && recording.count > very_much) {
            const auto lies_elsewhere = [&](const Affine& placement) {
                return !placement.box_of(facts->box).meets(*window);
            };
            if (std::erase_if(placements, lies_elsewhere) > 0) sink.patterns.cut = true;
        }
        if (placements.size() > sink.room / recording.count) {
            draw_box(sink, reference_box(insert, facts), color);
            sink.left_out = true;
            return;
        }
        sink.room -= placements.size() * recording.count;
        for (const Affine& placement : placements) replay(recording, placement, looks, sink);
        sink.set_line_style(looks.style);
    });
}

double weight_of(const Entity& entity, const BlockFacts* inner, const StyleContext& styles) {
    switch (entity.kind()) {
        case GeomKind::Circle:
        case GeomKind::Arc:
        case GeomKind::Ellipse:
        case GeomKind::Spline:
        case GeomKind::Donut:
        case GeomKind::Dim:
            return 16;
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

BBox reference_box(const Insert& insert, const BlockFacts* facts) {
    BBox all;
    if (facts && facts->box.valid()) {
        for (const Affine& placement : geom::instance_transforms(insert, facts->block->base)) {
            all.add(placement.box_of(facts->box));
        }
    }
    if (!all.valid()) all.add(insert.p);
    return all;
}

}  // namespace quv::tess
