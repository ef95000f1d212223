#pragma once

#include <cstddef>
#include <string>
#include <string_view>
#include <vector>

#include "ui/toolkit/typed_line.h"

namespace quv::ui {

/// A text that is broken into lines of a given width. A line ends at a line end of the text, or
/// where the next word no longer fits.
class WrappedText {
  public:
    WrappedText(std::string text, float room, CharacterWidth width);
    const std::string& text() const { return text_; }
    float room() const { return room_; }

    std::size_t count() const { return lines_.size(); }
    /// Returns a line without the character at which the text was broken: a line end or a space.
    TextLine line(std::size_t number) const;
    std::size_t begin(std::size_t number) const { return lines_[number].begin; }
    std::size_t end(std::size_t number) const;
    std::size_t line_of(std::size_t place) const;
    float x_of(std::size_t place) const;
    std::size_t place_at(std::size_t number, float x) const;
    std::size_t letter_at(std::size_t number, float x) const;

  private:
    struct Line {
        std::size_t begin, end;
        bool to_left;
    };
    void break_lines();

    std::string text_;
    float room_;
    CharacterWidth width_;
    std::vector<Line> lines_;
};

}  // namespace quv::ui
