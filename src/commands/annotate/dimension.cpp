/*
 * Turns a finished Dim into an entity of the drawing and reports its measured text.
 * add_dimension_entity first settles the style, as the text and its height depend on it, and then
 * stores the entity. Previews take a shorter way, without a document or a change of style.
 */
#include "commands/annotate/dimension.h"

#include "base/text.h"
#include "commands/annotate/named_styles.h"
#include "commands/annotate/writing.h"
#include "commands/inquiry/measuring.h"
#include "display/scene/scene.h"
#include "model/settings.h"

namespace quv::commands {

Geom into_geom(Dim dim, const Document& document) {
    if (!dim.style) dim.style = setting::text(document.settings, "dimStyle");
    return Shared<Dim>(std::move(dim));
}

namespace {

/// Lets a new dimension measure in the units of this drawing. In an older drawing, the current
/// style may come from an attached drawing, and would measure in the units of the attached file.
void use_drawing_units(EditContext& edit, Shared<Dim>& dim) {
    // Relies on into_geom, which has filled in a missing style.
    const StyleForHere own = dim_style_for_here(edit, dim->style->view());
    if (own.name == dim->style->view()) return;
    Dim& changed = dim.edit();
    changed.style = own.name;
    changed.k = 1;
    // Without its own height, the text takes that of the new style.
    changed.text_h.reset();
}

}  // namespace

EntityIndex add_dimension_entity(const Answer& a, Dim dim, const AnnoScales& scales) {
    const StepContext& here = a.here();
    Geom shape = into_geom(std::move(dim), a.document());
    use_drawing_units(a.edit(), std::get<Shared<Dim>>(shape));
    const Dim& made = *std::get<Shared<Dim>>(shape);
    const StyleContext& styles = here.scene.styles(a.document(), here.toggles);
    const DimStyle style = styles.dim_style(made);
    const std::string told = replace_all(tess::dimension_text(made, style), "\n", " ");
    // A style height of 2.5 at scale 10 gives 25, for example.
    const double text_height = made.text_h.value_or(style.text_height) * style.scale;
    // `made` refers into `shape`, which is moved away below, so everything needed from it is read
    // before that.
    const bool linear = made.is_linear();

    Entity entity = a.edit().new_entity(std::move(shape));
    if (scales) entity.set_anno_scales(scales);
    const EntityIndex index = a.edit().add_entity(std::move(entity));
    // Keeps the id and not the index, and dim_chain looks the entity up by it.
    if (linear) here.last_linear_dimension = a.document().entity(index)->id;
    say_measured(a, message("Dimension text = {}", told));
    if (!scales) tell_of_dimension_text(a, text_height);
    return index;
}

std::vector<Geom> preview_shapes(const std::optional<Dim>& dim) {
    if (!dim) return {};
    return {Shared<Dim>(*dim)};
}

}  // namespace quv::commands
