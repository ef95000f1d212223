/*
 * Finds the values of two named options and the first existing file among the arguments.
 */
#include "ui/start.h"

#include <algorithm>

#include "base/numbers.h"

namespace quv::ui {

StartOptions parse_arguments(const std::vector<std::string>& arguments) {
    const auto value_after = [&](std::string_view name) -> std::optional<std::string> {
        const auto found = std::ranges::find(arguments, name);
        if (found == arguments.end()) return {};
        // A name at the very end yields an empty string, which differs from a missing name.
        return found + 1 == arguments.end() ? std::string() : *(found + 1);
    };
    StartOptions options;
    options.benchmark = value_after("--bench");
    // `--bench` as the last argument has no value, so it gets 1000000.
    if (options.benchmark && arguments.back() == "--bench") options.benchmark = "1000000";
    options.stress = parse_whole<std::uint64_t>(value_after("--stress").value_or(""));
    for (const std::string& argument : arguments) {
        std::error_code ignored;
        if (!argument.starts_with("--") && std::filesystem::exists(argument, ignored)) {
            options.file = argument;
            break;
        }
    }
    return options;
}

}  // namespace quv::ui
