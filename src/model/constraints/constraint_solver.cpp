#include "model/constraints/constraint_solver.h"

#include <algorithm>

#include "base/json.h"
#include "base/text.h"
#include "model/geometry/geom.h"

// The problem: after an edit, objects have to meet their constraints again. Each constraint changes
// one object, its target. Some constraints only fix the size of the target. Others make the target
// follow a second object, the source. The target of one constraint can be the source of another, so
// one edit may change a whole chain of objects.
//
// The method (`solve`):
// 1. Leave out constraints without effect. A constraint has no effect if one of its objects was
//    erased, or joined into a polyline.
// 2. Sort the targets so that each one comes after its sources. If objects follow one another in a
//    circle, this is impossible, and `solve` fails.
// 3. Go through the sorted targets once. If a target was edited, or one of its sources has changed,
//    change the target to meet its constraints: first its size, then its direction, then its
//    position. The target then counts as changed, so the objects that follow it are changed, too.
//
// One pass is enough: a constraint never changes its source, and each source gets its final form
// before its targets.
//
// An example: line B is parallel to line A, and begins where A ends. Circle C has its centre at the
// end of B. The user turns A. Each row shows only the object that changes:
//
//                           A               B               C
//   before the edit         (0,0)-(4,0)     (4,0)-(7,0)     centre (7,0)
//   the user turns A        (0,0)-(0,4)
//   B becomes parallel                      (4,0)-(4,3)
//   B moves to the end of A                 (0,4)-(0,7)
//   C moves to the end of B                                 centre (0,7)
namespace quv::constraints {
namespace {

// --- what each rule asks for ---------------------------------------------------

bool has_length(const Line& line) { return distance(line.a, line.b) > 1e-10; }

/// Returns the point of an object that a Coincident constraint can join to another object, such as
/// the centre of a circle. For a line, this is the second end if `end` is true, else the first.
/// Returns null if the object has no such point.
template <class AnyGeom>
auto* held_point(AnyGeom& geom, bool end) {
    if (auto* line = std::get_if<Line>(&geom)) return end ? &line->b : &line->a;
    if (auto* circle = std::get_if<Circle>(&geom)) return &circle->c;
    auto* point = std::get_if<Point>(&geom);
    return point ? &point->p : nullptr;
}
/// Whether an object can have a Coincident constraint. Endless lines and rays can't, because their
/// stored points lie far outside of the view.
bool can_be_held(const Entity& entity) {
    return held_point(entity.geom, false) && !entity.is_construction_line();
}

bool is_size(Rule rule) { return rule == Rule::Linear || rule == Rule::Radius; }
bool follows_direction(Rule rule) {
    return rule == Rule::Parallel || rule == Rule::Angular || rule == Rule::Tangent;
}

/// Moves an object so that one of its points comes to `place`. For a line, this point is one of its
/// ends; for a circle, the centre (`held_point`).
Geom brought_to(Geom geom, bool end, P place) {
    P* const held = held_point(geom, end);
    const P way = place - *held;
    geom::visit_points(geom, [way](P& point) { point = point + way; });
    *held = place;
    return geom;
}

/// Moves a circle at a right angle to a line until the circle touches the line. The circle then
/// lies to the left of the line if `side` is positive, else to the right.
Circle touching(const Circle& circle, const Line& line, double side) {
    const P along = unit_towards(line.a, line.b);
    const P foot = line.a + along * dot(circle.c - line.a, along);
    return {foot + left_of(along) * std::copysign(circle.r, side), circle.r};
}

Geom resized(Geom geom, double size) {
    if (auto* line = std::get_if<Line>(&geom)) {
        line->b = line->a + unit_towards(line->a, line->b) * size;
    } else if (auto* circle = std::get_if<Circle>(&geom)) {
        circle->r = size;
    } else {
        std::get<Arc>(geom).r = size;
    }
    return geom;
}

/// Returns a message that tells why a constraint can't be met, or null if it can. The objects of
/// the constraint must exist, and be of the right kinds (`is_alive`).
const char* objection_to(const Constraint& constraint, const Entity& target, const Entity* source) {
    const Rule rule = constraint.rule;
    if (is_size(rule)) return constraint.value > 0 ? nullptr : misfit;
    if (!source || !can_lead(rule, *source)) {
        return follows_direction(rule) ? "Select a nonzero reference line." : misfit;
    }
    const Line* line = target.as<Line>();
    return rule == Rule::Coincident || !line || has_length(*line) ? nullptr : misfit;
}

/// Returns the geometry that an object needs to meet a constraint. To be called only if
/// `objection_to` returns null.
Geom wanted(const Constraint& constraint, const Entity& target, const Entity* source) {
    const Line* line = source ? source->as<Line>() : nullptr;
    switch (constraint.rule) {
        case Rule::Coincident:
            return brought_to(target.geom, constraint.target_end,
                              *held_point(source->geom, constraint.source_end));
        case Rule::Parallel:
        case Rule::Angular:
            return geom::turned_line(target,
                                     direction(line->b - line->a) + constraint.value * pi / 180);
        case Rule::Tangent:
            return touching(*target.as<Circle>(), *line, constraint.value);
        default:
            return resized(target.geom, constraint.value);
    }
}

// --- whether a constraint is met already ---------------------------------------

/// Returns by how much an object may miss a constraint because of rounding errors. This is more if
/// a long line follows the direction of a short one.
double slack(Rule rule, const Entity& target, const Entity* source) {
    P farthest;
    for (const Entity* entity : {&target, source}) {
        if (!entity) continue;
        for (const P p : geom::entity_key_points(entity->geom)) {
            farthest = {std::max(farthest.x, std::abs(p.x)), std::max(farthest.y, std::abs(p.y))};
        }
    }
    if (!follows_direction(rule)) return geom::point_tolerance({farthest});
    const Line& guide = *source->as<Line>();
    const Line* line = target.as<Line>();
    const double reach =
        line ? distance(line->a, line->b) : distance(guide.a, target.as<Circle>()->c);
    return geom::point_tolerance({farthest * std::max(1.0, reach / distance(guide.a, guide.b))});
}

/// Whether two geometries have the same ends, corners and centres, within the tolerance `slack`.
bool is_there(const Geom& present, const Geom& wanted, double slack) {
    return std::ranges::equal(geom::entity_key_points(present), geom::entity_key_points(wanted),
                              [slack](P a, P b) { return distance(a, b) <= slack; });
}

// --- in which order objects are changed -----------------------------------------

/// An object, and the constraints that this object has to meet.
struct Target {
    std::uint64_t id;
    std::vector<Constraint*> constraints;
};

/// Returns the number by which the constraints of an object are sorted. Constraints on its size
/// come first (0), then those on its direction (1), and last those on its position (2).
int rank(const Constraint* constraint) {
    if (is_size(constraint->rule)) return 0;
    return constraint->rule == Rule::Parallel || constraint->rule == Rule::Angular ? 1 : 2;
}

std::vector<Target> by_target(const std::vector<Constraint*>& list) {
    std::vector<Target> targets;
    std::unordered_map<std::uint64_t, std::size_t> numbers;
    for (Constraint* constraint : list) {
        const auto [known, is_new] = numbers.try_emplace(constraint->target, targets.size());
        if (is_new) targets.push_back({constraint->target, {}});
        targets[known->second].constraints.push_back(constraint);
    }
    for (Target& target : targets) std::ranges::stable_sort(target.constraints, {}, rank);
    return targets;
}

/// Sorts objects so that each one comes after all objects that it follows because of constraints.
/// Leaves out objects that follow one another in a circle.
std::vector<Target> in_order(std::vector<Target> targets) {
    std::unordered_map<std::uint64_t, std::vector<std::size_t>> followers;
    std::vector<std::size_t> awaited(targets.size());
    for (const Target& target : targets) followers[target.id];
    for (std::size_t i = 0; i < targets.size(); ++i) {
        for (const Constraint* constraint : targets[i].constraints) {
            if (!constraint->source) continue;
            const auto source = followers.find(*constraint->source);
            if (source == followers.end()) continue;
            source->second.push_back(i);
            ++awaited[i];
        }
    }
    std::vector<std::size_t> order;
    for (std::size_t i = 0; i < targets.size(); ++i) {
        if (awaited[i] == 0) order.push_back(i);
    }
    for (std::size_t next = 0; next < order.size(); ++next) {
        for (const std::size_t follower : followers[targets[order[next]].id]) {
            if (--awaited[follower] == 0) order.push_back(follower);
        }
    }
    std::vector<Target> ordered;
    for (const std::size_t i : order) ordered.push_back(std::move(targets[i]));
    return ordered;
}

// --- changing one object after the other ----------------------------------------

/// The objects of the drawing, with the changes that `solve` has made so far.
class Objects {
  public:
    Objects(const Document& document, const Places& places, const SlotHistory* before = nullptr)
        : document_(document), places_(places), before_(before) {}

