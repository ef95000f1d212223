#include "ui/toolkit/line_edit.h"

#include <algorithm>

namespace quv::ui {
namespace {

using platform::Key;

bool inside_character(const std::string& line, std::size_t at) {
    return at < line.size() && (static_cast<unsigned char>(line[at]) & 0xC0) == 0x80;
}

std::size_t step_left(const std::string& line, std::size_t at, bool word) {
    const auto one = [&] {
        do --at;
        while (at > 0 && inside_character(line, at));
    };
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

std::size_t LineEdit::caret(const std::string& line) const {
    std::size_t at = std::min(caret_, line.size());
    while (inside_character(line, at)) --at;
    return at;
}

void LineEdit::insert(std::string& line, std::string_view typed) {
    const std::size_t at = caret(line);
    line.insert(at, typed);
    caret_ = at + typed.size();
}

bool LineEdit::press(std::string& line, Key key, platform::Modifiers mods) {
    const std::size_t at = caret(line);
    switch (key) {
        case Key::Left:
            caret_ = step_left(line, at, mods.ctrl);
            return true;
        case Key::Right:
            caret_ = step_right(line, at, mods.ctrl);
            return true;
        case Key::Home:
            caret_ = 0;
            return true;
        case Key::End:
            to_end();
            return true;
        case Key::Backspace:
            caret_ = step_left(line, at, mods.ctrl);
            line.erase(caret_, at - caret_);
            return true;
        case Key::Delete:
            line.erase(at, step_right(line, at, mods.ctrl) - at);
            caret_ = at;
            return true;
        default:
            return false;
    }
}

}  // namespace quv::ui
