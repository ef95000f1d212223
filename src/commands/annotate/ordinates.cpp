#include "commands/annotate/ordinates.h"

#include <algorithm>
#include <cmath>

#include "base/text.h"
#include "model/geometry/geom.h"

namespace quv::commands {

bool shows_other_number(const Entity& entity, const Affine& moved) {
    const Dim* dim = entity.dim();
    if (!dim || dim->kind != DimKind::Ordinate) return false;
    // A text that was typed in place of the number stays.
    const std::string_view text = dim->over ? dim->over->view() : std::string_view();
    if (!text.empty() && text.find("<>") == text.npos) return false;
    Geom there = entity.geom;
    geom::transform_geom(there, moved);
    const Dim& now = *std::get<Shared<Dim>>(there);
    const auto number = [](const Dim& shown) { return shown.axis_y ? shown.a.y : shown.a.x; };
    return std::abs(number(now) - number(*dim)) > geom::closeness({dim->a, now.a});
}

void tell_other_numbers(const Answer& a, std::ptrdiff_t count) {
    if (count == 0) return;
    a.say(count == 1 ? "1 ordinate dimension counts from 0,0 and shows another number now."
                     : message("{} ordinate dimensions count from 0,0 and show other numbers now.",
                               count));
}

void tell_other_numbers(const Answer& a, const Picks& picks, const Affine& moved) {
    tell_other_numbers(a, std::ranges::count_if(picks, [&](EntityIndex index) {
                           const Entity* entity = a.document().entity(index);
                           return entity && shows_other_number(*entity, moved);
                       }));
}

}  // namespace quv::commands
