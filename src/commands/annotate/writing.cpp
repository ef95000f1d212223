#include "commands/annotate/writing.h"

#include <algorithm>
#include <cstdint>
#include <unordered_set>
#include <vector>

#include "base/numbers.h"
#include "base/text.h"
#include "model/layouts/plot_set.h"
#include "model/percent_codes.h"
#include "model/settings.h"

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

/// Which letters stood in the text before: the longest row of them that both have in common.
std::vector<bool> letters_from_before(std::string_view typed, std::string_view before) {
    constexpr std::size_t most = 4'000'000;  // beyond this only both ends are compared
    std::vector<bool> known(typed.size());
    std::size_t begin = 0, end = 0;
    const std::size_t shorter = std::min(typed.size(), before.size());
    while (begin < shorter && typed[begin] == before[begin]) known[begin++] = true;
    while (end < shorter - begin &&
           typed[typed.size() - 1 - end] == before[before.size() - 1 - end]) {
        known[typed.size() - 1 - end++] = true;
    }
    const std::string_view now = typed.substr(begin, typed.size() - begin - end);
    const std::string_view old = before.substr(begin, before.size() - begin - end);
    const std::size_t width = old.size() + 1;
    if (now.empty() || old.empty() || now.size() > most / width) return known;

    // In common from each letter of both on.
    std::vector<std::uint32_t> common((now.size() + 1) * width);
    const auto at = [&](std::size_t i, std::size_t k) -> std::uint32_t& {
        return common[i * width + k];
    };
    for (std::size_t i = now.size(); i-- > 0;) {
        for (std::size_t k = old.size(); k-- > 0;) {
            at(i, k) =
                now[i] == old[k] ? at(i + 1, k + 1) + 1 : std::max(at(i + 1, k), at(i, k + 1));
        }
    }
    for (std::size_t i = 0, k = 0; i < now.size() && k < old.size();) {
        if (now[i] == old[k]) {
            known[begin + i++] = true;
            ++k;
        } else {
            at(i + 1, k) >= at(i, k + 1) ? ++i : ++k;
        }
    }
    return known;
}

}  // namespace

std::string with_signs_and_lines(std::string_view typed, std::string_view before) {
    // Whoever corrects a text leaves one side of them as it was.
    std::unordered_set<std::string_view> left, right;
    constexpr std::size_t none = std::string_view::npos;
    for (std::size_t at = 0; (at = find_line_break(before, at)) != none; at += 2) {
        const Surroundings around(before, at);
        left.insert(around.left);
        right.insert(around.right);
    }
    const std::vector<bool> known = letters_from_before(typed, before);
    std::string text;
    std::size_t done = 0;
    for (std::size_t at = 0; (at = find_line_break(typed, at)) != none; at += 2) {
        if (known[at] || known[at + 1]) continue;  // half a marker isn't typed
        const Surroundings around(typed, at);
        if (left.contains(around.left) || right.contains(around.right)) continue;
        text += typed.substr(done, at - done);
        text += '\n';
        done = at + 2;
    }
    return text::with_signs(text += typed.substr(done));
}

void tell_of_small_letters(const Answer& a, double height, std::string_view command) {
    constexpr double readable = 3;  // pixels
    const StepContext& here = a.here();
    if (height * here.scale >= readable) return;
    const bool is_text = command == "STYLE";
    if (!here.memory.told_of_small_letters.emplace(here.drawing, is_text).second) return;
    a.say(message("Text height is {}. {} sets another one.", format_readable(height), command));
}

void tell_of_dimension_letters(const Answer& a, double height) {
    constexpr double largest = 0.1;  // of the sheet's shorter side
    if (const auto sheet = a.here().layout) {
        const auto [width, length] = sheet_size(a.here().model->layouts[*sheet]);
        if (height > largest * std::min(width, length)) {
            a.say(message("Text height is {} on this sheet. DIMSTYLE saves a style for sheets.",
                          format_readable(height)));
        }
    }
    // DIMSCALE would change those in the model, too.
    tell_of_small_letters(a, height, a.here().layout ? "DIMSTYLE" : "DIMSCALE");
}

double text_height(const Document& document) {
    const double set = setting::number(document.settings, "textH");
    return set > 0 ? set : 2.5;
}

}  // namespace quv::commands
