#pragma once

#include <cassert>
#include <compare>
#include <cstdint>
#include <deque>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "base/json_cursor.h"
#include "base/props.h"
#include "formats/native/values.h"

// One JSON object of the native file. What stands in it is said once for each kind
// of record, by a function that names its fields in the byte order of their keys:
//
//     void fields(auto& file, Is<Circle> auto&& circle) {
//         file("cx", circle.c.x);
//         file("cy", circle.c.y);
//         file("r", circle.r);
//     }
//
// `file` is one of the classes here: RecordReader takes the values, RecordWriter
// writes them, KeyCollector asks for the keys alone. Each of them knows
//
//     file(key, member, rule)             a field that is always written
//     file.when(written, key, …)          written only when a condition holds
//     file.own(written, key, …)           likewise, with a key that other kinds
//                                         keep among their properties
namespace quv::io_json {

/// `Is<Circle> auto&&` is a Circle, constant when it is written.
template <class T, class Plain>
concept Is = std::same_as<std::remove_cvref_t<T>, Plain>;

using Keys = std::set<std::string_view>;

/// The key of a member. Its first eight bytes are kept as a number too, which
/// settles most comparisons; that of a literal is made by the compiler.
class Key {
  public:
    constexpr Key(std::string_view text) : text_(text) {
        for (std::size_t i = 0; i < 8; ++i) {
            start_ = start_ << 8 | (i < text.size() ? static_cast<unsigned char>(text[i]) : 0);
        }
    }
    constexpr Key(const char* text) : Key(std::string_view(text)) {}

    constexpr std::string_view text() const { return text_; }
    friend constexpr std::strong_ordering operator<=>(Key a, Key b) {
        if (a.start_ != b.start_) return a.start_ <=> b.start_;
        if (a.text_.size() <= 8 && b.text_.size() <= 8) return a.text_.size() <=> b.text_.size();
        return a.text_ <=> b.text_;
    }
    friend constexpr bool operator==(Key a, Key b) { return (a <=> b) == 0; }

  private:
    std::string_view text_;
    std::uint64_t start_ = 0;
};

class RecordReader {
  public:
    RecordReader() = default;
    explicit RecordReader(RawJson object) {
        JsonCursor json(object);
        read(json);
    }
    /// Takes the next value of the text, an object, apart.
    void read(JsonCursor& json);

    template <class T, class Rule = Plain>
    void operator()(Key key, T& member, const Rule& rule = {}) {
        const RawJson raw = take(key);
        if (!raw.empty()) rule.read(raw, member);
    }
    template <class T, class Rule = Plain>
    void when(bool, Key key, T& member, const Rule& rule = {}) {
        (*this)(key, member, rule);
    }
    template <class T, class Rule = Plain>
    void own(bool, Key key, T& member, const Rule& rule = {}) {
        (*this)(key, member, rule);
    }

    /// All members, in the order of their keys.
    std::size_t size() const { return members_.size(); }
    std::string_view key(std::size_t i) const { return members_[i].key.text(); }
    RawJson value(std::size_t i) const { return members_[i].value; }

    /// The value of a key, or an empty text. Quick when asked in order.
    RawJson find(Key key) { return has(key) ? members_[next_].value : RawJson{}; }
    /// Likewise; the member no longer belongs to the rest.
    RawJson take(Key key) {
        if (!has(key)) return {};
        members_[next_].taken = true;
        return members_[next_].value;
    }
    /// What nobody has taken, without the keys that mean something elsewhere.
    Props rest(const Keys& known = {}) const { return collect(known, false); }
    Props everything_but(const Keys& keys) const { return collect(keys, true); }

  private:
    struct Member {
        Key key;
        RawJson value;
        bool taken = false;
    };
    bool has(Key key);
    void sort();
    Props collect(const Keys& without, bool taken_too) const;

    std::vector<Member> members_;  // ascending keys
    std::size_t next_ = 0;
    std::string unescaped_;
    std::deque<std::string> unescaped_keys_;
};

/// Members that were written ahead, to be put between the fields of a record.
class RecordParts {
  public:
    template <class T, class Rule = Plain>
    void operator()(Key key, const T& member, const Rule& rule = {}) {
        const std::size_t begin = text_.size();
        rule.write(text_, member);
        parts_.push_back({key, begin, text_.size()});
    }
    template <class T, class Rule = Plain>
    void when(bool written, Key key, const T& member, const Rule& rule = {}) {
        if (written) (*this)(key, member, rule);
    }
    /// Kept members come after the fields; a field of the same key wins.
    void add_kept(const Props& kept);
    void clear() {
        text_.clear();
        parts_.clear();
    }

  private:
    friend class RecordWriter;
    struct Part {
        Key key;
        std::size_t begin, end;
    };
    std::string text_;
    std::vector<Part> parts_;  // ascending keys
};

/// Appends the fields of one object; their keys are literals that need no escapes.
class RecordWriter {
  public:
    RecordWriter(const RecordWriter&) = delete;
    RecordWriter& operator=(const RecordWriter&) = delete;

    template <class T, class Rule = Plain>
    void operator()(Key key, const T& member, const Rule& rule = {}) {
        assert(key > last_key_);
        last_key_ = key;
        write_parts(&key);
        write_key(key);
        rule.write(out_, member);
    }
    template <class T, class Rule = Plain>
    void when(bool written, Key key, const T& member, const Rule& rule = {}) {
        if (written) (*this)(key, member, rule);
    }
    template <class T, class Rule = Plain>
    void own(bool written, Key key, const T& member, const Rule& rule = {}) {
        if (written) (*this)(key, member, rule);
    }

  private:
    RecordWriter(std::string& out, const RecordParts& parts) : out_(out), parts_(parts) {}
    template <class Fields>
    friend void write_record(std::string& out, const RecordParts& parts, const Fields& write);

    void write_key(Key key) {
        out_ += out_.back() == '{' ? "\"" : ",\"";
        out_ += key.text();
        out_ += "\":";
    }
    /// The parts up to a key, or all that are left.
    void write_parts(const Key* before);

    std::string& out_;
    const RecordParts& parts_;
    std::size_t next_part_ = 0;
    Key last_key_ = "";
};

/// Appends one object, whose fields `write(file)` names. Between them go the parts, each where
/// its key belongs; a field of the same key wins.
template <class Fields>
void write_record(std::string& out, const RecordParts& parts, const Fields& write) {
    out += '{';
    RecordWriter file(out, parts);
    write(file);
    file.write_parts(nullptr);
    out += '}';
}

/// Collects the keys that belong to the records of a family, whatever their kind.
class KeyCollector {
  public:
    explicit KeyCollector(Keys& keys) : keys_(keys) {}

    template <class T, class Rule = Plain>
    void operator()(Key key, const T&, const Rule& = {}) {
        keys_.insert(key.text());
    }
    template <class T, class Rule = Plain>
    void when(bool, Key key, const T&, const Rule& = {}) {
        keys_.insert(key.text());
    }
    template <class T, class Rule = Plain>
    void own(bool, Key, const T&, const Rule& = {}) {}

  private:
    Keys& keys_;
};

}  // namespace quv::io_json
