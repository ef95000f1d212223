#pragma once

#include <cstddef>
#include <string>
#include <string_view>

#include "platform/window.h"

namespace quv::ui {

/// Typing into one line of text that somebody else owns and may replace.
class LineEdit {
  public:
    std::size_t caret(const std::string& line) const;
    void insert(std::string& line, std::string_view typed);
    /// Moves and deletes; whether the key was one for a line.
    bool press(std::string& line, platform::Key key, platform::Modifiers mods);
    void to_end() { caret_ = std::string::npos; }

  private:
    std::size_t caret_ = std::string::npos;  // a byte position; beyond the text: its end
};

}  // namespace quv::ui
