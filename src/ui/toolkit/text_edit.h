#pragma once

#include <cstddef>
#include <string>
#include <string_view>
#include <vector>

#include "platform/window.h"

namespace quv::ui {

/// Edits a text that the caller owns and may replace. Keeps the caret, the selection and the
/// changes that can be undone. A place in the text is a number of bytes from its beginning.
class TextEdit {
  public:
    std::size_t caret(const std::string& text) const { return character_at(text, caret_); }
    std::string_view selected(const std::string& text) const;

    /// Moves the caret to a place. With `selects`, everything between the caret and the start of
    /// the selection is selected.
    void go_to(std::size_t place, bool selects = false);
    void select(std::size_t from, std::size_t to);
    void select_all() { select(0, std::string::npos); }
    /// Forgets the caret, the selection and all changes, since the caller has replaced the text.
    void begin_anew() { *this = {}; }

    /// Replaces the selected text by what was typed.
    void insert(std::string& text, std::string_view typed);
    /// Replaces the selected text by `pasted`. `undo` takes this back as a step of its own, without
    /// the characters that were typed before or after.
    void paste(std::string& text, std::string_view pasted);
    /// Handles a key that moves the caret, selects (with Shift) or deletes. Returns false for all
    /// other keys.
    bool press(std::string& text, platform::Key key, platform::Modifiers mods);

    /// Takes back the last step. A typed word is one step, and so are several characters that were
    /// deleted one after the other.
    void undo(std::string& text) { step(text, done_, undone_); }
    void redo(std::string& text) { step(text, undone_, done_); }

  private:
    /// One change: the text `before`, which began at `at`, was replaced by `after`.
    struct Change {
        std::size_t at;
        std::string before, after;
    };
    using Changes = std::vector<Change>;

    static std::size_t character_at(const std::string& text, std::size_t place);
    static bool join(Change& last, const Change& next);
    void step(std::string& text, Changes& from, Changes& to);

    // `caret_` and `anchor_` may lie beyond the end of the text, and then mean its end.
    std::size_t caret_ = std::string::npos;
    std::size_t anchor_ = std::string::npos;  // where the selection begins; the caret is its end
    Changes done_, undone_;
    bool apart_ = true;  // `undo` takes back the next change as a step of its own
};

/// Converts a text from outside, such as the clipboard, to a text that a field accepts. Control
/// characters are removed. In a field of one line, spaces replace tabs and line ends.
std::string as_typed(std::string_view text, bool has_lines);

}  // namespace quv::ui
