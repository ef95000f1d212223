#include "commands/annotate/writing.h"

#include <algorithm>
#include <unordered_set>

namespace quv::commands {
namespace {

std::size_t find_line_break(std::string_view text, std::size_t from) {
    const auto is_one = [&] { return text[from + 1] == 'P' || text[from + 1] == 'p'; };
    while ((from = text.find('\\', from)) != std::string_view::npos) {
        if (from + 1 < text.size() && is_one()) break;
        ++from;
    }
    return from;
}

/// The letters on either side of a line break, itself included.
struct Surroundings {
    std::string_view left, right;

    Surroundings(std::string_view text, std::size_t at) {
        constexpr std::size_t reach = 4;
        const std::size_t begin = at - std::min(at, reach);
        left = text.substr(begin, at + 2 - begin);
        right = text.substr(at, 2 + reach);
    }
};

}  // namespace

std::string with_line_breaks(std::string_view typed, std::string_view before) {
    // Whoever corrects a text leaves one side of them as it was.
    std::unordered_set<std::string_view> left, right;
    constexpr std::size_t none = std::string_view::npos;
    for (std::size_t at = 0; (at = find_line_break(before, at)) != none; at += 2) {
        const Surroundings around(before, at);
        left.insert(around.left);
        right.insert(around.right);
    }
    std::string text;
    std::size_t done = 0;
    for (std::size_t at = 0; (at = find_line_break(typed, at)) != none; at += 2) {
        const Surroundings around(typed, at);
        if (left.contains(around.left) || right.contains(around.right)) continue;
        text += typed.substr(done, at - done);
        text += '\n';
        done = at + 2;
    }
    return text += typed.substr(done);
}

double text_height(const Document& document) {
    const double set = document.setting_f64("textH");
    return set > 0 ? set : 2.5;
}

}  // namespace quv::commands
