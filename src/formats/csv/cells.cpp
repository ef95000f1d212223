#include "formats/csv/cells.h"

#include <algorithm>

#include "base/text.h"

namespace quv::csv {
namespace {

constexpr std::size_t most_rows = 10'000, most_columns = 256, most_cells = 100'000;

class Reader {
  public:
    explicit Reader(std::string_view text) : text_(text) {}

    /// Whether it came to the end without too many rows or columns.
    bool read() {
        for (; at_ < text_.size(); ++at_) {
            if (record_.size() > most_columns) return false;
            const char c = text_[at_];
            if (quoted_) {
                read_quoted(c);
            } else if (c == '"' && begins_) {
                quoted_ = true;
                begins_ = false;
            } else if (c == ',') {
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
    std::size_t at_ = 0;
    std::vector<std::string> record_;
    std::string field_;
    bool quoted_ = false;
    bool begins_ = true;  // nothing of the field has been read
};

}  // namespace

Result<Cells> read_cells(std::string_view text) {
    if (!valid_utf8(text)) return Failure{"The file is not valid UTF-8."};
    constexpr std::string_view byte_order_mark = "\xEF\xBB\xBF";
    while (text.starts_with(byte_order_mark)) text.remove_prefix(byte_order_mark.size());

    Reader reader(text);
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
