#pragma once

#include <cstddef>
#include <string>
#include <string_view>

#include "base/json.h"

namespace quv {

/// Reads a JSON text from left to right without building a tree of values. This example calls `use`
/// with the text of each item of a list:
///
///     for (bool more = json.open('['); more; more = json.more(']')) use(json.skip());
///
/// After the first error the cursor is at the end of the text, and all further calls find nothing.
/// So a caller needs to check `ok` only once, at the end.
class JsonCursor {
  public:
    static constexpr int depth_limit = 128;

    explicit JsonCursor(std::string_view text, std::size_t position = 0, int depth = 0)
        : text_(text), position_(position), depth_(depth) {}

    /// Skips white space and returns the character after it, or 0 at the end of the text.
    char ahead() {
        while (position_ < text_.size()) {
            const char c = text_[position_];
            if (c != ' ' && c != '\n' && c != '\t' && c != '\r') return c;
            ++position_;
        }
        return '\0';
    }
    std::size_t position() const { return position_; }
    /// Continues at another position, for callers that have read a part of the text by themselves.
    void jump(std::size_t position) { position_ = position; }

    /// Enters an object ('{') or a list ('['). Returns true if it has a first member. If it is
    /// empty, the call also passes the closing bracket and returns false.
    bool open(char bracket);
    /// Continues after a member. Passes a comma and returns true, or passes the closing bracket and
    /// returns false.
    bool more(char closing_bracket);
    /// Reads the key of an object's next member and the ':' behind it. The result points into the
    /// text, or into `unescaped` if the key has escapes such as "\n".
    std::string_view key(std::string& unescaped);

    /// Skips one whole value and returns its text, including quotes and escapes.
    std::string_view skip();
    /// Reads one whole value.
    Json value();
    /// Reports an error if anything but white space follows.
    void end();

    void fail(std::string_view reason) { fail_at(position_, reason); }
    void fail_at(std::size_t position, std::string_view reason);
    bool ok() const { return reason_.empty(); }
    /// Returns the first error with its line and column. To be called only if `ok` is false.
    JsonError fault() const;

  private:
    void expected(std::string_view what);
    bool skip_string();
    void skip_number();
    void skip_word(std::string_view word);
    bool skip_escape(std::size_t& position);

    std::string_view text_;
    std::size_t position_;
    int depth_;
    std::size_t fault_position_ = 0;
    std::string_view reason_;  // what went wrong; points to a string literal
};

/// Returns the content of a JSON string without its quotes and escapes. `raw` is the string as
/// `JsonCursor::skip` returns it. The result points into `raw`, or into `unescaped` if there were
/// escapes.
std::string_view json_string_content(std::string_view raw, std::string& unescaped);
/// Returns the value of a JSON number. `raw` is its text as `JsonCursor::skip` returns it.
double json_number_content(std::string_view raw);

}  // namespace quv
