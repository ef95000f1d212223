#pragma once

#include <string_view>

#include "commands/command.h"
#include "model/styles/hatch_settings.h"

namespace quv::commands {

/// A question about one setting of a hatch, such as its pattern. The user asks for this question
/// with the option `keyword`.
struct HatchOption {
    std::string_view keyword;
    /// Returns the prompt that asks the question. Its default value is the current value in
    /// `settings`.
    Prompt (*question)(const HatchSettings& settings, const Document& document);
    /// Stores the answer in `settings`, or refuses the answer. Returns the question that has to
    /// follow, or null if there is none.
    const HatchOption* (*take)(const Answer& a, HatchSettings& settings);
};

/// Returns the question for an option of the hatch commands. Returns null if the option has no
/// question.
const HatchOption* hatch_option(std::string_view keyword);

}  // namespace quv::commands
