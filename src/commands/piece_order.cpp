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

/// Where draw orders go so that there is room for those of pieces.
class NewOrders {
  public:
    /// Pieces that hide one another have several, from that of the whole upwards.
    void make_room_above(std::int32_t order, double room) {
        above_[order] = std::max(above_[order], room);
    }
    /// Then those of the same draw order that lay on this object rise above its pieces.
    void raise_others(std::int32_t order, EntityIndex index) {
        raised_[order] = std::max(raised_[order], index);
    }
    /// Fills of one draw order cover one another as they follow in the drawing, and pieces
    /// come last there. So those up to this object get a draw order below the others.
    void make_room_below(std::int32_t order, EntityIndex last) {
        below_[order].last = std::max(below_[order].last, last);
    }
    /// To be called once, when room is made for all pieces.
    void add_up() {
        double total = 0;
        for (auto& [order, room] : above_) room = total += room;
        total = 0;
        for (auto it = below_.rbegin(); it != below_.rend(); ++it) it->second.room = ++total;
    }

    bool any() const { return !above_.empty() || !below_.empty(); }

    double way(std::int32_t order, bool rises = false) const {
        const auto not_lower = rises ? above_.upper_bound(order) : above_.lower_bound(order);
        const auto higher = below_.upper_bound(order);
        return (not_lower == above_.begin() ? 0 : std::prev(not_lower)->second) -
               (higher == below_.end() ? 0 : higher->second.room);
    }
    bool raises(std::int32_t order, EntityIndex index, bool is_fill) const {
        const auto found = raised_.find(order);
        return found != raised_.end() && lies_on(found->second, index, is_fill);
    }
    /// Of two objects with one draw order. Lines lie on all fills.
    static bool lies_on(EntityIndex lower, EntityIndex upper, bool is_fill) {
        return !is_fill || upper > lower;
    }
    bool lowers_fill(std::int32_t order, EntityIndex index) const {
        const auto found = below_.find(order);
        return found != below_.end() && index <= found->second.last;
    }

  private:
    struct Below {
        EntityIndex last = 0;
        double room = 0;
    };
    std::map<std::int32_t, double> above_;
    std::map<std::int32_t, EntityIndex> raised_;
    std::map<std::int32_t, Below> below_;
};

void move_by(Entity& entity, double way) {
    entity.dorder = saturate<std::int32_t>(entity.dorder + way);
}

/// Whether it covers the fills below it. Lines are drawn over all fills of their draw order.
bool is_fill(const Entity& entity, const StyleContext& styles) {
    const Hatch* hatch = entity.hatch();
    return hatch ? !hatch::has_lines(*hatch) || hatch->bg : tess::fills_area(entity, styles);
}

class PieceOrder {
  public:
    PieceOrder(EditContext& edit, std::vector<Entity>& pieces, const std::vector<Whole>& wholes)
        : edit_(edit),
          styles_(StyleContext::from_document(edit.document(), &cache_)),
          pieces_(pieces),
          wholes_(wholes) {}

    void keep() {
        find_covers();
        find_fills();
        if (!orders_.any()) return;
        orders_.add_up();
        for_each_piece([&](Entity& piece, const Whole& whole) {
            const bool lower = fills_at(whole, piece) && lowers(whole.order, whole.index);
            move_by(piece, orders_.way(whole.order) - lower);
        });
        const Document& document = edit_.document();
        std::erase_if(fills_, [&](EntityIndex index) {
            return !lowers(document.entity(index)->dorder, index);
        });
        Picks moving = document.indices_matching([&](const Entity& entity) {
            return orders_.way(entity.dorder) != 0 || orders_.way(entity.dorder, true) != 0;
        });
        const auto rising = std::ranges::stable_partition(moving, [&](EntityIndex index) {
            return !orders_.raises(document.entity(index)->dorder, index, is_fill(index));
        });
        const Picks raised(rising.begin(), rising.end());
        moving.erase(rising.begin(), rising.end());
        edit_.change_entities(moving,
                              [&](Entity& entity) { move_by(entity, orders_.way(entity.dorder)); });
        edit_.change_entities(
            raised, [&](Entity& entity) { move_by(entity, orders_.way(entity.dorder, true)); });
        edit_.change_entities(fills_, [](Entity& entity) { move_by(entity, -1); });
    }

  private:
    void for_each_whole(const auto& use) {
        std::size_t first = 0;
        for (const Whole& whole : wholes_) {
            use(whole, std::span(pieces_).subspan(first, whole.end - first));
            first = whole.end;
        }
    }
    void for_each_piece(const auto& use) {
        for_each_whole([&](const Whole& whole, std::span<Entity> pieces) {
            for (Entity& piece : pieces) use(piece, whole);
        });
    }
    bool is_fill(EntityIndex index) const {
        return commands::is_fill(*edit_.document().entity(index), styles_);
    }
    bool lowers(std::int32_t order, EntityIndex index) const {
        return orders_.lowers_fill(order, index);
    }
    bool fills_at(const Whole& whole, const Entity& piece) const {
        return piece.dorder == whole.order && commands::is_fill(piece, styles_);
    }

