/*
 * Moves the number of a linear dimension away from its dimension line, one text line at a time,
 * until it meets no other dimension number. The search runs in a frame turned with the number and
 * compares its box with those of the numbers nearby, including numbers inside blocks. The shift is
 * kept as line breaks beside "<>" in the dimension's own text. The dimension stays as it is if its
 * first place is free or if all 50 places are taken.
 */
#include <algorithm>
#include <array>

#include "commands/annotate/dimension.h"
#include "display/scene/block_contents.h"
#include "display/scene/scene.h"
#include "display/tess/parts.h"
#include "model/editable_text.h"

// The line on which the number of a new dimension stands.
namespace quv::commands {
namespace {

constexpr int most_lines = 50;

std::optional<TextLabel> number_of(const Entity& entity, const StyleContext& styles) {
    std::vector<TextLabel> labels;
    if (entity.dim()) tess::collect_labels(entity, styles, 0, labels);
    const auto number =
        std::ranges::find_if(labels, [](auto& label) { return !!label.line_middle; });
    return number == labels.end() ? std::nullopt : std::optional(*number);
}

/// The places of numbers as seen along the line of one of them.
class Lines {
  public:
    using Box = std::array<P, 4>;

    // With the origin at the number and the axes along its rotation, its own box lies straight in
    // this frame, and moving it by a line changes only y.
    explicit Lines(const TextLabel& number)
        : from_(number.p), along_(at_angle(number.rotation)), up_(left_of(along_)) {}

    Box box_of(const TextLabel& number) const {
        Box corners = text::rotated_box(number.font, number.p, number.height, number.rotation,
                                        number.text, number.align);
        for (P& corner : corners) corner = {dot(corner - from_, along_), dot(corner - from_, up_)};
        return corners;
    }
    P place(P seen) const { return from_ + along_ * seen.x + up_ * seen.y; }
    bool is_above(P p) const { return dot(from_ - p, up_) >= 0; }

  private:
    P from_, along_, up_;
};

// Both orders are asked, because boxes turned against each other may be parted along a side of
// just one of them.
bool meet(const Lines::Box& one, const Lines::Box& other) {
    return !tess::separates(one, other) && !tess::separates(other, one);
}

}  // namespace

// Call this before the dimension is in the drawing, or its own number would block the first place.
void find_free_line(const Document& document, const Scene& scene, const StyleContext& styles,
                    Entity& dimension) {
    const std::optional<TextLabel> own = number_of(dimension, styles);
    if (!own || !dimension.dim()->is_linear()) return;
    const TextLabel& number = *own;
    const Lines lines(number);
    const bool above = lines.is_above(*number.line_middle);
    const double line = (above ? 1 : -1) * Text::line_pitch * number.height;
    const Lines::Box box = lines.box_of(number);
    const P gap{0.5 * number.height, 0};  // or two numbers would read as one
    const auto place_on = [&](int free) {
        const P up{0, line * free};
        return BBox::around(box[0] - gap + up, box[2] + gap + up).corners();
    };

    // One query covers the first place and one past the last, and so every place tried below.
    BBox around;
    for (const int end : {0, most_lines})
        for (const P corner : place_on(end)) around.add(lines.place(corner));
    std::vector<Lines::Box> others;
    BlockContents blocks;
    const auto add_number = [&](const Entity& shown, const StyleContext& inside) {
        if (const auto other = number_of(shown, inside)) others.push_back(lines.box_of(*other));
        return true;
    };
    scene.query_annotation(around, [&](EntityIndex index) {
        const Entity* entity = document.entity(index);
        if (entity && document.is_visible(*entity))
            blocks.visit_shown(document, styles, *entity, around, add_number);
        return true;
    });
    for (int free = 0; free < most_lines; ++free) {
        const Lines::Box place = place_on(free);
        if (std::ranges::any_of(others, [&](const auto& other) { return meet(place, other); }))
            continue;
        const std::string empty(free, '\n');
        // The breaks go between the number and the dimension line: two lines give "<>\n\n" above
        // it and "\n\n<>" below it.
        if (free > 0) geom::set_text(dimension.geom, above ? "<>" + empty : empty + "<>");
        return;
    }
}

}  // namespace quv::commands
