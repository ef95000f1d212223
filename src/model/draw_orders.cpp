/*
 * Gives moved objects consecutive new draw orders above or below the rest: the constructor
 * collects their distinct present orders, and `of` turns the position of an order among them into
 * a new one.
 */
#include "model/draw_orders.h"

#include "base/numbers.h"

namespace quv {

NewDrawOrders::NewDrawOrders(const Document& document, std::span<const EntityIndex> objects,
                             Place place, std::optional<std::int64_t> beside) {
    for (const EntityIndex index : objects) {
        const Entity* entity = document.entity(index);
        if (entity && !document.layer_of(*entity).locked) orders_.insert(entity->dorder);
    }
    const auto [lowest, highest] = document.draw_orders();
    // Behind an object at 7, the orders 2 and 5 start at 7 - 2 and become 5 and 6.
    first_ = place == Place::Front
                 ? beside.value_or(highest) + 1
                 : beside.value_or(lowest) - static_cast<std::int64_t>(orders_.size());
}

std::int32_t NewDrawOrders::of(std::int32_t order) const {
    const auto lower = std::distance(orders_.begin(), orders_.lower_bound(order));
    // At the ends of the range of `int32_t`, several objects get the same draw order.
    return saturate<std::int32_t>(static_cast<double>(first_ + lower));
}

}  // namespace quv
