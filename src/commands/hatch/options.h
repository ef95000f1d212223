#pragma once

#include <string_view>

#include "commands/command.h"
#include "model/styles/hatch_settings.h"

namespace quv::commands {

/// A question that the hatch commands ask about one setting of a hatch, such as its pattern. A
/// command asks this question after the user has chosen the option `keyword`.
struct HatchOption {
    std::string_view keyword;
    /// Returns the prompt that asks for the setting. Its default value is the current value in
    /// `settings`.
    Prompt (*question)(const HatchSettings& settings, const Document& document);
    /// Stores the user's answer in `settings`, or refuses the answer. Returns the question that the
    /// command asks next, or null if it asks no other question.
    const HatchOption* (*take)(const Answer& a, HatchSettings& settings);
};

/// Returns the question that belongs to an option of the hatch commands, such as "Pattern". Returns
/// null if the option asks no question.
const HatchOption* hatch_option(std::string_view keyword);

}  // namespace quv::commands
