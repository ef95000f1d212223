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

// Reads the values of a record by their codes: as numbers, points, names and so on.
namespace quv::io_dxf {

/// Returns the number in a value, or nothing if the value is no finite number.
std::optional<double> read_number(std::string_view value);
/// Returns the whole number in a value. Returns nothing if the value is no whole number or doesn't
/// fit into `Integer`.
template <class Integer = std::int32_t>
std::optional<Integer> read_integer(std::string_view value);
inline double number_or_zero(std::string_view value) { return read_number(value).value_or(0); }
/// Returns a text with characters in place of codes such as \U+00D8, which stands for "Ø".
std::string read_text(std::string_view value);
/// Returns the colour in a value, which is a whole number of the form 0x00RRGGBB. Returns nothing
/// if the value is no whole number.
std::optional<Color> read_true_color(std::string_view value);
/// Returns the character whose code, such as \U+00D8, stands at `position`, and moves `position`
/// behind the code. Returns nothing if the text has no such code there.
std::optional<char32_t> numbered_character(std::string_view text, std::size_t& position);

/// Consecutive groups of a DXF file, whose values are found by their codes. If several groups have
/// the same code, the first one counts.
class Groups {
  public:
    Groups() = default;
    explicit Groups(std::span<const Group> groups) : Groups(groups, ~std::uint64_t{0}) {}
    /// `codes` holds `bit_of(code)` for every code in `groups`. This set saves most searches,
    /// because most codes that an import asks for are missing.
    Groups(std::span<const Group> groups, std::uint64_t codes) : groups_(groups), codes_(codes) {}
    /// Returns the bit that stands for a code in a set of codes. Codes may share a bit: 0 and 64
    /// do.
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
    /// Returns the value with this code. Returns an empty text if the group is missing.
    std::string_view value(std::int32_t code) const {
        const Group* group = find(code);
        return group ? group->value() : std::string_view();
    }
    std::string text(std::int32_t code) const { return read_text(value(code)); }
    /// Returns the value with this code as a text without blanks at its ends.
    std::string name(std::int32_t code) const;

    /// Returns the value with this code as a number. Returns `missing` if the group is missing, and
    /// 0 if its value is no number.
    double number(std::int32_t code, double missing = 0) const {
        const Group* group = find(code);
        return group ? number_or_zero(group->value()) : missing;
    }
    /// Returns the value with this code as a whole number. Returns 0 if the group is missing or its
    /// value is no whole number.
    std::int32_t integer(std::int32_t code) const { return read_integer(value(code)).value_or(0); }
    /// Returns the point whose x has the code `x_code` and whose y has the code `x_code` + 10.
    P point(std::int32_t x_code) const { return {number(x_code), number(x_code + 10)}; }
    /// Returns the angle with this code in radians. The file has it in degrees.
    double angle(std::int32_t code) const;

  private:
    std::span<const Group> groups_;
    std::uint64_t codes_ = 0;
};

inline constexpr double radians_per_degree = 0.017453292519943295;
inline double Groups::angle(std::int32_t code) const { return number(code) * radians_per_degree; }

/// A record of a DXF file, such as a line or a layer. It begins with a group with code 0, whose
/// value is the kind of the record, such as "LINE". The groups behind it are its content.
class Record : public Groups {
  public:
    Record(const DxfGroups& file, std::size_t index);

    using Groups::name;
    /// Returns the kind of the record, such as "LINE".
    std::string_view name() const { return name_; }
    /// Returns the position of the record among all records of the file.
    std::size_t index() const { return index_; }
    const PatternUnits& pattern_units() const { return file_->pattern_units; }
    bool is_in_own_export() const { return file_->is_own_export; }

    /// Calls `visit(vertex)` for each VERTEX record that follows this POLYLINE record.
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

/// Whether an object or a layer has colour 7 and also the true colour white or black. Some programs
/// always write both, and mean colour 7: white on the screen and black on paper.
bool means_color_7(const Groups& record);
/// Returns a transparency in percent, from 0 to 90. Returns nothing if the object takes its
/// transparency from its layer or its block reference.
std::optional<double> read_transparency(std::string_view value);

template <class Integer>
std::optional<Integer> read_integer(std::string_view value) {
    return parse_whole<Integer>(trim(value));
}

}  // namespace quv::io_dxf
