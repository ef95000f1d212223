#include <algorithm>
#include <cmath>
#include <map>

#include "app/drawings/part_changes.h"
#include "model/geometry/geom.h"
#include "model/geometry/spatial_order.h"

// What became of the objects of an attached drawing whose file was read anew. What stands where it
// stood is the same, since another file may number its objects otherwise. Of the rest, each has
// kept its number, or is near its place where others have got new numbers or it was drawn anew.
namespace quv {
namespace {

/// The same for objects that stand at the same place.
double place_of(const Entity& entity) {
    const std::vector<P> grips = geom::entity_key_points(entity.geom);
    return grips.empty() ? 0 : grips.front().x + pi * grips.front().y;
}

using Numbered = std::map<std::uint64_t, const Entity*>;

/// The objects of the new file, each of which is what one old object has become.
class Standing {
  public:
    void add(const Entity& entity) { entities_.emplace(key_of(entity), &entity); }

    const Entity* take_same(const Entity& was) {
        const auto is_same = [&](const auto& other) { return other.second->geom == was.geom; };
        const Key key = key_of(was);
        auto same = entities_.find(key);
        if (same == entities_.end() || !is_same(*same)) {
            // Hundreds may stand at one place; in both files they come in the same order.
            const auto end = entities_.upper_bound({key.first, ~std::uint64_t{0}});
            same = std::find_if(entities_.lower_bound({key.first, 0}), end, is_same);
            if (same == end) return nullptr;
        }
        numbers_last_ = numbers_last_.value_or(true) && same->second->id == was.id;
        return entities_.extract(same).mapped();
    }
    /// Whether those have kept their numbers; nothing when there were none.
    std::optional<bool> numbers_last() const { return numbers_last_; }
    /// All that is left, by numbers.
    Numbered rest() const {
        Numbered rest;
        for (const auto& [key, entity] : entities_) rest.emplace(entity->id, entity);
        return rest;
    }

  private:
    using Key = std::pair<double, std::uint64_t>;  // its place and its number
    static Key key_of(const Entity& entity) { return {place_of(entity), entity.id}; }
    std::multimap<Key, const Entity*> entities_;
    std::optional<bool> numbers_last_;
};

/// Finds the nearest one of the same kind that is about as far away as it is large.
class Nearest {
  public:
    Nearest(const Numbered& entities, const StyleContext& styles) : styles_(styles) {
        for (const auto& [number, entity] : entities) {
            entities_.push_back(entity);
            boxes_.push_back(tess::bounds(*entity, styles_));
        }
        places_ = index_over(boxes_);
    }

    const Entity* take(const Entity& was) {
        const BBox box = tess::bounds(was, styles_);
        double least = HUGE_VAL;
        std::uint32_t nearest = 0;
        places_.query(box.grown(std::max(box.width(), box.height())), [&](std::uint32_t i) {
            const double away = distance(box.min, boxes_[i].min) + distance(box.max, boxes_[i].max);
            if (entities_[i]->kind() == was.kind() && away < least) {
                least = away;
                nearest = i;
            }
            return true;
        });
        if (least == HUGE_VAL) return nullptr;
        places_.remove(boxes_[nearest], nearest);
        return entities_[nearest];
    }

  private:
    std::vector<const Entity*> entities_;
    const StyleContext& styles_;
    std::vector<BBox> boxes_;
    BoxIndex places_;
};

}  // namespace

std::optional<ChangedBlock> reloaded_block(const Block& before, const Block& now,
                                           const StyleContext& styles) {
    const auto counts = [&](const Entity& entity) {
        return is_measured(entity) && styles.shows_in_block(entity);
    };
    Standing standing;
    for (const Entity& entity : now.entities) {
        if (counts(entity)) standing.add(entity);
    }
    std::vector<std::size_t> left;
    for (std::size_t i = 0; i < before.entities.size(); ++i) {
        if (counts(before.entities[i])) left.push_back(i);
    }
    ChangedBlock changed{&before, std::vector<const Entity*>(before.entities.size())};
    const auto find = [&](const auto& successor) {
        std::erase_if(left, [&](std::size_t i) {
            changed.now[i] = successor(before.entities[i]);
            return changed.now[i] != nullptr;
        });
    };
    find([&](const Entity& was) { return standing.take_same(was); });
    if (left.empty()) return {};
    Numbered rest = standing.rest();
    if (standing.numbers_last().value_or(before.entities.size() == now.entities.size())) {
        find([&](const Entity& was) -> const Entity* {
            const auto same = rest.find(was.id);
            const bool is_it = same != rest.end() && same->second->kind() == was.kind();
            return is_it ? rest.extract(same).mapped() : nullptr;
        });
    }
    Nearest nearest(rest, styles);
    find([&](const Entity& was) { return nearest.take(was); });
    return changed;
}

}  // namespace quv
