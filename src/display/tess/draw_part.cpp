#include <algorithm>

#include "display/tess/block.h"
#include "display/tess/block_parts.h"
#include "display/tess/looks.h"
#include "display/tess/parts.h"
#include "display/tess/recorder.h"
#include "model/geometry/inverse.h"

// Parts of large references, as they are drawn.
namespace quv::tess {
namespace {

/// Whether there are more objects than pixels.
bool is_crowded(const BlockParts::Portion& portion, double pixel) {
    const double pixels = (portion.box.width() / pixel + 1) * (portion.box.height() / pixel + 1);
    return pixels < static_cast<double>(portion.objects.size());
}

/// Of large areas only the triangles that reach into a box.
class AreasInBox : public DisplaySink {
  public:
    AreasInBox(const BBox& box, DisplaySink& sink) : box_(box), sink_(sink) {}
    void line(P, P, ColorWord) override {}
    void mask_triangle(P a, P b, P c) override {
        if (is_there(a, b, c)) sink_.mask_triangle(a, b, c);
    }
    void triangle(P a, P b, P c, ColorWord color) override {
        if (is_there(a, b, c)) sink_.triangle(a, b, c, color);
    }
    void shaded_triangle(const P (&p)[3], const ColorWord (&colors)[3]) override {
        if (is_there(p[0], p[1], p[2])) sink_.shaded_triangle(p, colors);
    }
    void gradient_triangle(const P (&p)[3], const hatch::GradientField& gradient) override {
        if (is_there(p[0], p[1], p[2])) sink_.gradient_triangle(p, gradient);
    }
    void set_line_style(const LineStyle& style) override { sink_.set_line_style(style); }

  private:
    bool is_there(P a, P b, P c) const {
        BBox triangle = BBox::around(a, b);
        triangle.add(c);
        return triangle.meets(box_);
    }
    BBox box_;
    DisplaySink& sink_;
};

bool is_large(const Entity& cover, const StyleContext& styles) {
    const auto has_many_corners = [](const hatch::Loop& loop) { return loop.size() > 500; };
    const Hatch* hatch = cover.hatch();
    return hatch ? !hatch::has_lines(*hatch) && std::ranges::any_of(hatch->loops, has_many_corners)
                 : drawn_in_parts(cover, styles) != nullptr;
}

/// What an object of a block hides others with. Its triangles take long to find, and many portions
/// may lie below it.
const BlockRecording& cover_recording(const BlockFacts& facts, std::uint32_t cover,
                                      const StyleContext& inside, int depth) {
    if (const BlockRecording* kept = facts.covers_of_parts.find(cover)) return *kept;
    const Entity& entity = facts.block->entities[cover];
    BlockRecording recording;
    Recorder recorder(recording);
    recorder.whole_gradients = recorder.only_areas = true;
    recorder.patterns = {.pixel = 0, .show_strokes = false};
    const Looks looks = looks_in_block(entity, *facts.block, inside);
    if (looks.visible) {
        tessellate(entity, inside, lasting_tolerance(entity, inside), recorder, looks.color, depth);
    }
    inside.cache->state().recorded += recording.count;
    return facts.covers_of_parts.add(cover, std::move(recording));
}

/// Draws the portions of a block for one reference.
class PortionDrawer {
  public:
    PortionDrawer(const ReferencePart& part, const StyleContext& styles, double tolerance,
                  const DisplaySink& reader)
        : part_(part),
          block_(*part.block),
          facts_(block_table(styles).find(block_.name)),
          around_(styles),
          inside_(*block_.block, styles),
          styles_(*inside_),
          tolerance_(tolerance / part.scale),
          depth_(static_cast<int>(part.way->size()) + 1),
          pixel_(reader.pattern_pixel(tolerance) / part.scale),
          reader_(reader) {}

    /// Valid until the next call.
    const BlockRecording& recording(std::size_t i) {
        const bool crowded =
            reader_.coarse && is_crowded(block_.portions[i], reader_.pixel(tolerance_));
        if (facts_ && crowded && part_.below.empty()) return shared_recording(i);
        // Of large patterns only the strokes in view are drawn.
        PatternDetail patterns{.pixel = pixel_, .room = reader_.patterns.room};
        const auto back = geom::inverse(part_.placement);
        if (reader_.patterns.window && back)
            patterns.window = back->box_of(*reader_.patterns.window);
        return own_ = record(block_.portions[i], tolerance_, patterns, false);
    }

  private:
    /// A crowd looks alike wherever it shows: all references replay what is left of it.
    const BlockRecording& shared_recording(std::size_t i) const {
        const int resolution = resolution_of(tolerance_);
        const BlockFacts::Detail detail{resolution,
                                        std::min(facts_->levels, deepest_reference - depth_ + 1),
                                        reader_.room_in_blocks,
                                        reader_.coarse,
                                        reader_.whole_gradients,
                                        false};
        const auto suits = [&](const BlockRecording& kept) { return kept.patterns.suit(pixel_); };
        if (const BlockRecording* kept = facts_->portions.find({i, detail}, suits)) return *kept;
        BlockRecording recording =
            record(block_.portions[i], std::ldexp(1.0, resolution), {.pixel = pixel_}, true);
        styles_.cache->state().recorded += recording.count;
        return facts_->portions.add({i, detail}, std::move(recording));
    }

