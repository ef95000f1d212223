#pragma once

#include <concepts>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "model/document.h"
#include "model/styles/styles.h"

// Declares what the source files of the DXF export share.
namespace quv::io_dxf {

/// Writes a DXF text file group by group. Texts are written in Latin-1. Release 12 has no UTF-8, so
/// other characters become codes such as \U+2205.
class GroupWriter {
  public:
    /// Writes a group. The value is a text, a whole number or a floating-point number. Line feeds
    /// in a text become blanks.
    template <class Value>
    void group(int code, const Value& value) {
        append(code);
        out += '\n';
        append(value);
        out += '\n';
    }
    /// Writes the coordinates of a point. The code of y is `x_code` + 10.
    void point(int x_code, P p) {
        group(x_code, p.x);
        group(x_code + 10, p.y);
    }

    std::string out;

  private:
    void append(std::string_view text);
    void append(double number);
    void append(std::integral auto number) { out += std::to_string(number); }
};

/// The names of layers and blocks in an exported DXF file. Other programs refuse some characters,
/// and ignore letter case. So "Door" and "DOOR" become "Door" and "DOOR_2".
class WrittenNames {
  public:
    explicit WrittenNames(const Document& document);
    const std::string& of_layer(std::size_t index) const {
        return layers_[index < layers_.size() ? index : 0];
    }
    std::string_view of_block(std::string_view name) const;
    /// Returns the names of blocks that the drawing refers to, but doesn't have. The file gets
    /// empty blocks with these names, since it would be invalid without them.
    const std::vector<std::string>& missing_blocks() const { return missing_blocks_; }

  private:
    std::vector<std::string> layers_;
    std::vector<std::string> missing_blocks_;
    BlockNames blocks_;
};

class ExportBlocks;

/// The data that is needed to write any record of a DXF file.
struct WriteContext {
    const Document& document;
    const StyleContext& styles;
    const WrittenNames& names;
    const ExportBlocks& export_blocks;
    BBox reach;  // the box around all objects except construction lines, which are cut off at it
    bool in_block = false;
};

/// The order in which objects with the same draw order are stacked: fills at the bottom, then
/// references to blocks with fills, and all other objects on top.
///
/// The draw order is the number by which the user stacks objects. A DXF file has no such number:
/// other programs paint its records one after another. So the records are written from bottom to
/// top.
enum class Level : std::uint8_t { Fills, FilledBlocks, Others };
/// An object to be written, or one of the two parts of a hatch: its background on the level
/// `Fills`, or its lines on the level `Others`. Sorting a list of parts puts the lowest one first,
/// which is the order in which the file needs them.
struct LevelPart {
    std::int32_t order;
    Level level;
    EntityIndex index;
    friend auto operator<=>(const LevelPart&, const LevelPart&) = default;
};
/// Adds an object to the list of `parts` to be written. A hatch with lines and a background is
/// added twice, once for each of these two. All other objects are added once.
void add_parts(const WriteContext& context, const Entity& entity, std::int32_t order,
               EntityIndex index, std::vector<LevelPart>& parts);
/// Writes an object, or the part of a hatch that lies on `level`: its background or its lines.
/// Files are of release 12, so an object of a newer kind is written as lines, solids and texts.
void write_entity(const WriteContext& context, const Entity& entity, Level level,
                  GroupWriter& writer);

/// Returns the colour in which a fill is written. `written` is the colour of the object, and most
/// fills keep this colour. There are two exceptions:
/// - The file has no transparency and no gradients. A transparent fill or a gradient gets the plain
///   colour that looks most like it.
/// - A white fill gets colour 255. Colour 7 is white on the screen, too, but other programs print
///   it black. A black fill would hide black lines and texts that lie on it.
Color fill_color(const Entity& entity, Color written, const StyleContext& styles);
/// Returns the index, from 1 to 255, of the index colour that is nearest to a colour.
std::uint16_t nearest_aci(Color color);
/// Returns the name of a linetype in the linetype table of the file. An unknown linetype is
/// continuous.
std::string linetype_record_name(std::uint8_t index);

}  // namespace quv::io_dxf
