#include <algorithm>
#include <cmath>
#include <map>

#include "base/letters.h"
#include "base/text.h"
#include "display/tess/tess.h"
#include "formats/dxf/entities.h"
#include "model/percent_codes.h"

// Reads texts. Multiline texts have format codes, such as "\H5;" for the height 5.
namespace quv::io_dxf {
namespace {

/// The blanks that replace a tab character. Wrapping a text reduces several blanks to one, but
/// keeps no-break spaces.
constexpr std::string_view tab = "\u00A0\u00A0\u00A0 ";

/// Returns the text that a caret and the character behind it stand for, such as a line feed for
/// "^J". Returns nothing if the caret stands for itself.
std::optional<std::string_view> control_character(std::string_view pair) {
    if (pair == "^J") return "\n";
    if (pair == "^I") return tab;
    if (pair == "^M") return "";
    if (pair == "^ ") return "^";
    return {};
}

/// Returns the content of a TEXT, which has only one line, with characters in place of codes: "Ø5"
/// for "%%c5".
std::string plain_line(std::string_view content) {
    std::string line;
    for (std::size_t at = 0; at < content.size();) {
        const auto character = control_character(content.substr(at, 2));
        line += character ? *character == "\n" ? " " : *character : content.substr(at, 1);
        at += character ? 2 : 1;
    }
    return text::replace_percent_codes(read_text(line));
}

/// The characters that a font replaces by others, as symbol fonts do: `letters[i]` is drawn as
/// `shown[i]`.
struct CharacterMap {
    std::u32string_view letters, shown;

    char32_t of(char32_t letter) const {
        // Characters that were inserted by their number in a symbol font are stored 0xF000 higher.
        if (!letters.empty() && letter >= 0xF020 && letter <= 0xF0FF) letter -= 0xF000;
        const std::size_t place = letters.find(letter);
        return place == letters.npos ? letter : shown[place];
    }
};
constexpr CharacterMap tolerance_symbols{U"nvwx", U"Ø⌴⌵↧"};
constexpr CharacterMap greek{U"abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ£¥³´·¸¹»ÆÐÖå",
                             U"αβχδεφγηιϕκλµνοπθρστυϖωξψζΑΒΧΔΕΦΓΗΙϑΚΛΜΝΟΠΘΡΣΤΥςΩΞΨΖ≤∞≥×•÷≠≈∅∠√∑"};
constexpr CharacterMap raised{U"0123456789", raised_digits};
constexpr CharacterMap lowered{U"0123456789", U"₀₁₂₃₄₅₆₇₈₉"};

/// Returns the characters that a font replaces by others. Most fonts replace none. `font` is the
/// name of the font in a format code, such as "gdt.shx|c0" or "Symbol|b0|i0".
CharacterMap map_of_font(std::string_view font) {
    font = font.substr(0, font.find('|'));
    const std::string name = ascii_upper(font.substr(0, font.rfind('.')));
    return name.ends_with("GDT") ? tolerance_symbols : name == "SYMBOL" ? greek : CharacterMap{};
}

/// Returns the index behind a deviation such as "0.1", "0 1/16\"" or "0,5 mm". `at` is the index
/// behind its sign "±".
std::size_t end_of_deviation(std::u32string_view text, std::size_t at) {
    constexpr std::u32string_view blanks = U" \u00A0", digits = U"0123456789";
    constexpr std::u32string_view units[] = {U"mm", U"cm", U"m", U"in", U"ft",
                                             U"\"", U"'",  U"°", U"%"};
    const auto skip = [&](std::u32string_view signs) {
        at = std::min(text.find_first_not_of(signs, at), text.size());
    };
    skip(blanks);
    skip(U"0123456789.,");
    std::size_t end = at;
    skip(blanks);
    skip(digits);
    if (text.substr(at).starts_with(U'/')) {
        skip(U"/");
        skip(digits);
        end = at;
    }
    at = end;
    skip(blanks);
    for (const std::u32string_view unit : units) {
        const std::size_t behind = at + unit.size();
        const bool is_whole = behind >= text.size() || !is_letter(text[behind]);
        if (is_whole && text.substr(at).starts_with(unit)) return behind;
    }
    return end;
}

/// Reads a multiline text with its format codes. The text "{\H5;Hall} 12" reads "Hall 12", and
/// "Hall" is 5 high.
class FormatCodes {
  public:
    /// `height` is the height of the text before a format code changes it.
    explicit FormatCodes(std::string_view text, double height = Text().h)
        : text_(text), behind_last_semicolon_(text.rfind(';') + 1), looks_{{height}} {
        while (at_ < text_.size()) read_next();
        end_run();
    }

