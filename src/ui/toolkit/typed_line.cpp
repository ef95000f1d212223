#include "ui/toolkit/typed_line.h"

#include <algorithm>
#include <iterator>
#include <limits>

#include "base/fonts/text_breaks.h"

namespace quv::ui {
namespace {

/// A character with its accents, and its position on the line.
struct PlacedCharacter {
    std::size_t begin, end;
    float left, right;
    bool leftwards;
};

/// Returns the characters of a line in the order in which the text stores them.
std::vector<PlacedCharacter> letters_on(const TextLine& line, CharacterWidth width) {
    constexpr float infinity = std::numeric_limits<float>::infinity();
    std::vector<PlacedCharacter> letters;
    for (std::size_t at = 0; at < line.text.size(); at = letters.back().end) {
        letters.push_back({at, letter_after(line.text, at), infinity, -infinity, false});
    }
    float x = 0;
    for (const ShownCharacter& shown : shown_order(line)) {
        PlacedCharacter& letter =
            *std::prev(std::ranges::upper_bound(letters, shown.begin, {}, &PlacedCharacter::begin));
        letter.left = std::min(letter.left, x);
        if (shown.form != 0) x += width(shown.form);
        letter.right = std::max(letter.right, x);
        letter.leftwards = shown.level % 2 == 1;
    }
    return letters;
}

/// Returns the x of the caret for a place in the text. The caret stands beside the character that
/// ends at this place: to the right of a Latin character, but to the left of a Hebrew or Arabic
/// one.
float behind(const std::vector<PlacedCharacter>& letters, std::size_t place) {
    if (letters.empty()) return 0;
    const PlacedCharacter& first = letters.front();
    if (place == 0) return first.leftwards ? first.right : first.left;
    const PlacedCharacter& last =
        *std::prev(std::ranges::lower_bound(letters, place, {}, &PlacedCharacter::begin));
    return last.leftwards ? last.left : last.right;
}

}  // namespace

float width_of(std::string_view part, CharacterWidth width) {
    float sum = 0;
    each_shown(part, [&](char32_t character) { sum += width(character); });
    return sum;
}

PointedAt pointed_at(const TextLine& line, float x, CharacterWidth width) {
    const std::vector<PlacedCharacter> letters = letters_on(line, width);
    const auto nearest = std::ranges::min_element(letters, {}, [x](const PlacedCharacter& letter) {
        return std::max(letter.left - x, x - letter.right);
    });
    if (nearest == letters.end()) return {0, 0};
    const bool is_left = x < (nearest->left + nearest->right) / 2;
    return {nearest->begin, is_left != nearest->leftwards ? nearest->begin : nearest->end};
}

float caret_x(const TextLine& line, std::size_t place, CharacterWidth width) {
    return behind(letters_on(line, width), place);
}

std::vector<Stretch> stretches(const TextLine& line, std::size_t from, std::size_t to,
                               CharacterWidth width) {
    std::vector<Stretch> found;
    for (const PlacedCharacter& letter : letters_on(line, width)) {
        if (letter.begin < from || letter.end > to) continue;
        if (!found.empty() && found.back().right == letter.left) {
            found.back().right = letter.right;
        } else if (!found.empty() && found.back().left == letter.right) {
            found.back().left = letter.left;
        } else {
            found.push_back({letter.left, letter.right});
        }
    }
    return found;
}

std::size_t place_beside(const TextLine& line, std::size_t place, bool to_left) {
    const std::vector<PlacedCharacter> letters = letters_on(line, [](char32_t) { return 1.0f; });
    const float from = behind(letters, place);
    const auto apart = [&](std::size_t other) {
        return std::max(place, other) - std::min(place, other);
    };
    std::size_t best = place;
    float shortest = std::numeric_limits<float>::infinity();
    const auto consider = [&](std::size_t other) {
        const float way = (behind(letters, other) - from) * (to_left ? -1 : 1);
        if (way <= 0 || way > shortest || (way == shortest && apart(other) > apart(best))) return;
        best = other;
        shortest = way;
    };
    consider(0);
    for (const PlacedCharacter& letter : letters) consider(letter.end);
    return best;
}

std::size_t outermost_place(const TextLine& line, bool on_left) {
    const std::vector<PlacedCharacter> letters = letters_on(line, [](char32_t) { return 1.0f; });
    std::size_t best = 0;
    for (const PlacedCharacter& letter : letters) {
        const float x = behind(letters, letter.end), outermost = behind(letters, best);
        if (on_left ? x < outermost : x > outermost) best = letter.end;
    }
    return best;
}

std::string_view first_part(std::string_view text, float room, CharacterWidth width) {
    std::size_t end = 0;
    while (end < text.size() && room > 0) room -= width(next_character(text, end));
    // In a text that runs from right to left, the last character stands at the left edge. If it
    // doesn't quite fit, it would push all other characters over the right edge, so it is left out.
    if (room < 0 && runs_leftwards(text.substr(0, end))) end = letter_before(text, end);
    return text.substr(0, end);
}

std::size_t last_part(std::string_view text, float room, CharacterWidth width) {
    std::size_t at = text.size();
    while (at > 0) {
        const std::size_t before = letter_before(text, at);
        room -= width_of(text.substr(before, at - before), width);
        if (room < 0) return at;
        at = before;
    }
    return 0;
}

std::size_t scrolled_line(std::string_view line, std::size_t first, std::size_t caret, float room,
                          CharacterWidth width) {
    const std::string_view before_caret = line.substr(0, caret);
    // Leaves some space between the caret and the edge, so that the user also sees the text beyond
    // the caret.
    if (first > caret) first = last_part(before_caret, room / 4, width);
    if (first < last_part(before_caret, room, width))
        first = last_part(before_caret, room * 3 / 4, width);
    return std::min(first, last_part(line, room, width));
}

}  // namespace quv::ui
