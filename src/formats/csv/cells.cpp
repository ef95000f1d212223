#include "formats/csv/cells.h"

#include <algorithm>

#include "base/code_page.h"
#include "base/numbers.h"
#include "base/text.h"

namespace quv::csv {
namespace {

constexpr std::size_t most_rows = 10'000, most_columns = 256, most_cells = 100'000;

/// Whether the field reads as a number once its comma counts as a decimal comma, as in "2,5". Also
/// true if the field has no comma.
bool is_number_with_comma(std::string_view field) {
    const std::size_t comma = field.find(',');
    if (comma == field.npos) return true;
    std::string number(field);
    number[comma] = '.';
    return parse_number(trim(number)).has_value();
}

/// Returns the character that separates the fields of a table: a semicolon or a comma. Splits the
/// first line at its semicolons as a trial. If all commas in the resulting fields are decimal
/// commas, as in "Door;2,5", semicolons separate the fields.
char separator_of(std::string_view text) {
    // The first line of the table, split at its semicolons. Text in quotes is left out, because
    // commas in quotes tell nothing about the separator.
    std::vector<std::string> fields(1);
    bool quoted = false;
    char before = ';';
    for (const char c : text) {
        if (!quoted && (c == '\n' || c == '\r')) break;
        if (c == '"' && (quoted || before == ';' || before == ',' || before == '"')) {
            quoted = !quoted;
        } else if (!quoted && c == ';') {
            fields.emplace_back();
        } else if (!quoted) {
            fields.back() += c;
        }
        before = c;
    }
    return fields.size() > 1 && std::ranges::all_of(fields, is_number_with_comma) ? ';' : ',';
}

class Reader {
  public:
    Reader(std::string_view text, char separator) : text_(text), separator_(separator) {}

    /// Reads the whole text into `rows`. Returns false if it has too many rows or columns.
    bool read() {
        for (; at_ < text_.size(); ++at_) {
            if (record_.size() > most_columns) return false;
            const char c = text_[at_];
            if (quoted_) {
                read_quoted(c);
            } else if (c == '"' && begins_) {
                quoted_ = true;
                begins_ = false;
            } else if (c == separator_) {
                end_field();
            } else if (c == '\n' || c == '\r') {
                if (c == '\r' && next_is('\n')) ++at_;
                end_record();
                if (rows.size() > most_rows) return false;
            } else {
                field_ += c;
                begins_ = false;
            }
        }
        if (!quoted_ && (!field_.empty() || !record_.empty())) end_record();
        return rows.size() <= most_rows;
    }
    bool ends_in_quotes() const { return quoted_; }

    Cells rows;

  private:
    bool next_is(char c) const { return at_ + 1 < text_.size() && text_[at_ + 1] == c; }
    void read_quoted(char c) {
        if (c != '"') {
            field_ += c;
        } else if (next_is('"')) {
            field_ += c;
            ++at_;
        } else {
            quoted_ = false;
        }
    }
    void end_field() {
        record_.push_back(std::exchange(field_, {}));
        begins_ = true;
    }
    void end_record() {
        end_field();
        rows.push_back(std::exchange(record_, {}));
    }

    std::string_view text_;
    char separator_;
    std::size_t at_ = 0;
    std::vector<std::string> record_;
    std::string field_;
    bool quoted_ = false;
    bool begins_ = true;  // whether no character of the field has been read
};

}  // namespace

Result<Cells> read_cells(std::string_view text) {
    std::string converted;
    if (!valid_utf8(text)) {
        const bool is_binary = text.find('\0') != text.npos;  // also true for UTF-16
        if (is_binary)
            return Failure{"This text encoding is not supported. Save the file as UTF-8."};
        converted = utf8_from_windows_1252(text);
        text = converted;
    }
    constexpr std::string_view byte_order_mark = "\xEF\xBB\xBF";
    while (text.starts_with(byte_order_mark)) text.remove_prefix(byte_order_mark.size());

    Reader reader(text, separator_of(text));
    if (!reader.read()) return Failure{"CSV exceeds 10,000 rows or 256 columns."};
    if (reader.ends_in_quotes()) return Failure{"Unclosed quoted field in CSV."};
    Cells& rows = reader.rows;
    if (rows.empty()) return Failure{"Empty CSV."};
    const std::size_t columns = std::ranges::max(rows, {}, &std::vector<std::string>::size).size();
    if (columns > most_columns || rows.size() * columns > most_cells) {
        return Failure{"CSV exceeds table limits."};
    }
    for (std::vector<std::string>& row : rows) row.resize(columns);
    return std::move(rows);
}

}  // namespace quv::csv
