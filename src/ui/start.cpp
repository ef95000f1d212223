#include "ui/start.h"

#include <algorithm>
#include <charconv>

namespace quv::ui {

std::optional<std::uint64_t> parse_count(std::string_view text) {
    if (text.starts_with('+')) text.remove_prefix(1);
    std::uint64_t count = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), count);
    if (text.empty() || error != std::errc() || end != text.data() + text.size()) return {};
    return count;
}

StartOptions parse_arguments(const std::vector<std::string>& arguments) {
    const auto value_after = [&](std::string_view name) -> std::optional<std::string> {
        const auto found = std::ranges::find(arguments, name);
        if (found == arguments.end()) return {};
        return found + 1 == arguments.end() ? std::string() : *(found + 1);
    };
    StartOptions options;
    options.benchmark = value_after("--bench");
    if (options.benchmark && arguments.back() == "--bench") options.benchmark = "1000000";
    options.stress = parse_count(value_after("--stress").value_or(""));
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
