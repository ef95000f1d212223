#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/result.h"

// A DXF file is a list of groups: a code and a value, a line each. Groups are
// places in the file's text, so a large file is split without copying it.
namespace quv::io_dxf {

struct Group {
    const char* start;
    std::uint32_t length;
    std::int32_t code;

    /// As written, blanks at both ends included.
    std::string_view value() const { return {start, length}; }
};

/// What the header says of the sizes in hatch patterns.
struct PatternUnits {
    double unit_factor = 1;  // millimetres in a drawing unit
    /// By how much patterns have to grow to keep their size: the file measures them in
    /// drawing units, the drawing in inches on paper.
    double growth = 1;
};

/// The groups of a file up to its end mark (0/EOF) or to the first line that
/// should hold a code and does not. Without an end mark the last record is left out: of a
/// line that lacks its end, one would see it run to the origin. A polyline goes with its corners.
struct DxfGroups {
    std::unique_ptr<Group[]> groups;
    std::size_t count = 0;
    /// Positions of the groups with code 0; each begins a record.
    std::vector<std::size_t> records;
    /// The line at which the reading broke off, from 1.
    std::optional<std::size_t> unreadable_line;
    /// Whether it just ends, without its end mark.
    bool ends_too_early = false;
    bool is_own_export = false;
    PatternUnits pattern_units;
};

/// The text of a file: its own bytes when they are UTF-8, else made in `storage` by the code
/// page that the header names.
Result<std::string_view> text_of_file(std::string_view bytes, std::string& storage);
/// The groups point into the text.
DxfGroups split_groups(std::string_view text);

bool is_binary(std::string_view bytes);
/// What a text file with the groups of this binary file would hold, in the same code page.
Result<std::string> binary_to_text(std::string_view bytes);

}  // namespace quv::io_dxf
