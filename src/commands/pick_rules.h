#pragma once

#include <span>
#include <string_view>
#include <vector>

#include "base/result.h"
#include "model/document.h"

namespace quv {

/// What a picked object must be, and what is said when it is not.
struct PickRule {
    bool (*met)(const Document& document, const Entity& entity);
    std::string_view refusal;
    friend bool operator==(const PickRule&, const PickRule&) = default;
};

namespace pick {

/// An object of one of these kinds: pick::a<Line, Arc>("Pick an arc or line.").
template <class... Kinds>
constexpr PickRule a(std::string_view refusal) {
    return {[](const Document&, const Entity& entity) {
                return ((entity.as<Kinds>() != nullptr) || ...);
            },
            refusal};
}

extern const PickRule unlocked;
extern const PickRule has_path;        // a line, arc, circle or polyline
extern const PickRule has_length;      // … that is not endless
extern const PickRule open_path;       // … that has ends
extern const PickRule can_be_trimmed;  // not endless
extern const PickRule can_be_extended;
extern const PickRule can_be_offset;

}  // namespace pick

inline constexpr std::string_view nothing_there = "Nothing there.";

/// The object when it is there and meets the rules; else the refusal of the first
/// that it fails. The pointer holds until the next edit.
Result<const Entity*> picked_object(const Document& document, EntityIndex index,
                                    const std::vector<PickRule>& rules);
/// Whether an object meets the rules, but that its layer may be locked.
bool is_of_kind(const Document& document, const Entity& entity, std::span<const PickRule> rules);

}  // namespace quv
