#include "display/search/order_on_fills.h"

#include <algorithm>

namespace quv::hatch {
namespace {

/// Returns points that are spread evenly over an area: those points of a grid of 8 by 8 that lie
/// inside. If the area is so thin that none does, returns a single point inside the area.
std::vector<P> places_in(std::span<const Loop> loops, const BBox& box) {
    constexpr int rows = 8;
    std::vector<P> places;
    for (int i = 0; i < rows * rows; ++i) {
        const P share{(i % rows + 0.5) / rows, (i / rows + 0.5) / rows};
        const P place{box.min.x + share.x * box.width(), box.min.y + share.y * box.height()};
        if (point_in_loops(loops, place)) places.push_back(place);
    }
    if (places.empty()) places.push_back(place_inside(loops));
    return places;
}

bool is_fill(const Entity& entity) {
    if (const Hatch* hatch = entity.hatch()) return fills(*hatch);
    return entity.as<Solid>() || entity.as<Donut>() || entity.as<Wipeout>();
}

bool shows_fill_at(const SearchContext& context, const Entity& entity, P place) {
    const auto is_beside = [&](const Entity& object, const StyleContext& styles) {
        return !is_fill(object) || tess::distance_to(object, styles, place, context.pixel) > 0;
    };
    return !context.blocks.visit_shown(context.scene.styles(context.document), entity,
                                       {place, place}, is_beside);
}

/// Whether an object lies inside an area and is clearly smaller. For example, this is furniture in
/// a room. It must stay visible when the room is hatched.
bool stands_inside(const BBox& box, const BBox& area) {
    constexpr double clearly_smaller = 0.8;
    return area.contains(box) &&
           box.width() * box.height() < clearly_smaller * area.width() * area.height();
}

}  // namespace

std::optional<std::int32_t> order_on_fills(const SearchContext& context,
                                           std::span<const Loop> loops) {
    const StyleContext& styles = context.scene.styles(context.document);
    BBox box;
    for (const Loop& loop : loops) box.add(box_of(loop));
    // Keeps only objects that fill areas. At each point there may be the boxes of very many lines,
    // which would take long to test.
    std::vector<EntityIndex> fills;
    context.scene.query_visible(context.document, {}, box, [&](EntityIndex index) {
        if (!stands_inside(context.scene.bounds(index), box) &&
            tess::fills_area(*context.document.entity(index), styles))
            fills.push_back(index);
        return true;
    });
    const std::vector<P> places = places_in(loops, box);
    // For each tested point that lies on fills, the draw order of the lowest and of the highest
    // fill there.
    std::vector<std::int32_t> lowest, highest;
    for (const P place : places) {
        std::vector<std::int32_t> orders;
        for (const EntityIndex index : fills) {
            const Entity& entity = *context.document.entity(index);
            if (context.scene.bounds(index).contains(place) &&
                shows_fill_at(context, entity, place))
                orders.push_back(entity.dorder);
        }
        if (orders.empty()) continue;
        const auto [low, high] = std::ranges::minmax(orders);
        lowest.push_back(low);
        highest.push_back(high);
    }
    if (2 * lowest.size() <= places.size()) return {};
    std::ranges::sort(lowest);
    std::ranges::sort(highest);
    // Returns the lowest draw order with which the new hatch lies on a fill nearly everywhere, but
    // is not hidden. "Nearly everywhere" means above the lowest fill at 90% of the tested points.
    // "Not hidden" means above all fills at 20% of the points.
    return std::max(lowest[(lowest.size() * 9 - 1) / 10], highest[(highest.size() - 1) / 5]);
}

}  // namespace quv::hatch
