#pragma once

#include <cstddef>
#include <string_view>
#include <vector>

#include "base/fonts/text_order.h"

// Finds where the characters of a line stand, and where the caret stands between them.
//
// A place is a number of bytes from the beginning of the line. Hebrew and Arabic are written from
// right to left, so characters that follow each other in the text may stand apart on the line. If
// the caret is at a place, it is drawn beside the character that ends at this place: to the right
// of a Latin character, but to the left of a Hebrew one.
//
// Example: the text is "abCD", in which C and D are Hebrew letters of two bytes each. The line
// shows "abDC". The caret is drawn here as "|":
//
//     place 2, after b:  ab|DC
//     place 4, after C:  abD|C
//     place 6, after D:  ab|DC
namespace quv::ui {

/// A function that returns the width of a character in the current font.
using CharacterWidth = float (*)(char32_t character);

float width_of(std::string_view part, CharacterWidth width);

/// The character under the pointer, and the position of the caret that is nearest to the pointer.
/// `pointed_at` finds both if the pointer is `x` screen points to the right of the line's left end.
struct PointedAt {
    std::size_t letter;   // the place at which the character under the pointer begins
    std::size_t nearest;  // the place between two characters that is nearest to the pointer
};
PointedAt pointed_at(const TextLine& line, float x, CharacterWidth width);
/// Returns the x of the caret, in screen points from the left end of the line, if the caret is at
/// the byte `place` of the text.
float caret_x(const TextLine& line, std::size_t place, CharacterWidth width);
/// A part of a line, in screen points from its left end. `stretches` returns the parts that show
/// the text between two places. There are several parts if the line mixes both directions of
/// writing.
struct Stretch {
    float left, right;
};
std::vector<Stretch> stretches(const TextLine& line, std::size_t from, std::size_t to,
                               CharacterWidth width);
/// Returns the place to which the left or right arrow key moves the caret. Returns `place` itself
/// at the end of the line.
std::size_t place_beside(const TextLine& line, std::size_t place, bool to_left);
/// Returns the place in the text at which the caret stands at the left or right end of the line. If
/// the line mixes both directions of writing, this can be a place in the middle of the text.
std::size_t outermost_place(const TextLine& line, bool on_left);

/// Returns as much of a text, from its beginning, as fills the width `room`. The last character may
/// extend beyond this width.
std::string_view first_part(std::string_view text, float room, CharacterWidth width);
/// Returns the first place in a text from which all of the remaining text fits into the width
/// `room`.
std::size_t last_part(std::string_view text, float room, CharacterWidth width);

/// Returns the first byte to show of a line that is too long for its field. `first` is the byte
/// that was shown first until now. It stays, unless the caret would be out of view or a part of the
/// field would be empty.
std::size_t scrolled_line(std::string_view line, std::size_t first, std::size_t caret, float room,
                          CharacterWidth width);

}  // namespace quv::ui
