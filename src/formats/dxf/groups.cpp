#include "formats/dxf/groups.h"

#include <algorithm>
#include <atomic>
#include <limits>

#include "base/code_page.h"
#include "base/numbers.h"
#include "base/tasks.h"
#include "base/text.h"

namespace quv::io_dxf {
namespace {

constexpr std::size_t piece_size = 1 << 18;

bool is_ascii(char c) { return (c & 0x80) == 0; }
bool is_blank(char c) { return c == ' ' || c == '\t' || c == '\r'; }

/// Returns the code on a line, or nothing if the line holds anything else than a whole number and
/// white space.
std::optional<std::int32_t> read_code(std::string_view line) {
    while (!line.empty() && is_blank(line.front())) line.remove_prefix(1);
    while (!line.empty() && is_blank(line.back())) line.remove_suffix(1);
    if (const auto code = parse_whole<std::int32_t>(line)) return code;
    // The loops above have removed blanks, tabs and carriage returns. If the rest is no number,
    // `trim` removes other white space, too, such as no-break spaces. `trim` is slower, so it is
    // called only for these few lines.
    const std::string_view trimmed = trim(line);
    return trimmed.size() < line.size() ? read_code(trimmed) : std::nullopt;
}

struct Line {
    std::string_view text;
    bool ended;  // false for a last line without a line feed
};

Line line_at(std::string_view text, std::size_t start) {
    const std::size_t end = text.find('\n', start);
    if (end == text.npos) return {text.substr(start), false};
    return {text.substr(start, end - start), true};
}

Group make_group(std::int32_t code, std::string_view value) {
    while (value.ends_with('\r')) value.remove_suffix(1);
    constexpr std::size_t longest = std::numeric_limits<std::uint32_t>::max();
    return {value.data(), static_cast<std::uint32_t>(std::min(value.size(), longest)), code};
}

/// Splits a text into groups on all cores. The text is cut into pieces of 256 KB. Codes stand on
/// even lines and values on odd ones, counted from 0. So a piece can be split alone once the lines
/// before it are counted.
class Splitter {
  public:
    explicit Splitter(std::string_view text)
        : text_(text), pieces_(text.size() / piece_size + 1), lines_above_(pieces_ + 1) {}

    DxfGroups split() {
        count_lines();
        const std::size_t most_groups = lines_above_[pieces_] / 2 + 1;
        DxfGroups file;
        file.groups = std::make_unique_for_overwrite<Group[]>(most_groups);
        std::vector<std::vector<std::size_t>> records(pieces_);
        tasks::for_each_index(pieces_, [&](std::size_t piece) {
            split_piece(piece, file.groups.get(), records[piece]);
        });
        file.count = std::min({unreadable_.load(), end_mark_.load(), text_end_.load()});
        file.ends_too_early = file.count == text_end_;
        if (file.count == unreadable_) file.unreadable_line = unreadable_ * 2 + 1;
        std::size_t count = 0;
        for (const std::vector<std::size_t>& some : records) count += some.size();
        file.records.reserve(count);
        for (const std::vector<std::size_t>& some : records) {
            const auto end = std::lower_bound(some.begin(), some.end(), file.count);
            file.records.insert(file.records.end(), some.begin(), end);
        }
        if (file.count < end_mark_ && file.records.size() > 1) {
            const auto is_corner = [&] {
                return trim(file.groups[file.records.back()].value()) == "VERTEX";
            };
            while (file.records.size() > 1 && is_corner()) file.records.pop_back();
            file.count = file.records.back();
            file.records.pop_back();
        }
        return file;
    }

  private:
    std::size_t begin_of(std::size_t piece) const {
        return std::min(piece * piece_size, text_.size());
    }

