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

// Reads and writes records: the JSON objects that make up a native file.
//
// A field is a member of such an object that the program knows: it has a key in the file, and a C++
// variable for its value. For each kind of record one function lists the fields, in the byte order
// of their keys. The same function serves for reading and for writing:
//
//     void fields(auto& file, Is<Circle> auto&& circle) {
//         file("cx", circle.c.x);
//         file("cy", circle.c.y);
//         file("r", circle.r);
//     }
//
// This is the record {"cx":1.0,"cy":2.0,"r":3.0}. `file` is an object of a class in this header:
// `RecordReader` sets the members from the record, `RecordWriter` writes them, and `KeyCollector`
// only notes the keys. The function can call
//
//     file(key, member, rule)             for a field that is always written
//     file.when(written, key, …)          for a field that is written if `written` is true
//     file.unreserved(written, key, …)    like `when`; a member with this key is also kept in
//                                         records of other kinds, which have no such field
//
// `rule` tells how the value is written in the file (see values.h). If a record in a file has
// members without a field, they are kept in a `Props` value, and written again with the record.
namespace quv::io_json {

/// Whether T is the type Plain, apart from `const` and references. A parameter `Is<Circle> auto&&`
/// accepts both a Circle whose values are read from a file, and a `const` Circle that is written to
/// a file.
template <class T, class Plain>
concept Is = std::same_as<std::remove_cvref_t<T>, Plain>;

using Keys = std::set<std::string_view>;

/// The key of a member in a JSON object. Its first eight bytes are also stored as a number, since
/// most comparisons of two keys are decided by comparing these numbers.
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
    /// Reads the next value at the cursor, which must be a JSON object, and notes where its members
    /// are. The value of a member is parsed only when it is read into a C++ variable.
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
    void unreserved(bool, Key key, T& member, const Rule& rule = {}) {
        (*this)(key, member, rule);
    }

    /// Number of members. `key(i)` and `value(i)` give the members in the order of their keys.
    std::size_t size() const { return members_.size(); }
    std::string_view key(std::size_t i) const { return members_[i].key.text(); }
    RawJson value(std::size_t i) const { return members_[i].value; }

    /// Returns the value of a key, or an empty text if there is none. This is fast if keys are
    /// asked for in ascending order.
    RawJson find(Key key) { return has(key) ? members_[next_].value : RawJson{}; }
    /// Returns the value of a key, as `find` does, for a caller that stores the value in a C++
    /// variable. `rest` then leaves this member out.
    RawJson take(Key key) {
        if (!has(key)) return {};
        members_[next_].taken = true;
        return members_[next_].value;
    }
    /// Returns the members of the record whose values were not read into C++ variables (`take`),
    /// except those whose keys are in `known`.
    Props rest(const Keys& known = {}) const { return collect(known, false); }
    /// Returns all members of the record except those whose keys are in `keys`. Unlike `rest`,
    /// includes members whose values were read into C++ variables.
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

    std::vector<Member> members_;  // sorted by key
    std::size_t next_ = 0;
    std::string unescaped_;
    std::deque<std::string> unescaped_keys_;
};

/// Further members of a record, besides the fields that the function for its kind lists. For a
/// circle, these are not its centre and radius, but its layer, for example, and members that were
/// kept from a file. `write_record` puts them between the fields, so that all keys are in order.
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
    /// Adds members that were kept from a file because the program doesn't know their keys. If a
    /// member with the same key was added before, that member stays.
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
    std::vector<Part> parts_;  // sorted by key
};

/// Writes the fields of one record. Their keys are literals without characters that JSON has to
/// escape.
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
    void unreserved(bool written, Key key, const T& member, const Rule& rule = {}) {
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
    /// Writes the members in `parts_` whose keys come before `before`, the key of the next field.
    /// If `before` is null, writes all members that are left. Skips a member with the same key as
    /// the field, because the field takes its place.
    void write_parts(const Key* before);

    std::string& out_;
    const RecordParts& parts_;
    std::size_t next_part_ = 0;
    Key last_key_ = "";
};

/// Appends one JSON object to `out`. `write(file)` writes its fields. `parts` has further members,
/// which are already JSON and are put between the fields in the order of the keys. If a field and
/// one of these members have the same key, only the field is written.
template <class Fields>
void write_record(std::string& out, const RecordParts& parts, const Fields& write) {
    out += '{';
    RecordWriter file(out, parts);
    write(file);
    file.write_parts(nullptr);
    out += '}';
}

/// Collects the keys of all fields that a kind of record has. To be passed as `file` to the
/// function that lists these fields. Nothing is read or written.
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
    void unreserved(bool, Key, const T&, const Rule& = {}) {}

  private:
    Keys& keys_;
};

}  // namespace quv::io_json
