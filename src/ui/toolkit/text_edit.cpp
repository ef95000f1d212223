/*
 * Changes a text of the caller in response to typing, pasting and keys, and records each change so
 * that it can be undone. Typing, pasting and deleting all go through `insert`, which replaces the
 * selection and adds to `done_`; `step` moves changes between `done_` and `undone_`. `apart_`
 * decides whether a change may merge with the one before it: moving the caret sets it, and
 * `insert` clears it last. Since the caller may replace the text at any time, stored places are
 * fitted to the text when they are read.
 */
#include "ui/toolkit/text_edit.h"

#include <algorithm>
#include <utility>

#include "base/fonts/text_breaks.h"
#include "base/fonts/text_order.h"
#include "base/text.h"
#include "ui/toolkit/typed_line.h"

namespace quv::ui {

using platform::Key;

namespace {

// Returns the line around `place`, without its line end. At place 0, `place - 1` would wrap around
// and find the last line end of the text, hence the separate case. Without a line end before
// `place`, `npos + 1` gives 0. For "ab\ncd" and place 4, the result is "cd".
std::string_view paragraph_at(const std::string& text, std::size_t place) {
    const std::size_t begin = place == 0 ? 0 : text.rfind('\n', place - 1) + 1;
    return std::string_view(text).substr(begin, text.find('\n', place) - begin);
}

/// Returns the place to which an arrow key moves the caret. In a line with Hebrew or Arabic, the
/// caret moves to the next character on the screen, which may not be the next one in the text.
std::size_t place_beside(const std::string& text, std::size_t place, bool to_left, bool by_word) {
    const std::string_view line = paragraph_at(text, place);
    if (!runs_leftwards(line)) {
        if (to_left) return by_word ? word_before(text, place) : letter_before(text, place);
        return by_word ? word_after(text, place) : letter_after(text, place);
    }
    const auto begin = static_cast<std::size_t>(line.data() - text.data());
    const std::size_t start = place - begin;
    std::size_t at = ui::place_beside(line, start, to_left);
    // The caret is at the edge of the line on the screen, so it goes on to the neighbouring line:
    // backwards from the start of this line, otherwise forwards.
    if (at == start) return start == 0 ? letter_before(text, place) : letter_after(text, place);
    const auto begins_word = [&] {
        const std::string_view word = word_at(line, at);
        return word.data() == line.data() + at && !trim(word).empty();
    };
    // Moves on by characters until a word begins at `at`, or until the edge of the line stops the
    // caret.
    for (std::size_t last = start; by_word && at != last && !begins_word();)
        at = ui::place_beside(line, last = at, to_left);
    return begin + at;
}

}  // namespace

// Limits a place to the text and moves it back to the first byte of a UTF-8 character, as the
// following bytes have the form 10xxxxxx. In "aé", which has 3 bytes, place 2 becomes 1.
std::size_t TextEdit::character_at(const std::string& text, std::size_t place) {
    std::size_t at = std::min(place, text.size());
    while (at > 0 && at < text.size() && (static_cast<unsigned char>(text[at]) & 0xC0) == 0x80)
        --at;
    return at;
}

// Even an empty result points into `text`. `insert` and `press` rely on this when they compute the
// place from `data()`.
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

/// Merges the change `next` into `last` if it continues `last`, as the next letter of a word does.
/// `undo` then takes back both together. Returns whether the changes were merged.
bool TextEdit::join(Change& last, const Change& next) {
    if (next.before.empty() && last.at + last.after.size() == next.at) {
        // A new word after a blank starts a new step, while the blank itself still belongs to the
        // word before it.
        const bool begins_word =
            trim_end(last.after).size() < last.after.size() && !trim(next.after).empty();
        if (!begins_word) last.after += next.after;
        return !begins_word;
    }
    if (!next.after.empty() || !last.after.empty()) return false;
    // Delete keeps its place, so the erased text is appended. Backspace moves to the left, so it
    // is put in front: "c" erased at 2 and then "b" at 1 become "bc" at 1.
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
    // Copies the selected text, because `replaced` is a view into `text`, which the next line
    // changes.
    Change change{at, std::string(replaced), std::string(typed)};
    text.replace(at, change.before.size(), change.after);
    undone_.clear();
    const bool joined = !apart_ && !done_.empty() && join(done_.back(), change);
    if (!joined) done_.push_back(std::move(change));
    go_to(at + typed.size());
    // Has to follow `go_to`, which sets `apart_`; otherwise no two typed letters would merge.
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
    // If the caller has changed the text so that `after` is no longer at its place, the recorded
    // places mean nothing, and the whole history is dropped.
    const bool still_there =
        change.at <= text.size() && text.compare(change.at, change.after.size(), change.after) == 0;
    if (!still_there) return begin_anew();
    text.replace(change.at, change.after.size(), change.before);
    go_to(change.at + change.before.size());
    // Swapped, the change describes the way back, so the same function serves `undo` and `redo`.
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
        // Sets the fields directly, since `go_to` would set `apart_` and make each deletion a step
        // of its own.
        if (part.empty()) anchor_ = at, caret_ = place;
        insert(text, "");
    };
    switch (key) {
        case Key::Left:
        case Key::Right: {
            const bool to_left = key == Key::Left;
            // The left arrow leads to the left edge of the selection, which is its end if the text
            // runs leftwards.
            const bool to_begin = to_left != runs_leftwards(part);
            go_to(leaves_selection ? begin + (to_begin ? 0 : part.size())
                                   : place_beside(text, at, to_left, mods.ctrl),
                  mods.shift);
            return true;
        }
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

std::string as_typed(std::string_view text, bool has_lines) {
    std::string typed = clean_utf8(text);
    // Other programs also end lines with U+2028, U+2029 or U+0085.
    for (const std::string_view end : {"\r\n", "\r", "\u2028", "\u2029", "\u0085"})
        typed = replace_all(typed, end, "\n");
    // The cast keeps bytes of UTF-8 from 0x80 up, which would count as less than a space where
    // `char` is signed.
    std::erase_if(typed, [](char c) {
        return (static_cast<unsigned char>(c) < ' ' && c != '\n' && c != '\t') || c == 0x7F;
    });
    if (has_lines) return typed;
    while (typed.ends_with('\n')) typed.pop_back();
    // Line ends at the end of the text are already gone, so a copied line "a\tb\n" becomes "a b"
    // without a space after it.
    std::ranges::replace_if(
        typed, [](char c) { return c == '\n' || c == '\t'; }, ' ');
    return typed;
}

}  // namespace quv::ui