    /// The objects as far as nothing in the block covers them.
    BlockRecording record(const BlockParts::Portion& portion, double tolerance,
                          const PatternDetail& patterns, bool thins_out) const {
        BlockRecording recording;
        Recorder recorder(recording, tolerance, reader_);
        recorder.patterns = patterns;
        recorder.thins_out = thins_out;
        LooksFinder looks(
            [&](const Entity& entity) { return looks_in_block(entity, *block_.block, styles_); });
        const auto height_of = [&](std::uint32_t i) {
            return block_.heights.empty() ? BlockFacts::Height{} : block_.heights[i];
        };
        const auto show = [&](std::uint32_t i) {
            const Entity& entity = block_.block->entities[i];
            const Looks& own = looks.of(entity);
            if (!own.visible) return;
            recorder.height = height_of(i);
            recorder.set_line_style(own.style);
            tessellate(entity, styles_, tolerance, recorder, own.color, depth_);
        };
        std::int32_t lowest = std::numeric_limits<std::int32_t>::max();
        for (const std::uint32_t i : portion.objects) {
            lowest = std::min(lowest, height_of(i).height);
            if (!portion.has_parts) show(i);
            if (facts_) draw_covered_labels(*facts_, i, styles_, tolerance, recorder, depth_ - 1);
        }
        recording.patterns = recorder.patterns;
        const std::size_t own_runs = recording.runs.size();
        recording.runs.emplace_back();  // what follows joins none of them
        recorder.take_only_masks();
        // A viewport may show dimensions larger than they were when the block was split.
        const bool resized = facts_ && facts_->annotative && !block_.covers.empty();
        const BBox shown = resized ? bounds(portion, *block_.block, styles_) : portion.box;
        for (const auto& [cover, box] : block_.covers) {
            if (height_of(cover).height <= lowest || !box.meets(shown)) continue;
            if (std::ranges::binary_search(portion.objects, cover)) continue;  // it has come
            if (facts_ && is_large(block_.block->entities[cover], styles_)) {
                recorder.height = height_of(cover);
                AreasInBox part(shown, recorder);
                replay(cover_recording(*facts_, cover, styles_, depth_), {}, {}, part);
            } else {
                show(cover);
            }
        }
        for (const ReferencePart::Below& below : part_.below) cover_from(below, shown, recorder);
        if (!block_.covers.empty() || !part_.below.empty()) hide_covered_lines(recording, own_runs);
        recording.left_out = recorder.left_out;
        return recording;
    }

    /// What lies above a reference on the way.
    void cover_from(const ReferencePart::Below& below, const BBox& shown,
                    Recorder& recorder) const {
        const BlockParts& block = *below.block;
        const BlockFacts* facts = block_table(styles_).find(block.name);
        const auto back = geom::inverse(part_.placement);
        if (!facts || !back) return;
        const BlockStyles inside(*block.block, around_);
        const Affine to_part = *back * below.placement;
        AreasInBox part(shown, recorder);
        for (const auto& [cover, box] : block.covers) {
            const BlockFacts::Height& height = block.heights[cover];
            if (height.height <= block.heights[below.object].height ||
                !to_part.box_of(box).meets(shown))
                continue;
            recorder.height = {std::numeric_limits<std::int32_t>::max(), height.hides};
            replay(cover_recording(*facts, cover, *inside, depth_), to_part, {}, part);
        }
    }

    const ReferencePart& part_;
    const BlockParts& block_;
    const BlockFacts* facts_;
    const StyleContext& around_;
    BlockStyles inside_;
    const StyleContext& styles_;
    double tolerance_;
    int depth_;
    double pixel_;
    const DisplaySink& reader_;
    BlockRecording own_;
};

}  // namespace

void prepare(const ReferencePart& part, const StyleContext& styles) {
    const BlockFacts* facts = block_table(styles).find(part.block->name);
    if (facts && !facts->heights.empty())
        block_labels(*facts, styles, static_cast<int>(part.way->size()));
}

void draw_part(const Entity& reference, const ReferencePart& part, const StyleContext& styles,
               double tolerance, DisplaySink& sink, ColorWord color) {
    ReferenceLooks looks{resolve_line_style(reference, styles.layers, false), color};
    const Entity* around = &reference;
    for (const Entity& inner : *part.way) {
        const Block& block = *styles.blocks->find(around->as<Insert>()->name);
        const Looks own = looks_in_block(inner, block, styles);
        if (!own.visible) return;
        looks.style = combined(own.style, looks.style);
        looks.color = shown_by(looks.color, own.color);
        around = &inner;
    }
    PortionDrawer drawer(part, styles, tolerance, sink);
    for (std::size_t i = part.first; i < part.last; ++i) {
        const BlockRecording& recording = drawer.recording(i);
        sink.left_out |= recording.left_out;
        sink.patterns.add_block(recording.patterns, part.scale);
        sink.patterns.cut |= recording.patterns.cut;
        sink.patterns.room = std::min(sink.patterns.room, recording.patterns.room);
        if (recording.count > sink.room) {
            draw_box(sink, part.placement.box_of(part.block->portions[i].box), looks.color);
            sink.left_out = true;
            continue;
        }
        sink.room -= recording.count;
        replay(recording, part.placement, looks, sink);
    }
}

}  // namespace quv::tess
