#include "commands/annotate/dimension.h"

#include "base/text.h"
#include "display/tess/tess.h"

namespace quv::commands {

Geom into_geom(Dim dim, const Document& document) {
    if (!dim.style) dim.style = setting::text(document.settings, "dimStyle");
    return Shared<Dim>(std::move(dim));
}

EntityIndex add_dimension_entity(const Answer& a, Dim dim) {
    Geom shape = into_geom(std::move(dim), a.document());
    const Dim& made = *std::get<Shared<Dim>>(shape);
    const StyleContext styles = StyleContext::from_document(a.document(), nullptr);
    const auto label = tess::dimension_graphics(made, styles.dim_style(made)).text;
    const bool linear = made.kind <= DimKind::Aligned;

    const EntityIndex index = a.edit().add_new_entity(std::move(shape));
    if (linear) a.here().memory.last_linear_dimension = index;
    if (label) a.say(message("Dimension text = {}", replace_all(*label, "\n", " ")));
    return index;
}

}  // namespace quv::commands
