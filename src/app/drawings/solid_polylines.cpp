/*
 * Checks after a step whether a wide polyline has become dashed, and tells the user once per
 * drawing. Objects that the step touched are compared first; the whole document is searched only
 * if linetypes of layers differ too.
 */
#include "app/drawings/solid_polylines.h"

#include <algorithm>

#include "app/app.h"
#include "display/tess/curves.h"
#include "model/every_entity.h"

namespace quv {
namespace {

// The linetype may come from the layer, so the layers must be those that applied to this state of
// the object.
bool is_dashed_area(const Entity& entity, std::span<const Layer> layers) {
    return entity.as<Pline>() && tess::half_width(entity.props) > 0 &&
           tess::resolve_line_style(entity, layers, false).pattern != 0;
}

// Lists of different length are unequal, so an added or removed layer counts as well.
bool changes_linetypes(const std::vector<Layer>& before, const std::vector<Layer>& now) {
    return !std::ranges::equal(before, now, {}, &Layer::linetype, &Layer::linetype);
}

/// Whether one has become dashed.
bool makes_dashed(const UndoRecord& step, const Document& document) {
    const std::vector<Layer>& now = document.layers;
    const std::vector<Layer>& before = step.layers ? step.layers->before.layers : now;
    bool found = false;
    const auto compare = [&](const Entity* old, const Entity* entity) {
        // Without `old`, a dashed object counts as newly dashed; without `entity` there is nothing
        // to report.
        found = found ||
                (entity && is_dashed_area(*entity, now) && !(old && is_dashed_area(*old, before)));
    };
    step.before.for_each([&](std::size_t slot, const Entity* old) {
        compare(old, document.entity(static_cast<EntityIndex>(slot)));
    });
    if (found || !changes_linetypes(before, now)) return found;
    const auto look = [&](const Entity& entity, const EntityRun&, int& dashed) {
        dashed += is_dashed_area(entity, now) && !is_dashed_area(entity, before);
    };
    // Each result is a count, and any that isn't zero passes as true.
    return std::ranges::any_of(look_through<int>(document, look), std::identity());
}

}  // namespace

void tell_of_solid_polylines(App& app, const UndoRecord& step) {
    Drawing& on = app.drawing();
    if (on.told_of_solid_polylines || !makes_dashed(step, on.space_of(step).doc)) return;
    on.told_of_solid_polylines = true;
    app.say(
        "Wide polylines stay solid here, whatever their linetype. An exported DXF has them "
        "dashed.");
}

}  // namespace quv
