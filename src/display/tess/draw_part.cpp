#include <algorithm>

#include "display/tess/block.h"
#include "display/tess/block_parts.h"
#include "display/tess/looks.h"
#include "display/tess/parts.h"
#include "display/tess/recorder.h"
#include "model/geometry/geom.h"
#include "model/geometry/inverse.h"

// Draws the parts into which references to very large blocks are divided (block_parts.h).
namespace quv::tess {
namespace {

/// Whether a portion has more objects than the pixels that it covers on the screen. A portion is a
/// group of neighbouring objects in a large block.
bool is_crowded(const BlockParts::Portion& portion, double pixel) {
    const double pixels = (portion.box.width() / pixel + 1) * (portion.box.height() / pixel + 1);
    return pixels < static_cast<double>(portion.objects.size());
}

/// Draws one part of a reference to a very large block. A part consists of portions, which are
/// groups of neighbouring objects.
class PortionDrawer {
  public:
    PortionDrawer(const Entity& reference, const ReferencePart& part, const StyleContext& styles,
                  double tolerance, const DisplaySink& reader)
        : part_(part),
          block_(*part.block),
          facts_(block_of(reference, part, styles)),
          inside_(*block_.block, styles),
          styles_(*inside_),
          tolerance_(tolerance / part.scale),
          depth_(static_cast<int>(part.way->size()) + 1),
          pixel_(reader.pattern_pixel(tolerance) / part.scale),
          reader_(reader) {}

    /// Draws the objects of a portion, which is a group of neighbouring objects. They are drawn
    /// into a recording (a list of lines and triangles), and `use(recording)` is called. This
    /// happens for 64 objects at a time, and always with the same memory. To request memory for all
    /// objects would take longer than to draw them.
    template <class Use>
    void draw(std::size_t i, const Use& use) const {
        const BlockParts::Portion& portion = block_.portions[i];
        if (facts_ && reader_.coarse && is_crowded(portion, reader_.pixel(tolerance_)))
            return use(shared_recording(i));
        // Leaves out strokes of hatch patterns that are out of view.
        PatternDetail patterns{.pixel = pixel_, .room = reader_.patterns.room};
        const auto back = geom::inverse(part_.placement);
        if (reader_.patterns.window && back)
            patterns.window = back->box_of(*reader_.patterns.window);
        constexpr std::size_t at_once = 64;
        BlockRecording recording;
        for (std::span<const std::uint32_t> rest = portion.objects; !rest.empty();) {
            const auto some = rest.first(std::min(at_once, rest.size()));
            recording.clear();
            record(some, tolerance_, patterns, false, recording);
            use(recording);
            patterns = recording.patterns;
            rest = rest.subspan(some.size());
        }
    }

  private:
    /// Returns the lines and triangles of the portion `i`, a group of neighbouring objects in the
    /// block. Leaves out short lines that can't be told apart on the screen. All references to the
    /// block share the result.
    const BlockRecording& shared_recording(std::size_t i) const {
        const int resolution = resolution_of(tolerance_);
        const BlockFacts::Detail detail{
            resolution, std::min(facts_->levels, deepest_reference - depth_ + 1),
            reader_.room_in_blocks, reader_.coarse, reader_.whole_gradients};
        const auto suits = [&](const BlockRecording& kept) { return kept.patterns.suit(pixel_); };
        if (const BlockRecording* kept = facts_->portions.find({i, detail}, suits)) return *kept;
        BlockRecording recording;
        record(block_.portions[i].objects, std::ldexp(1.0, resolution), {.pixel = pixel_}, true,
               recording);
        styles_.cache->state().recorded += recording.count;
        return facts_->portions.add({i, detail}, std::move(recording));
    }

    void record(std::span<const std::uint32_t> objects, double tolerance,
                const PatternDetail& patterns, bool thins_out, BlockRecording& recording) const {
        Recorder recorder(recording, tolerance, reader_);
        recorder.patterns = patterns;
        recorder.thins_out = thins_out;
        LooksFinder looks([&](const Entity& entity) { return looks_in_block(entity, styles_); });
        for (const std::uint32_t i : objects) {
            const Entity& entity = block_.block->entities[i];
            const Looks& own = looks.of(entity);
            if (!own.visible) continue;
            recorder.set_line_style(own.style);
            tessellate(entity, styles_, tolerance, recorder, own.color, depth_);
        }
        recording.patterns = recorder.patterns;
        recording.left_out = recorder.left_out;
    }

