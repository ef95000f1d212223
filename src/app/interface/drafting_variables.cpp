/*
 * Fills the drafting variables from a drawing's settings, where a setting without a number leaves
 * the default of the struct and a missing point style counts as "cross".
 */
#include "app/interface/drafting_variables.h"

namespace quv {

DraftingVariables DraftingVariables::read(const Props& settings) {
    DraftingVariables read;
    const auto take = [&](std::string_view key, double& into) {
        if (const auto number = settings.number(key)) into = *number;
    };
    take("grid", read.grid);
    take("snap", read.snap);
    take("textH", read.text_height);
    take("psize", read.point_size);
    read.point_style = point_style_named(settings.text("ptype").value_or("cross"));
    return read;
}

}  // namespace quv
