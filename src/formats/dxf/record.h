#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "base/numbers.h"
#include "base/text.h"
#include "formats/dxf/groups.h"
#include "model/appearance.h"
#include "model/point.h"

// Typed access to the groups of one record.
namespace quv::io_dxf {

/// Nothing for a text that is no finite number.
std::optional<double> read_number(std::string_view value);
/// Nothing for a text that is no whole number of this type.
template <class Integer = std::int32_t>
std::optional<Integer> read_integer(std::string_view value);
inline double number_or_zero(std::string_view value) { return read_number(value).value_or(0); }
/// With the characters that are written by their number, \U+XXXX.
std::string read_text(std::string_view value);
/// 0x00RRGGBB as a whole number.
std::optional<Color> read_true_color(std::string_view value);
/// Reads such a character at `position`, which moves past it.
std::optional<char32_t> numbered_character(std::string_view text, std::size_t& position);

/// Groups in a row, read by their codes. Of several groups with one code the
/// first counts.
class Groups {
  public:
    Groups() = default;
    explicit Groups(std::span<const Group> groups) : Groups(groups, ~std::uint64_t{0}) {}
    /// `codes` has the bit of each code that occurs; most are asked for in vain.
    Groups(std::span<const Group> groups, std::uint64_t codes) : groups_(groups), codes_(codes) {}
    static std::uint64_t bit_of(std::int32_t code) { return std::uint64_t{1} << (code & 63); }

    const Group* begin() const { return groups_.data(); }
    const Group* end() const { return groups_.data() + groups_.size(); }
    std::size_t size() const { return groups_.size(); }
    Groups from(std::size_t index) const { return Groups(groups_.subspan(index)); }
    Groups first(std::size_t count) const { return Groups(groups_.first(count)); }

    const Group* find(std::int32_t code) const {
        if (!(codes_ & bit_of(code))) return nullptr;
        for (const Group& group : groups_) {
            if (group.code == code) return &group;
        }
        return nullptr;
    }
    bool has(std::int32_t code) const { return find(code) != nullptr; }
    /// Empty when missing.
    std::string_view value(std::int32_t code) const {
        const Group* group = find(code);
        return group ? group->value() : std::string_view();
    }
    std::string text(std::int32_t code) const { return read_text(value(code)); }
    /// A text without blanks at its ends.
    std::string name(std::int32_t code) const;

    /// `missing` for a missing group, 0 for one that holds no number.
    double number(std::int32_t code, double missing = 0) const {
        const Group* group = find(code);
        return group ? number_or_zero(group->value()) : missing;
    }
    /// 0 for a missing group and for one that holds no whole number.
    std::int32_t integer(std::int32_t code) const { return read_integer(value(code)).value_or(0); }
    /// The coordinates with the codes `x_code` and `x_code` + 10.
    P point(std::int32_t x_code) const { return {number(x_code), number(x_code + 10)}; }
    /// Degrees in the file, radians in the drawing.
    double angle(std::int32_t code) const;

  private:
    std::span<const Group> groups_;
    std::uint64_t codes_ = 0;
};

inline constexpr double radians_per_degree = 0.017453292519943295;
inline double Groups::angle(std::int32_t code) const { return number(code) * radians_per_degree; }

/// A group with code 0, which names the record, and the groups behind it.
class Record : public Groups {
  public:
    Record(const DxfGroups& file, std::size_t index);

    using Groups::name;
    std::string_view name() const { return name_; }
    std::size_t index() const { return index_; }
    const PatternUnits& pattern_units() const { return file_->pattern_units; }
    bool is_in_own_export() const { return file_->is_own_export; }

    /// Calls `visit(vertex)` for the VERTEX records that follow a POLYLINE.
    template <class Visit>
    void for_each_vertex(const Visit& visit) const {
        for (std::size_t i = index_ + 1; i < file_->records.size(); ++i) {
            const Record vertex(*file_, i);
            if (vertex.name() != "VERTEX") return;
            visit(vertex);
        }
    }

  private:
    const DxfGroups* file_;
    std::size_t index_;
    std::string_view name_;
};

/// Whether an object or a layer has colour 7 and white or black as well. Some programs always
/// write both, and mean colour 7: white on the screen and black on paper.
bool means_color_7(const Groups& record);
/// In percent, as one chose it; nothing where it is that of the layer or the reference.
std::optional<double> read_transparency(std::string_view value);

template <class Integer>
std::optional<Integer> read_integer(std::string_view value) {
    return parse_whole<Integer>(trim(value));
}

}  // namespace quv::io_dxf
