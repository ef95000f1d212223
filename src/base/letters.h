#pragma once

#include <algorithm>
#include <functional>
#include <string>
#include <string_view>

// Upper and lower case in every alphabet, and the comparison of names that users give. A text may
// change its length: "ß" becomes "SS". For keywords in ASCII see text.h.
namespace quv {

std::string upper_case(std::string_view text);
std::string lower_case(std::string_view text);
/// Returns a letter in the form that begins a word: "d" becomes "D". Georgian letters stay as they
/// are, since Georgian has no words that only begin with a capital.
std::string capital(std::string_view letter);

/// Returns a text without differences of letter case, for comparisons: "TÜREN" and "türen" give the
/// same result, also if the dots of "ü" are a character of their own. "Maße" and "Masse" stay
/// different.
std::string folded(std::string_view text);
/// Whether two names of layers, blocks, layouts or views count as the same: letter case makes no
/// difference.
bool same_name(std::string_view a, std::string_view b);
/// Returns the item that is called exactly `name`, otherwise the first item whose name differs only
/// in letter case. Returns the end of `all` if there is neither.
template <class All, class NameOf = std::identity>
auto find_name(const All& all, std::string_view name, NameOf name_of = {}) {
    const auto exactly = std::ranges::find(all, name, name_of);
    if (exactly != std::ranges::end(all)) return exactly;
    return std::ranges::find_if(
        all, [&](std::string_view other) { return same_name(other, name); }, name_of);
}
/// Returns the name in `all` that matches a typed name, as `find_name` does. For example, "doors"
/// gives "Doors" if a layer has that name. Returns `typed` if no name matches.
template <class All, class NameOf = std::identity>
std::string existing_spelling(const All& all, std::string_view typed, NameOf name_of = {}) {
    const auto found = find_name(all, typed, name_of);
    return std::string(found == std::ranges::end(all) ? typed : std::invoke(name_of, *found));
}

bool is_letter(char32_t character);
bool is_upper_case(char32_t letter);
bool is_lower_case(char32_t letter);

}  // namespace quv
