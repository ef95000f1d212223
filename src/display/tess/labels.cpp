/*
 * Walks from an entity down to the texts it shows and appends a label for each, with its place,
 * height, rotation and looks. A block reference takes the label list of its block, kept in block
 * coordinates, and places one copy per instance. Building that list runs the same walk one depth
 * further in, so inner references are settled before outer ones. Each transform on the way out
 * passes through `place_label`, which keeps letters evenly scaled even where the transform
 * stretches or mirrors.
 */
#include <algorithm>
#include <cmath>

#include "display/tess/block.h"
#include "display/tess/parts.h"
#include "model/geometry/geom.h"

// Collects the texts that entities show.
namespace quv::tess {
namespace {

/// Returns how many texts one block reference may show. The limit is higher for plots and exports,
/// which must be complete.
std::size_t most_labels(const StyleContext& styles) {
    return styles.plotting ? display_budget : 50'000;
}

void add_leader_label(const Leader& leader, const DimStyle& style, TextLabel label,
                      std::vector<TextLabel>& labels) {
    if (leader.s.empty()) return;
    label.text = leader.s;
    label.height = leader.h;
    if (const std::size_t n = leader.pts.size(); n > 0) {
        const P end = leader.pts[n - 1];
        // The text continues the way the last segment runs: rightwards if it goes right or
        // straight up or down, or if there is only one point. Half a height downwards centres the
        // text on the end point. A leader without points keeps the place it came with.
        const bool right = n == 1 || end.x >= leader.pts[n - 2].x;
        const double away = 1.5 * style.in_text_heights(style.gap) * leader.h;
        label.anchor = end;
        label.p = end + P{right ? away : -away, -0.5 * leader.h};
        label.align = right ? TextAlign::Left : TextAlign::Right;
    }
    labels.push_back(std::move(label));
}

void add_dim_label(const Dim& dim, const DimStyle& style, TextLabel label,
                   std::vector<TextLabel>& labels) {
    const DimGraphics graphics = dimension_graphics(dim, style, label.font);
    if (!graphics.text) return;
    const double height = graphics.text_height;
    const double width =
        std::max(text::widest_line(label.font, *graphics.text, height), 0.3 * height);
    // Finds where the writing starts, measured from `text_at` along the reading direction. With
    // height 10 and width 40, this is 3 for left, -20 for centre and -43 otherwise, so that the
    // text ends 3 before the point.
    const double along = graphics.text_align == TextAlign::Left     ? 0.3 * height
                         : graphics.text_align == TextAlign::Center ? -0.5 * width
                                                                    : -width - 0.3 * height;
    const P reading = at_angle(graphics.text_angle);
    label.p = graphics.text_at + reading * along - left_of(reading) * (0.5 * height);
    label.anchor = graphics.line_middle;
    label.text = *graphics.text;
    label.height = height;
    label.rotation = graphics.text_angle;
    labels.push_back(std::move(label));
}

void add_reference_labels(const Entity& entity, const Insert& insert, const StyleContext& context,
                          ColorWord color, int depth, std::vector<TextLabel>& labels) {
    // Ends the recursion through `block_labels`, even if blocks contain each other.
    if (depth > deepest_reference) return;
    with_cache(context, [&](const StyleContext& styles) {
        const BlockFacts* facts = block_table(styles).find(insert.name.view());
        if (!facts || !facts->has_texts) return;
        const std::vector<TextLabel>& inner = block_labels(*facts, styles, depth);
        if (inner.empty()) return;
        const std::uint8_t adaptive = adaptive_of(entity, styles.layers, depth > 0);
        const bool own_transparency = entity.object_transparency().has_value();
        // Counts over all instances of this reference. With room for 50,000 and a block of 20,000
        // texts, the third copy stops after 10,000.
        std::size_t room = most_labels(styles);
        for (const Affine& placement : geom::instance_transforms(insert, facts->block->base)) {
            for (const TextLabel& text : inner) {
                if (room-- == 0) return;
                TextLabel& label = labels.emplace_back(text);
                place_label(label, placement);
                // Must read `own_transparency` before the next line merges in that of the
                // reference. Otherwise, the reference's transparency would pass for the text's
                // own.
                label.color = shown_by(given_by(color, label.own_transparency), label.color);
                label.own_transparency |= own_transparency;
                if (label.adaptive == adapts::by_block) label.adaptive = adaptive;
            }
        }
    });
}

void add_any_labels(const Entity& entity, const StyleContext& styles, ColorWord color, int depth,
                    std::vector<TextLabel>& labels) {
    // Everything below reads `*shown`, because an annotative entity stores its size on paper and
    // not in the drawing.
    const Shown shown(entity, styles);
    if (!shown) return;
    if (const Insert* insert = shown->as<Insert>()) {
        add_reference_labels(*shown, *insert, styles, color, depth, labels);
    } else if (carries_text(shown->kind())) {
        TextLabel looks;
        looks.font = styles.text_font(*shown);
        looks.color = color;
        looks.adaptive = adaptive_of(*shown, styles.layers, depth > 0);
        looks.own_transparency = shown->object_transparency().has_value();
        add_labels(*shown, styles, looks, labels);
    }
}

/// Moves the text of a table cell from its place in a block to its place in the drawing.
/// `placement` is the transform of the block reference that shows the table.
void place_in_table(TextLabel& label, const Affine& placement) {
    const P along = at_angle(label.rotation);
    // Needs the old middle and rotation, so it comes before both are overwritten.
    const Affine at = TableAxes{*label.table_middle, along}.placed_by(placement);
    label.p = at(label.p);
    label.table_middle = at(*label.table_middle);
    label.height *= length(at.turn(left_of(along)));
    label.rotation = direction(at.turn(along));
}

}  // namespace

void add_labels_in_block(const Entity& entity, const StyleContext& inside, int depth,
                         std::vector<TextLabel>& labels) {
    add_any_labels(entity, inside, block_color_word(entity, inside), depth, labels);
}

const std::vector<TextLabel>& block_labels(const BlockFacts& facts, const StyleContext& around,
                                           int depth) {
    // Lists are kept by the number of levels they can still show, not by depth. A block with 2
    // levels shares one list among all depths that leave at least 2; nearer to the limit it gets a
    // shorter one.
    const int levels = std::min(facts.levels, deepest_reference - depth);
    if (const auto* kept = facts.labels.find(levels)) return *kept;
    const BlockStyles inside(*facts.block, around);
    const StyleContext& styles = *inside;
    std::vector<TextLabel> labels;
    for (std::uint32_t i = 0; i < facts.block->entities.size(); ++i) {
        const Entity& entity = facts.block->entities[i];
        if (!styles.shows_in_block(entity)) continue;
        const std::size_t first = labels.size();
        add_labels_in_block(entity, styles, depth + 1, labels);
        for (TextLabel& label : std::span(labels).subspan(first)) {
            // Depths add up from the inside out. If an inner label has depth 3 and the reference
            // has 4 for areas, the result is 7. A label with depth 0 takes the value for lines.
            const Depth own = facts.depth(i);
            label.depth = label.depth > 0 ? own.areas + label.depth : own.lines;
        }
        if (labels.size() >= most_labels(styles)) break;
    }
    return facts.labels.add(levels, std::move(labels));
}

// Returns the smaller of the growths along and across the writing, so letters never outgrow the
// space. `stretched` is the uneven part left over from earlier placements. Doubling only x gives
// growth 1 and leaves 2 in `stretched`; halving x afterwards gives min(0.5 * 2, 1) = 1 again,
// where 0.5 alone would shrink the text.
double letter_growth(double rotation, const Affine& placement, double stretched) {
    if (geom::is_similarity(placement)) return geom::length_factor(placement);
    const double along = length(placement.turn(at_angle(rotation)));
    const double across = along > 0 ? std::abs(placement.determinant()) / along : 0;
    return std::min(along * std::max(stretched, 1.0), across * std::max(1 / stretched, 1.0));
}

void place_label(TextLabel& label, const Affine& placement) {
    if (label.table_middle) return place_in_table(label, placement);
    const P from = label.anchor.value_or(label.p), to = placement(from);
    const P along = placement.turn(at_angle(label.rotation));
    const double growth = letter_growth(label.rotation, placement, label.stretched);
    Affine even = placement;
    if (!geom::is_similarity(placement)) {
        // Comes after `growth`, which needs the old value. A positive growth also means that the
        // determinant isn't zero.
        if (growth > 0) label.stretched *= dot(along, along) / std::abs(placement.determinant());
        // Replaces the uneven placement by an even one around the anchor: turn the text level,
        // scale, mirror if needed, turn to the new direction, move to the new anchor. The gap
        // between anchor and text thus grows like the letters.
        even = Affine::scale({}, growth) * Affine::rotate({}, -label.rotation);
        if (placement.mirrors()) even = Affine::mirror({}, {1, 0}) * even;
        even = Affine::move(to) * Affine::rotate({}, direction(along)) * even *
               Affine::move(from * -1);
    }
    label.anchor = to;
    label.p = even(label.p);
    label.height *= growth;
    if (!placement.mirrors()) {
        label.rotation = direction(along);
        return;
    }
    // Takes the point and height already placed, but the rotation from before the placement.
    const auto [p, rotation, align] = geom::on_mirror_image({label.p, label.rotation, label.align},
                                                            label.height, label.text, even);
    label.p = p;
    label.rotation = rotation;
    label.align = align;
}

void add_labels(const Entity& entity, const StyleContext& styles, const TextLabel& looks,
                std::vector<TextLabel>& labels) {
    if (const Text* text = entity.as<Text>()) {
        TextLabel& label = labels.emplace_back(looks);
        label.p = text->p;
        label.text = text->s;
        label.height = text->h;
        label.rotation = text->rot;
        label.align = text->align;
    } else if (const Leader* leader = entity.as<Leader>()) {
        add_leader_label(*leader, styles.current_dim_style, looks, labels);
    } else if (const Dim* dim = entity.dim()) {
        add_dim_label(*dim, styles.dim_style(*dim), looks, labels);
    } else if (const Table* table = entity.table()) {
        add_table_labels(*table, looks, labels);
    }
}

void collect_labels(const Entity& entity, const StyleContext& styles, ColorWord color,
                    std::vector<TextLabel>& labels) {
    add_any_labels(entity, styles, color, 0, labels);
}

}  // namespace quv::tess
