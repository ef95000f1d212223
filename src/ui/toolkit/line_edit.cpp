/*
 * Edits a line that the caller owns by means of two byte positions, the caret and the anchor; the
 * text between them is selected. The positions are not adjusted when the owner replaces the line,
 * so `character_at` first brings them to the start of a character within the current text.
 * Deleting is inserting nothing over the selection.
 */
#include "ui/toolkit/line_edit.h"

#include <algorithm>

namespace quv::ui {
namespace {

using platform::Key;

// In UTF-8, the second and later bytes of a character have the form 10xxxxxx.
bool inside_character(const std::string& line, std::size_t at) {
    return at < line.size() && (static_cast<unsigned char>(line[at]) & 0xC0) == 0x80;
}

std::size_t step_left(const std::string& line, std::size_t at, bool word) {
    const auto one = [&] {
        do --at;
        while (at > 0 && inside_character(line, at));
    };
    // With `word`, the steps go on to the start of a word: in "ab cd", 5 becomes 4 and then 3,
    // where a space comes before a letter.
    if (at > 0) one();
    while (word && at > 0 && !(line[at - 1] == ' ' && line[at] != ' ')) one();
    return at;
}

std::size_t step_right(const std::string& line, std::size_t at, bool word) {
    const auto one = [&] {
        do ++at;
        while (inside_character(line, at));
    };
    if (at < line.size()) one();
    while (word && at < line.size() && !(line[at - 1] == ' ' && line[at] != ' ')) one();
    return at;
}

}  // namespace

std::size_t LineEdit::character_at(const std::string& line, std::size_t place) {
    std::size_t at = std::min(place, line.size());
    while (inside_character(line, at)) --at;
    return at;
}

std::string_view LineEdit::selected(const std::string& line) const {
    // The braces make `minmax` return copies. With two plain arguments it would return references
    // to temporaries that no longer exist on the next line.
    const auto [first, last] = std::minmax({caret(line), character_at(line, anchor_)});
    return std::string_view(line).substr(first, last - first);
}

void LineEdit::insert(std::string& line, std::string_view typed) {
    const std::string_view replaced = selected(line);
    // Computed before the line changes, since `replaced` points into it.
    const auto at = static_cast<std::size_t>(replaced.data() - line.data());
    line.replace(at, replaced.size(), typed);
    set_caret(at + typed.size());
}

void LineEdit::point_at(std::size_t place, bool drags) {
    caret_ = place;
    if (!drags) anchor_ = place;
}

bool LineEdit::press(std::string& line, Key key, platform::Modifiers mods) {
    const std::size_t at = caret(line);
    const auto go_to = [&](std::size_t place) {
        mods.shift ? void(caret_ = place) : set_caret(place);
        return true;
    };
    const auto erase_to = [&](std::size_t place) {
        // Without a selection, the text between the caret and `place` becomes the selection.
        // Otherwise `place` is ignored and only the selected text goes.
        if (selected(line).empty()) anchor_ = at, caret_ = place;
        insert(line, "");
        return true;
    };
    switch (key) {
        case Key::Left:
            return go_to(step_left(line, at, mods.ctrl));
        case Key::Right:
            return go_to(step_right(line, at, mods.ctrl));
        case Key::Home:
            return go_to(0);
        case Key::End:
            return go_to(std::string::npos);
        case Key::Backspace:
            return erase_to(step_left(line, at, mods.ctrl));
        case Key::Delete:
            return erase_to(step_right(line, at, mods.ctrl));
        default:
            return false;
    }
}

}  // namespace quv::ui
