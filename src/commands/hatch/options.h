#pragma once

#include <string_view>

#include "commands/command.h"
#include "model/styles/hatch_settings.h"

namespace quv::commands {

/// A question about how a hatch looks.
struct HatchOption {
    std::string_view keyword;
    /// It offers what the settings hold.
    Prompt (*question)(const HatchSettings& settings, const Document& document);
    /// Sets what was answered, or refuses it. The question that comes next; null: none.
    const HatchOption* (*take)(const Answer& a, HatchSettings& settings);
};

/// Null when no question has this keyword.
const HatchOption* hatch_option(std::string_view keyword);

}  // namespace quv::commands
