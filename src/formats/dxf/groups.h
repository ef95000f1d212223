#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/result.h"

// Splits DXF files into groups. A group is a code and a value, each on a line of its own. The code
// tells what the value means: 8 stands for the name of a layer.
namespace quv::io_dxf {

/// A group of a DXF file. The value points into the text of the file, so a large file is split
/// without being copied.
struct Group {
    const char* start;
    std::uint32_t length;
    std::int32_t code;

    /// Returns the value as the file has it, including blanks at its ends.
    std::string_view value() const { return {start, length}; }
};

/// The units in which a DXF file measures its hatch patterns, according to its header.
struct PatternUnits {
    double unit_factor = 1;  // millimetres per drawing unit
    /// The factor that converts the scale of a hatch in the file to its scale in our drawing.
    ///
    /// In our drawings, the lines of the pattern ANSI31 are always 3.175 mm apart at the scale 1.
    /// In a metric DXF file, they are 3.175 drawing units apart at the scale 1. If the drawing unit
    /// is the metre, this is 3.175 m, which our pattern reaches only at the scale 1000. So the
    /// factor is 1000. In DXF files that aren't metric, the lines are 0.125 drawing units apart at
    /// the scale 1.
    double hatch_scale_factor = 1;
};

/// The groups of a DXF file up to its end mark, a group with code 0 and the value EOF. A damaged
/// file may lack the end mark, or have a line of text that should hold a code and doesn't. The
/// import stops there and leaves out the last record, since it may be incomplete: a LINE record
/// without its end point would become a line to the origin. An incomplete polyline is left out with
/// all its vertices.
struct DxfGroups {
    std::unique_ptr<Group[]> groups;
    std::size_t count = 0;
    /// Indices in `groups` of the groups with code 0. Each begins a record, such as a line or a
    /// layer.
    std::vector<std::size_t> records;
    /// Number of the first line of text that should hold a code and doesn't, counted from 1.
    /// Nothing if all lines are readable.
    std::optional<std::size_t> unreadable_line;
    /// Whether the file ends without its end mark.
    bool ends_too_early = false;
    /// Whether this program wrote the file.
    bool is_own_export = false;
    PatternUnits pattern_units;
};

/// Returns the text of a DXF file in UTF-8. This is `bytes` itself if it is a text in UTF-8.
/// Otherwise `storage` receives the converted text, and the result points into it.
Result<std::string_view> text_of_file(std::string_view bytes, std::string& storage);
/// Splits the text of a DXF file into groups, which point into `text`.
DxfGroups split_groups(std::string_view text);

bool is_binary(std::string_view bytes);
/// Converts a binary DXF file to a text file with the same groups. The text stays in the code page
/// of the binary file.
Result<std::string> binary_to_text(std::string_view bytes);

}  // namespace quv::io_dxf
