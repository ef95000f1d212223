#include "model/geometry/box_index.h"

#include <algorithm>
#include <array>

#include "base/tasks.h"

namespace quv {
namespace {

constexpr std::uint32_t no_node = ~0u;

}  // namespace

BoxIndex::Sides BoxIndex::united(const Node& node) {
    Sides all = node.sides[0];
    for (std::uint32_t i = 1; i < node.count; ++i) {
        const Sides& s = node.sides[i];
        all = {std::min(all.x1, s.x1), std::min(all.y1, s.y1), std::max(all.x2, s.x2),
               std::max(all.y2, s.y2)};
    }
    return all;
}

BBox BoxIndex::extents() const {
    if (size_ == 0) return {};
    const Sides all = united(nodes_[root_]);
    return {{all.x1, all.y1}, {all.x2, all.y2}};
}

void BoxIndex::load(std::span<const BBox> boxes, std::span<const std::uint32_t> order,
                    std::span<const std::uint32_t> names) {
    free_.clear();
    nodes_.clear();
    root_ = 0;
    size_ = order.size();
    if (size_ == 0) return;
    // Builds the tree level by level from the leaves. Each node gets 16 neighbouring entries.
    std::size_t total = 0;
    for (std::size_t n = size_; n > 1 || total == 0;) {
        n = (n + fan - 1) / fan;
        total += n;
    }
    nodes_.reserve(total + total / 2 + 64);  // room for later entries; unused pages take no memory
    nodes_.resize(total);

    std::size_t first = 0;  // first node of the level that is being built
    std::size_t below = 0;  // first node of the level below
    std::size_t entries = size_;
    for (std::uint32_t level = 0;; ++level) {
        const std::size_t count = (entries + fan - 1) / fan;
        tasks::in_pieces(count, 256, [&](std::size_t begin, std::size_t end) {
            for (std::size_t n = begin; n < end; ++n) {
                Node& node = nodes_[first + n];
                node.level = level;
                node.count =
                    static_cast<std::uint32_t>(std::min<std::size_t>(fan, entries - n * fan));
                for (std::uint32_t i = 0; i < node.count; ++i) {
                    const std::size_t entry = n * fan + i;
                    if (level == 0) {
                        node.refs[i] = names.empty() ? order[entry] : names[order[entry]];
                        node.sides[i] = sides_of(boxes[order[entry]]);
                    } else {
                        node.refs[i] = static_cast<NodeId>(below + entry);
                        node.sides[i] = united(nodes_[below + entry]);
                    }
                }
            }
        });
        if (count == 1) break;
        below = first;
        first += count;
        entries = count;
    }
    root_ = static_cast<NodeId>(first);
}

BoxIndex::NodeId BoxIndex::new_node(std::uint32_t level) {
    NodeId id;
    if (free_.empty()) {
        id = static_cast<NodeId>(nodes_.size());
        nodes_.resize(nodes_.size() + 1);
    } else {
        id = free_.back();
        free_.pop_back();
    }
    nodes_[id].count = 0;
    nodes_[id].level = level;
    return id;
}

void BoxIndex::insert(const BBox& box, std::uint32_t item) {
    if (nodes_.empty()) root_ = new_node(0);
    const Sides sides = sides_of(box);
    const NodeId sibling = insert_below(root_, sides, item);
    ++size_;
    if (sibling == no_node) return;
    const NodeId old_root = root_;
    root_ = new_node(nodes_[old_root].level + 1);
    add_entry(root_, united(nodes_[old_root]), old_root);
    add_entry(root_, united(nodes_[sibling]), sibling);
}

/// Returns the position of that entry of a node whose box has to grow least to include another box.
/// Growth is measured by half the perimeter, because the boxes of horizontal and vertical lines
/// have no area.
std::uint32_t BoxIndex::best_child(const Node& node, const Sides& s) {
    std::uint32_t best = 0;
    double best_growth = std::numeric_limits<double>::infinity();
    double best_size = best_growth;
    for (std::uint32_t i = 0; i < node.count; ++i) {
        const Sides& c = node.sides[i];
        const double size = c.x2 - c.x1 + c.y2 - c.y1;
        const double grown = std::max(c.x2, s.x2) - std::min(c.x1, s.x1) + std::max(c.y2, s.y2) -
                             std::min(c.y1, s.y1);
        const double growth = grown - size;
        if (growth < best_growth || (growth == best_growth && size < best_size)) {
            best = i;
            best_growth = growth;
            best_size = size;
        }
    }
    return best;
}

/// Adds an entry to the part of the tree below a node. If the node had to be split, returns the new
/// node, which the caller adds to the tree; else returns `no_node`.
BoxIndex::NodeId BoxIndex::insert_below(NodeId id, const Sides& sides, std::uint32_t item) {
    if (nodes_[id].level == 0) return add_entry(id, sides, item);
    const std::uint32_t place = best_child(nodes_[id], sides);
    const NodeId child = nodes_[id].refs[place];
    const NodeId sibling = insert_below(child, sides, item);  // may reallocate `nodes_`
    nodes_[id].sides[place] = united(nodes_[child]);
    return sibling == no_node ? no_node : add_entry(id, united(nodes_[sibling]), sibling);
}

BoxIndex::NodeId BoxIndex::add_entry(NodeId id, const Sides& sides, std::uint32_t ref) {
    NodeId sibling = no_node;
    if (nodes_[id].count == fan) {
        sibling = split(id);
        const Sides a = united(nodes_[id]), b = united(nodes_[sibling]);
        Node both;
        both.count = 2;
        both.sides[0] = a;
        both.sides[1] = b;
        if (best_child(both, sides) == 1) id = sibling;
    }
    Node& node = nodes_[id];
    node.sides[node.count] = sides;
    node.refs[node.count++] = ref;
    return sibling;
}

/// Moves half of the entries of a full node into a new node. These are the entries that lie further
/// along the longer side of the node's box.
BoxIndex::NodeId BoxIndex::split(NodeId id) {
    const NodeId sibling = new_node(nodes_[id].level);
    Node& node = nodes_[id];
    Node& other = nodes_[sibling];
    const Node old = node;
    const Sides all = united(old);
    const bool wide = all.x2 - all.x1 > all.y2 - all.y1;
    std::array<std::pair<double, std::uint32_t>, fan> places;
    for (std::uint32_t i = 0; i < fan; ++i) {
        const Sides& s = old.sides[i];
        const double middle = wide ? s.x1 + s.x2 : s.y1 + s.y2;
        places[i] = {std::isnan(middle) ? 0 : middle, i};
    }
    std::sort(places.begin(), places.end());
    node.count = other.count = 0;
    for (std::uint32_t i = 0; i < fan; ++i) {
        Node& to = i < fan / 2 ? node : other;
        to.sides[to.count] = old.sides[places[i].second];
        to.refs[to.count++] = old.refs[places[i].second];
    }
    return sibling;
}

bool BoxIndex::remove(const BBox& box, std::uint32_t item) {
    if (size_ == 0 || !remove_below(root_, sides_of(box), item)) return false;
    --size_;
    while (nodes_[root_].level > 0 && nodes_[root_].count == 1) {
        free_.push_back(root_);
        root_ = nodes_[root_].refs[0];
    }
    if (nodes_[root_].count == 0) nodes_[root_].level = 0;
    return true;
}

bool BoxIndex::remove_below(NodeId id, const Sides& sides, std::uint32_t item) {
    Node& node = nodes_[id];
    for (std::uint32_t i = 0; i < node.count; ++i) {
        bool gone = false;
        if (node.level == 0) {
            if (node.refs[i] != item || node.sides[i] != sides) continue;
            gone = true;
        } else {
            if (!node.sides[i].holds(sides)) continue;
            const NodeId child = node.refs[i];
            if (!remove_below(child, sides, item)) continue;
            if (nodes_[child].count == 0) {
                free_.push_back(child);
                gone = true;
            } else {
                node.sides[i] = united(nodes_[child]);
            }
        }
        if (gone) {
            --node.count;
            node.sides[i] = node.sides[node.count];
            node.refs[i] = node.refs[node.count];
        }
        return true;
    }
    return false;
}

}  // namespace quv
