#include "display/tess/depths.h"

#include <algorithm>
#include <numeric>

#include "base/tasks.h"
#include "display/hatch/hatch.h"
#include "display/tess/block.h"
#include "model/geometry/overlapping_boxes.h"
#include "model/geometry/spatial_order.h"

// Calculates the depths of the objects in a block. depths.h explains what a depth is.
//
// The steps:
// 1. Sort the objects from top to bottom, by their draw order.
// 2. For each object, find the objects that lie on it. They come earlier in this list, and their
//    boxes meet the box of the object.
// 3. Go through the draw orders, from the highest to the lowest. In each draw order, begin with the
//    lines and texts. A line must be painted before the objects of higher draw orders that lie on
//    it. So its depth is the greatest depth of these objects, plus 1.
// 4. Then come the areas of the same draw order. An area can have the same depth as a line that
//    lies on it, because areas are painted before lines.
//
// An example: four objects that lie on one another. They are painted from the bottom to the top.
//
//             draw order   depth
//    fill D   3            0
//    line C   2            1, since the fill D lies on it
//    fill B   1            1, like the line C, which is painted after it
//    line A   0            2, since the fill B lies on it
namespace quv::tess {
namespace {

/// Calculates how early each object of a block is painted, which is its depth. Goes from the
/// highest draw order to the lowest.
class DepthFinder {
  public:
    DepthFinder(std::span<const DepthObject> objects, std::span<const BBox> boxes, bool apart)
        : objects_(objects),
          boxes_(boxes),
          apart_(apart),
          has_inner_depths_(std::ranges::any_of(
              objects, [](const auto& one) { return one.max_inner_depth > 0; })),
          depths_(objects.size()),
          from_above_(objects.size()) {
        std::iota(from_above_.rbegin(), from_above_.rend(), 0);
        std::ranges::stable_sort(from_above_, std::greater<>(),
                                 [&](std::uint32_t i) { return objects_[i].order; });
    }

    std::vector<Depth> find() {
        const std::int32_t lowest = objects_[from_above_.back()].order;
        if (lowest == objects_[from_above_.front()].order && !has_inner_depths_ && !apart_)
            return {};
        has_orders_ = lowest < objects_[from_above_.front()].order;
        std::vector<std::uint32_t> covers;
        for (const std::uint32_t i : from_above_) {
            const DepthObject& object = objects_[i];
            if (object.order > lowest || (object.areas && (apart_ || has_inner_depths_)) ||
                (object.texts && has_orders_))
                covers.push_back(i);
        }
        covers.resize(order_by_place(covers, boxes_));
        BoxIndex index;
        index.load(boxes_, covers);
        const auto lies_below = [this](std::uint32_t lower, std::uint32_t upper) {
            return is_covered(lower, upper);
        };
        const OverlappingBoxes above(from_above_, index, boxes_, lies_below);
        for (std::size_t first = 0, last = 0; first < from_above_.size(); first = last) {
            const std::int32_t order = objects_[from_above_[first]].order;
            while (last < from_above_.size() && objects_[from_above_[last]].order == order) ++last;
            find_line_depths(above, first, last);
            find_area_depths(above, first, last);
        }
        const bool is_flat = std::ranges::all_of(depths_, [](Depth d) { return d == Depth(); });
        return is_flat ? std::vector<Depth>() : std::move(depths_);
    }

  private:
    /// Whether the object `lower` must be painted before the object `upper`, provided that the two
    /// overlap. The caller tests whether they do.
    bool is_covered(std::uint32_t lower, std::uint32_t upper) const {
        const DepthObject &below = objects_[lower], &above = objects_[upper];
        if (below.order != above.order) return below.order < above.order;
        if (has_orders_ && below.lines && above.texts) return !above.lines || !below.texts;
        return lower < upper && below.areas && above.areas &&
               (apart_ || above.max_inner_depth > 0) && !(below.only_arrows && above.only_arrows);
    }

    /// Calculates the depths of the lines and texts that belong to objects with one draw order.
    /// These objects are at `first` to `last` in `from_above_`. Lines and texts below other objects
    /// get greater depths, so that they are painted earlier.
    void find_line_depths(const auto& above, std::size_t first, std::size_t last) {
        const auto find_depth = [&](std::size_t k, bool lines, bool texts) {
            const std::uint32_t i = from_above_[first + k];
            if (objects_[i].lines != lines || objects_[i].texts != texts) return;
            std::uint32_t depth = 0;
            const bool is_known = above.visit(first + k, [&](std::uint32_t upper) {
                const DepthObject& other = objects_[upper];
                if (other.order > objects_[i].order) {
                    depth = std::max(depth, other.bottom(depths_[upper]) + 1);
                } else if (lines && other.texts) {
                    depth = std::max(depth, depths_[upper].lines);
                }
                return depth <= deepest_;
            });
            depths_[i].lines = is_known ? depth : deepest_ + 1;
        };
        if (!has_orders_) return;
        constexpr std::pair<bool, bool> kinds[]{{false, true}, {true, true}, {true, false}};
        for (const std::pair<bool, bool>& kind : kinds) {
            tasks::for_each_index(
                last - first, [&](std::size_t k) { find_depth(k, kind.first, kind.second); }, 1024);
        }
    }

