#pragma once

#include <cstddef>
#include <string>
#include <string_view>
#include <vector>

#include "platform/window.h"

namespace quv::ui {

/// Typing into a text that somebody else owns and may replace: the caret, what is
/// selected, and what can be taken back. Places are counted in bytes.
class TextEdit {
  public:
    std::size_t caret(const std::string& text) const { return character_at(text, caret_); }
    std::string_view selected(const std::string& text) const;

    /// With `selects`, what lies between is selected.
    void go_to(std::size_t place, bool selects = false);
    void select(std::size_t from, std::size_t to);
    void select_all() { select(0, std::string::npos); }
    /// Somebody has put another text in place of this one.
    void begin_anew() { *this = {}; }

    /// Takes the place of what is selected.
    void insert(std::string& text, std::string_view typed);
    /// As one step, however it was typed before and is after it.
    void paste(std::string& text, std::string_view pasted);
    /// Moves, selects with Shift, and deletes; whether the key was one for that.
    bool press(std::string& text, platform::Key key, platform::Modifiers mods);

    /// A word that was typed is one step, and so are letters deleted one after the other.
    void undo(std::string& text) { step(text, done_, undone_); }
    void redo(std::string& text) { step(text, undone_, done_); }

  private:
    /// One text in place of another.
    struct Change {
        std::size_t at;
        std::string before, after;
    };
    using Changes = std::vector<Change>;

    static std::size_t character_at(const std::string& text, std::size_t place);
    static bool join(Change& last, const Change& next);
    void step(std::string& text, Changes& from, Changes& to);

    // Beyond the text they mean its end.
    std::size_t caret_ = std::string::npos;
    std::size_t anchor_ = std::string::npos;  // where the selection begins
    Changes done_, undone_;
    bool apart_ = true;  // the next change is a step of its own
};

/// What a text from outside becomes in a field: no signs that nobody sees, and in one
/// line a blank in place of tabs and line ends.
std::string as_typed(std::string_view text, bool has_lines);

}  // namespace quv::ui
