#pragma once

#include <initializer_list>
#include <string_view>

#include "base/result.h"
#include "commands/command.h"

// What commands ask of an object that was picked, with what they say when it is
// not so.
namespace quv::commands {

namespace pick {
extern const PickRule unlocked;
extern const PickRule has_path;        // a line, arc, circle or polyline
extern const PickRule has_length;      // … that is not endless
extern const PickRule open_path;       // … that has ends
extern const PickRule can_be_trimmed;  // not endless
extern const PickRule can_be_extended;
extern const PickRule can_be_offset;
}  // namespace pick

inline constexpr std::string_view nothing_there = "Nothing there.";

/// The object when it is there and meets the rules; else the refusal of the
/// first that it fails. The pointer holds until the next edit.
Result<const Entity*> picked_object(const Document& document, EntityIndex index,
                                    std::initializer_list<PickRule> rules,
                                    std::string_view missing = nothing_there);

}  // namespace quv::commands
