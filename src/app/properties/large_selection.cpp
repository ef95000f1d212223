/*
 * Finds out over several calls whether a large selection shares one colour, linetype and
 * lineweight, by comparing its objects with the first one. Each call of `look_on` takes up to
 * 20,000 further objects, and `common` reports what the flags say so far. Both read the first
 * object, so the selection must not be empty.
 */
#include "app/properties/large_selection.h"

#include <algorithm>

#include "app/app.h"

namespace quv {
namespace {

constexpr std::size_t part = 20'000;  // takes a fraction of a millisecond

}  // namespace

bool LargeSelection::is_selected(const App& app) { return app.space().selection.size() > part; }

bool LargeSelection::look_on(App& app) {
    const Space& space = app.space();
    const Whose now{app.drawing().serial, app.drawing().changes, space.moment()};
    // If the key differs, position and flags return to their defaults. Otherwise findings about
    // other objects would count for these.
    if (!(whose_ == now)) *this = {};
    whose_ = now;
    const std::vector<EntityIndex>& all = space.selection.indices();
    const Entity& first = *space.doc.entity(all.front());
    const std::size_t end = std::min(seen_ + part, all.size());
    for (; seen_ < end; ++seen_) {
        const Entity& entity = *space.doc.entity(all[seen_]);
        one_color_ &= entity.color == first.color;
        one_linetype_ &= entity.lt == first.lt;
        one_lineweight_ &= entity.lw == first.lw;
    }
    // Flags go from true to false and not back, so once all three are false, the remaining objects
    // can't alter the answer.
    const bool all_vary = !one_color_ && !one_linetype_ && !one_lineweight_;
    return all_vary || seen_ == all.size();
}

CommonValue LargeSelection::common(App& app, const Property& property) const {
    const Space& space = app.space();
    const Entity& first = *space.doc.entity(space.selection.indices().front());
    const bool same = property.key == "color"      ? one_color_
                      : property.key == "linetype" ? one_linetype_
                                                   : one_lineweight_;
    const auto value = property.read(first, app.space().scene.styles(space.doc, app.toggles));
    return {same ? CommonValue::Same : CommonValue::Varies, *value};
}

}  // namespace quv
