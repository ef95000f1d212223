#pragma once

#include <string_view>

#include "commands/command.h"
#include "model/styles/hatch_settings.h"

namespace quv::commands {

/// A question about the look of a hatch. It belongs to the option `keyword` of the hatch commands.
struct HatchOption {
    std::string_view keyword;
    /// Returns the prompt. Its default value is the present one of the settings.
    Prompt (*question)(const HatchSettings& settings, const Document& document);
    /// Stores the answer in the settings, or refuses it. Returns the question to ask next; null if
    /// there is none.
    const HatchOption* (*take)(const Answer& a, HatchSettings& settings);
};

/// Returns the question that belongs to an option; null if there is none.
const HatchOption* hatch_option(std::string_view keyword);

}  // namespace quv::commands
