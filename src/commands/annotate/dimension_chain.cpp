#include <algorithm>
#include <cmath>

#include "base/fonts/fonts.h"
#include "commands/annotate/dimension.h"
#include "commands/conversations.h"
#include "display/scene/scene.h"
#include "model/geometry/geom.h"

// DIMCONTINUE adds a dimension that begins where another one ends, on the same dimension line.
// DIMBASELINE adds a dimension that begins at the same point as another one. Its dimension line is
// further away from the object.
namespace quv::commands {
namespace {

constexpr PickRule is_linear{
    [](const Document&, const Entity& entity) { return entity.dim() && entity.dim()->is_linear(); },
    "Pick a linear or aligned dimension."};

/// The dimension that the next one continues. `kept` has the sizes that the drawing stores, and
/// `shown` those on the screen. They differ if the dimension is annotative.
struct Base {
    Dim kept, shown;
    AnnoScales scales;
};

Base base_of(const Entity& dimension, const StyleContext& styles) {
    StyleContext::Variant variant;
    styles.annotative_variant(dimension, variant);
    const Entity& shown = variant.entity ? *variant.entity : dimension;
    return {*dimension.dim(), *shown.dim(), dimension.anno_scales()};
}

/// Returns the linear dimension that was drawn last. Returns nothing if the annotation scale hides
/// this dimension, because the next one would get the same annotation scales and be hidden, too.
std::optional<Base> last_linear_dimension(const Answer& a, const StyleContext& styles) {
    const auto id = a.here().last_linear_dimension;
    if (!id) return {};
    const Picks found =
        a.document().indices_matching([&](const Entity& entity) { return entity.id == *id; });
    const Entity* entity = found.empty() ? nullptr : a.document().entity(found.front());
    if (!entity || !is_linear.met(a.document(), *entity)) return {};
    if (!styles.annotation_factor(*entity)) return {};
    return base_of(*entity, styles);
}

/// Whether an aligned dimension would have another direction than `along`. An aligned dimension
/// runs from its first point to its second one, but all dimensions of a chain must lie on one line.
bool turns(const Dim& dim, P along) {
    const double tolerance = geom::point_tolerance({dim.a, dim.b});
    return distance(dim.a, dim.b) <= tolerance || std::abs(cross(along, dim.b - dim.a)) > tolerance;
}

/// Returns the next dimension of a chain. The new dimension ends at the point `at`. With
/// `baseline`, it begins where the dimension `base` begins, and otherwise where `base` ends. Both
/// dimension lines lie on one straight line, but the caller may move the new one.
Dim next_dimension(const Dim& base, P at, bool baseline) {
    const P along = tess::measuring_direction(base);
    Dim next = base;
    next.over.reset();
    next.b = at;
    if (!baseline) next.a = base.b;
    // Moves the location to the middle of the new dimension line, where the grip is shown.
    next.loc = next.loc + along * dot(along, midpoint(next.a, next.b) - next.loc);
    if (next.kind == DimKind::Aligned && !next.projection && turns(next, along)) {
        next.kind = DimKind::Horizontal;
        next.projection = direction(along);
    }
    return next;
}

double text_height(const Dim& dim, const DimStyle& style) {
    return dim.text_h.value_or(style.text_height) * style.scale;
}

/// Whether the extension lines are so close together that the dimension text doesn't fit between
/// them and is written beside them.
bool is_narrow(const Dim& dim, const DimStyle& style) {
    return tess::dimension_graphics(dim, style).text_align != TextAlign::Center;
}

/// Returns the vector that moves the text of the new dimension `next` away from the text of the
/// previous dimension `base`. Two thin boards side by side, for example, have dimensions that are
/// too narrow for their texts. Both texts are written beside their dimensions, and would overlap.
/// So the new text moves beyond the extension line at which `next` ends. If one of the dimensions
/// has room for its text, the vector is 0.
P beyond_narrow_neighbour(const Dim& base, const Dim& next, const DimStyle& style) {
    if (!is_narrow(base, style) || !is_narrow(next, style)) return {};
    const P along = tess::measuring_direction(next);
    const double half = dot(along, next.b - next.a) / 2;
    return along * (half + std::copysign(text_height(next, style), half));
}

/// Returns how far the text of a dimension extends from the dimension line in the direction `side`.
double reach(const Dim& dim, const DimStyle& style, P side) {
    const tess::DimGraphics drawn = tess::dimension_graphics(dim, style);
    const P up = left_of(at_angle(drawn.text_angle)) * drawn.text_height;
    double farthest = 0;
    for (const P corner :
         text::rotated_box(fonts::default_family, drawn.text_at - up * 0.5, drawn.text_height,
                           drawn.text_angle, *drawn.text, drawn.text_align)) {
        farthest = std::max(farthest, dot(corner - dim.loc, side));
    }
    return farthest;
}

/// Returns the vector from the dimension line of `base` to the next dimension line further away
/// from the object. The distance is large enough for the texts between both lines, and for the ends
/// of the extension lines.
P to_next_line(const Dim& base, Dim next, const DimStyle& style) {
    const P left = left_of(tess::measuring_direction(base));
    const P outwards = dot(left, base.loc - base.a) >= 0 ? left : left * -1;
    const double height = text_height(base, style);
    const double taken = std::max(reach(base, style, outwards), style.extension * style.scale);
    const P loc = next.loc;
    const auto needed = [&](double away) {
        next.loc = loc + outwards * away;
        return std::max(taken + reach(next, style, outwards * -1) + 0.1 * height, 1.5 * height);
    };
    // The distance from the previous dimension line must leave room for the text of the new
    // dimension. This text may change to the other side of its line when the line moves. So the
    // distance is calculated again for the place that the first calculation gave.
    const double far = needed(3 * height);
    return outwards * std::max(far, needed(far));
}

const StyleContext& styles_of(const Answer& a) {
    return a.here().scene.styles(a.document(), a.here().toggles);
}

}  // namespace

Conversation dim_chain(CommandStart start) {
    const bool baseline = start.name == "DIMBASELINE";
    Answer a = co_await at_once();
    std::optional<Base> base = last_linear_dimension(a, styles_of(a));
    for (;;) {
        if (!base) {
            Prompt ask_base = ask::object("Select a linear or aligned dimension:")
                                  .that_is({is_linear})
                                  .enter_ends();
            a = co_await ask_base;
            base = base_of(a.entity(), styles_of(a));
        }
        const DimStyle style = styles_of(a).dim_style(base->shown);
        const auto go_on = [&](P at) {
            Base next{next_dimension(base->kept, at, baseline),
                      next_dimension(base->shown, at, baseline), base->scales};
            const P way = baseline ? to_next_line(base->shown, next.shown, style)
                                   : beyond_narrow_neighbour(base->shown, next.shown, style);
            next.kept.loc = next.kept.loc + way;
            next.shown.loc = next.shown.loc + way;
            return next;
        };
        Prompt next = ask::point("Specify a second extension line origin or press Enter to finish:",
                                 {"Select"})
                          .from(baseline ? base->kept.a : base->kept.b)
                          .enter_ends();
        next.preview = [&](P cursor) { return preview_shapes(go_on(cursor).shown); };
        a = co_await next;
        if (a.chose("Select")) {
            base.reset();
        } else {
            const Base added = go_on(a.point());
            const EntityIndex index = add_dimension_entity(a, added.kept, added.scales);
            base = base_of(*a.document().entity(index), styles_of(a));
        }
    }
}

}  // namespace quv::commands
