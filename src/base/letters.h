#pragma once

#include <algorithm>
#include <functional>
#include <string>
#include <string_view>

// The letters of every alphabet, for texts that users read. One letter may become
// several: "ß" becomes "SS".
namespace quv {

std::string upper_case(std::string_view text);
std::string lower_case(std::string_view text);
/// A letter as words begin with it. Georgian ones stay as they are.
std::string capital(std::string_view letter);

/// A text without its letter case, to compare it with others: the same for "TÜREN" and "türen",
/// also where the dots are a character of their own. "Maße" and "Masse" stay two words.
std::string folded(std::string_view text);
/// Whether names that users give are the same, as of layers, blocks and sheets.
bool same_name(std::string_view a, std::string_view b);
/// The one that is called so, else the first whose name differs only in letter case.
template <class All, class NameOf = std::identity>
auto find_name(const All& all, std::string_view name, NameOf name_of = {}) {
    const auto exactly = std::ranges::find(all, name, name_of);
    if (exactly != std::ranges::end(all)) return exactly;
    return std::ranges::find_if(
        all, [&](std::string_view other) { return same_name(other, name); }, name_of);
}
/// How that one is spelled; without one as it was typed.
template <class All, class NameOf = std::identity>
std::string spelled(const All& all, std::string_view typed, NameOf name_of = {}) {
    const auto found = find_name(all, typed, name_of);
    return std::string(found == std::ranges::end(all) ? typed : std::invoke(name_of, *found));
}

bool is_letter(char32_t character);
bool is_upper_case(char32_t letter);
bool is_lower_case(char32_t letter);

}  // namespace quv
