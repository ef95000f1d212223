#pragma once

#include <cstdint>
#include <optional>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "base/result.h"
#include "model/document.h"

// The constraints of a drawing, as its settings store them. `constraint_solver.h` moves objects so
// that they meet their constraints.
namespace quv::constraints {

/// What a constraint asks for. Coincident: two points are in the same place. Parallel, Angular: a
/// line has the direction of another one, or an angle to it. Tangent: a circle touches a line.
/// Linear, Radius: a line has this length, a circle or arc this radius. Files store the names.
enum class Rule : std::uint8_t { Coincident, Parallel, Tangent, Linear, Radius, Angular };
std::string_view rule_name(Rule rule);
/// Whether two rules control the same property of an object: position, direction or size. An object
/// is the target of at most one constraint for each of these.
bool same_group(Rule a, Rule b);

/// A rule that one object, the target, has to obey. Some rules need a second object, the source,
/// which the target follows.
struct Constraint {
    std::uint64_t number = 0;  // number that users see and type
    Rule rule = Rule::Coincident;
    std::optional<std::uint64_t> source;          // id of the source, if the rule needs one
    std::uint64_t target = 0;                     // id of the target
    bool source_end = false, target_end = false;  // Coincident: true for the second end of a line
    /// The length, the radius, or the angle in degrees. Parallel: 180 if the lines run in opposite
    /// directions, else 0. Tangent: above 0 if the circle lies to the left of the line, else below
    /// 0.
    double value = 0;
    friend bool operator==(const Constraint&, const Constraint&) = default;
};

inline constexpr std::string_view settings_key = "quvConstraints";

/// Reads all constraints of a drawing; an empty list if it has none. Fails if any part of the
/// stored list is damaged.
Result<std::vector<Constraint>> read_list(const Props& settings);

/// Returns the value to store under `settings_key`. Fails if a constraint has a value that is not
/// finite: the file could not hold it, and the list could never be read again.
Result<Json> list_to_json(const std::vector<Constraint>& list);

using EntityIds = std::unordered_set<std::uint64_t>;
/// Slots of objects by their ids. An object may have been erased since its slot was stored here.
using Places = std::unordered_map<std::uint64_t, EntityIndex>;
/// Returns the ids of all objects that constraints name as source or target.
EntityIds named_ids(const std::vector<Constraint>& list);

/// Adapts constraints to objects that were mirrored where they are. If both objects of a constraint
/// were mirrored, the angle between them changes its sign, and a circle lies on the other side of
/// its line.
void mirror(std::vector<Constraint>& list, const EntityIds& objects);
/// Adapts constraints to lines whose ends were exchanged. Objects that follow these lines stay
/// where they are.
void reverse(std::vector<Constraint>& list, const EntityIds& lines);
/// Adapts constraints to a line that was cut. Its second end belongs to `piece` now, and so do the
/// constraints on this end.
void hand_over_end(std::vector<Constraint>& list, std::uint64_t line, std::uint64_t piece);
/// Removes Coincident constraints from the ends of a line that have moved because the line was cut
/// or lengthened. A constraint stays if the line is its source and has become longer at this end:
/// the target then moves along.
void let_go_of_ends(std::vector<Constraint>& list, std::uint64_t line, const Line& before,
                    Line now);

}  // namespace quv::constraints
