#pragma once

#include <cstddef>
#include <string_view>
#include <vector>

#include "base/fonts/text_order.h"

// Where the letters of one typed line stand, also where some of them run from right to left.
namespace quv::ui {

/// How wide a font shows a character.
using CharacterWidth = float (*)(char32_t character);

float width_of(std::string_view part, CharacterWidth width);

/// What the pointer means at `x`, measured from the left end of a line.
struct PointedAt {
    std::size_t letter;   // below it
    std::size_t nearest;  // place between two letters
};
PointedAt pointed_at(const TextLine& line, float x, CharacterWidth width);
/// The caret stands behind the letter before it: on its left, where that is Hebrew.
float caret_x(const TextLine& line, std::size_t place, CharacterWidth width);
/// Where the letters between two places stand, from left to right.
struct Stretch {
    float left, right;
};
std::vector<Stretch> stretches(const TextLine& line, std::size_t from, std::size_t to,
                               CharacterWidth width);
/// Where an arrow key leads on a line; the place itself at its ends.
std::size_t place_beside(const TextLine& line, std::size_t place, bool to_left);
/// Where the caret stands at the left or right end of a line.
std::size_t outermost_place(const TextLine& line, bool on_left);

/// As much of a text as fills the room; its last letter may be cut.
std::string_view first_part(std::string_view text, float room, CharacterWidth width);
/// The first place from which a text fits into the room up to its end.
std::size_t last_part(std::string_view text, float room, CharacterWidth width);

/// From where on a line is shown in a field that is too narrow for it: as before, unless
/// the caret would be out of sight or room unused.
std::size_t scrolled_line(std::string_view line, std::size_t first, std::size_t caret, float room,
                          CharacterWidth width);

}  // namespace quv::ui
