#pragma once

#include <cstdint>
#include <optional>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "base/result.h"
#include "model/document.h"

// Reads and writes the constraints of a drawing, which are stored in its settings, and adapts them
// after objects were changed. `constraint_solver.h` changes objects so that they meet their
// constraints.
namespace quv::constraints {

/// What a constraint demands of its target. Files store these names.
/// - Coincident: two points lie in the same place.
/// - Parallel: a line has the same or the opposite direction as another line.
/// - Tangent: a circle touches a line.
/// - Linear: a line has a fixed length.
/// - Radius: a circle or an arc has a fixed radius.
/// - Angular: a line has a fixed angle to another line.
enum class Rule : std::uint8_t { Coincident, Parallel, Tangent, Linear, Radius, Angular };
std::string_view rule_name(Rule rule);
/// Whether two rules control the same property of an object: its position, direction or size. An
/// object is the target of at most one constraint for each of these properties.
bool same_group(Rule a, Rule b);

/// A rule that one object, the target, has to obey. Some rules need a second object, the source,
/// which the target follows.
struct Constraint {
    std::uint64_t number = 0;  // number that users see and type
    Rule rule = Rule::Coincident;
    /// Ids of two objects. The rule changes `target` to fit `source`: for Parallel, it turns one
    /// line until it is parallel to the other. Some rules, such as a fixed length, have no
    /// `source`.
    std::optional<std::uint64_t> source;
    std::uint64_t target = 0;
    /// For Coincident: which end of a line the constraint joins; false for the first end, true for
    /// the second.
    bool source_end = false, target_end = false;
    /// The fixed length or radius, or the fixed angle in degrees. For Parallel, this is 180 if the
    /// lines run in opposite directions, else 0. For Tangent, it is above 0 if the circle lies to
    /// the left of the line, else below 0.
    double value = 0;
    friend bool operator==(const Constraint&, const Constraint&) = default;
};

inline constexpr std::string_view settings_key = "quvConstraints";

/// Reads all constraints of a drawing; an empty list if it has none. Fails if any part of the
/// stored list is damaged.
Result<std::vector<Constraint>> read_list(const Props& settings);

/// Returns the value to store under `settings_key`. Fails if a constraint has a value that is not
/// finite. A file can't store such a number, and the whole list could not be read again.
Result<Json> list_to_json(const std::vector<Constraint>& list);

using EntityIds = std::unordered_set<std::uint64_t>;
/// Slots of objects by their ids. An object may have been erased since its slot was stored here.
using Places = std::unordered_map<std::uint64_t, EntityIndex>;
/// Returns the ids of all objects that constraints name as source or target.
EntityIds named_ids(const std::vector<Constraint>& list);

/// Adapts constraints after objects were mirrored without leaving a copy. If both objects of a
/// constraint were mirrored, an Angular constraint changes the sign of its angle, and a Tangent
/// constraint puts its circle on the other side of the line.
void mirror(std::vector<Constraint>& list, const EntityIds& objects);
/// Adapts constraints after the two ends of lines were exchanged, so that no object has to move.
void reverse(std::vector<Constraint>& list, const EntityIds& lines);
/// Adapts constraints after a line was cut in two. The second end of the line now belongs to the
/// new line `piece`, and the constraints on this end are changed to `piece`, too.
void hand_over_end(std::vector<Constraint>& list, std::uint64_t line, std::uint64_t piece);
/// Removes the Coincident constraints at an end of a line that has moved because the line was cut
/// or lengthened. If the line has become longer, keeps the constraints that move other objects
/// along with this end.
void remove_constraints_of_moved_ends(std::vector<Constraint>& list, std::uint64_t line,
                                      const Line& before, Line now);

}  // namespace quv::constraints
