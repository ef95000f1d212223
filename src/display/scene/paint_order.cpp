#include "display/scene/paint_order.h"

#include <algorithm>
#include <atomic>
#include <cstdlib>

#include "base/tasks.h"
#include "model/geometry/overlapping_boxes.h"
#include "model/geometry/spatial_order.h"

namespace quv {
namespace {

/// Whether two boxes overlap by more than a rounding error. For example, the floors of two rooms
/// with a common wall only touch, even if their corners were rounded differently.
bool overlap(const BBox& a, const BBox& b) {
    constexpr double rounding = 1e-6;
    const BBox common = a.common(b);
    return common.width() > rounding * std::min(a.width(), b.width()) &&
           common.height() > rounding * std::min(a.height(), b.height());
}

std::int64_t distance_from_0(std::int32_t order) { return std::abs(std::int64_t{order}); }

/// Returns all objects in `index` whose boxes meet the box of at least one of the given `objects`.
/// Leaves out an object `other` if `accept(object, other)` is false. The result is sorted and has
/// no duplicates.
template <class Accept>
std::vector<EntityIndex> met_by(std::span<const EntityIndex> objects, const BoxIndex& index,
                                std::span<const BBox> boxes, const Accept& accept) {
    constexpr std::size_t slice = 1024;
    std::vector<std::vector<EntityIndex>> parts((objects.size() + slice - 1) / slice);
    tasks::for_each_index(parts.size(), [&](std::size_t part) {
        for (const EntityIndex object :
             objects.subspan(part * slice, std::min(slice, objects.size() - part * slice))) {
            index.query(boxes[object], [&](EntityIndex other) {
                if (accept(object, other)) parts[part].push_back(other);
                return true;
            });
        }
    });
    std::vector<EntityIndex> met;
    for (const auto& part : parts) met.insert(met.end(), part.begin(), part.end());
    std::ranges::sort(met);
    met.erase(std::unique(met.begin(), met.end()), met.end());
    return met;
}

}  // namespace

// --- one object: its relation to others, and its place ---

bool PaintOrder::overlaps_earlier(EntityIndex upper, EntityIndex lower) const {
    return lower < upper && order_[lower] == order_[upper] &&
           (fills(lower) == Fills::Areas || fills(upper) == Fills::Areas) &&
           overlap(reach_[lower], reach_[upper]);
}

/// Whether the draw orders of two objects have the same sign, and that of `lower` is nearer to 0.
/// For example, 10 is nearer to 0 than 20, and -10 is nearer to 0 than -20.
bool PaintOrder::is_nearer(EntityIndex lower, EntityIndex upper) const {
    return (order_[lower] < 0) == (order_[upper] < 0) &&
           distance_from_0(order_[lower]) < distance_from_0(order_[upper]);
}

/// Returns the coat of an area, which tells how early the area is painted. Usually, this is
/// `highest`, a coat above those of all areas that this one covers. But where more than 256 areas
/// lie on one another, the upper ones share coats.
std::uint32_t PaintOrder::coat_above(EntityIndex slot, std::uint32_t highest) {
    if (kinds_[slot] & Parts) parts_by_order_.erase(slot);
    if (highest < PaintPlace::most_coats) return highest;
    if (kinds_[slot] & Parts) {
        parts_by_order_.insert(slot);
        return PaintPlace::most_coats + slot;
    }
    // Up to 1024 successive areas of the drawing are painted together as one group. A block
    // reference that is drawn in several chunks ends the group.
    constexpr EntityIndex run = 1024;
    const auto next = parts_by_order_.lower_bound(slot);
    const EntityIndex after_parts = next == parts_by_order_.begin() ? 0 : *std::prev(next) + 1;
    return PaintPlace::most_coats + std::max(slot / run * run, after_parts);
}

PaintPlace PaintOrder::place(EntityIndex slot) const {
    return kinds_[slot] ? place_[slot] : PaintPlace();
}

PaintPlace PaintOrder::place_above(std::int32_t order) const {
    constexpr std::uint32_t highest_coat = std::numeric_limits<std::uint32_t>::max();
    std::int32_t height = 0;
    if (const auto known = orders_.find(order); known != orders_.end()) {
        height = known->second.height;
    } else if (order != 0) {
        for (const auto& [other, known] : orders_) {
            const bool is_nearer = distance_from_0(other) < distance_from_0(order);
            if ((other < 0) == (order < 0) && is_nearer) height = std::max(height, known.height);
        }
        ++height;
    }
    return {order < 0 ? -height : height, highest_coat};
}

// --- all objects of a drawing ---

void PaintOrder::resize(std::size_t count) {
    kinds_.resize(count);
    reach_.resize(count);
    order_.resize(count);
    place_.resize(count);
}

void PaintOrder::put(EntityIndex slot, const Object& object) {
    kinds_[slot] = static_cast<std::uint8_t>(object.fills);
    if (object.order != 0) kinds_[slot] |= Ordered;
    if (object.max_inner_depth > 0) kinds_[slot] |= InnerDepths;
    if (!kinds_[slot]) return;
    if (object.has_parts) kinds_[slot] |= Parts;
    reach_[slot] = object.reach;
    order_[slot] = object.order;
    place_[slot] = {.max_inner_depth = object.max_inner_depth};
}

std::vector<EntityIndex> PaintOrder::all_of(std::uint8_t kinds) const {
    std::vector<EntityIndex> all;
    for (std::size_t slot = 0; slot < kinds_.size(); ++slot) {
        if (kinds_[slot] & kinds) all.push_back(static_cast<EntityIndex>(slot));
    }
    return all;
}

void PaintOrder::calculate_all() {
    const auto load = [&](BoxIndex& index, std::vector<EntityIndex> slots) {
        slots.resize(order_by_place(slots, reach_));
        index.load(reach_, slots);
    };
    const std::vector<EntityIndex> areas = all_of(FillsMask), ordered = all_of(Ordered);
    load(areas_, areas);
    load(ordered_, ordered);
    calculate_all_coats(areas);
    calculate_all_levels(ordered);
}

void PaintOrder::calculate_all_coats(const std::vector<EntityIndex>& areas) {
    parts_by_order_.clear();
    const auto lies_on = [this](EntityIndex upper, EntityIndex lower) {
        return overlaps_earlier(upper, lower);
    };
    const OverlappingBoxes below(areas, areas_, reach_, lies_on);
    for (std::size_t i = 0; i < areas.size(); ++i) {
        std::uint32_t highest = 0;
        const bool is_known = below.visit(i, [&](EntityIndex lower) {
            highest = std::max(highest, place_[lower].coat + 1);
            return highest < PaintPlace::most_coats;
        });
        place_[areas[i]].coat = coat_above(areas[i], is_known ? highest : PaintPlace::most_coats);
    }
}

void PaintOrder::calculate_all_levels(std::vector<EntityIndex> ordered) {
    orders_.clear();
    tasks::sort(ordered.begin(), ordered.end(), [this](EntityIndex a, EntityIndex b) {
        const std::int64_t from_a = distance_from_0(order_[a]), from_b = distance_from_0(order_[b]);
        return from_a != from_b         ? from_a < from_b
               : order_[a] != order_[b] ? order_[a] < order_[b]
                                        : a < b;
    });
    const auto lies_farther = [this](EntityIndex upper, EntityIndex lower) {
        return is_nearer(lower, upper);
    };
    const OverlappingBoxes below(ordered, ordered_, reach_, lies_farther);
    // The highest level found so far, without its sign. `highest[0]` is for negative draw orders,
    // and `highest[1]` for positive ones.
    std::int32_t highest[2]{};
    for (std::size_t first = 0, last = 0; first < ordered.size(); first = last) {
        const std::int32_t order = order_[ordered[first]];
        while (last < ordered.size() && order_[ordered[last]] == order) ++last;
        std::int32_t& highest_yet = highest[order > 0];
        std::atomic<std::int32_t> height = 0;
        const auto look_below = [&](std::size_t i) {
            std::int32_t most = height.load(std::memory_order_relaxed);
            const bool is_known = below.visit(first + i, [&](EntityIndex lower) {
                most = std::max(most, std::abs(place_[lower].level));
                return most < highest_yet;
            });
            if (!is_known) most = highest_yet;
            std::int32_t now = height.load(std::memory_order_relaxed);
            while (now < most && !height.compare_exchange_weak(now, most)) {
            }
        };
        tasks::for_each_index(last - first, look_below, 256);
        DrawOrder& own = orders_[order];
        own.height = height + 1;
        own.objects.assign(ordered.begin() + static_cast<std::ptrdiff_t>(first),
                           ordered.begin() + static_cast<std::ptrdiff_t>(last));
        highest_yet = std::max(highest_yet, own.height);
        for (const EntityIndex slot : own.objects)
            place_[slot].level = order < 0 ? -own.height : own.height;
    }
}

// --- edited objects ---

bool PaintOrder::differs(EntityIndex slot, const Object& object) const {
    if (slot >= kinds_.size()) return true;
    const std::uint8_t before = kinds_[slot];
    if (!before && object.order == 0 && object.fills == Fills::Nothing &&
        object.max_inner_depth == 0)
        return false;
    return !before || fills(slot) != object.fills || order_[slot] != object.order ||
           reach_[slot] != object.reach || place_[slot].max_inner_depth != object.max_inner_depth ||
           bool(before & Parts) != object.has_parts;
}

void PaintOrder::change(EntityIndex slot, const Object& now) {
    const std::uint8_t before = kinds_[slot];
    if (before & FillsMask) areas_.remove(reach_[slot], slot);
    if (before & Ordered) ordered_.remove(reach_[slot], slot);
    if (before & Parts) parts_by_order_.erase(slot);
    const PaintPlace place = before ? place_[slot] : PaintPlace();
    const std::int32_t order = before & Ordered ? order_[slot] : 0;
    put(slot, now);
    if (!kinds_[slot]) return;
    if (fills(slot) != Fills::Nothing) place_[slot].coat = place.coat;
    if (now.order != 0 && now.order != order) orders_[now.order].objects.push_back(slot);
    if (now.order != 0) {
        const std::int32_t height = orders_[now.order].height;
        place_[slot].level = now.order < 0 ? -height : height;
    }
    if (!now.reach.valid()) return;
    if (kinds_[slot] & FillsMask) areas_.insert(now.reach, slot);
    if (kinds_[slot] & Ordered) ordered_.insert(now.reach, slot);
}

std::vector<EntityIndex> PaintOrder::follow(std::span<const EntityIndex> slots,
                                            std::span<const Object> objects) {
    std::vector<EntityIndex> moved;
    const EntityIndex last = slots.empty() ? 0 : std::ranges::max(slots);
    if (const std::size_t known = kinds_.size(); last >= known) {
        resize(last + std::size_t{1});
        std::fill(kinds_.begin() + static_cast<std::ptrdiff_t>(known), kinds_.end(), 0);
    }
    // After a large edit, it is faster to calculate the order of all objects anew than to update it
    // for each edited object.
    if (slots.size() > 256 && slots.size() > (areas_.size() + ordered_.size()) / 64) {
        const RawVector<std::uint8_t> kinds = kinds_;
        const RawVector<PaintPlace> before = place_;
        tasks::for_each_index(
            slots.size(), [&](std::size_t i) { put(slots[i], objects[i]); }, 4096);
        calculate_all();
        for (std::size_t slot = 0; slot < kinds.size(); ++slot) {
            if (kinds_[slot] && kinds[slot] && place_[slot] != before[slot])
                moved.push_back(static_cast<EntityIndex>(slot));
        }
        return moved;
    }
    for (std::size_t i = 0; i < slots.size(); ++i) change(slots[i], objects[i]);
    calculate_levels(slots, moved);
    calculate_coats(slots, moved);
    return moved;
}

void PaintOrder::calculate_levels(std::span<const EntityIndex> changed,
                                  std::vector<EntityIndex>& moved) {
    // The objects whose levels have to be checked, grouped by draw order. Draw orders nearer to 0
    // come first, because the levels of the others depend on them.
    std::map<std::pair<std::int64_t, std::int32_t>, std::vector<EntityIndex>> waiting;
    const auto add = [&](EntityIndex slot) {
        waiting[{distance_from_0(order_[slot]), order_[slot]}].push_back(slot);
    };
    for (const EntityIndex slot : changed) {
        if (kinds_[slot] & Ordered) add(slot);
    }
    while (!waiting.empty()) {
        const std::int32_t order = waiting.begin()->first.second;
        std::vector<EntityIndex> slots = std::move(waiting.begin()->second);
        waiting.erase(waiting.begin());
        DrawOrder& own = orders_[order];
        std::int32_t height = 1;
        for (const EntityIndex lower :
             met_by(slots, ordered_, reach_,
                    [this](EntityIndex own, EntityIndex other) { return is_nearer(other, own); })) {
            height = std::max(height, std::abs(place_[lower].level) + 1);
        }
        if (height > own.height) {
            own.height = height;
            std::ranges::sort(own.objects);
            own.objects.erase(std::unique(own.objects.begin(), own.objects.end()),
                              own.objects.end());
            std::erase_if(own.objects, [&](EntityIndex slot) {
                return !(kinds_[slot] & Ordered) || order_[slot] != order;
            });
            slots = own.objects;
            for (const EntityIndex slot : slots) place_[slot].level = order < 0 ? -height : height;
            moved.insert(moved.end(), slots.begin(), slots.end());
        }
        const auto is_no_longer_below = [&](EntityIndex one, EntityIndex other) {
            return is_nearer(one, other) && std::abs(place_[other].level) <= own.height;
        };
        std::ranges::for_each(met_by(slots, ordered_, reach_, is_no_longer_below), add);
    }
}

void PaintOrder::calculate_coats(std::span<const EntityIndex> changed,
                                 std::vector<EntityIndex>& moved) {
    std::set<EntityIndex> waiting, own;
    for (const EntityIndex slot : changed) {
        if (fills(slot) != Fills::Nothing) own.insert(slot);
    }
    waiting = own;
    while (!waiting.empty()) {
        const EntityIndex slot = *waiting.begin();
        waiting.erase(waiting.begin());
        std::uint32_t highest = 0;
        areas_.query(reach_[slot], [&](EntityIndex lower) {
            if (overlaps_earlier(slot, lower)) highest = std::max(highest, place_[lower].coat + 1);
            return highest < PaintPlace::most_coats;
        });
        std::uint32_t coat = coat_above(slot, highest);
        // An area that was not edited itself may only be painted later than before, never earlier.
        // Being painted later than necessary does no harm.
        const bool is_other = !own.contains(slot);
        if (is_other && coat <= place_[slot].coat) continue;
        place_[slot].coat = coat;
        if (is_other) moved.push_back(slot);
        areas_.query(reach_[slot], [&](EntityIndex upper) {
            const std::uint32_t other = place_[upper].coat;
            const bool is_higher =
                other > coat || (other == coat && coat >= PaintPlace::most_coats);
            if (overlaps_earlier(upper, slot) && !is_higher) waiting.insert(upper);
            return true;
        });
    }
}

}  // namespace quv
