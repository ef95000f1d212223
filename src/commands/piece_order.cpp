#include "commands/piece_order.h"

#include <algorithm>
#include <map>
#include <set>

#include "base/numbers.h"
#include "base/tasks.h"
#include "display/hatch/hatch.h"
#include "display/tess/tess.h"
#include "model/geometry/spatial_order.h"

namespace quv::commands {
namespace {

void move_by(Entity& entity, double way) {
    entity.dorder = saturate<std::int32_t>(entity.dorder + way);
}

/// Whether it covers the fills below it. Lines are drawn over all fills of their draw order.
bool is_fill(const Entity& entity, const StyleContext& styles) {
    const Hatch* hatch = entity.hatch();
    return hatch ? !hatch::has_lines(*hatch) || hatch->bg : tess::fills_area(entity, styles);
}

std::vector<BBox> boxes_of(const Document& document, const StyleContext& styles,
                           const Picks& objects) {
    std::vector<BBox> boxes(objects.size());
    const auto measure = [&](std::size_t i) {
        boxes[i] = tess::bounds(*document.entity(objects[i]), styles);
    };
    tasks::for_each_index(objects.size(), measure, 1024);
    return boxes;
}

/// The fills of one draw order, in the order in which they cover one another. The pieces of a whole
/// come last in the drawing, and some of them had lain among the fills below it. So it sinks with
/// its pieces below the fills that lay on it, and what it lay on sinks below these.
class Sinking {
  public:
    void add_fill(EntityIndex index, const BBox& box) { items_[index].box = box; }
    /// `steps` is how far its lowest piece lies below it.
    void add_whole(EntityIndex index, const BBox& box, double steps) {
        items_[index] = {box, 0, steps, true};
    }

    void settle() {
        std::vector<BBox> boxes;
        std::vector<EntityIndex> indices;
        std::set<EntityIndex> waiting;
        for (const auto& [index, item] : items_) {
            boxes.push_back(item.box);
            indices.push_back(index);
            if (item.is_whole) waiting.insert(index);
        }
        const BoxIndex places = index_over(boxes);
        while (!waiting.empty()) {  // the uppermost first
            const EntityIndex index = *waiting.rbegin();
            waiting.erase(index);
            Item& item = items_[index];
            const auto each_overlapping = [&](const auto& use) {
                places.query(item.box, [&](std::uint32_t k) {
                    const BBox common = boxes[k].common(item.box);
                    if (common.width() > 0 && common.height() > 0) use(indices[k]);
                    return true;
                });
            };
            each_overlapping([&](EntityIndex other) {
                const Item& upper = items_[other];
                if (other > index && item.is_whole && !upper.is_whole)
                    item.depth = std::max(item.depth, upper.depth + 1);
            });
            const double bottom = item.depth + item.steps;
            deepest_ = std::max(deepest_, bottom);
            each_overlapping([&](EntityIndex other) {
                Item& lower = items_[other];
                const double least = bottom + (lower.is_whole && !item.is_whole);
                if (other >= index || lower.depth >= least) return;
                lower.depth = least;
                waiting.insert(other);
            });
            if (bottom > 0) sunk_.push_back(item.box);
        }
    }
    double depth(EntityIndex index) const {
        const auto found = items_.find(index);
        return found == items_.end() ? 0 : found->second.depth;
    }
    double deepest() const { return deepest_; }
    /// Whether something of that has come to lie where a lower object is.
    bool reaches(const BBox& lower) const {
        return std::ranges::any_of(sunk_, [&](const BBox& box) { return box.meets(lower); });
    }

  private:
    struct Item {
        BBox box;
        double depth = 0, steps = 0;
        bool is_whole = false;
    };
    std::map<EntityIndex, Item> items_;
    std::vector<BBox> sunk_;
    double deepest_ = 0;
};

class PieceOrder {
  public:
    PieceOrder(EditContext& edit, const StyleContext& styles, std::vector<Entity>& pieces,
               const std::vector<Whole>& wholes)
        : edit_(edit), styles_(styles), pieces_(pieces), wholes_(wholes) {}

    void keep() {
        for_each_whole([&](const Whole& whole, std::span<const Entity> pieces) {
            BBox box;
            double steps = 0;
            for (const Entity& piece : pieces) {
                if (lies_free(piece, whole)) continue;
                box.add(tess::bounds(piece, styles_));
                steps = std::max(steps, double(whole.order) - piece.dorder);
            }
            if (box.valid()) sinking_[whole.order].add_whole(whole.index, box, steps);
        });
        if (sinking_.empty()) return;
        const Document& document = edit_.document();
        const Picks fills = document.indices_matching([&](const Entity& entity) {
            return sinking_.contains(entity.dorder) && is_fill(entity, styles_);
        });
        const std::vector<BBox> boxes = boxes_of(document, styles_, fills);
        for (std::size_t i = 0; i < fills.size(); ++i)
            sinking_[document.entity(fills[i])->dorder].add_fill(fills[i], boxes[i]);
        for (auto& [order, sinking] : sinking_) sinking.settle();
        find_room();

        for_each_whole([&](const Whole& whole, std::span<Entity> pieces) {
            const double way = room_above(whole.order) + sinking_[whole.order].depth(whole.index);
            for (Entity& piece : pieces)
                move_by(piece, lies_free(piece, whole) ? -room_above(whole.order) : -way);
        });
        std::map<EntityIndex, double> ways;
        for (const EntityIndex index : fills) {
            const double depth = sinking_[document.entity(index)->dorder].depth(index);
            if (depth > 0) ways[index] = depth;
        }
        const auto way = [&](EntityIndex index, std::int32_t order) {
            const auto sunk = ways.find(index);
            return room_above(order) + (sunk == ways.end() ? 0 : sunk->second);
        };
        std::map<double, Picks> moving;
        for (const EntityIndex index : document.indices_matching([&](const Entity& entity) {
                 return room_above(entity.dorder) > 0 || sinking_.contains(entity.dorder);
             })) {
            const double down = way(index, document.entity(index)->dorder);
            if (down > 0) moving[down].push_back(index);
        }
        for (const auto& [down, indices] : moving) {
            edit_.change_entities(indices,
                                  [&, down = down](Entity& entity) { move_by(entity, -down); });
        }
    }

