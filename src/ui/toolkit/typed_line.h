#pragma once

#include <cstddef>
#include <string_view>
#include <vector>

#include "base/fonts/text_order.h"

// Finds where the characters of a line stand, and where the caret stands between them.
//
// A place is a number of bytes from the beginning of the line. Hebrew and Arabic are written from
// right to left, so neighbours in the text may stand apart on the line. An example, in which C and
// D are Hebrew letters of two bytes each: the text "abCD" is shown as "abDC". The caret stands
// behind the character before its place. Behind C, at place 4, it is to the left of C. Behind D, at
// place 6, it is to the left of D.
namespace quv::ui {

/// A function that returns the width of a character in the current font.
using CharacterWidth = float (*)(char32_t character);

float width_of(std::string_view part, CharacterWidth width);

/// What the pointer is over when it is `x` points right of the beginning of a line.
struct PointedAt {
    std::size_t letter;   // the place where the character under the pointer begins
    std::size_t nearest;  // the place between two characters next to the pointer
};
PointedAt pointed_at(const TextLine& line, float x, CharacterWidth width);
/// Returns the x at which the caret stands for a place in the line.
float caret_x(const TextLine& line, std::size_t place, CharacterWidth width);
/// A part of a line, in points from its left end. `stretches` returns the parts in which the text
/// between two places stands: several if the line is written in both directions.
struct Stretch {
    float left, right;
};
std::vector<Stretch> stretches(const TextLine& line, std::size_t from, std::size_t to,
                               CharacterWidth width);
/// Returns the place to which an arrow key moves the caret, or `place` itself at the end of the
/// line.
std::size_t place_beside(const TextLine& line, std::size_t place, bool to_left);
/// Returns the place for which the caret stands at the left or right end of a line.
std::size_t outermost_place(const TextLine& line, bool on_left);

/// Returns the beginning of a text that fills a width. Its last character may be cut off.
std::string_view first_part(std::string_view text, float room, CharacterWidth width);
/// Returns the first place from which the rest of a text fits into a width.
std::size_t last_part(std::string_view text, float room, CharacterWidth width);

/// Returns the place from which to show a line that is too long for its field. This is still
/// `first` unless the caret would be out of view or a part of the field would stay empty.
std::size_t scrolled_line(std::string_view line, std::size_t first, std::size_t caret, float room,
                          CharacterWidth width);

}  // namespace quv::ui
