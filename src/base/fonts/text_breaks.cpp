#include "base/fonts/text_breaks.h"

#include <unicode/ubrk.h>
#include <unicode/uscript.h>
#include <unicode/utext.h>

#include <algorithm>
#include <memory>

#include "base/text.h"

namespace quv {
namespace {

bool is_inside_character(std::string_view text, std::size_t place) {
    return place < text.size() && (static_cast<unsigned char>(text[place]) & 0xC0) == 0x80;
}

/// Returns the start of the character to which the byte at `place` belongs. An invalid byte is a
/// character of its own.
std::size_t character_at(std::string_view text, std::size_t place) {
    constexpr std::size_t most_inside = 3;
    std::size_t begin = place;
    while (begin > 0 && place - begin < most_inside && is_inside_character(text, begin)) --begin;
    std::size_t end = begin;
    if (begin < place) next_character(text, end);
    return end > place ? begin : place;
}

struct Close {
    void operator()(UBreakIterator* breaks) const { ubrk_close(breaks); }
};
using Iterator = std::unique_ptr<UBreakIterator, Close>;

Iterator make(UBreakIteratorType type) {
    UErrorCode error = U_ZERO_ERROR;
    return Iterator(ubrk_open(type, "", nullptr, 0, &error));
}

bool take_text(UBreakIterator* breaks, std::string_view text) {
    UErrorCode error = U_ZERO_ERROR;
    UText* opened =
        utext_openUTF8(nullptr, text.data(), static_cast<std::int64_t>(text.size()), &error);
    ubrk_setUText(breaks, opened, &error);
    utext_close(opened);
    return U_SUCCESS(error);
}

/// Finds the ends of letters or words near a position. Looks only at the 1,000 bytes before and
/// after the position, so a long text takes no more time than a short one.
class Breaks {
  public:
    Breaks(UBreakIterator* breaks, std::string_view text, std::size_t place)
        : breaks_(breaks), text_(text), begin_(character_at(text, place - std::min(place, reach))) {
        const std::string_view near = text.substr(begin_, place - begin_ + reach);
        if (breaks_ && !take_text(breaks_, near)) breaks_ = nullptr;
    }

    std::size_t before(std::size_t place) const {
        if (place <= begin_) return begin_;
        const auto found = breaks_ ? ubrk_preceding(breaks_, inside(place)) : UBRK_DONE;
        return found == UBRK_DONE ? character_at(text_, place - 1) : outside(found);
    }
    std::size_t after(std::size_t place) const {
        if (place >= text_.size()) return text_.size();
        const auto found = breaks_ ? ubrk_following(breaks_, inside(place)) : UBRK_DONE;
        // After invalid bytes, the search may find `place` itself or a position before it. In this
        // case, the lines below return the end of the next character instead.
        if (found != UBRK_DONE && outside(found) > place) return outside(found);
        next_character(text_, place);
        return place;
    }

  private:
    static constexpr std::size_t reach = 1000;

    std::int32_t inside(std::size_t place) const {
        return static_cast<std::int32_t>(place - begin_);
    }
    std::size_t outside(std::int32_t place) const {
        return character_at(text_, begin_ + static_cast<std::size_t>(place));
    }

    UBreakIterator* breaks_;
    std::string_view text_;
    std::size_t begin_;
};

Breaks letters(std::string_view text, std::size_t place) {
    thread_local const Iterator iterator = make(UBRK_CHARACTER);
    return {iterator.get(), text, place};
}
Breaks words(std::string_view text, std::size_t place) {
    thread_local const Iterator iterator = make(UBRK_WORD);
    return {iterator.get(), text, place};
}

bool has_letters_without_blanks(std::string_view text) {
    for (std::size_t at = 0; at < text.size();) {
        const char32_t character = next_character(text, at);
        if (character < 0xE00) continue;
        UErrorCode error = U_ZERO_ERROR;
        const UScriptCode script = uscript_getScript(static_cast<UChar32>(character), &error);
        if (uscript_breaksBetweenLetters(script)) return true;
    }
    return false;
}

bool is_white(std::string_view text, std::size_t begin, std::size_t end) {
    return trim(text.substr(begin, end - begin)).empty();
}

/// Whether the character at `place` is ASCII but no line feed, or the text ends there. Two
/// neighbours of this kind are always separate letters. So most texts don't need the slow rules of
/// Unicode.
bool is_plain(std::string_view text, std::size_t place) {
    return place >= text.size() ||
           (static_cast<unsigned char>(text[place]) < 0x80 && text[place] != '\n');
}

}  // namespace

std::size_t letter_before(std::string_view text, std::size_t place) {
    return place > 0 && is_plain(text, place - 1) ? place - 1 : letters(text, place).before(place);
}
std::size_t letter_after(std::string_view text, std::size_t place) {
    const bool plain = place < text.size() && is_plain(text, place) && is_plain(text, place + 1);
    return plain ? place + 1 : letters(text, place).after(place);
}

std::size_t word_before(std::string_view text, std::size_t place) {
    const Breaks breaks = words(text, place);
    for (;;) {
        const std::size_t begin = breaks.before(place);
        if (begin == place || !is_white(text, begin, place)) return begin;
        place = begin;
    }
}

std::size_t word_after(std::string_view text, std::size_t place) {
    const Breaks breaks = words(text, place);
    place = breaks.after(place);
    for (;;) {
        const std::size_t end = breaks.after(place);
        if (end == place || !is_white(text, place, end)) return place;
        place = end;
    }
}

std::string_view word_at(std::string_view text, std::size_t place) {
    const Breaks breaks = words(text, place);
    const std::size_t end = breaks.after(place);
    const std::size_t begin = breaks.before(end);
    return text.substr(begin, end - begin);
}

std::vector<std::size_t> line_ends(std::string_view text) {
    std::vector<std::size_t> ends;
    if (!has_letters_without_blanks(text)) return ends;
    thread_local const Iterator iterator = make(UBRK_LINE);
    if (!iterator || !take_text(iterator.get(), text)) return ends;
    for (auto found = ubrk_next(iterator.get()); found != UBRK_DONE;
         found = ubrk_next(iterator.get())) {
        const auto end = static_cast<std::size_t>(found);
        const std::size_t last = character_at(text, end - 1);
        std::size_t next = end;
        if (end == text.size()) break;
        next_character(text, next);
        if (has_letters_without_blanks(text.substr(last, next - last))) ends.push_back(end);
    }
    return ends;
}

}  // namespace quv