    const ReferencePart& part_;
    const BlockParts& block_;
    const BlockFacts* facts_;
    BlockStyles inside_;
    const StyleContext& styles_;
    double tolerance_;
    int depth_;
    double pixel_;
    const DisplaySink& reader_;
};

/// Returns the line style and the colour for objects that are "by block" in a part of a large block
/// reference. Returns nothing if a reference around these objects is hidden.
std::optional<ReferenceLooks> looks_on_way(const Entity& reference, const ReferencePart& part,
                                           const StyleContext& styles, ColorWord color) {
    ReferenceLooks looks{resolve_line_style(reference, styles.layers, false), color};
    for (const Entity& inner : *part.way) {
        const Looks own = looks_in_block(inner, styles);
        if (!own.visible) return {};
        looks.color = shown_by(given_by(looks.color, own.style.own_transparency), own.color);
        looks.style = combined(own.style, looks.style);
    }
    return looks;
}

}  // namespace

void draw_part(const Entity& reference, const ReferencePart& part, const StyleContext& styles,
               double tolerance, DisplaySink& sink, ColorWord color) {
    const auto looks = looks_on_way(reference, part, styles, color);
    if (!looks) return;
    sink.depth_range = {part.inner_depth, part.inner_depth};
    const PortionDrawer drawer(reference, part, styles, tolerance, sink);
    for (std::size_t i = part.first; i < part.last; ++i) {
        drawer.draw(i, [&](const BlockRecording& recording) {
            sink.left_out |= recording.left_out;
            sink.patterns.add_block(recording.patterns, part.scale);
            sink.patterns.cut |= recording.patterns.cut;
            sink.patterns.room = std::min(sink.patterns.room, recording.patterns.room);
            if (recording.count > sink.room) {
                draw_box(sink, part.placement.box_of(part.block->portions[i].box), looks->color);
                sink.left_out = true;
                return;
            }
            sink.room -= recording.count;
            replay(recording, part.placement, *looks, sink);
        });
    }
}

void collect_labels(const Entity& reference, const ReferencePart& part, const StyleContext& styles,
                    ColorWord color, std::vector<TextLabel>& labels) {
    const auto looks = looks_on_way(reference, part, styles, color);
    if (!looks) return;
    const Block& block = *part.block->block;
    const BlockStyles inside(block, styles);
    const std::size_t first = labels.size();
    for (std::size_t i = part.first; i < part.last; ++i) {
        for (const std::uint32_t object : part.block->portions[i].objects) {
            const Entity& entity = block.entities[object];
            if (!inside->shows_in_block(entity)) continue;
            add_labels_in_block(entity, *inside, static_cast<int>(part.way->size()) + 1, labels);
        }
    }
    const auto is_elsewhere = [&](const TextLabel& label) {
        return label.depth != part.inner_depth;
    };
    labels.erase(std::remove_if(labels.begin() + static_cast<std::ptrdiff_t>(first), labels.end(),
                                is_elsewhere),
                 labels.end());
    // Moves the texts to their place in the drawing. For this, applies the transform of each
    // reference around them, from the innermost to the outermost.
    for (std::size_t i = part.way->size() + 1; i-- > 0;) {
        const Insert& insert = *(i > 0 ? (*part.way)[i - 1] : reference).as<Insert>();
        const Affine placement =
            geom::instance_transforms(insert, styles.blocks->find(insert.name)->base).front();
        for (TextLabel& label : std::span(labels).subspan(first)) place_label(label, placement);
    }
    for (TextLabel& label : std::span(labels).subspan(first)) {
        label.color = shown_by(given_by(looks->color, label.own_transparency), label.color);
        if (label.adaptive == adapts::by_block) label.adaptive = looks->style.adaptive;
        label.depth = 0;
    }
}

}  // namespace quv::tess
