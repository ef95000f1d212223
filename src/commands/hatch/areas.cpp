#include "commands/hatch/areas.h"

namespace quv::commands {

const PickRule pick::hatch{
    [](const Document&, const Entity& entity) { return entity.hatch() != nullptr; },
    "That is not a hatch."};

Prompt ask_place_inside(std::string text, ask::Options options) {
    Prompt prompt = ask::point(std::move(text), std::move(options)).or_enter();
    prompt.exact_place = true;
    return prompt;
}

Result<hatch::Boundary> area_around(const Answer& a, P point, hatch::Islands islands) {
    constexpr double pixels_picked = 5;
    const double pixel = a.here().pick_tolerance / pixels_picked;
    return hatch::boundary_at_point({a.document(), a.here().scene, pixel}, point, islands);
}

std::vector<hatch::Loop> closed_outlines(const Answer& a) {
    const StyleContext& styles = a.here().scene.styles(a.document(), a.here().toggles);
    std::vector<hatch::Loop> outlines;
    for (const EntityIndex index : a.objects()) {
        const Entity* entity = a.document().entity(index);
        auto outline = entity ? tess::closed_outline(*entity, styles) : std::nullopt;
        if (outline) outlines.push_back(std::move(*outline));
    }
    return outlines;
}

}  // namespace quv::commands
