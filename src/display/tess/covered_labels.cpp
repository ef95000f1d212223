/*
 * Decides for each label of a block whether objects painted above it hide it, and draws the labels
 * that are partly hidden. `sort_out_covered` collects the masks above the labels and splits the
 * labels into three groups: wholly hidden ones are dropped, evenly covered ones stay in `free`
 * with an adapted colour, and the others move to `covered`. For these it also stores the triangles
 * of their letters. `draw_covered_labels` later finds the labels of one object and sends these
 * triangles to the sink, so the letters must have been stored before.
 */
#include <algorithm>
#include <array>
#include <map>

#include "base/fonts/fonts.h"
#include "base/fonts/text_order.h"
#include "base/tasks.h"
#include "display/hatch/hatch.h"
#include "display/tess/block.h"
#include "display/tess/masks.h"
#include "display/tess/parts.h"
#include "display/tess/readable.h"
#include "display/tess/recorder.h"

// Texts of a block that lie below its wipeouts and fills.
namespace quv::tess {
namespace {

/// Around all letters, with what hangs below the baseline.
std::array<P, 4> frame_of(const TextLabel& label) {
    std::array<P, 4> frame = text::rotated_box(label.font.view(), label.p, label.height,
                                               label.rotation, label.text.view(), label.align);
    // The first two corners lie on the lower side and the last two on the upper side. A single
    // line that is 10 high gets 3.5 more at each side, so its frame is 17 high.
    const P up = left_of(at_angle(label.rotation)) * (0.35 * label.height);
    for (const int i : {0, 1}) frame[i] = frame[i] - up;
    for (const int i : {2, 3}) frame[i] = frame[i] + up;
    return frame;
}

Masks masks_above(std::int32_t height, const BlockFacts& block, const StyleContext& inside,
                  int depth) {
    BlockRecording recording;
    Recorder recorder(recording);
    recorder.whole_gradients = true;
    recorder.take_only_masks();
    for (std::size_t i = 0; i < block.heights.size(); ++i) {
        const Entity& entity = block.block->entities[i];
        recorder.height = block.heights[i];
        // Only objects strictly above `height` matter: an object doesn't cover a label at its own
        // height. Objects that hide nothing or are invisible are skipped before the costly
        // tessellation.
        if (recorder.height.height <= height ||
            recorder.height.hides == BlockFacts::Height::Hides::Nothing ||
            !inside.is_visible(entity))
            continue;
        tessellate(entity, inside, lasting_tolerance(entity, inside), recorder,
                   block_color_word(entity, *block.block, inside), depth);
    }
    return Masks(recording, height);
}

/// Calls `use(line, width, at)` for each line of a text. There a letter is 1 high, and `at` leads
/// from the start of the line to the drawing.
void for_each_line(const TextLabel& label, const auto& use) {
    const P along = at_angle(label.rotation) * label.height, up = left_of(along);
    P start = label.p;
    for (const std::string_view line : split(label.text.view(), '\n')) {
        const double width = fonts::line_width(label.font.view(), line, 1);
        // The width is measured for letters of height 1, and `along` has the length of the text
        // height. So a centred line with a width of 4 and a height of 10 begins 2 * 10 = 20 units
        // before the anchor. Each line is aligned by its own width.
        const double before = label.align == TextAlign::Left     ? 0
                              : label.align == TextAlign::Center ? width / 2
                                                                 : width;
        const P first = start - along * before;
        use(line, width, Affine{along.x, up.x, along.y, up.y, first.x, first.y});
        start = start - up * Text::line_pitch;
    }
}

BlockLabels::Triangles shape_of(const fonts::Glyph& glyph) {
    std::vector<hatch::Loop> contours;
    for (const auto& contour : glyph.contours) {
        hatch::Loop& loop = contours.emplace_back();
        for (const auto [x, y] : contour) loop.push_back({x, y});
    }
    BlockLabels::Triangles triangles;
    for (const auto& [a, b, c] : hatch::triangulate_fill(contours)) triangles.push_back({a, b, c});
    return triangles;
}

void keep_letters(BlockLabels& labels, const TextLabel& label) {
    const fonts::FacePtr face = fonts::face(label.font.view());
    for (const std::string_view line : split(label.text.view(), '\n')) {
        each_shown(line, [&](char32_t letter) {
            // Each letter of a font is triangulated only once, however many labels use it.
            const auto [shape, is_new] = labels.letters.try_emplace({face.get(), letter});
            if (is_new) shape->second = shape_of(fonts::glyph(*face, letter));
        });
    }
}

void draw_label(const BlockLabels& labels, const BlockLabels::Covered& text, bool is_readable,
                DisplaySink& sink) {
    const TextLabel& label = text.label;
    const fonts::FacePtr face = fonts::face(label.font.view());
    const ColorWord color = is_readable ? label.color : with_alpha(label.color, faint >> 24);
    for_each_line(label, [&](std::string_view line, double width, const Affine& at) {
        const auto draw = [&](P a, P b, P c) {
            sink.letter_triangle(at(a), at(b), at(c), text.axes, color);
        };
        // Text too small to read becomes a faint bar as long as the line, made of two triangles.
        // This takes far fewer triangles than the letters would.
        if (!is_readable) {
            draw({}, {width, 0}, {width, bar_height});
            draw({}, {width, bar_height}, {0, bar_height});
            return;
        }
        P place;
        each_shown(line, [&](char32_t letter) {
            // `at` throws if a letter is missing. `keep_letters` prevents this, since it goes
            // through the same lines and letters. A letter without contours draws nothing, but
            // still moves `place` on.
            for (const auto& [a, b, c] : labels.letters.at({face.get(), letter}))
                draw(place + a, place + b, place + c);
            place.x += fonts::glyph(*face, letter).advance;
        });
    });
}

}  // namespace

// `objects[i]` is the index of the object to which `labels.free[i]` belongs, so both lists must
// have the same length and order. The indices must ascend, because `covered` takes over their
// order and is searched by bisection later.
void sort_out_covered(BlockLabels& labels, std::span<const std::uint32_t> objects,
                      const BlockFacts& block, const StyleContext& inside, int depth) {
    const auto height_of = [&](std::uint32_t object) { return block.heights[object].height; };
    if (objects.empty()) return;
    // One set of masks serves all labels, so it starts at the lowest of them. With labels at
    // heights 3 and 7, it has the masks above 3, and the label at 7 passes its own height when it
    // asks.
    const Masks masks =
        masks_above(height_of(std::ranges::min(objects, {}, height_of)), block, inside, depth);
    if (masks.none()) return;
    std::vector<std::optional<unsigned>> alphas(labels.free.size());
    const auto look_at = [&](std::size_t i) {
        // Each call writes only its own element and just reads the labels, so the calls can run in
        // parallel. An element stays empty if no single alpha holds for the whole frame.
        alphas[i] = masks.alpha_of_frame(frame_of(labels.free[i]), height_of(objects[i]));
    };
    tasks::for_each_index(alphas.size(), look_at, 64);
    std::vector<TextLabel> free;
    for (std::size_t i = 0; i < labels.free.size(); ++i) {
        TextLabel& label = labels.free[i];
        if (const auto alpha = alphas[i]) {
            // 0 means that nothing of the label can be seen, and 255 that nothing covers it. In
            // between, the alphas are multiplied: 200 under a mask that lets 128 through gives 200
            // * 128 / 255 = 100.
            if (*alpha == 0) continue;
            if (*alpha < 255)
                label.color = with_alpha(label.color, alpha_of(label.color) * *alpha / 255);
            free.push_back(std::move(label));
            continue;
        }
        // The frame, the middle and the letters are all taken from the label before it is moved
        // away.
        const std::array<P, 4> frame = frame_of(label);
        const P middle = label.table_middle.value_or((frame[0] + frame[2]) * 0.5);
        keep_letters(labels, label);
        labels.covered.push_back(
            {objects[i], std::move(label), {middle, at_angle(label.rotation)}});
    }
    labels.free = std::move(free);
}

void draw_covered_labels(const BlockFacts& facts, std::size_t object, const StyleContext& styles,
                         double tolerance, DisplaySink& sink, int depth) {
    if (facts.heights.empty()) return;
    const BlockLabels& labels = block_labels(facts, styles, depth);
    // An object can have several covered labels. They are neighbours in the sorted list, so the
    // loop ends at the first label of another object.
    auto text = std::ranges::lower_bound(labels.covered, object, {}, &BlockLabels::Covered::object);
    for (; text != labels.covered.end() && text->object == object; ++text) {
        // Only a coarse sink looks at the size in pixels. For others the text counts as just
        // readable, so its letters are drawn at any size.
        const double pixels = sink.coarse ? text->label.height / sink.pixel(tolerance) : readable;
        if (pixels < visible) continue;
        sink.set_line_style({.adaptive = text->label.adaptive});
        draw_label(labels, *text, pixels >= readable, sink);
    }
}

}  // namespace quv::tess