    /// Only what lies on an object is in the way of its pieces.
    void find_covers() {
        std::vector<double> room;
        for_each_whole([&](const Whole& whole, std::span<const Entity> pieces) {
            const Entity& highest = std::ranges::max(pieces, {}, &Entity::dorder);
            room.push_back(static_cast<double>(highest.dorder) - whole.order);
        });
        if (std::ranges::all_of(room, [](double more) { return more <= 0; })) return;

        const Document& document = edit_.document();
        const std::int32_t lowest = std::ranges::min(wholes_, {}, &Whole::order).order;
        const Picks others = document.indices_matching(
            [&](const Entity& entity) { return entity.dorder >= lowest; });
        std::vector<BBox> boxes(others.size());
        const auto measure = [&](std::size_t i) {
            boxes[i] = tess::bounds(*document.entity(others[i]), styles_);
        };
        tasks::for_each_index(others.size(), measure, 1024);
        std::vector<std::int32_t> orders;  // of the wholes, too
        for (const EntityIndex index : others) orders.push_back(document.entity(index)->dorder);
        for_each_whole([&](const Whole& whole, std::span<const Entity> pieces) {
            orders.push_back(whole.order);
            BBox& box = boxes.emplace_back();
            for (const Entity& piece : pieces) box.add(tess::bounds(piece, styles_));
        });

        const BoxIndex places = index_over(boxes);
        for (std::size_t i = 0; i < wholes_.size(); ++i) {
            if (room[i] <= 0) continue;
            const auto& [whole, order, end] = wholes_[i];
            bool lies_higher = false, lies_beside = false;
            places.query(boxes[others.size() + i], [&](std::uint32_t k) {
                lies_higher |= orders[k] > order && orders[k] <= order + room[i];
                if (orders[k] == order && k < others.size())
                    lies_beside |= NewOrders::lies_on(whole, others[k], is_fill(others[k]));
                return true;
            });
            if (lies_beside) {
                orders_.make_room_above(order, room[i] + 1);
                orders_.raise_others(order, whole);
            } else if (lies_higher) {
                orders_.make_room_above(order, room[i]);
            }
        }
    }
    /// Those that other fills lie on.
    void find_fills() {
        std::map<EntityIndex, std::pair<std::int32_t, BBox>> filled;
        std::set<std::int32_t> orders;
        for_each_piece([&](const Entity& piece, const Whole& whole) {
            if (!fills_at(whole, piece)) return;
            filled[whole.index].first = whole.order;
            filled[whole.index].second.add(tess::bounds(piece, styles_));
            orders.insert(whole.order);
        });
        if (filled.empty()) return;
        const Document& document = edit_.document();
        fills_ = document.indices_matching([&](const Entity& entity) {
            return orders.contains(entity.dorder) && commands::is_fill(entity, styles_);
        });
        std::vector<BBox> boxes;
        for (const EntityIndex index : fills_) {
            boxes.push_back(tess::bounds(*document.entity(index), styles_));
        }
        const BoxIndex places = index_over(boxes);
        for (const auto& [index, whole] : filled) {
            const auto& [order, box] = whole;
            const auto lies_elsewhere = [&, index = index, order = order](std::uint32_t k) {
                return fills_[k] < index || document.entity(fills_[k])->dorder != order;
            };
            if (!places.query(box, lies_elsewhere)) orders_.make_room_below(order, index);
        }
    }

    EditContext& edit_;
    TessCache cache_;
    StyleContext styles_;
    std::vector<Entity>& pieces_;
    const std::vector<Whole>& wholes_;
    std::vector<EntityIndex> fills_;  // that stay, in the same draw orders
    NewOrders orders_;
};

/// The lowest fill of some objects on which others lie that are no higher than `highest`.
std::optional<Whole> ground_of_others(const Document& document, const Picks& objects,
                                      std::int32_t highest) {
    TessCache cache;
    const StyleContext styles = StyleContext::from_document(document, &cache);
    const auto fills = [&](EntityIndex index) { return is_fill(*document.entity(index), styles); };
    if (std::ranges::none_of(objects, fills)) return {};
    const std::set<EntityIndex> own(objects.begin(), objects.end());
    const Picks others = document.indices_matching([&](const Entity& entity) {
        return entity.dorder <= highest && tess::fills_area(entity, styles);
    });
    std::vector<BBox> boxes;
    for (const EntityIndex index : others) {
        boxes.push_back(tess::bounds(*document.entity(index), styles));
    }
    const BoxIndex places = index_over(boxes);
    const auto height = [&](EntityIndex index) {
        return std::pair(document.entity(index)->dorder, index);
    };
    std::optional<Whole> lowest;
    for (const EntityIndex index : own) {
        const Entity* fill = document.entity(index);
        if (!fill || !is_fill(*fill, styles)) continue;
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

void keep_order(EditContext& edit, std::vector<Entity>& pieces, const std::vector<Whole>& wholes) {
    PieceOrder(edit, pieces, wholes).keep();
}

void replace_by_reference(EditContext& edit, const Picks& objects, Insert insert) {
    const Document& document = edit.document();
    const auto order_of = [&](EntityIndex index) { return document.entity(index)->dorder; };
    const std::int32_t highest = order_of(std::ranges::max(objects, {}, order_of));
    const auto ground = ground_of_others(document, objects, highest);
    edit.erase_entities(objects);
    std::vector<Entity> reference{edit.new_entity(std::move(insert))};
    reference[0].dorder = ground ? ground->order : highest;
    if (ground) keep_order(edit, reference, {*ground});
    edit.add_entities(std::move(reference));
}

}  // namespace quv::commands
