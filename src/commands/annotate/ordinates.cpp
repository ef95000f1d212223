/*
 * Compares what an ordinate dimension reads before and after a transform, and tells the user how
 * many readings differ. The overload that takes picks tests each object with shows_other_number
 * and passes the count to the other overload, which words the message.
 */
#include "commands/annotate/ordinates.h"

#include <algorithm>

#include "base/text.h"
#include "display/scene/scene.h"
#include "model/geometry/geom.h"

namespace quv::commands {

bool shows_other_number(const Entity& entity, const Affine& moved, const StyleContext& styles,
                        double grown) {
    const Dim* dim = entity.dim();
    if (!dim || dim->kind != DimKind::Ordinate) return false;
    // A text that the user has typed in place of the number stays the same.
    const std::string_view text = dim->over ? dim->over->view() : std::string_view();
    // A typed text that contains "<>" doesn't end the check here, so such a dimension is still
    // compared.
    if (!text.empty() && text.find("<>") == text.npos) return false;
    // One copy is only scaled about 0,0, the other gets the whole transform. Scaling by 2 about
    // 10,0 takes x = 15 to 20, but the first copy has 30, so the number counts as changed.
    Geom before = entity.geom, there = entity.geom;
    geom::transform_geom(before, Affine::scale({}, grown));
    geom::transform_geom(there, moved);
    return !tess::show_same_number(*std::get<Shared<Dim>>(before), *std::get<Shared<Dim>>(there),
                                   styles.dim_style(*dim));
}

void tell_other_numbers(const Answer& a, std::ptrdiff_t count) {
    if (count == 0) return;
    a.say(count == 1
              ? "1 ordinate dimension measures from 0,0, so its value has changed."
              : message("{} ordinate dimensions measure from 0,0, so their values have changed.",
                        count));
}

void tell_other_numbers(const Answer& a, const Picks& picks, const Affine& moved) {
    const StyleContext& styles = a.here().scene.styles(a.document(), a.here().toggles);
    const double grown = geom::length_factor(moved);
    tell_other_numbers(a, std::ranges::count_if(picks, [&](EntityIndex index) {
                           const Entity* entity = a.document().entity(index);
                           return entity && shows_other_number(*entity, moved, styles, grown);
                       }));
}

}  // namespace quv::commands
