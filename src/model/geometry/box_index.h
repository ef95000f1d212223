#pragma once

#include <algorithm>
#include <cstdint>
#include <functional>
#include <queue>
#include <span>
#include <vector>

#include "model/geometry/raw_vector.h"
#include "model/point.h"

namespace quv {

/// An R-tree, which quickly finds the boxes that meet a rectangle. Each entry consists of a box and
/// an item, the number by which the caller knows what the box contains. The tree is loaded with all
/// entries at once, and then changed one entry at a time.
class BoxIndex {
  public:
    /// Replaces all entries. `order` lists which of the `boxes` to load, by their indices. It must
    /// be sorted so that neighbours in the drawing are close to each other in the list
    /// (`order_by_place`).
    ///
    /// `query` later returns an item for each box that it finds. The item of `boxes[i]` is the
    /// number i or, if `names` is given, `names[i]`. With `names`, several boxes can have the same
    /// item.
    void load(std::span<const BBox> boxes, std::span<const std::uint32_t> order,
              std::span<const std::uint32_t> names = {});
    void insert(const BBox& box, std::uint32_t item);
    /// Removes the entry with exactly this box and this item. Returns whether it was there.
    bool remove(const BBox& box, std::uint32_t item);
    std::size_t size() const { return size_; }
    /// Returns the box around all entries.
    BBox extents() const;

    /// Calls `visit(item)` for every entry whose box meets the rectangle, until `visit` returns
    /// false. Returns false in that case, else true.
    template <class Visit>
    bool query(const BBox& rectangle, Visit&& visit) const {
        return size_ == 0 || query_below(root_, rectangle, visit);
    }
    /// Calls `visit(item)` for every entry, from the nearest to the farthest, until `visit` returns
    /// false. The distance is that between `p` and the box of the entry.
    template <class Visit>
    void visit_by_distance(P p, Visit&& visit) const {
        std::priority_queue<Found, std::vector<Found>, std::greater<>> found;
        if (size_ > 0) found.push({0, root_, false});
        while (!found.empty()) {
            const Found nearest = found.top();
            found.pop();
            if (nearest.is_entry) {
                if (!visit(nearest.ref)) return;
                continue;
            }
            const Node& node = nodes_[nearest.ref];
            for (std::uint32_t i = 0; i < node.count; ++i)
                found.push({node.sides[i].distance_to(p), node.refs[i], node.level == 0});
        }
    }

  private:
    static constexpr std::uint32_t fan = 16;
    using NodeId = std::uint32_t;

    /// A box as plain numbers. Unlike `BBox`, it has no initial values that would have to be
    /// written for each new node.
    struct Sides {
        double x1, y1, x2, y2;
        bool meets(const BBox& r) const {
            return x1 <= r.max.x && x2 >= r.min.x && y1 <= r.max.y && y2 >= r.min.y;
        }
        bool inside(const BBox& r) const {
            return x1 >= r.min.x && x2 <= r.max.x && y1 >= r.min.y && y2 <= r.max.y;
        }
        bool holds(const Sides& s) const {
            return x1 <= s.x1 && x2 >= s.x2 && y1 <= s.y1 && y2 >= s.y2;
        }
        double distance_to(P p) const {
            return length(
                {std::max({x1 - p.x, p.x - x2, 0.0}), std::max({y1 - p.y, p.y - y2, 0.0})});
        }
        friend bool operator==(const Sides&, const Sides&) = default;
    };
    struct Node {
        Sides sides[fan];
        std::uint32_t refs[fan];  // in a leaf: the item of each box; else: the child nodes
        std::uint32_t count;
        std::uint32_t level;  // height above the leaves; 0 for a leaf
    };

    /// An entry or a node that `visit_by_distance` has found, but not visited yet.
    struct Found {
        double distance;
        std::uint32_t ref;  // if `is_entry`: the item of the entry; else: the number of the node
        bool is_entry;
        friend bool operator>(const Found& a, const Found& b) { return a.distance > b.distance; }
    };

    template <class Visit>
    bool query_below(NodeId id, const BBox& rectangle, Visit& visit) const {
        const Node& node = nodes_[id];
        for (std::uint32_t i = 0; i < node.count; ++i) {
            if (!node.sides[i].meets(rectangle)) continue;
            const bool go_on = node.level == 0 ? visit(node.refs[i])
                               : node.sides[i].inside(rectangle)
                                   ? visit_all(node.refs[i], visit)
                                   : query_below(node.refs[i], rectangle, visit);
            if (!go_on) return false;
        }
        return true;
    }
    template <class Visit>
    bool visit_all(NodeId id, Visit& visit) const {
        const Node& node = nodes_[id];
        for (std::uint32_t i = 0; i < node.count; ++i) {
            if (!(node.level == 0 ? visit(node.refs[i]) : visit_all(node.refs[i], visit))) {
                return false;
            }
        }
        return true;
    }

    static Sides sides_of(const BBox& box) { return {box.min.x, box.min.y, box.max.x, box.max.y}; }
    static Sides united(const Node& node);
    static std::uint32_t best_child(const Node& node, const Sides& sides);
    NodeId new_node(std::uint32_t level);
    NodeId insert_below(NodeId id, const Sides& sides, std::uint32_t item);
    NodeId add_entry(NodeId id, const Sides& sides, std::uint32_t ref);
    NodeId split(NodeId id);
    bool remove_below(NodeId id, const Sides& sides, std::uint32_t item);

    RawVector<Node> nodes_;
    std::vector<NodeId> free_;
    NodeId root_ = 0;
    std::size_t size_ = 0;
};

}  // namespace quv