  private:
    void for_each_whole(const auto& use) {
        std::size_t first = 0;
        for (const Whole& whole : wholes_) {
            use(whole, std::span(pieces_).subspan(first, whole.end - first));
            first = whole.end;
        }
    }
    /// Lines of the uppermost pieces go on lying on all fills.
    bool lies_free(const Entity& piece, const Whole& whole) const {
        return piece.dorder == whole.order && !is_fill(piece, styles_);
    }
    /// Lower draw orders go down only where one of their objects is in the way.
    void find_room() {
        const Document& document = edit_.document();
        for (const auto& [order, sinking] : sinking_) {
            const double lowest = order - sinking.deepest();
            const Picks lower = document.indices_matching([&, order = order](const Entity& entity) {
                return entity.dorder < order && entity.dorder >= lowest;
            });
            const std::vector<BBox> boxes = boxes_of(document, styles_, lower);
            const auto is_in_the_way = [&](const BBox& box) { return sinking.reaches(box); };
            if (std::ranges::any_of(boxes, is_in_the_way)) room_[order] = sinking.deepest();
        }
    }
    double room_above(std::int32_t order) const {
        double room = 0;
        for (auto it = room_.upper_bound(order); it != room_.end(); ++it) room += it->second;
        return room;
    }

    EditContext& edit_;
    const StyleContext& styles_;
    std::vector<Entity>& pieces_;
    const std::vector<Whole>& wholes_;
    std::map<std::int32_t, Sinking> sinking_;  // by draw order
    std::map<std::int32_t, double> room_;      // below these
};

/// The lowest fill of some objects on which others lie that are no higher than `highest`.
std::optional<Whole> ground_of_others(const Document& document, const StyleContext& styles,
                                      const Picks& objects, std::int32_t highest) {
    // What lies lower than others in a block lies among the fills, with all its lines.
    const auto fills = [&](EntityIndex index) {
        const Entity& entity = *document.entity(index);
        return entity.dorder < highest ? tess::fills_area(entity, styles) : is_fill(entity, styles);
    };
    if (std::ranges::none_of(objects, fills)) return {};
    const std::set<EntityIndex> own(objects.begin(), objects.end());
    const Picks others = document.indices_matching([&](const Entity& entity) {
        return entity.dorder <= highest && tess::fills_area(entity, styles);
    });
    const std::vector<BBox> boxes = boxes_of(document, styles, others);
    const BoxIndex places = index_over(boxes);
    const auto height = [&](EntityIndex index) {
        return std::pair(document.entity(index)->dorder, index);
    };
    std::optional<Whole> lowest;
    for (const EntityIndex index : own) {
        const Entity* fill = document.entity(index);
        if (!fill || !fills(index)) continue;
        if (lowest && height(index) > std::pair(lowest->order, lowest->index)) continue;
        const BBox box = tess::bounds(*fill, styles);
        const auto lies_elsewhere = [&](std::uint32_t k) {
            return own.contains(others[k]) || height(others[k]) < height(index) ||
                   !box.contains(boxes[k]);
        };
        if (!places.query(box, lies_elsewhere)) lowest = {index, fill->dorder, 1};
    }
    return lowest;
}

}  // namespace

void keep_order(EditContext& edit, const StyleContext& styles, std::vector<Entity>& pieces,
                const std::vector<Whole>& wholes) {
    PieceOrder(edit, styles, pieces, wholes).keep();
}

void replace_by_reference(EditContext& edit, const StyleContext& styles, const Picks& objects,
                          Insert insert) {
    const Document& document = edit.document();
    const auto order_of = [&](EntityIndex index) { return document.entity(index)->dorder; };
    const std::int32_t highest = order_of(std::ranges::max(objects, {}, order_of));
    const auto ground = ground_of_others(document, styles, objects, highest);
    edit.erase_entities(objects);
    std::vector<Entity> reference{edit.new_entity(std::move(insert))};
    reference[0].dorder = ground ? ground->order : highest;
    if (ground) keep_order(edit, styles, reference, {*ground});
    edit.add_entities(std::move(reference));
}

}  // namespace quv::commands
