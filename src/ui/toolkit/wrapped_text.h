#pragma once

#include <cstddef>
#include <string>
#include <string_view>
#include <vector>

// Where the letters of a typed text stand. Only what is in sight is measured, except
// for lines that break by themselves.
namespace quv::ui {

/// How wide a font shows a character.
using CharacterWidth = float (*)(char32_t character);

float width_of(std::string_view part, CharacterWidth width);
/// The place between two letters of a line that is nearest to `x`, measured from its
/// beginning.
std::size_t place_at(std::string_view line, float x, CharacterWidth width);
/// As much of a text as fills the room; its last letter may be cut.
std::string_view first_part(std::string_view text, float room, CharacterWidth width);
/// The first place from which a text fits into the room up to its end.
std::size_t last_part(std::string_view text, float room, CharacterWidth width);

/// From where on a line is shown in a field that is too narrow for it: as before, unless
/// the caret would be out of sight or room unused.
std::size_t scrolled_line(std::string_view line, std::size_t first, std::size_t caret, float room,
                          CharacterWidth width);

/// A text in lines that end where it says so, or where a word no longer fits.
class WrappedText {
  public:
    WrappedText(std::string text, float room, CharacterWidth width);
    const std::string& text() const { return text_; }
    float room() const { return room_; }

    std::size_t count() const { return lines_.size(); }
    /// Without the line end or the blank after it.
    std::string_view line(std::size_t number) const;
    std::size_t begin(std::size_t number) const { return lines_[number].begin; }
    std::size_t end(std::size_t number) const;
    std::size_t line_of(std::size_t place) const;
    float x_of(std::size_t place) const;
    std::size_t place_at(std::size_t number, float x) const;

  private:
    struct Line {
        std::size_t begin, end;
    };
    void break_lines();

    std::string text_;
    float room_;
    CharacterWidth width_;
    std::vector<Line> lines_;
};

}  // namespace quv::ui