    const std::string& plain() const { return out_; }
    /// Returns the most frequent height of the characters. The height of the first characters
    /// doesn't decide, since they may be a larger heading. Stacked fractions and deviations such as
    /// "±0.1" don't count, since they are smaller than their number.
    double height() const {
        std::map<double, std::size_t> counts;
        std::size_t at = 0, behind_deviation = 0;
        // Whether the current line of the text has a digit before the character with the index
        // `at`.
        bool has_number = false;
        for (const auto& [end, height] : runs_) {
            for (; at < end; ++at) {
                const char32_t letter = letters_[at];
                has_number = letter != U'\n' && (has_number || is_digit(letter));
                if (letter == U'±' && has_number)
                    behind_deviation = end_of_deviation(letters_, at + 1);
                const bool is_blank = letter == U' ' || letter == U'\n' || letter == U'\u00A0';
                if (height > 0 && at >= behind_deviation && !is_blank) ++counts[height];
            }
        }
        if (counts.empty()) return looks_.front().height;
        return std::ranges::max_element(counts, {}, [](const auto& c) { return c.second; })->first;
    }
    /// Returns the greatest text height of any digits in the text, or 0 if the text has no digits.
    /// Stacked fractions don't count.
    double number_height() const {
        double largest = 0;
        std::size_t at = 0;
        for (const auto& [end, height] : runs_) {
            const std::u32string_view run = std::u32string_view(letters_).substr(at, end - at);
            if (std::ranges::any_of(run, is_digit)) largest = std::max(largest, height);
            at = end;
        }
        return largest;
    }

  private:
    /// How characters look. A format code changes one member, up to the next such code or to the
    /// closing brace.
    struct Look {
        double height;
        CharacterMap characters = {};
        bool struck_out = false;
    };

    /// Neighbouring characters of the same height. A run begins where the previous run ends, and
    /// goes up to the index `end`. Stacked fractions get the height 0, so that they don't count for
    /// the height of the whole text.
    struct Run {
        std::size_t end;
        double height;
    };

    void read_next() {
        switch (text_[at_]) {
            case '\\':
                return read_code();
            case '^':
                return read_control_character();
            case '{':
                end_run();
                looks_.push_back(looks_.back());
                break;
            case '}':
                end_run();
                if (looks_.size() > 1) looks_.pop_back();
                break;
            default:
                run_ += text_[at_];
        }
        ++at_;
    }

    void read_code() {
        if (const std::optional<char32_t> character = numbered_character(text_, at_)) {
            return append_utf8(run_, *character);
        }
        const char code = at_ + 1 < text_.size() ? text_[at_ + 1] : '\0';
        at_ = std::min(at_ + 2, text_.size());
        switch (code) {
            case 'P':
            case 'N':
            case 'X':  // in a dimension, the text behind this code stands below the line
                run_ += '\n';
                return;
            case '~':
                run_ += no_break_space;
                return;
            case '\\':
            case '{':
            case '}':
                run_ += code;
                return;
            case 'L':
            case 'l':
            case 'O':
            case 'o':
                return;
            case 'K':
            case 'k':
                end_run();
                looks_.back().struck_out = code == 'K';
                return;
            case 'f':
            case 'F':
                end_run();
                looks_.back().characters = map_of_font(argument());
                return;
            case 'H':
                end_run();
                return set_height(argument());
            case 'S':
                end_run();
                write_stack(argument());
                return runs_.push_back({letters_.size(), 0});
            default:
                argument();
        }
    }

    void read_control_character() {
        const auto character = control_character(text_.substr(at_, 2));
        run_ += character.value_or("^");
        at_ += character ? 2 : 1;
    }

    /// Takes the argument of a format code, such as "2.5" in "\H2.5;". Returns an empty text if no
    /// semicolon follows.
    std::string_view argument() {
        if (at_ >= behind_last_semicolon_) return {};
        const std::size_t end = text_.find(';', at_);
        const std::string_view found = text_.substr(at_, end - at_);
        at_ = end + 1;
        return found;
    }

    /// Sets the height of the next characters. `written` is a height such as "2.5", or a part of
    /// the current height such as "0.7x".
    void set_height(std::string_view written) {
        double& height = looks_.back().height;
        const bool is_factor = written.ends_with('x');
        if (is_factor) written.remove_suffix(1);
        const double wanted = number_or_zero(written) * (is_factor ? height : 1);
        if (wanted > 0 && std::isfinite(wanted)) height = wanted;
    }

