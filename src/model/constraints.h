#pragma once

#include <cstdint>
#include <optional>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "base/result.h"
#include "model/document.h"

// The constraints of a drawing, as its settings keep them, and which objects
// hang together through them.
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
/// Adds every object that a constraint names, as source or target.
void add_chain_ids(const std::vector<Constraint>& list, EntityIds& ids);
/// Adds the objects that follow one of the reached ones directly. The same set
/// may be given twice; repeated until it stays, it holds all that follow.
void add_ids(const std::vector<Constraint>& list, const EntityIds& reached, EntityIds& ids);

struct Held {
    EntityIndex index;
    Entity entity;
};
/// The live objects with these ids. Of several with one id the last.
std::unordered_map<std::uint64_t, Held> entity_copies(const Document& document,
                                                      const EntityIds& ids);

}  // namespace quv::constraints