    /// Calculates the depths of the areas that belong to objects with one draw order. These objects
    /// are at `first` to `last` in `from_above_`. Areas below other objects get greater depths, so
    /// that they are painted earlier.
    void find_area_depths(const auto& above, std::size_t first, std::size_t last) {
        std::uint32_t lines = 0;
        for (std::size_t k = first; k < last; ++k)
            lines = std::max(lines, depths_[from_above_[k]].lines);
        deepest_ = std::max(deepest_, lines);
        for (std::size_t k = first; k < last; ++k) {
            const std::uint32_t i = from_above_[k];
            const DepthObject& object = objects_[i];
            if (!object.areas) continue;
            std::uint32_t depth = lines;
            const bool is_known = above.visit(k, [&](std::uint32_t upper) {
                const std::uint32_t bottom = objects_[upper].bottom(depths_[upper]);
                depth = std::max(depth, bottom + (apart_ && objects_[upper].areas));
                return depth < Depth::most_apart;
            });
            depths_[i].areas = is_known && depth < Depth::most_apart ? depth : next_by_order(i);
            deepest_ = std::max(deepest_, object.bottom(depths_[i]));
        }
    }

    /// Returns the depth of an area that lies below 256 or more other areas. Up to 1024 such areas
    /// get the same depth, and are painted one by one in their order in the block.
    std::uint32_t next_by_order(std::uint32_t i) {
        constexpr std::uint32_t most_in_step = 1024;
        const bool is_alike =
            depths_[i].lines == lines_by_order_ && objects_[i].max_inner_depth == 0;
        if (!is_alike || in_step_ == most_in_step || by_order_ < deepest_) {
            by_order_ = deepest_ + 1;
            lines_by_order_ = depths_[i].lines;
            in_step_ = 0;
        }
        ++in_step_;
        return by_order_;
    }

    std::span<const DepthObject> objects_;
    std::span<const BBox> boxes_;
    bool apart_, has_inner_depths_, has_orders_ = false;
    std::vector<Depth> depths_;
    std::vector<std::uint32_t> from_above_;
    std::uint32_t deepest_ = 0;  // greatest depth found so far
    // `next_by_order` gives several areas the same depth, `by_order_`. `in_step_` is the number of
    // these areas so far. `lines_by_order_` is the depth of the lines of their objects.
    std::uint32_t by_order_ = 0, lines_by_order_ = 0, in_step_ = 0;
};

}  // namespace

DepthInput::DepthInput(const Block& block, const StyleContext& inside, const Shown& shown)
    : objects(block.entities.size()), boxes(block.entities.size()) {
    const auto look_at = [&](std::size_t i) {
        const Entity& entity = block.entities[i];
        const BlockFacts* inner = shown(entity);
        const Hatch* hatch = entity.hatch();
        const bool fills = fills_area(entity, inner), arrows = has_arrows(entity, inner);
        objects[i] = {.order = entity.dorder,
                      .areas = fills || arrows,
                      .lines = hatch
                                   ? hatch::has_lines(*hatch)
                                   : inner || entity.as<Wipeout>() || !(fills || entity.as<Text>()),
                      .texts = inner ? inner->has_texts : carries_text(entity.kind()),
                      .only_arrows = !fills,
                      .max_inner_depth = inner ? inner->max_depth : 0};
        const Insert* insert = entity.as<Insert>();
        boxes[i] = reach(entity, inner, inside,
                         insert ? reference_box(*insert, inner) : bounds(entity, inside));
    };
    tasks::for_each_index(objects.size(), look_at, 256);
}

std::uint32_t DepthInput::max_depth(std::span<const Depth> depths) const {
    std::uint32_t deepest = 0;
    for (std::size_t i = 0; i < objects.size(); ++i) {
        const Depth own = depths.empty() ? Depth() : depths[i];
        deepest = std::max({deepest, objects[i].bottom(own), own.lines});
    }
    return deepest;
}

std::vector<Depth> depths_of(std::span<const DepthObject> objects, std::span<const BBox> boxes,
                             bool apart) {
    return objects.empty() ? std::vector<Depth>() : DepthFinder(objects, boxes, apart).find();
}

}  // namespace quv::tess
