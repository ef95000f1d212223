#pragma once

#include <concepts>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "model/document.h"
#include "model/styles/styles.h"

namespace quv::io_dxf {

/// Writes a text file group by group. Texts leave as Latin-1, other characters
/// by their number, since release 12 knows no UTF-8.
class GroupWriter {
  public:
    /// A text, a whole number or a floating one. Nothing else ends a line.
    template <class Value>
    void group(int code, const Value& value) {
        append(code);
        out += '\n';
        append(value);
        out += '\n';
    }
    /// The second coordinate has the code `x_code` + 10.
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

/// What layers and blocks are called in the file: other programs refuse some characters, and
/// take names for equal that differ only in letter case; then whoever comes later gets a free one.
class WrittenNames {
  public:
    explicit WrittenNames(const Document& document);
    const std::string& of_layer(std::size_t index) const {
        return layers_[index < layers_.size() ? index : 0];
    }
    std::string_view of_block(std::string_view name) const;
    /// Blocks to which something refers, though the drawing has none of that name.
    /// Without them the file would not be valid.
    const std::vector<std::string>& missing_blocks() const { return missing_blocks_; }

  private:
    std::vector<std::string> layers_;
    std::vector<std::string> missing_blocks_;
    BlockNames blocks_;
};

class OwnBlocks;

/// What every record of one file needs to know.
struct WriteContext {
    const Document& document;
    const StyleContext& styles;
    const WrittenNames& names;
    const OwnBlocks& own_blocks;
    BBox reach;  // of what shows beside the object: construction lines end there
    bool in_block = false;
};

/// Objects of one draw order lie on one another as on paper, fills below all the rest. In
/// a file only the order of the records tells.
enum class Level : std::uint8_t { Fills, FilledBlocks, Others };
/// What an object has on one level. Sorted, they lie as they show.
struct Part {
    std::int32_t order;
    Level level;
    EntityIndex index;
    friend auto operator<=>(const Part&, const Part&) = default;
};
/// Adds those of an object. Hatches may have a ground and lines.
void add_parts(const WriteContext& context, const Entity& entity, std::int32_t order,
               EntityIndex index, std::vector<Part>& parts);
/// Kinds that release 12 lacks become lines, solids and texts.
void write_entity(const WriteContext& context, const Entity& entity, Level level,
                  GroupWriter& writer);

/// The colour of a fill, where it is not the one that the object would be written in: the file
/// knows neither transparency nor gradients, and true white would become colour 7. That
/// prints black, and nothing on it could be seen.
Color fill_color(const Entity& entity, Color written, const StyleContext& styles);
/// The index colour that is nearest, from 1 to 255.
std::uint16_t nearest_aci(Color color);
/// As the LTYPE table names it; a linetype that is not built in is continuous.
std::string linetype_record_name(std::uint8_t index);

}  // namespace quv::io_dxf
