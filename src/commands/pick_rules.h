#pragma once

#include <span>
#include <string_view>
#include <vector>

#include "base/result.h"
#include "model/document.h"

namespace quv {

/// A rule that a picked object must meet, and the message for an object that doesn't meet the rule.
struct PickRule {
    bool (*met)(const Document& document, const Entity& entity);
    std::string_view refusal;
    friend bool operator==(const PickRule&, const PickRule&) = default;
};

namespace pick {

/// Returns a rule that the object is of one of these kinds: pick::a<Line, Arc>("Pick an arc or
/// line.").
template <class... Kinds>
constexpr PickRule a(std::string_view refusal) {
    return {[](const Document&, const Entity& entity) {
                return ((entity.as<Kinds>() != nullptr) || ...);
            },
            refusal};
}

extern const PickRule unlocked;
extern const PickRule has_path;        // a line, arc, circle or polyline
extern const PickRule has_length;      // a line, arc, circle or polyline, but no construction line
extern const PickRule open_path;       // neither a circle nor a closed polyline
extern const PickRule can_be_trimmed;  // any object except a construction line
extern const PickRule can_be_extended;
extern const PickRule can_be_offset;

}  // namespace pick

inline constexpr std::string_view nothing_there = "Nothing there.";

/// Returns the object if it exists and meets all rules. Otherwise fails with the message of the
/// first rule that the object doesn't meet. The pointer is valid until the next edit.
Result<const Entity*> picked_object(const Document& document, EntityIndex index,
                                    const std::vector<PickRule>& rules);
/// Whether an object meets these rules. Ignores the rule `pick::unlocked`.
bool is_of_kind(const Document& document, const Entity& entity, std::span<const PickRule> rules);

}  // namespace quv
