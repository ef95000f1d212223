/*
 * Converts a drawing's constraint list from and to the JSON in its settings, and adapts the list
 * after edits to objects. Reading passes each record through typed `read` overloads, and one bad
 * record makes the whole list fail. The functions for edits change only the list that the caller
 * holds, never the objects: they adjust values, ends and ids, or drop entries. The caller has to
 * store the result of `list_to_json` for the changes to reach the settings.
 */
#include "model/constraints/constraints.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "base/json.h"
#include "model/geometry/geom.h"

namespace quv::constraints {
namespace {

// The position of a name is the numeric value of its `Rule`, since `rule_name` and `read` convert
// by index. The order must stay that of the enum: "Tangent" at position 2 is `Rule::Tangent`.
constexpr std::array<std::string_view, 6> rule_names = {"Coincident", "Parallel", "Tangent",
                                                        "Linear",     "Radius",   "Angular"};
/// Names of the members of a stored constraint. Some files store a constraint as an array, with the
/// values in this order.
constexpr std::array<std::string_view, 7> keys = {"number",     "rule",       "source", "target",
                                                  "source_end", "target_end", "value"};

// Each `read` takes a value from the file. It returns false if the value is missing or has a wrong
// type.

bool read(const Json* json, std::uint64_t& value) {
    if (!json || !json->is_number_unsigned()) return false;
    value = json->get<std::uint64_t>();
    return true;
}
bool read(const Json* json, std::optional<std::uint64_t>& value) {
    // A missing or null member leaves the optional as it was, which is empty in a new constraint.
    // Anything else must be an unsigned number.
    return !json || json->is_null() || read(json, value.emplace());
}
bool read(const Json* json, bool& value) {
    if (!json || !json->is_boolean()) return false;
    value = json->get<bool>();
    return true;
}
bool read(const Json* json, double& value) {
    if (!json || !json->is_number()) return false;
    value = json->get<double>();
    return true;
}
/// Reads a rule, which is stored as "Parallel" or as {"Parallel": null}.
bool read(const Json* json, Rule& value) {
    if (!json) return false;
    std::string_view name;
    if (json->is_string()) {
        name = json->get_ref<const std::string&>();
    } else if (json->is_object() && json->size() == 1 && json->begin()->is_null()) {
        name = json->begin().key();
    }
    const auto found = std::ranges::find(rule_names, name);
    if (found == rule_names.end()) return false;
    value = static_cast<Rule>(found - rule_names.begin());
    return true;
}

bool read(const Json& record, Constraint& constraint) {
    // An array has no names to look up, so its length must match exactly, which also keeps
    // `record[i]` in range. Further members of an object are ignored.
    if (record.is_array() && record.size() != keys.size()) return false;
    const auto member = [&](std::size_t i) {
        return record.is_array() ? &record[i] : json_member(&record, keys[i]);
    };
    return read(member(0), constraint.number) && read(member(1), constraint.rule) &&
           read(member(2), constraint.source) && read(member(3), constraint.target) &&
           read(member(4), constraint.source_end) && read(member(5), constraint.target_end) &&
           read(member(6), constraint.value);
}

}  // namespace

std::string_view rule_name(Rule rule) { return rule_names[static_cast<std::size_t>(rule)]; }

// Group 0 is position, 1 is direction and 2, the default, is size, which covers Linear and Radius.
// Thus Parallel and Angular exclude each other on one target, but Parallel and Linear can go
// together.
bool same_group(Rule a, Rule b) {
    const auto group = [](Rule rule) {
        switch (rule) {
            case Rule::Coincident:
            case Rule::Tangent:
                return 0;
            case Rule::Parallel:
            case Rule::Angular:
                return 1;
            default:
                return 2;
        }
    };
    return group(a) == group(b);
}

Result<std::vector<Constraint>> read_list(const Props& settings) {
    std::vector<Constraint> list;
    const Json* stored = settings.find(settings_key);
    if (!stored) return list;
    const bool sound = stored->is_array() && std::ranges::all_of(*stored, [&](const Json& record) {
                           // The constraint is added before it is read, so a bad record leaves a
                           // half-filled entry. This does no harm, because the list is then
                           // dropped in favor of the failure.
                           return read(record, list.emplace_back());
                       });
    if (!sound) return Failure{"Cannot read the drawing's constraint definitions."};
    return list;
}

Result<Json> list_to_json(const std::vector<Constraint>& list) {
    Json stored = Json::array();
    for (const Constraint& constraint : list) {
        if (!std::isfinite(constraint.value)) {
            return Failure{"A constraint needs a finite value."};
        }
        // Records are written as objects, even if they were read from arrays. The names must match
        // `keys`, and an absent source becomes null, which `read` accepts.
        stored.push_back({{"number", constraint.number},
                          {"rule", rule_name(constraint.rule)},
                          {"source", constraint.source ? Json(*constraint.source) : Json()},
                          {"target", constraint.target},
                          {"source_end", constraint.source_end},
                          {"target_end", constraint.target_end},
                          {"value", constraint.value}});
    }
    return stored;
}

EntityIds named_ids(const std::vector<Constraint>& list) {
    EntityIds ids;
    for (const Constraint& constraint : list) {
        ids.insert(constraint.target);
        if (constraint.source) ids.insert(*constraint.source);
    }
    return ids;
}

void mirror(std::vector<Constraint>& list, const EntityIds& objects) {
    for (Constraint& constraint : list) {
        if (constraint.rule != Rule::Angular && constraint.rule != Rule::Tangent) continue;
        if (!constraint.source || !objects.contains(*constraint.source)) continue;
        // Subtracting from 0 turns 30 into -30 but keeps 0 as a plain 0, where a unary minus would
        // give -0.
        if (objects.contains(constraint.target)) constraint.value = 0 - constraint.value;
    }
}

void reverse(std::vector<Constraint>& list, const EntityIds& lines) {
    for (Constraint& constraint : list) {
        const bool source = constraint.source && lines.contains(*constraint.source);
        const bool target = lines.contains(constraint.target);
        switch (constraint.rule) {
            case Rule::Coincident:
                // The exclusive or flips an end only if its own line was reversed, so the
                // constraint still means the same point.
                constraint.source_end ^= source;
                constraint.target_end ^= target;
                break;
            case Rule::Parallel:
            case Rule::Angular:
                // Reversing both lines leaves the angle between them unchanged. Reversing one adds
                // a half turn, with the sign chosen to stay above -180 and up to 180: 30 becomes
                // -150, -150 becomes 30, and for Parallel 0 and 180 change places.
                if (source != target) constraint.value += constraint.value > 0 ? -180 : 180;
                break;
            case Rule::Tangent:
                if (source) constraint.value = 0 - constraint.value;
                break;
            default:
                break;
        }
    }
}

void hand_over_end(std::vector<Constraint>& list, std::uint64_t line, std::uint64_t piece) {
    for (Constraint& constraint : list) {
        if (constraint.rule != Rule::Coincident) continue;
        // The end flag stays true, so `piece` must have the old second end of the line as its own
        // second end. Source and target are tested separately, and an empty source equals no id.
        if (constraint.source == line && constraint.source_end) constraint.source = piece;
        if (constraint.target == line && constraint.target_end) constraint.target = piece;
    }
}

void remove_constraints_of_moved_ends(std::vector<Constraint>& list, std::uint64_t line,
                                      const Line& before, Line now) {
    // A constraint on the length of the line keeps its first end, and moves its second end until
    // the length is right again.
    for (const Constraint& constraint : list) {
        if (constraint.rule != Rule::Linear || constraint.target != line) continue;
        // A line from (0, 0) to (10, 0) with a fixed length of 10 that was cut at (6, 0) gets its
        // end back at (10, 0). That end then counts as unmoved, and its constraints stay.
        now.b = now.a + unit_towards(now.a, now.b) * constraint.value;
    }
    const double tolerance = geom::point_tolerance({before.a, before.b, now.a, now.b});
    const auto place = [](const Line& of, bool end) { return end ? of.b : of.a; };
    std::erase_if(list, [&](const Constraint& constraint) {
        if (constraint.rule != Rule::Coincident) return false;
        const bool leads = constraint.source == line;
        if (!leads && constraint.target != line) return false;
        const bool end = leads ? constraint.source_end : constraint.target_end;
        const P was = place(before, end), way = place(now, end) - was;
        if (length(way) <= tolerance) return false;
        // As a target, the line would be pulled back to its source, so the constraint goes. As a
        // source, it goes only if the end moved towards the other end. If (0, 0) to (10, 0) now
        // ends at (14, 0), the product is 4 * 10 and the constraint stays; at (6, 0) it is -4 * 10
        // and the constraint goes.
        return !leads || dot(way, was - place(before, !end)) < 0;
    });
}

}  // namespace quv::constraints
