/*
 * Compares a spatial index of boxes with plain loops over the same boxes. The vector `boxes` is
 * the reference: positions in it are the items of the index, so a change must be made to both in
 * step. `found` and `distances_found` ask the index, while `expected` and `expected_distances`
 * look at all boxes and skip those that are not valid. A second test checks the order that
 * `order_by_place` gives to boxes.
 */
#include "model/geometry/box_index.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <numeric>
#include <random>
#include <set>

#include "model/geometry/spatial_order.h"

namespace quv {
namespace {

using Items = std::set<std::uint32_t>;

Items found(const BoxIndex& index, const BBox& rectangle) {
    Items items;
    // A set would hide an item that is reported twice, so the result of `insert` is checked.
    index.query(rectangle, [&](std::uint32_t item) {
        EXPECT_TRUE(items.insert(item).second) << "found twice";
        return true;
    });
    return items;
}

Items expected(const std::vector<BBox>& boxes, const BBox& rectangle) {
    Items items;
    for (std::uint32_t i = 0; i < boxes.size(); ++i) {
        if (boxes[i].valid() && boxes[i].meets(rectangle)) items.insert(i);
    }
    return items;
}

// Clamping gives the point of the box nearest to `p`. For a box from (0, 0) to (2, 2) and `p` at
// (5, 1) it is (2, 1), at distance 3. The box must be valid, as `std::clamp` needs min <= max.
double distance_to(const BBox& box, P p) {
    return distance(p,
                    {std::clamp(p.x, box.min.x, box.max.x), std::clamp(p.y, box.min.y, box.max.y)});
}

/// Returns the distances of the entries in the order in which `visit_by_distance` finds them. Stops
/// after `count` entries.
std::vector<double> distances_found(const BoxIndex& index, const std::vector<BBox>& boxes, P p,
                                    std::size_t count) {
    std::vector<double> distances;
    index.visit_by_distance(p, [&](std::uint32_t item) {
        distances.push_back(distance_to(boxes[item], p));
        return distances.size() < count;
    });
    return distances;
}

std::vector<double> expected_distances(const std::vector<BBox>& boxes, P p, std::size_t count) {
    std::vector<double> distances;
    for (const BBox& box : boxes) {
        if (box.valid()) distances.push_back(distance_to(box, p));
    }
    std::ranges::sort(distances);
    distances.resize(std::min(distances.size(), count));
    return distances;
}

class Boxes {
  public:
    BBox next() {
        const P p{place_(random_), place_(random_)};
        return BBox::around(p, p + P{size_(random_), size_(random_)});
    }
    std::size_t pick(std::size_t count) { return random_() % count; }

  private:
    std::mt19937 random_{7};
    std::uniform_real_distribution<double> place_{0, 100}, size_{0, 3};
};

TEST(BoxIndex, FindsTheSameAsLookingAtEveryBoxThroughManyChanges) {
    Boxes random;
    for (const std::size_t count : {0, 1, 16, 17, 257, 3000}) {
        std::vector<BBox> boxes(count);
        for (BBox& box : boxes) box = random.next();
        std::vector<std::uint32_t> order(count);
        std::iota(order.begin(), order.end(), 0);
        ASSERT_EQ(order_by_place(order, boxes), count);
        BoxIndex index;
        index.load(boxes, order);

        for (int change = 0; change < 2000; ++change) {
            const std::size_t item = random.pick(count + 50);
            // `item` can be as high as `count` + 49. Boxes added here are empty, so removing them
            // must return false. The reference `box` must be taken after this resize, which can
            // move the vector.
            if (item >= boxes.size()) boxes.resize(item + 1);
            BBox& box = boxes[item];
            ASSERT_EQ(index.remove(box, static_cast<std::uint32_t>(item)), box.valid());
            // Must follow the removal, which needs the old box.
            box = change % 3 == 0 ? BBox{} : random.next();
            if (box.valid()) index.insert(box, static_cast<std::uint32_t>(item));
            if (change % 100 == 0) {
                const BBox window = random.next().grown(5);
                ASSERT_EQ(found(index, window), expected(boxes, window));
                ASSERT_EQ(distances_found(index, boxes, window.min, 40),
                          expected_distances(boxes, window.min, 40));
            }
        }
        for (std::uint32_t i = 0; i < boxes.size(); ++i) {
            ASSERT_EQ(index.remove(boxes[i], i), boxes[i].valid());
        }
        EXPECT_EQ(index.size(), 0u);
        EXPECT_TRUE(found(index, {{-1e9, -1e9}, {1e9, 1e9}}).empty());
    }
}

TEST(SpatialOrder, KeepsNeighboursTogetherWhateverLiesFarAway) {
    std::vector<BBox> boxes;
    for (int i = 0; i < 4096; ++i) {
        // As 37 and 64 have no common factor, each run of 64 points fills one row in scattered
        // order. Neighbours in the list are at least 27 apart, so without sorting the limit of 3
        // below would be exceeded.
        const P p{static_cast<double>(i * 37 % 64), static_cast<double>(i / 64)};
        boxes.push_back(BBox::around(p, p));
    }
    boxes.push_back(BBox::around({1e12, -1e12}, {1e12, -1e12}));
    boxes.push_back({});  // an empty box
    std::vector<std::uint32_t> order(boxes.size());
    std::iota(order.begin(), order.end(), 0);
    // The empty box has index 4097, which is also the number of valid boxes. It must not be
    // counted and must come last.
    EXPECT_EQ(order_by_place(order, boxes), boxes.size() - 1);
    EXPECT_EQ(order.back(), boxes.size() - 1);

    double way = 0;
    for (std::size_t i = 1; i < 4096; ++i) {
        const P step = boxes[order[i]].min - boxes[order[i - 1]].min;
        // Leaves out the steps to and from the far box.
        if (length(step) < 1e6) way += length(step);
    }
    EXPECT_LT(way / 4096, 3) << "the list jumps about";
}

}  // namespace
}  // namespace quv