    void count_lines() {
        tasks::for_each_index(pieces_, [&](std::size_t piece) {
            const char* data = text_.data();
            lines_above_[piece + 1] = static_cast<std::size_t>(
                std::count(data + begin_of(piece), data + begin_of(piece + 1), '\n'));
        });
        for (std::size_t i = 0; i < pieces_; ++i) lines_above_[i + 1] += lines_above_[i];
    }

    /// Reads the groups of a piece, and adds the indices of those with code 0 to `records`. A piece
    /// may begin in the middle of a group, which then belongs to the piece before it.
    void split_piece(std::size_t piece, Group* groups, std::vector<std::size_t>& records) {
        const std::size_t last_start = begin_of(piece + 1);
        std::size_t start = 0;
        std::size_t line_number = 0;
        if (piece > 0) {
            // If this piece of the text has no line feed, it lies inside a long line, and no group
            // begins in it.
            if (lines_above_[piece] == lines_above_[piece + 1]) return;
            start = text_.find('\n', begin_of(piece)) + 1;
            line_number = lines_above_[piece] + 1;
            if (line_number % 2 == 1) {
                const Line value = line_at(text_, start);
                if (!value.ended) return;
                start += value.text.size() + 1;
                ++line_number;
            }
        }
        for (std::size_t group = line_number / 2; start <= last_start; ++group) {
            const Line code_line = line_at(text_, start);
            if (!code_line.ended) return tasks::keep_smallest(text_end_, group);
            const std::optional<std::int32_t> code = read_code(code_line.text);
            if (!code) return stop_at(group, start);
            start += code_line.text.size() + 1;
            const Line value = line_at(text_, start);
            groups[group] = make_group(*code, value.text);
            if (*code == 0) {
                if (trim(value.text) == "EOF") return tasks::keep_smallest(end_mark_, group);
                records.push_back(group);
            }
            if (!value.ended) return tasks::keep_smallest(text_end_, group + 1);
            start += value.text.size() + 1;
        }
    }

    /// Ends the list of groups before the group with the index `group`, whose code can't be read.
    /// `start` is the position of its first line in the text. If only blank lines follow, this
    /// counts as the end of the text. Otherwise it counts as an unreadable line, which the import
    /// reports to the user.
    void stop_at(std::size_t group, std::size_t start) {
        const bool at_end = text_.find_first_not_of(" \t\r\n", start) == text_.npos;
        tasks::keep_smallest(at_end ? text_end_ : unreadable_, group);
    }

