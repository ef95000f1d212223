/*
 * Sorts items along a Z-order curve by giving each a 64-bit key and sorting the keys. A grid is
 * first fitted to a sample of the box centers, then turns each center into a key. Items with
 * invalid boxes get the largest key, so they gather at the end, where the index cuts them off.
 */
#include "model/geometry/spatial_order.h"

#include <algorithm>
#include <array>
#include <numeric>

#include "base/numbers.h"
#include "base/tasks.h"
#include "model/geometry/raw_vector.h"

namespace quv {
namespace {

/// Spreads the bits of a number to the even positions: binary 111 becomes 10101.
constexpr std::uint64_t spread(std::uint64_t x) {
    // Each step splits groups of bits in half and moves the upper halves up: first 16 bits, then
    // 8, down to 1. The input must be below 2³², or its higher bits would mix with the moved ones.
    x = (x | x << 16) & 0x0000FFFF0000FFFF;
    x = (x | x << 8) & 0x00FF00FF00FF00FF;
    x = (x | x << 4) & 0x0F0F0F0F0F0F0F0F;
    x = (x | x << 2) & 0x3333333333333333;
    return (x | x << 1) & 0x5555555555555555;
}

/// The cells through which the Z-order curve runs: 2³¹ in each direction. They cover the part of
/// the drawing where nearly all objects are. If they covered everything, a single stray object far
/// away could push all others into one cell.
class Grid {
  public:
    Grid(const std::vector<std::uint32_t>& items, std::span<const BBox> boxes) {
        std::vector<double> xs, ys;
        const std::size_t step = std::max<std::size_t>(items.size() / 1024, 1);
        for (std::size_t i = 0; i < items.size(); i += step) {
            const BBox& box = boxes[items[i]];
            if (!box.valid() || !finite(box.center())) continue;
            xs.push_back(box.center().x);
            ys.push_back(box.center().y);
        }
        if (xs.empty()) return;
        fit(xs, origin_.x, scale_.x);
        fit(ys, origin_.y, scale_.y);
    }

    std::uint64_t key(const BBox& box) const {
        const P u = box.center() - origin_;
        // The bits of x take the even positions and those of y the odd ones: cell (3, 1) gives 5 |
        // 2 = 7.
        return spread(saturate_cell(u.x * scale_.x)) | spread(saturate_cell(u.y * scale_.y)) << 1;
    }

  private:
    static constexpr double cells = 2147483648.0;

    static void fit(std::vector<double>& values, double& origin, double& scale) {
        std::sort(values.begin(), values.end());
        // Leaves out 2% of the sample at either end, so that strays don't stretch the grid.
        const std::size_t edge = values.size() / 50;
        const double low = values[edge], high = values[values.size() - 1 - edge];
        // The minimum avoids a division by zero if all sampled centers share a coordinate.
        const double size = std::max(high - low, 1e-9);
        // The grid is twice as wide as the sampled range, with the range in its middle: 100 to 300
        // gives a grid from 0 to 400.
        origin = low - size / 2;
        scale = cells / (2 * size);
    }
    static std::uint64_t saturate_cell(double place) {
        // The cap keeps cells below 2³¹ and thus keys below 2⁶², so no valid box gets the key
        // `nowhere`.
        return saturate<std::uint32_t>(std::min(place, cells - 1));
    }
    P origin_;
    P scale_{1, 1};
};

}  // namespace

std::size_t order_by_place(std::vector<std::uint32_t>& items, std::span<const BBox> boxes) {
    struct Place {
        std::uint64_t key;
        std::uint32_t item;
    };
    constexpr std::uint64_t nowhere = ~std::uint64_t{0};
    const Grid grid(items, boxes);
    RawVector<Place> places(items.size());
    tasks::in_pieces(items.size(), 4096, [&](std::size_t begin, std::size_t end) {
        for (std::size_t i = begin; i < end; ++i) {
            const BBox& box = boxes[items[i]];
            places[i] = {box.valid() ? grid.key(box) : nowhere, items[i]};
        }
    });
    tasks::sort(places.begin(), places.end(), [](const Place& a, const Place& b) {
        // Equal keys are ordered by item, so the result doesn't depend on how the threads share
        // the work.
        return a.key != b.key ? a.key < b.key : a.item < b.item;
    });
    tasks::in_pieces(items.size(), 4096, [&](std::size_t begin, std::size_t end) {
        for (std::size_t i = begin; i < end; ++i) items[i] = places[i].item;
    });
    const auto end = std::partition_point(places.begin(), places.end(),
                                          [](const Place& p) { return p.key != nowhere; });
    return static_cast<std::size_t>(end - places.begin());
}

BoxIndex index_over(std::span<const BBox> boxes) {
    std::vector<std::uint32_t> order(boxes.size());
    std::iota(order.begin(), order.end(), 0);
    order.resize(order_by_place(order, boxes));
    BoxIndex index;
    index.load(boxes, order);
    return index;
}

}  // namespace quv
