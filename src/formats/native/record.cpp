#include "formats/native/record.h"

#include <algorithm>

#include "base/json.h"

namespace quv::io_json {

void RecordReader::read(JsonCursor& json) {
    members_.clear();
    unescaped_keys_.clear();
    next_ = 0;
    bool ascending = true;
    for (bool more = json.open('{'); more; more = json.more('}')) {
        std::string_view text = json.key(unescaped_);
        if (text.data() == unescaped_.data()) text = unescaped_keys_.emplace_back(text);
        const Key key = text;
        const RawJson value = json.skip();
        if (value.empty()) return;
        ascending = ascending && (members_.empty() || members_.back().key < key);
        members_.push_back({key, value});
    }
    if (!ascending) sort();
}

/// Sorts the members by their keys. If several members have the same key, only the last one stays.
void RecordReader::sort() {
    std::stable_sort(members_.begin(), members_.end(),
                     [](const Member& a, const Member& b) { return a.key < b.key; });
    const auto first_kept =
        std::unique(members_.rbegin(), members_.rend(),
                    [](const Member& a, const Member& b) { return a.key == b.key; });
    members_.erase(members_.begin(), first_kept.base());
}

/// Whether there is a member with this key. If so, `next_` becomes the index of this member. Fields
/// are read in ascending order of their keys. So the search goes on from the last member, and
/// begins at the front only for a smaller key.
bool RecordReader::has(Key key) {
    if (next_ > 0 && members_[next_ - 1].key >= key) next_ = 0;
    while (next_ < members_.size() && members_[next_].key < key) ++next_;
    return next_ < members_.size() && members_[next_].key == key;
}

Props RecordReader::collect(const Keys& without, bool taken_too) const {
    JsonMap entries;
    for (const Member& member : members_) {
        if ((member.taken && !taken_too) || without.contains(member.key.text())) continue;
        entries.emplace(member.key.text(), json_of(member.value));
    }
    return entries.empty() ? Props() : Props(std::move(entries));
}

void RecordParts::add_kept(const Props& kept) {
    if (kept.empty()) return;
    for (const auto& [key, value] : kept.entries()) (*this)(std::string_view(key), value);
    std::stable_sort(parts_.begin(), parts_.end(),
                     [](const Part& a, const Part& b) { return a.key < b.key; });
    const auto end = std::unique(parts_.begin(), parts_.end(),
                                 [](const Part& a, const Part& b) { return a.key == b.key; });
    parts_.erase(end, parts_.end());
}

void RecordWriter::write_parts(const Key* before) {
    while (next_part_ < parts_.parts_.size()) {
        const RecordParts::Part& part = parts_.parts_[next_part_];
        if (before && part.key > *before) return;
        ++next_part_;
        if (before && part.key == *before) return;
        if (out_.back() != '{') out_ += ',';
        write_value(out_, part.key.text());
        out_ += ':';
        out_.append(parts_.text_, part.begin, part.end - part.begin);
    }
}

}  // namespace quv::io_json
