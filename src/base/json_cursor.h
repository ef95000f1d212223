#pragma once

#include <cstddef>
#include <string>
#include <string_view>

#include "base/json.h"

namespace quv {

/// Reads a JSON text from left to right, without building values of it:
///
///     for (bool more = json.open('['); more; more = json.more(']')) use(json.skip());
///
/// The first fault ends the reading: from then on the text seems to have ended,
/// so a caller may look for `fault` once, at the end.
class JsonCursor {
  public:
    static constexpr int depth_limit = 128;

    explicit JsonCursor(std::string_view text, std::size_t position = 0, int depth = 0)
        : text_(text), position_(position), depth_(depth) {}

    /// The first character of what comes next; 0 at the end of the text.
    char ahead() {
        while (position_ < text_.size()) {
            const char c = text_[position_];
            if (c != ' ' && c != '\n' && c != '\t' && c != '\r') return c;
            ++position_;
        }
        return '\0';
    }
    std::size_t position() const { return position_; }
    /// Goes on behind something that was read by other means.
    void jump(std::size_t position) { position_ = position; }

    /// Goes into an object ('{') or a list ('['). Whether it has a first member;
    /// when not, it has been passed already.
    bool open(char bracket);
    /// After a member: whether another one follows; when not, the end has been passed.
    bool more(char closing_bracket);
    /// The name of an object's next member, with the ':' behind it. The view
    /// refers to the text, or to `unescaped` for a name with escapes.
    std::string_view key(std::string& unescaped);

    /// Passes one whole value; its text as it stands.
    std::string_view skip();
    /// One whole value.
    Json value();
    /// Nothing but blanks may follow.
    void end();

    void fail(std::string_view reason) { fail_at(position_, reason); }
    void fail_at(std::size_t position, std::string_view reason);
    bool ok() const { return reason_.empty(); }
    /// Where the fault is, with its line and column; only after one.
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
    std::string_view reason_;  // always a literal
};

/// The content of a string that `JsonCursor::skip` has passed, quotes and all:
/// a view into it, or into `unescaped`.
std::string_view json_string_content(std::string_view raw, std::string& unescaped);
/// The value of a number that `JsonCursor::skip` has passed.
double json_number_content(std::string_view raw);

}  // namespace quv
