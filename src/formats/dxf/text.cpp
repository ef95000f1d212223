#include <cmath>

#include "base/text.h"
#include "display/tess/tess.h"
#include "formats/dxf/entities.h"
#include "model/percent_codes.h"

namespace quv::io_dxf {
namespace {

/// What a caret and the character behind it stand for; nothing for a caret that
/// somebody wrote as it is.
std::optional<std::string_view> control_character(std::string_view pair) {
    if (pair == "^J") return "\n";
    if (pair == "^I") return " ";
    if (pair == "^M") return "";
    if (pair == "^ ") return "^";
    return {};
}

/// The content of a text that has only one line.
std::string plain_line(std::string_view content) {
    std::string line;
    for (std::size_t at = 0; at < content.size();) {
        const auto character = control_character(content.substr(at, 2));
        line += character ? *character == "\n" ? " " : *character : content.substr(at, 1);
        at += character ? 2 : 1;
    }
    return text::with_signs(read_text(line));
}

/// Takes the format codes out of a multiline text.
class FormatCodes {
  public:
    explicit FormatCodes(std::string_view text)
        : text_(text), behind_last_semicolon_(text.rfind(';') + 1) {}

    std::string plain() {
        while (at_ < text_.size()) {
            const char c = text_[at_];
            if (c == '\\') {
                read_code();
            } else if (c == '^') {
                read_control_character();
            } else {
                if (c != '{' && c != '}') out_ += c;
                ++at_;
            }
        }
        return std::move(out_);
    }

  private:
    void read_code() {
        if (const std::optional<char32_t> character = numbered_character(text_, at_)) {
            return append_utf8(out_, *character);
        }
        const char code = at_ + 1 < text_.size() ? text_[at_ + 1] : '\0';
        at_ = std::min(at_ + 2, text_.size());
        switch (code) {
            case 'P':
            case 'N':
            case 'X':  // in dimensions: what follows stands below the line
                out_ += '\n';
                return;
            case '~':
                out_ += ' ';
                return;
            case '\\':
            case '{':
            case '}':
                out_ += code;
                return;
            case 'L':
            case 'l':
            case 'O':
            case 'o':
            case 'K':
            case 'k':
                return;
            case 'S':
                return append_fraction(argument());
            default:
                argument();
        }
    }

    void read_control_character() {
        const auto character = control_character(text_.substr(at_, 2));
        out_ += character.value_or("^");
        at_ += character ? 2 : 1;
    }

    /// What stands up to the next semicolon; without one the code has none.
    std::string_view argument() {
        if (at_ >= behind_last_semicolon_) return {};
        const std::size_t end = text_.find(';', at_);
        const std::string_view found = text_.substr(at_, end - at_);
        at_ = end + 1;
        return found;
    }

    void append_fraction(std::string_view fraction) {
        const bool is_mixed = !out_.empty() && out_.back() >= '0' && out_.back() <= '9';
        if (is_mixed) out_ += ' ';
        for (const char c : fraction) out_ += c == '^' || c == '#' ? '/' : c;
    }

    std::string_view text_;
    std::size_t behind_last_semicolon_;  // 0 when there is none
    std::size_t at_ = 0;
    std::string out_;
};

std::string mtext_content(const Record& record) {
    std::string content;
    for (const Group& group : record) {
        if (group.code == 3) content += group.value();
    }
    content += record.value(1);
    return plain_mtext(content);
}

/// Multiline texts give their point and direction as they lie in the drawing, even where the
/// normal points down and angles are as seen from below.
P seen_along_normal(const Record& record, P p) { return record.number(230) < 0 ? P{-p.x, p.y} : p; }

double mtext_rotation(const Record& record) {
    if (!record.has(11)) return record.angle(50);
    return direction(seen_along_normal(record, record.point(11)));
}

/// Attachment points are counted in rows of three, from the top left.
TextAlign mtext_align(const Record& record) {
    switch ((record.integer(71) - 1LL) % 3) {
        case 1:
            return TextAlign::Center;
        case 2:
            return TextAlign::Right;
        default:
            return TextAlign::Left;
    }
}

}  // namespace

std::string plain_mtext(std::string_view content) {
    return text::with_signs(FormatCodes(content).plain());
}

bool read_text_line(const Record& record, Entity& entity) {
    const std::int32_t justification = record.integer(72);
    // Aligned and fitted texts run from their first point to the second.
    const bool from_first = justification == 0 || justification == 3 || justification == 5;
    Text text;
    text.p = record.point(!from_first && record.has(11) ? 11 : 10);
    text.h = record.number(40, 2.5);
    text.rot = record.angle(50);
    text.s = plain_line(record.value(1));
    if (justification == 1 || justification == 4) text.align = TextAlign::Center;
    if (justification == 2) text.align = TextAlign::Right;
    entity.geom = text;
    return true;
}

bool read_mtext(const Record& record, Entity& entity) {
    const std::string content = mtext_content(record);
    Text text;
    text.h = record.number(40, 2.5);
    text.rot = mtext_rotation(record);
    // From the top of the first line down to its baseline.
    text.p = seen_along_normal(record, record.point(10)) - left_of(at_angle(text.rot)) * text.h;
    text.align = mtext_align(record);
    text.mw = std::max(record.number(41), 0.0);
    if (text.multiline()) {
        text.src = content;
        text.has_src = true;
        text.s = text::wrap_to_width(content, text.h, text.mw);
    } else {
        text.s = content;
    }
    entity.geom = text;
    return true;
}

}  // namespace quv::io_dxf
