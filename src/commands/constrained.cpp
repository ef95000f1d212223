/*
 * Adapts the stored constraints to edits that reverse, cut or join objects. Each change reads the
 * whole list from the settings, alters it and stores it again. The order around the edit matters:
 * `may_change_length` is asked before it, `restate_constraints` and `restate_cut` follow it, and
 * `join_constrained` needs the objects both before and after, so it calls the edit itself.
 */
#include "commands/constrained.h"

#include <algorithm>
#include <numeric>

#include "base/numbers.h"
#include "base/text.h"
#include "model/constraints/joined_constraints.h"
#include "model/geometry/path.h"

namespace quv::commands {

using constraints::Constraint;
using constraints::EntityIds;
using constraints::Rule;

namespace {

/// Returns the constraints of the model. Returns none while a sheet or a block is edited, because
/// the ids in the constraints belong to objects of the model.
std::vector<Constraint> constraints_here(const Answer& a) {
    if (a.document().paper_space || a.here().edited_block) return {};
    auto list = constraints::read_list(a.document().settings);
    // A list that can't be read counts as empty. The callers store nothing in that case, so the
    // settings stay as they are.
    return list ? std::move(*list) : std::vector<Constraint>();
}

// If storing fails, the user is told, but the edit of the objects isn't taken back here.
void store(const Answer& a, std::vector<Constraint> list) {
    const Outcome stored = constraints::store(a.edit(), std::move(list));
    if (!stored) a.say(stored.failure());
}

}  // namespace

void restate_constraints(const Answer& a, const Picks& objects, const RestateConstraints& change) {
    std::vector<Constraint> list = constraints_here(a);
    if (list.empty()) return;
    const EntityIds named = constraints::named_ids(list);
    EntityIds changed;
    for (const EntityIndex index : objects) {
        const Entity* entity = a.document().entity(index);
        if (entity && named.contains(entity->id)) changed.insert(entity->id);
    }
    if (changed.empty()) return;
    change(list, changed);
    store(a, std::move(list));
}

void restate_cut(const Answer& a, EntityIndex index, const Geom& before) {
    const Entity* entity = a.document().entity(index);
    const Line *was = std::get_if<Line>(&before), *is = entity ? entity->as<Line>() : nullptr;
    // Nothing to do if the object was no line, has become something else or no longer exists.
    if (!was || !is) return;
    restate_constraints(a, {index}, [&](std::vector<Constraint>& list, const EntityIds& lines) {
        Line old = *was;
        // The new line may run the other way. If (0,0)-(10,0) became (8,0)-(0,0), the dot product
        // is -80, so the old line is turned to (10,0)-(0,0). Then only the first end has moved,
        // not both.
        if (dot(old.b - old.a, is->b - is->a) < 0) {
            std::swap(old.a, old.b);
            constraints::reverse(list, lines);
        }
        constraints::remove_constraints_of_moved_ends(list, entity->id, old, *is);
    });
}

Result<Picks> leave_pieces(const Answer& a, EntityIndex index, const std::vector<Path>& pieces) {
    // A copy, because the slot holds the first piece after the replacement.
    const Entity whole = *a.document().entity(index);
    // If no piece is left, the object is erased, and a fixed length doesn't prevent that.
    const bool is_erased = path::collect_geoms(pieces, whole).empty();
    const Outcome allowed = is_erased ? Done{} : may_change_length(a, {index});
    if (!allowed) return allowed.failure();
    const std::size_t count = a.document().entities.size();
    a.edit().replace_with_paths(index, pieces);
    // The first piece takes the old slot and the others are appended. With 5 slots before and
    // three pieces, the added ones are 5 and 6.
    Picks added(a.document().entities.size() - count);
    std::iota(added.begin(), added.end(), static_cast<EntityIndex>(count));
    if (whole.as<Line>() && !added.empty()) {
        const std::uint64_t last = a.document().entity(added.back())->id;
        // The old far end now belongs to the last piece. Its constraints are handed over before
        // `restate_cut`, which would remove them because the first piece no longer reaches that
        // end.
        restate_constraints(a, {index}, [&](std::vector<Constraint>& list, const EntityIds&) {
            constraints::hand_over_end(list, whole.id, last);
        });
    }
    restate_cut(a, index, whole.geom);
    return added;
}

void join_constrained(const Answer& a, const std::vector<PartOf>& parts,
                      const std::function<void()>& join) {
    std::vector<Constraint> list = constraints_here(a);
    const EntityIds named = constraints::named_ids(list);
    constraints::Parts joined;
    // Collected before `join` runs, since it changes or erases these objects, and their ids are
    // needed to find their constraints.
    for (const auto [part, whole] : parts) {
        if (named.empty()) break;
        const Entity* entity = a.document().entity(part);
        if (!entity || !named.contains(entity->id)) continue;
        joined.emplace(entity->id, constraints::Part{*entity, whole});
    }
    join();
    if (joined.empty()) return;
    constraints::follow_joined(list, std::move(joined), a.document());
    store(a, std::move(list));
}

// Looks only at lengths fixed on the objects themselves. Each index must belong to an existing
// object. While a sheet or a block is edited there are no constraints, so nothing is refused.
Outcome may_change_length(const Answer& a, const Picks& objects) {
    EntityIds lines;
    for (const EntityIndex index : objects) {
        const Entity& entity = *a.document().entity(index);
        if (constraints::can_follow(Rule::Linear, entity)) lines.insert(entity.id);
    }
    if (lines.empty()) return Done{};
    for (const Constraint& constraint : constraints_here(a)) {
        if (constraint.rule != Rule::Linear || !lines.contains(constraint.target)) continue;
        return Failure{
            message("That would change a length that is fixed at {}. Edit or delete constraint {} "
                    "with PARAMETERS.",
                    format_readable(constraint.value), constraint.number)};
    }
    return Done{};
}

}  // namespace quv::commands
