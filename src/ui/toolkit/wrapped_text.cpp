#include "ui/toolkit/wrapped_text.h"

#include <algorithm>

#include "base/text.h"
#include "base/text_breaks.h"

namespace quv::ui {
namespace {

/// Chinese and Japanese go on in the next line after any letter.
bool stands_alone(char32_t character) {
    const bool is_selector = character >= 0xFE00 && character <= 0xFE0F;
    return character >= 0x2E80 && !is_selector;
}

}  // namespace

float width_of(std::string_view part, CharacterWidth width) {
    float sum = 0;
    for (std::size_t at = 0; at < part.size();) sum += width(next_character(part, at));
    return sum;
}

std::size_t place_at(std::string_view line, float x, CharacterWidth width) {
    float left = 0;
    for (std::size_t at = 0; at < line.size();) {
        const std::size_t next = letter_after(line, at);
        const float right = left + width_of(line.substr(at, next - at), width);
        if (x < (left + right) / 2) return at;
        left = right;
        at = next;
    }
    return line.size();
}

std::string_view first_part(std::string_view text, float room, CharacterWidth width) {
    std::size_t end = 0;
    while (end < text.size() && room > 0) room -= width(next_character(text, end));
    return text.substr(0, end);
}

std::size_t last_part(std::string_view text, float room, CharacterWidth width) {
    std::size_t at = text.size();
    while (at > 0) {
        const std::size_t before = letter_before(text, at);
        room -= width_of(text.substr(before, at - before), width);
        if (room < 0) return at;
        at = before;
    }
    return 0;
}

std::size_t scrolled_line(std::string_view line, std::size_t first, std::size_t caret, float room,
                          CharacterWidth width) {
    const std::string_view before_caret = line.substr(0, caret);
    // One sees what comes next on either side.
    if (first > caret) first = last_part(before_caret, room / 4, width);
    if (first < last_part(before_caret, room, width))
        first = last_part(before_caret, room * 3 / 4, width);
    return std::min(first, last_part(line, room, width));
}

WrappedText::WrappedText(std::string text, float room, CharacterWidth width)
    : text_(std::move(text)), room_(room), width_(width) {
    break_lines();
}

void WrappedText::break_lines() {
    /// Where the line could end, and where the next one would begin.
    struct Gap {
        std::size_t end = 0, next = 0;
        float x = 0;
    } gap;
    std::size_t begin = 0;
    float x = 0;
    char32_t last = 0;
    for (std::size_t at = 0; at < text_.size();) {
        std::size_t next = at;
        const char32_t character = next_character(text_, next);
        if (character == '\n') {
            lines_.push_back({begin, last == '\r' ? at - 1 : at});
            begin = next;
            x = 0;
        } else if (character == ' ' || character == '\t') {
            x += width_(character);
            gap = {at, next, x};
        } else {
            if (stands_alone(character) || stands_alone(last)) gap = {at, at, x};
            const float left = x;
            x += width_(character);
            if (x > room_ && at > begin) {
                if (gap.next <= begin) gap = {at, at, left};
                lines_.push_back({begin, gap.end});
                begin = gap.next;
                x -= gap.x;
            }
        }
        last = character;
        at = next;
    }
    lines_.push_back({begin, text_.size()});
}

std::string_view WrappedText::line(std::size_t number) const {
    const Line& line = lines_[number];
    return std::string_view(text_).substr(line.begin, line.end - line.begin);
}

/// Where the caret stands at the end: still in this line, also where a word is cut.
std::size_t WrappedText::end(std::size_t number) const {
    const std::size_t end = lines_[number].end;
    const bool is_cut = number + 1 < count() && lines_[number + 1].begin == end;
    return is_cut ? letter_before(text_, end) : end;
}

std::size_t WrappedText::line_of(std::size_t place) const {
    const auto after = std::ranges::upper_bound(lines_, place, {}, &Line::begin);
    return static_cast<std::size_t>(after - lines_.begin()) - 1;
}

float WrappedText::x_of(std::size_t place) const {
    const std::size_t begin = lines_[line_of(place)].begin;
    return width_of(std::string_view(text_).substr(begin, place - begin), width_);
}

std::size_t WrappedText::place_at(std::size_t number, float x) const {
    return std::min(begin(number) + ui::place_at(line(number), x, width_), end(number));
}

}  // namespace quv::ui
