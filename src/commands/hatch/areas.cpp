/*
 * Gives the hatch commands what they share: rules for which objects can be picked, the search for
 * an area to fill, and the settings of an existing hatch. The functions work from the user's
 * answer, which leads to the document, the scene and the picked objects.
 */
#include "commands/hatch/areas.h"

#include "display/tess/unit.h"

namespace quv::commands {

const PickRule pick::hatch{
    [](const Document&, const Entity& entity) { return entity.hatch() != nullptr; },
    "That is not a hatch."};
const PickRule pick::closed{
    [](const Document&, const Entity& entity) { return tess::may_enclose(entity); },
    "That is not closed."};

Prompt ask_place_inside(std::string text) {
    return ask::point(std::move(text)).to(Goal::Choice).or_enter();
}

Result<hatch::Boundary> area_around(const Answer& a, BlockContents& blocks, P point,
                                    hatch::AreaUse use) {
    constexpr double pixels_picked = 5;
    // Takes the pick tolerance as the length of five pixels, so a tolerance of 2 makes one pixel
    // 0.4.
    const double pixel = a.here().pick_tolerance / pixels_picked;
    return hatch::boundary_at_point({a.document(), a.here().scene, blocks, pixel}, point, use);
}

HatchSettings looks_of(const Answer& a, EntityIndex index) {
    // The index must be that of an existing hatch, because neither pointer is tested.
    const Entity& entity = *a.document().entity(index);
    const Hatch& hatch = *entity.hatch();
    HatchSettings looks = HatchSettings::from_hatch(hatch);
    // A solid hatch or a gradient has no pattern. The settings still name one, which the hatch gets
    // if the user changes its type to Pattern.
    if (looks.htype != HatchType::Pattern) looks.pattern = hatch::drawn_pattern(hatch.pattern).name;
    looks.annotative = entity.anno_scales().has_value();
    // Takes the factor for the unit out of the stored scale: 50.8 with a factor of 25.4 gives 2.
    looks.scale /= tess::unit_in_scale(entity, a.document().unit_factor());
    return looks;
}

const StyleContext& styles_of(const Answer& a) {
    return a.here().scene.styles(a.document(), a.here().toggles);
}

std::vector<hatch::Loop> closed_outlines(const Answer& a) {
    const StyleContext& styles = styles_of(a);
    std::vector<hatch::Loop> outlines;
    for (const EntityIndex index : a.objects()) {
        const Entity* entity = a.document().entity(index);
        // Objects without a closed outline are skipped, so the result can be shorter than the
        // selection, or empty.
        auto outline = entity ? tess::closed_outline(*entity, styles) : std::nullopt;
        if (outline) outlines.push_back(std::move(*outline));
    }
    return outlines;
}

}  // namespace quv::commands