    /// Returns an object in its present state; null if it was erased.
    const Entity* find(std::uint64_t id) const {
        const auto newer = numbers_.find(id);
        if (newer != numbers_.end()) return &solved[newer->second].entity;
        const auto place = places_.find(id);
        if (place == places_.end()) return nullptr;
        const Entity* entity = document_.entity(place->second);
        return entity && entity->id == id ? entity : nullptr;
    }
    /// Returns an object as it was before the edit. Returns null if the object didn't exist then,
    /// or if its earlier state is unknown.
    const Entity* find_before(std::uint64_t id) const {
        const Entity* entity = before_ ? before_->find(places_.at(id)) : nullptr;
        return entity && entity->id == id ? entity : nullptr;
    }
    void put(Entity entity, std::optional<Constraint> held_by) {
        numbers_.emplace(entity.id, solved.size());
        solved.push_back({places_.at(entity.id), std::move(entity), held_by});
    }
    std::vector<Solved> solved;

  private:
    const Document& document_;
    const Places& places_;
    const SlotHistory* before_;
    std::unordered_map<std::uint64_t, std::size_t> numbers_;  // index in `solved`, by object id
};

/// Adapts a Parallel constraint if the user has turned the constrained line around. The line is
/// still parallel, so it needn't turn back.
void allow_turned(Constraint& constraint, const Entity& target, const Entity& source) {
    const Line &line = *target.as<Line>(), &guide = *source.as<Line>();
    const P way = at_angle(direction(guide.b - guide.a) + constraint.value * pi / 180);
    if (dot(line.b - line.a, way) < 0) constraint.value += constraint.value > 0 ? -180 : 180;
}

/// Whether the user has pulled one end of a line away from the point to which a Coincident
/// constraint joins this end. Then only this end moves back, not the whole line.
bool was_pulled(const Constraint& constraint, const Entity& before, const Entity& now,
                const Entity* source) {
    const Line *was = before.as<Line>(), *is = now.as<Line>();
    if (constraint.rule != Rule::Coincident || !was || !is) return false;
    return (constraint.target_end ? was->a == is->a : was->b == is->b) &&
           !is_met(constraint, now, source) && is_met(constraint, before, source);
}

/// Changes an object so that it meets all of its constraints. Fails if one of them can't be met.
Outcome meet(const Target& target, const EntityIds& edited, Objects& objects) {
    const bool was_edited = edited.contains(target.id);
    Entity entity = *objects.find(target.id);
    bool changed = false;
    std::optional<Constraint> held_by;
    const auto source_of = [&](const Constraint& constraint) {
        return constraint.source ? objects.find(*constraint.source) : nullptr;
    };
    const auto change = [&](const Constraint& constraint, Geom geom) {
        entity.geom = std::move(geom);
        changed = true;
        const bool follows = constraint.source && edited.contains(*constraint.source);
        if (was_edited && !follows && !held_by) held_by = constraint;
    };
    const Entity* before = was_edited ? objects.find_before(target.id) : nullptr;
    for (const Constraint* constraint : target.constraints) {
        if (before && was_pulled(*constraint, *before, entity, source_of(*constraint)))
            change(*constraint, before->geom);
    }
    for (Constraint* constraint : target.constraints) {
        const Entity* source = source_of(*constraint);
        if (const char* why = objection_to(*constraint, entity, source)) return Failure{why};
        if (was_edited && constraint->rule == Rule::Parallel) {
            allow_turned(*constraint, entity, *source);
        }
        Geom geom = wanted(*constraint, entity, source);
        if (!is_there(entity.geom, geom, slack(constraint->rule, entity, source)))
            change(*constraint, std::move(geom));
    }
    if (changed) objects.put(std::move(entity), held_by);
    return Done{};
}

}  // namespace

P held_place(const Entity& entity, bool end) { return *held_point(entity.geom, end); }

bool can_lead(Rule rule, const Entity& source) {
    if (rule == Rule::Coincident) return can_be_held(source);
    const Line* line = source.as<Line>();
    return line && has_length(*line);
}

bool can_follow(Rule rule, const Entity& target) {
    switch (rule) {
        case Rule::Coincident:
            return can_be_held(target);
        case Rule::Parallel:
        case Rule::Angular:
            return target.as<Line>();
        case Rule::Tangent:
            return target.as<Circle>();
        case Rule::Linear:
            return target.as<Line>() && !target.is_construction_line();
        case Rule::Radius:
            return target.as<Circle>() || target.as<Arc>();
    }
    return false;
}

bool is_alive(const Constraint& constraint, const Entity* target, const Entity* source) {
    const Rule rule = constraint.rule;
    if (!target || !can_follow(rule, *target)) return false;
    if (!constraint.source) return true;
    if (!source) return false;
    return rule == Rule::Coincident ? can_be_held(*source) : is_size(rule) || source->as<Line>();
}

bool is_met(const Constraint& constraint, const Entity& target, const Entity* source) {
    return !objection_to(constraint, target, source) &&
           is_there(target.geom, wanted(constraint, target, source),
                    slack(constraint.rule, target, source));
}

void find_objects(const Document& document, const std::vector<Constraint>& list, Places& places) {
    EntityIds missing = named_ids(list);
    std::erase_if(missing, [&](std::uint64_t id) { return places.contains(id); });
    if (missing.empty()) return;
    const auto is_missing = [&](const Entity& entity) { return missing.contains(entity.id); };
    for (const EntityIndex index : document.indices_matching(is_missing)) {
        places.try_emplace(document.entity(index)->id, index);
    }
}

Result<std::vector<Solved>> solve(const Document& document, std::vector<Constraint>& list,
                                  const Places& places, EntityIds changed,
                                  const SlotHistory* before) {
    Objects objects(document, places, before);
    std::vector<Constraint*> alive;
    for (Constraint& constraint : list) {
        const Entity* source = constraint.source ? objects.find(*constraint.source) : nullptr;
        if (is_alive(constraint, objects.find(constraint.target), source)) {
            alive.push_back(&constraint);
        }
    }
    std::vector<Target> targets = by_target(alive);
    const std::size_t count = targets.size();
    targets = in_order(std::move(targets));
    if (targets.size() < count) return Failure{"This dependency would form a cycle."};

    const bool all = changed.empty();
    const auto follows = [&](const Constraint* constraint) {
        return constraint->source && changed.contains(*constraint->source);
    };
    for (const Target& target : targets) {
        if (!all && !changed.contains(target.id) &&
            std::ranges::none_of(target.constraints, follows))
            continue;
        if (document.layer_of(*objects.find(target.id)).locked) {
            return Failure{message("Constrained object {} is locked.", target.id)};
        }
        const Outcome met = meet(target, changed, objects);
        if (!met) return Failure{met.reason()};
        changed.insert(target.id);
    }
    return std::move(objects.solved);
}

namespace {

void apply(EditContext& edit, std::vector<Solved> solved) {
    for (Solved& object : solved) edit.replace_entity(object.index, std::move(object.entity));
}

/// Returns a message for the user if constraints have changed objects that the user has just
/// edited. Otherwise returns an empty text.
std::string held_objects(const std::vector<Solved>& solved) {
    const auto is_held = [](const Solved& object) { return object.held_by.has_value(); };
    const auto first = std::ranges::find_if(solved, is_held);
    if (first == solved.end()) return {};
    const std::string held =
        message("Object {} was adjusted to meet constraint {} ({})", first->entity.id,
                first->held_by->number, rule_name(first->held_by->rule));
    const auto others = std::ranges::count_if(first + 1, solved.end(), is_held);
    if (others == 0) return held + ". Use PARAMETERS to delete the constraint.";
    return message("{}. {} more object{} also adjusted. Use PARAMETERS to delete constraints.",
                   held, others, others == 1 ? " was" : "s were");
}

}  // namespace

Outcome store(EditContext& edit, std::vector<Constraint> list,
              std::optional<std::uint64_t> target) {
    Result<std::vector<Solved>> solved = std::vector<Solved>();
    if (target) {
        Places places;
        find_objects(edit.document(), list, places);
        solved = solve(edit.document(), list, places, {*target});
    }
    if (!solved) return Failure{solved.reason()};
    Result<Json> stored = list_to_json(list);
    if (!stored) return Failure{stored.reason()};
    apply(edit, std::move(*solved));
    edit.set_setting(settings_key, std::move(*stored));
    return Done{};
}

// --- after every edit ----------------------------------------------------------

void Enforcer::read(const EditContext& edit) {
    settings_ = edit.document().settings;
    list_ = read_list(*settings_);
    if (!list_ || list_->empty()) return;
    find_objects(edit.document(), *list_, places_);
    // Also find the objects that this edit has erased: UNDO may bring them back.
    const EntityIds named = named_ids(*list_);
    edit.record().before.for_each([&](std::size_t index, const Entity* entity) {
        if (!entity || !named.contains(entity->id)) return;
        places_.try_emplace(entity->id, static_cast<EntityIndex>(index));
    });
}

EntityIds Enforcer::changed_objects(const EditContext& edit) const {
    Changes changes = edit.changes();
    changes.settle();
    EntityIds changed;
    for (const auto& [id, index] : places_) {
        if (!std::ranges::binary_search(changes.slots, index)) continue;
        const Entity* entity = edit.document().entity(index);
        if (entity && entity->id == id) changed.insert(id);
    }
    return changed;
}

void Enforcer::remove_unmet_revived(std::vector<Constraint>& list, const EditContext& edit,
                                    const EntityIds& changed) const {
    const Objects objects(edit.document(), places_);
    const auto now = [&](std::uint64_t id) { return objects.find(id); };
    const auto before = [&](std::uint64_t id) {
        if (!changed.contains(id)) return now(id);
        const Entity* old = edit.record().before.find(places_.at(id));
        return old && old->id == id ? old : now(id);
    };
    std::erase_if(list, [&](const Constraint& constraint) {
        const auto [id, leader] = std::pair(constraint.target, constraint.source);
        if (!changed.contains(id) && !(leader && changed.contains(*leader))) return false;
        const Entity* source = leader ? now(*leader) : nullptr;
        return is_alive(constraint, now(id), source) &&
               !is_alive(constraint, before(id), leader ? before(*leader) : nullptr) &&
               !is_met(constraint, *now(id), source);
    });
}

Result<std::string> Enforcer::enforce(EditContext& edit) {
    if (edit.changes().slots.empty()) return std::string();
    if (!settings_ || !settings_->same(edit.document().settings)) read(edit);
    if (!list_) return Failure{list_.reason()};
    if (list_->empty()) return std::string();
    const EntityIds changed = changed_objects(edit);
    if (changed.empty()) return std::string();
    std::vector<Constraint> list = *list_;
    const auto keep = [&]() -> Outcome {
        if (list == *list_) return Done{};
        if (Outcome stored = store(edit, list); !stored) return stored;
        settings_ = edit.document().settings;
        list_ = list;
        return Done{};
    };
    remove_unmet_revived(list, edit, changed);
    if (const Outcome kept = keep(); !kept) return Failure{kept.reason()};
    auto solved = solve(edit.document(), list, places_, changed, &edit.record().before);
    if (!solved) return Failure{solved.reason()};
    if (const Outcome kept = keep(); !kept) return Failure{kept.reason()};
    std::string told = held_objects(*solved);
    apply(edit, std::move(*solved));
    return told;
}

}  // namespace quv::constraints
