#pragma once

#include <cstddef>
#include <string>
#include <string_view>

#include "platform/window.h"

namespace quv::ui {

/// Typing into one line of text that somebody else owns and may replace.
class LineEdit {
  public:
    std::size_t caret(const std::string& line) const { return character_at(line, caret_); }
    /// The selected part of the line.
    std::string_view selected(const std::string& line) const;
    void select_all() { set_caret(std::string::npos), anchor_ = 0; }

    /// Takes the place of what is selected.
    void insert(std::string& line, std::string_view typed);
    /// Moves, selects with Shift, and deletes; whether the key was one for a line.
    bool press(std::string& line, platform::Key key, platform::Modifiers mods);
    /// A click puts the caret there; dragging on selects.
    void point_at(std::size_t place, bool drags);
    void to_end() { set_caret(std::string::npos); }

  private:
    static std::size_t character_at(const std::string& line, std::size_t place);
    void set_caret(std::size_t place) { caret_ = anchor_ = place; }

    // Byte positions; beyond the text they mean its end.
    std::size_t caret_ = std::string::npos;
    std::size_t anchor_ = std::string::npos;  // where the selection begins
};

}  // namespace quv::ui
