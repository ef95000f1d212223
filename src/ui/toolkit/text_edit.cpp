#include "ui/toolkit/text_edit.h"

#include <algorithm>
#include <utility>

#include "base/text.h"
#include "base/text_breaks.h"

namespace quv::ui {

using platform::Key;

std::size_t TextEdit::character_at(const std::string& text, std::size_t place) {
    std::size_t at = std::min(place, text.size());
    while (at > 0 && at < text.size() && (static_cast<unsigned char>(text[at]) & 0xC0) == 0x80)
        --at;
    return at;
}

std::string_view TextEdit::selected(const std::string& text) const {
    const auto [first, last] = std::minmax({caret(text), character_at(text, anchor_)});
    return std::string_view(text).substr(first, last - first);
}

void TextEdit::go_to(std::size_t place, bool selects) {
    caret_ = place;
    if (!selects) anchor_ = place;
    apart_ = true;
}

void TextEdit::select(std::size_t from, std::size_t to) {
    go_to(from);
    go_to(to, true);
}

/// Whether `next` only goes on with what `last` has begun.
bool TextEdit::join(Change& last, const Change& next) {
    if (next.before.empty() && last.at + last.after.size() == next.at) {
        const bool begins_word =
            trim_end(last.after).size() < last.after.size() && !trim(next.after).empty();
        if (!begins_word) last.after += next.after;
        return !begins_word;
    }
    if (!next.after.empty() || !last.after.empty()) return false;
    if (next.at == last.at) {
        last.before += next.before;
    } else if (next.at + next.before.size() == last.at) {
        last.before.insert(0, next.before);
        last.at = next.at;
    } else {
        return false;
    }
    return true;
}

void TextEdit::insert(std::string& text, std::string_view typed) {
    const std::string_view replaced = selected(text);
    if (replaced.empty() && typed.empty()) return;
    const auto at = static_cast<std::size_t>(replaced.data() - text.data());
    Change change{at, std::string(replaced), std::string(typed)};
    text.replace(at, change.before.size(), change.after);
    undone_.clear();
    const bool joined = !apart_ && !done_.empty() && join(done_.back(), change);
    if (!joined) done_.push_back(std::move(change));
    go_to(at + typed.size());
    apart_ = false;
}

void TextEdit::paste(std::string& text, std::string_view pasted) {
    apart_ = true;
    insert(text, pasted);
    apart_ = true;
}

void TextEdit::step(std::string& text, Changes& from, Changes& to) {
    if (from.empty()) return;
    Change change = std::move(from.back());
    from.pop_back();
    const bool still_there =
        change.at <= text.size() && text.compare(change.at, change.after.size(), change.after) == 0;
    if (!still_there) return begin_anew();
    text.replace(change.at, change.after.size(), change.before);
    go_to(change.at + change.before.size());
    std::swap(change.before, change.after);
    to.push_back(std::move(change));
}

bool TextEdit::press(std::string& text, Key key, platform::Modifiers mods) {
    const std::size_t at = caret(text);
    const std::string_view part = selected(text);
    const auto begin = static_cast<std::size_t>(part.data() - text.data());
    const auto before = [&] { return mods.ctrl ? word_before(text, at) : letter_before(text, at); };
    const auto after = [&] { return mods.ctrl ? word_after(text, at) : letter_after(text, at); };
    const bool leaves_selection = !part.empty() && !mods.shift && !mods.ctrl;
    const auto erase_to = [&](std::size_t place) {
        if (part.empty()) anchor_ = at, caret_ = place;
        insert(text, "");
    };
    switch (key) {
        case Key::Left:
            go_to(leaves_selection ? begin : before(), mods.shift);
            return true;
        case Key::Right:
            go_to(leaves_selection ? begin + part.size() : after(), mods.shift);
            return true;
        case Key::Home:
            go_to(0, mods.shift);
            return true;
        case Key::End:
            go_to(std::string::npos, mods.shift);
            return true;
        case Key::Backspace:
            erase_to(before());
            return true;
        case Key::Delete:
            erase_to(after());
            return true;
        default:
            return false;
    }
}

}  // namespace quv::ui
