#include "model/constraints/joined_constraints.h"

#include <algorithm>

#include "model/geometry/geom.h"

namespace quv::constraints {
namespace {

/// A set of constraints without conflicts. `have_room_for` tells whether one more constraint can be
/// added without a conflict.
class Followers {
  public:
    void add(const Constraint& constraint) { own_[constraint.target].push_back(constraint); }

    /// Whether a constraint can be added. Its target must not have another constraint on the same
    /// property, and constraints must not make objects follow one another in a circle.
    bool have_room_for(const Constraint& constraint) const {
        const auto own = own_.find(constraint.target);
        const auto settles_the_same = [&](const Constraint& other) {
            return same_group(other.rule, constraint.rule);
        };
        if (own != own_.end() && std::ranges::any_of(own->second, settles_the_same)) return false;
        return !constraint.source || !follows(*constraint.source, constraint.target);
    }

  private:
    /// Whether constraints make `object` change when `leader` changes, directly or through other
    /// objects. Also true if both are the same object.
    bool follows(std::uint64_t object, std::uint64_t leader) const {
        EntityIds seen{object};
        std::vector<std::uint64_t> open{object};
        while (!open.empty()) {
            const std::uint64_t id = open.back();
            open.pop_back();
            if (id == leader) return true;
            const auto own = own_.find(id);
            if (own == own_.end()) continue;
            for (const Constraint& constraint : own->second) {
                if (constraint.source && seen.insert(*constraint.source).second) {
                    open.push_back(*constraint.source);
                }
            }
        }
        return false;
    }

    std::unordered_map<std::uint64_t, std::vector<Constraint>> own_;  // constraints by target
};

/// The two objects of a constraint. Null stands for an object that is missing.
struct Pair {
    const Entity* target;
    const Entity* source;
};

/// Compares the objects of constraints before and after some of these objects were joined.
class Join {
  public:
    Join(const std::vector<Constraint>& list, const Parts& parts, const Document& document)
        : parts_(parts), document_(document) {
        find_objects(document, list, places_);
    }

    /// Returns a constraint in which each joined object is replaced by the object into which it was
    /// joined.
    Constraint handed_over(Constraint constraint) const {
        const auto hand_over = [&](std::uint64_t& id) {
            const auto part = parts_.find(id);
            if (part != parts_.end()) id = document_.entity(part->second.whole)->id;
        };
        hand_over(constraint.target);
        if (constraint.source) hand_over(*constraint.source);
        return constraint;
    }
    bool concerns(const Constraint& constraint) const {
        return parts_.contains(constraint.target) ||
               (constraint.source && parts_.contains(*constraint.source));
    }
    Pair before(const Constraint& constraint) const { return pair(constraint, true); }
    Pair now(const Constraint& constraint) const { return pair(constraint, false); }

    /// Whether a constraint can be kept for the joined objects without moving any object.
    bool leaves_all_in_place(const Constraint& constraint) const {
        const Pair is = now(constraint), was = before(constraint);
        const Constraint next = handed_over(constraint);
        if (is_met(next, *is.target, is.source)) return true;
        // The constraint isn't met after the join. Perhaps it wasn't met before the join either,
        // because constraints never move objects on a locked layer. So it is kept if it still
        // refers to the same objects, or in a Coincident constraint, to the same points.
        if (!is_alive(constraint, was.target, was.source)) return false;
        if (constraint.rule != Rule::Coincident) {
            return constraint.rule != Rule::Linear && next == constraint;
        }
        const bool source_end = constraint.source_end, target_end = constraint.target_end;
        return is_one_place(held_place(*was.source, source_end),
                            held_place(*is.source, source_end)) &&
               is_one_place(held_place(*was.target, target_end),
                            held_place(*is.target, target_end));
    }

  private:
    Pair pair(const Constraint& constraint, bool before) const {
        const auto find = [&](std::uint64_t id) -> const Entity* {
            const auto part = parts_.find(id);
            if (part != parts_.end()) {
                return before ? &part->second.before : document_.entity(part->second.whole);
            }
            const auto place = places_.find(id);
            return place == places_.end() ? nullptr : document_.entity(place->second);
        };
        return {find(constraint.target), constraint.source ? find(*constraint.source) : nullptr};
    }
    /// Whether two points are the same. Allows a gap of 1e-6, since lines can be joined that don't
    /// quite touch.
    static bool is_one_place(P a, P b) {
        return geom::is_one_place(a, b) || distance(a, b) <= 1e-6;
    }

    const Parts& parts_;
    const Document& document_;
    Places places_;
};

/// `parts` has lines as they were before they were joined to one line. Exchanges the two ends of
/// each line that runs in the opposite direction of the joined line. Returns the ids of these
/// lines.
EntityIds turn_alongside(Parts& parts, const Document& document) {
    EntityIds turned;
    for (auto& [id, part] : parts) {
        Line* was = std::get_if<Line>(&part.before.geom);
        const Line* is = document.entity(part.whole)->as<Line>();
        if (!was || !is || dot(was->b - was->a, is->b - is->a) >= 0) continue;
        std::swap(was->a, was->b);
        turned.insert(id);
    }
    return turned;
}

}  // namespace

void follow_joined(std::vector<Constraint>& list, Parts parts, const Document& document) {
    reverse(list, turn_alongside(parts, document));
    const Join join(list, parts, document);
    Followers followers;
    std::vector<bool> goes(list.size());
    // First adds the constraints whose objects are still the same. Then adds those that now belong
    // to a joined object, unless they conflict with the first ones.
    for (const bool own : {true, false}) {
        for (std::size_t i = 0; i < list.size(); ++i) {
            const Constraint next = join.handed_over(list[i]);
            const Pair pair = join.now(list[i]);
            if ((next == list[i]) != own || !is_alive(next, pair.target, pair.source)) continue;
            goes[i] = join.concerns(list[i]) &&
                      !(join.leaves_all_in_place(list[i]) && followers.have_room_for(next));
            if (goes[i]) continue;
            followers.add(next);
            list[i] = next;
        }
    }
    std::vector<Constraint> left;
    for (std::size_t i = 0; i < list.size(); ++i) {
        if (!goes[i]) left.push_back(list[i]);
    }
    list = std::move(left);
}

}  // namespace quv::constraints
