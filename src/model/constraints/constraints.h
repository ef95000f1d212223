#pragma once

#include <cstdint>
#include <optional>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "base/result.h"
#include "model/document.h"

// The constraints of a drawing, as its settings keep them. `constraint_solver.h` meets them.
namespace quv::constraints {

/// Stored by their names.
enum class Rule : std::uint8_t { Coincident, Parallel, Tangent, Linear, Radius, Angular };
std::string_view rule_name(Rule rule);
/// Rules that settle the same property: position, direction or size. An object
/// carries one constraint of each group at most.
bool same_group(Rule a, Rule b);

struct Constraint {
    std::uint64_t number = 0;  // as users see and type it
    Rule rule = Rule::Coincident;
    std::optional<std::uint64_t> source;  // entity ids
    std::uint64_t target = 0;
    bool source_end = false, target_end = false;  // the second point of a line
    double value = 0;
    friend bool operator==(const Constraint&, const Constraint&) = default;
};

inline constexpr std::string_view settings_key = "quvConstraints";

/// The whole list, or a sentence when any part of it is damaged; a drawing
/// without constraints has an empty list.
Result<std::vector<Constraint>> read_list(const Props& settings);

/// The value to store under `settings_key`. A value that is no number is refused:
/// the file could not hold it, and the list could never be read again.
Result<Json> list_to_json(const std::vector<Constraint>& list);

using EntityIds = std::unordered_set<std::uint64_t>;
/// Where objects stand, by their ids. An object may be gone since.
using Places = std::unordered_map<std::uint64_t, EntityIndex>;
/// Every object that a constraint names, as source or target.
EntityIds named_ids(const std::vector<Constraint>& list);

/// Objects were mirrored where they are. An angle between two of them, or the side on which
/// one lies, is now the opposite one.
void mirror(std::vector<Constraint>& list, const EntityIds& objects);
/// Lines were turned around, so that they begin at their other ends. What follows them
/// stays where it is.
void reverse(std::vector<Constraint>& list, const EntityIds& lines);
/// A line was cut, and its second end is on another piece now: what is held by that end
/// stays with it.
void hand_over_end(std::vector<Constraint>& list, std::uint64_t line, std::uint64_t piece);
/// A line was cut or lengthened, or both. An end that went ahead takes along what it leads;
/// whatever else was held by an end that is no longer there stays, and its constraint goes.
void let_go_of_ends(std::vector<Constraint>& list, std::uint64_t line, const Line& before,
                    Line now);

}  // namespace quv::constraints
