#include "ui/toolkit/wrapped_text.h"

#include <algorithm>

#include "base/fonts/text_breaks.h"
#include "base/fonts/text_order.h"

namespace quv::ui {

WrappedText::WrappedText(std::string text, float room, CharacterWidth width)
    : text_(std::move(text)), room_(room), width_(width) {
    break_lines();
}

void WrappedText::break_lines() {
    /// A place at which the line can end, and the place at which the next line would then begin.
    struct Gap {
        std::size_t end = 0, next = 0;
        float x = 0;
    } gap;
    const auto runs_to_left = [&](std::size_t paragraph) {
        return begins_leftwards(
            std::string_view(text_).substr(paragraph, text_.find('\n', paragraph) - paragraph));
    };
    std::size_t begin = 0;
    bool to_left = runs_to_left(0);
    float x = 0;
    char32_t last = 0;
    const std::vector<std::size_t> ends = line_ends(text_);
    auto end = ends.begin();
    const std::u32string forms = joined_forms(text_);
    auto form = forms.begin();
    for (std::size_t at = 0; at < text_.size();) {
        std::size_t next = at;
        const char32_t character = next_character(text_, next), shown = *form++;
        if (character == '\n') {
            lines_.push_back({begin, last == '\r' ? at - 1 : at, to_left});
            begin = next;
            to_left = runs_to_left(begin);
            x = 0;
        } else if (character == ' ' || character == '\t') {
            x += width_(character);
            gap = {at, next, x};
        } else {
            while (end != ends.end() && *end < at) ++end;
            if (end != ends.end() && *end == at) gap = {at, at, x};
            if (shown != 0) x += width_(shown);
            if (x > room_ && gap.next <= begin) {
                const std::size_t letter = letter_before(text_, next);
                gap = {letter, letter,
                       x - width_of(std::string_view(text_).substr(letter, next - letter), width_)};
            }
            if (x > room_ && gap.next > begin) {
                lines_.push_back({begin, gap.end, to_left});
                begin = gap.next;
                x -= gap.x;
            }
        }
        last = character;
        at = next;
    }
    lines_.push_back({begin, text_.size(), to_left});
}

TextLine WrappedText::line(std::size_t number) const {
    const Line& line = lines_[number];
    return {std::string_view(text_).substr(line.begin, line.end - line.begin), line.to_left};
}

/// Returns the last place of the caret on a line. If the line ends in the middle of a word, this is
/// the place before the last character, because the place after it belongs to the next line.
std::size_t WrappedText::end(std::size_t number) const {
    const std::size_t end = lines_[number].end;
    const bool is_cut = number + 1 < count() && lines_[number + 1].begin == end;
    // The result must not lie before the beginning of the line. `letter_before` can return such a
    // place if the line consists of a single accent: the accent belongs to the last character of
    // the previous line.
    return is_cut ? std::max(begin(number), letter_before(text_, end)) : end;
}

std::size_t WrappedText::line_of(std::size_t place) const {
    const auto after = std::ranges::upper_bound(lines_, place, {}, &Line::begin);
    return static_cast<std::size_t>(after - lines_.begin()) - 1;
}

float WrappedText::x_of(std::size_t place) const {
    const std::size_t number = line_of(place);
    return caret_x(line(number), place - begin(number), width_);
}

std::size_t WrappedText::place_at(std::size_t number, float x) const {
    return std::min(begin(number) + pointed_at(line(number), x, width_).nearest, end(number));
}

std::size_t WrappedText::letter_at(std::size_t number, float x) const {
    return begin(number) + pointed_at(line(number), x, width_).letter;
}

}  // namespace quv::ui
