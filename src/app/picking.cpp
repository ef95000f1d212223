/*
 * Finds the objects that a click or a dragged window means. The scene's query first narrows them
 * down by area, and then the shapes themselves are measured where that is needed. Clicks go
 * through `each_at`, which `nearest` and `all_at` share, while `in_window` accepts objects by
 * their bounds and tests the rest in tasks.
 */
#include "app/picking.h"

#include <algorithm>

#include "base/tasks.h"
#include "model/geom.h"

namespace quv::picking {
namespace {

/// In a crowd that no eye can tell apart, some of the objects are enough.
constexpr std::size_t most_candidates = 4000;

struct Found {
    double away;
    EntityIndex index;
};

// A fifth of a pixel, so the precision of the measurements follows the zoom.
double shown_tolerance(const View& view) { return view.pixels(0.2); }

template <class Visit>
void each_at(const Drawing& drawing, KindFilter filter, P at, Visit&& visit) {
    const double reach = drawing.view.pixels(aperture);
    const double tolerance = shown_tolerance(drawing.view);
    const StyleContext& styles = drawing.scene.styles(drawing.doc);
    std::size_t looked_at = 0;
    drawing.scene.query_visible(
        drawing.doc, filter, BBox::around(at, at).grown(reach), [&](EntityIndex index) {
            const Entity& entity = *drawing.doc.entity(index);
            const Line* line = entity.props.present() ? nullptr : entity.as<Line>();
            const double away = line ? geom::distance_to_segment(at, line->a, line->b)
                                     : tess::distance_to(entity, styles, at, tolerance);
            // The query covers a square, but the aperture is a circle. An object 4 pixels to the
            // right and 4 up is about 5.7 pixels away, so it is dropped.
            if (away <= reach) visit(Found{away, index});
            // Counts the objects measured, not only the hits. Returning false ends the query.
            return ++looked_at < most_candidates;
        });
}

}  // namespace

std::optional<EntityIndex> nearest(const Drawing& drawing, KindFilter filter, P at) {
    std::optional<Found> best;
    each_at(drawing, filter, at, [&](const Found& found) {
        // On a tie the first one found stays, which matches the stable sort in `all_at`.
        if (!best || found.away < best->away) best = found;
    });
    if (!best) return {};
    return best->index;
}

std::vector<EntityIndex> all_at(const Drawing& drawing, KindFilter filter, P at) {
    std::vector<Found> all;
    each_at(drawing, filter, at, [&](const Found& found) { all.push_back(found); });
    std::ranges::stable_sort(all, {}, &Found::away);
    std::vector<EntityIndex> indices(all.size());
    std::ranges::transform(all, indices.begin(), &Found::index);
    return indices;
}

std::vector<EntityIndex> in_window(const Drawing& drawing, KindFilter filter, const BBox& window,
                                   Window kind) {
    std::vector<EntityIndex> taken, touched;
    drawing.scene.query_visible(drawing.doc, filter, window, [&](EntityIndex index) {
        // Construction lines have no end, so they can't lie inside a window. Only a crossing one
        // can take them.
        const bool endless = drawing.scene.construction_lines().contains(index);
        const bool inside = !endless && window.contains(drawing.scene.bounds(index));
        // For `Window::Inside`, `touched` stays empty and the closer look below has nothing to do.
        if (inside || kind == Window::Crossing) (inside ? taken : touched).push_back(index);
        return true;
    });
    // Only objects at the edge of the window need a closer look.
    const StyleContext& styles = drawing.scene.styles(drawing.doc);
    const double tolerance = shown_tolerance(drawing.view);
    // Bytes instead of `std::vector<bool>`, whose neighbouring elements share memory: tasks that
    // run at the same time can then each write their own element.
    std::vector<std::uint8_t> meets(touched.size());
    tasks::for_each_index(
        touched.size(),
        [&](std::size_t i) {
            meets[i] = tess::meets(*drawing.doc.entity(touched[i]), styles, window, tolerance);
        },
        256);
    for (std::size_t i = 0; i < touched.size(); ++i) {
        if (meets[i]) taken.push_back(touched[i]);
    }
    // The objects inside come before the touched ones until here. Sorting puts both into the order
    // of their indices.
    std::ranges::sort(taken);
    return taken;
}

}  // namespace quv::picking