    /// Writes a stack, which is a fraction or a tolerance: "1#2" becomes "1/2". Digits that stand
    /// alone above or below are raised or lowered: "2^ " becomes "²".
    void write_stack(std::string_view stack) {
        const std::size_t caret = std::min(stack.find('^'), stack.size());
        const std::string_view above = trim(stack.substr(0, caret));
        const std::string_view below = trim(stack.substr(std::min(caret + 1, stack.size())));
        const bool is_alone = caret < stack.size() && (above.empty() || below.empty());
        const std::string_view alone = above.empty() ? below : above;
        if (is_alone && alone.find_first_not_of("0123456789") == alone.npos)
            return write(alone, above.empty() ? lowered : raised);
        std::string text(is_alone ? alone : stack);
        std::ranges::replace_if(
            text, [](char c) { return c == '^' || c == '#'; }, '/');
        write((ends_with_digit() ? " " : "") + text, looks_.back().characters);
    }
    bool ends_with_digit() const {
        std::string_view text = out_;
        if (text.ends_with(text::stroke)) text.remove_suffix(text::stroke.size());
        return !text.empty() && is_digit(text.back());
    }

    /// Writes the characters collected in `run_`, which all have the same look. They are written
    /// together, so that codes such as "%%c" are complete.
    void end_run() {
        write(run_, looks_.back().characters);
        runs_.push_back({letters_.size(), looks_.back().height});
        run_.clear();
    }

    void write(std::string_view text, const CharacterMap& characters) {
        const std::string letters = text::replace_percent_codes(text);
        std::string shown;
        for (std::size_t at = 0; at < letters.size();) {
            letters_ += characters.of(next_character(letters, at));
            append_utf8(shown, letters_.back());
        }
        out_ += looks_.back().struck_out ? text::struck_out(shown) : shown;
    }

    std::string_view text_;
    std::size_t behind_last_semicolon_;  // 0 if the text has no semicolon
    std::size_t at_ = 0;
    std::vector<Look> looks_;  // a stack: each open brace adds a look, and the last one applies
    std::string run_, out_;
    std::u32string letters_;  // the text of `out_` without the marks that strike it out
    std::vector<Run> runs_;
};

std::string mtext_content(const Record& record) {
    std::string content;
    for (const Group& group : record) {
        if (group.code == 3) content += group.value();
    }
    content += record.value(1);
    return content;
}

/// Returns the height of a text. Some programs write 0 if they know no height. The text then gets
/// the default height, since it would otherwise be invisible.
double height_of(const Record& record) {
    const double height = record.number(40);
    return height == 0 ? Text().h : height;
}

/// Mirrors a point or a direction of a multiline text if the normal of the text points down. The
/// import later mirrors all objects whose normal points down. This would be wrong for a multiline
/// text, whose points and directions are already right in the file. After two reflections, they
/// have the values of the file again.
P mirrored_if_upside_down(const Record& record, P p) {
    return record.number(230) < 0 ? P{-p.x, p.y} : p;
}

double mtext_rotation(const Record& record) {
    if (!record.has(11)) return record.angle(50);
    return direction(mirrored_if_upside_down(record, record.point(11)));
}

/// Returns the alignment for the attachment point of an MTEXT. The nine points are numbered in rows
/// of three, so the points 2, 5 and 8 are centred.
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

std::string plain_mtext(std::string_view content) { return FormatCodes(content).plain(); }

double number_height(const Record& text) {
    if (text.name() == "MTEXT") {
        return FormatCodes(mtext_content(text), height_of(text)).number_height();
    }
    const std::string line = plain_line(text.value(1));
    return std::ranges::any_of(line, is_digit) ? height_of(text) : 0;
}

bool read_text_line(const Record& record, Entity& entity) {
    const std::int32_t justification = record.integer(72);
    // Texts with one of these justifications begin at their first point. All others are placed by
    // their second point.
    const bool from_first = justification == 0 || justification == 3 || justification == 5;
    Text text;
    text.p = record.point(!from_first && record.has(11) ? 11 : 10);
    text.h = height_of(record);
    text.rot = record.angle(50);
    text.s = plain_line(record.value(1));
    if (justification == 1 || justification == 4) text.align = TextAlign::Center;
    if (justification == 2) text.align = TextAlign::Right;
    entity.geom = text;
    return true;
}

bool read_mtext(const Record& record, Entity& entity) {
    const std::string written = mtext_content(record);
    const FormatCodes codes(written, height_of(record));
    const std::string& content = codes.plain();
    Text text;
    text.h = codes.height();
    text.rot = mtext_rotation(record);
    // The point is the top of the first line, but a text is placed by the baseline.
    text.p =
        mirrored_if_upside_down(record, record.point(10)) - left_of(at_angle(text.rot)) * text.h;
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