    static constexpr std::size_t none = std::numeric_limits<std::size_t>::max();
    std::string_view text_;
    std::size_t pieces_;
    std::vector<std::size_t> lines_above_;
    // Three counts of groups: up to the first unreadable line, up to the end mark, and up to the
    // end of the text. The list of groups ends at the smallest count.
    std::atomic<std::size_t> unreadable_{none}, end_mark_{none}, text_end_{none};
};

bool all_ascii(std::string_view text) {
    std::atomic<bool> ascii{true};
    tasks::in_pieces(text.size(), piece_size, [&](std::size_t begin, std::size_t end) {
        unsigned char seen = 0;
        for (std::size_t i = begin; i < end; ++i) seen |= static_cast<unsigned char>(text[i]);
        if (seen >= 0x80) ascii = false;
    });
    return ascii;
}

/// Returns the value of a variable in the header, such as "$ACADVER", or an empty text. The header
/// is the first section, so only the text before the first ENDSEC is searched.
std::string_view header_value(std::string_view text, std::string_view variable) {
    const std::string_view header = text.substr(0, text.find("ENDSEC"));
    const std::size_t start = header.find(variable);
    if (start == header.npos) return {};
    const std::vector<std::string_view> lines = split(header.substr(start), '\n');
    return lines.size() < 3 ? std::string_view() : trim(lines[2]);
}

/// Returns the usual name of the code page that the header names: "windows-1252" for "ANSI_1252".
/// Returns an empty text for an unknown code page.
std::string code_page_of(std::string_view text) {
    constexpr std::pair<std::string_view, std::string_view> starts[] = {
        {"ANSI_", "windows-"},         {"DOS", "cp"},    {"ISO8859-", "iso-8859-"},
        {"MACINTOSH", "macintosh"},    {"BIG5", "big5"}, {"GB2312", "gb2312"},
        {"KSC5601", "ks_c_5601-1987"},
    };
    const std::string name = ascii_upper(header_value(text, "$DWGCODEPAGE"));
    for (const auto& [theirs, usual] : starts) {
        if (name.starts_with(theirs)) return std::string(usual) + name.substr(theirs.size());
    }
    return {};
}

/// Whether the value of a group is the name of a layer, a block, a linetype or a layout. In a
/// DIMENSION or LEADER, it may also be the name of a dimension style. `record` is the kind of the
/// record.
bool is_name(std::int32_t code, std::string_view record) {
    return code == 2 || code == 6 || code == 8 || code == 410 ||
           (code == 3 && (record == "DIMENSION" || record == "LEADER"));
}

/// Converts a text to UTF-8, except for names that are UTF-8 already. Some programs write names in
/// UTF-8 beside other texts in the header's code page. Other texts are always converted, since they
/// may look like UTF-8 by chance: "Ø½" in Windows-1252 does.
std::string with_names_in_utf8(std::string_view text, const std::string& code_page) {
    std::string result;
    result.reserve(text.size() + text.size() / 8);
    std::size_t converted = 0;
    // The code of the value on the next line, or nothing if the next line holds a code.
    std::optional<std::int32_t> code;
    std::string_view record;
    for (std::size_t start = 0; start < text.size();) {
        const Line line = line_at(text, start);
        const std::size_t next = start + line.text.size() + (line.ended ? 1 : 0);
        if (!code) {
            code = read_code(line.text).value_or(0);
        } else {
            if (*code == 0) record = trim(line.text);
            if (!std::ranges::all_of(line.text, is_ascii) && is_name(*code, record) &&
                valid_utf8(line.text)) {
                result += utf8_from(text.substr(converted, start - converted), code_page);
                result += text.substr(start, next - start);
                converted = next;
            }
            code.reset();
        }
        start = next;
    }
    return result += utf8_from(text.substr(converted), code_page);
}

/// Returns a text in UTF-8. Lines that are valid UTF-8 stay as they are, and only the others are
/// converted from `code_page`. Some programs cut off a text in the middle of a character, which
/// makes this line invalid, but the rest of the file should stay readable.
std::string mended_utf8(std::string_view text, const std::string& code_page) {
    std::string result;
    result.reserve(text.size() + text.size() / 8);
    while (!text.empty()) {
        const std::string_view line =
            text.substr(0, std::min(text.find('\n'), text.size() - 1) + 1);
        text.remove_prefix(line.size());
        if (valid_utf8(line)) {
            result += line;
        } else {
            result += utf8_from(line, code_page);
        }
    }
    return result;
}

}  // namespace

DxfGroups split_groups(std::string_view text) { return Splitter(text).split(); }

Result<std::string_view> text_of_file(std::string_view bytes, std::string& storage) {
    if (is_binary(bytes)) {
        Result<std::string> text = binary_to_text(bytes);
        if (!text) return Failure{text.reason()};
        storage = std::move(*text);
        bytes = storage;
    }
    if (all_ascii(bytes) || valid_utf8(bytes)) return bytes;
    constexpr std::string_view first_in_utf8 = "AC1021";
    const bool is_utf8 = header_value(bytes, "$ACADVER") >= first_in_utf8;
    const std::string code_page = code_page_of(bytes);
    storage = is_utf8                     ? mended_utf8(bytes, code_page)
              : is_single_byte(code_page) ? with_names_in_utf8(bytes, code_page)
                                          : utf8_from(bytes, code_page);
    return std::string_view(storage);
}

}  // namespace quv::io_dxf
