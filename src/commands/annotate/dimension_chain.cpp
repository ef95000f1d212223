#include <cmath>

#include "commands/annotate/dimension.h"
#include "commands/conversations.h"
#include "display/scene/scene.h"
#include "model/geometry/geom.h"

// DIMCONTINUE and DIMBASELINE.
namespace quv::commands {
namespace {

constexpr PickRule is_linear{
    [](const Document&, const Entity& entity) { return entity.dim() && entity.dim()->is_linear(); },
    "Pick a linear or aligned dimension."};

/// An annotative dimension shows in other sizes than it keeps.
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

/// Unless the current annotation scale hides it, and would hide whatever continues it.
std::optional<Base> last_linear_dimension(const Answer& a, const StyleContext& styles) {
    const auto index = a.here().last_linear_dimension;
    const Entity* entity = index ? a.document().entity(*index) : nullptr;
    if (!entity || !is_linear.met(a.document(), *entity)) return {};
    if (!styles.annotation_factor(*entity)) return {};
    return base_of(*entity, styles);
}

/// The dimension from the same origin, or from where the other one ends.
struct Chain {
    bool baseline;
    double spacing = 0;  // from one dimension line to the next

    Dim next(const Dim& base, P at) const {
        const P along = tess::measuring_direction(base);
        Dim next = base;
        next.over.reset();
        next.b = at;
        if (baseline) {
            const double outwards = cross(along, base.loc - base.a) >= 0 ? spacing : -spacing;
            next.loc = base.loc + left_of(along) * outwards;
        } else {
            next.a = base.b;
        }
        // The grip that moves the new line stands in its middle.
        next.loc = next.loc + along * dot(along, midpoint(next.a, next.b) - next.loc);
        if (next.kind == DimKind::Aligned && !next.projection && turns(next, along)) {
            next.kind = DimKind::Horizontal;
            next.projection = direction(along);
        }
        return next;
    }

  private:
    /// An aligned dimension follows its points, and the chain has to go straight on.
    static bool turns(const Dim& dim, P along) {
        const double near = geom::closeness({dim.a, dim.b});
        return distance(dim.a, dim.b) <= near || std::abs(cross(along, dim.b - dim.a)) > near;
    }
};

const StyleContext& styles_of(const Answer& a) {
    return a.here().scene.styles(a.document(), a.here().toggles);
}

}  // namespace

Conversation dim_chain(CommandStart start) {
    Chain chain{.baseline = start.name == "DIMBASELINE"};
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
        chain.spacing = 1.5 * tess::dimension_graphics(base->shown, style).text_height;
        Prompt next = ask::point("Specify a second extension line origin or press Enter to finish:",
                                 {"Select"})
                          .from(chain.baseline ? base->kept.a : base->kept.b)
                          .enter_ends();
        next.preview = [&](P cursor) { return shown_dimension(chain.next(base->shown, cursor)); };
        a = co_await next;
        if (a.chose("Select")) {
            base.reset();
        } else {
            base->kept = chain.next(base->kept, a.point());
            base->shown = chain.next(base->shown, a.point());
            add_dimension_entity(a, base->kept, base->scales);
        }
    }
}

}  // namespace quv::commands
