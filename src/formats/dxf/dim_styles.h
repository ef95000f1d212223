#pragma once

#include <array>
#include <atomic>
#include <map>
#include <unordered_map>

#include "base/json.h"
#include "formats/dxf/sections.h"
#include "model/document.h"
#include "model/styles/dim_style.h"

namespace quv::io_dxf {

/// The dimension styles of a DXF file. With them, dimensions look as in the program that wrote the
/// file. dim_styles.cpp begins with an explanation of the method.
class DimStyles {
  public:
    DimStyles(const DxfGroups& file, const Sections& sections, const Props& settings);

    /// Gives a dimension or a leader the look that it has in the file. `record` has the data of
    /// this entity in the file. Several threads may call this function at the same time.
    void fit_to_file(const Record& record, Entity& entity);

    /// Gives `drawing` the styles that its dimensions and leaders use. The most frequent style
    /// becomes the current one.
    void store(Document& drawing) const;
    /// Returns a message that tells how many dimensions have a fixed text, which won't change with
    /// their length. Returns an empty text if there are none.
    std::string note() const;

  private:
    /// One dimension style of the file.
    struct Style {
        std::string name;  // the name as the file spells it
        Groups record;
        /// Whether the style has a scale, which is a factor for all its sizes. A style without a
        /// scale has the scale 0 in the file.
        bool has_scale = true;
        /// The values of the style, as the settings of a drawing store them.
        Json members;
        DimStyle resolved;
        std::atomic<std::size_t> leaders = 0;
        /// How many dimensions with this style show 0 decimals, how many show 1 decimal, and so on.
        std::array<std::atomic<std::size_t>, 9> dimensions{};

        /// Returns the number of decimals for new dimensions with this style. This is the number
        /// that the style states. But if no dimension in the file shows this number, it is the most
        /// frequent one.
        unsigned usual_decimals() const;
    };
    /// Calls `visit(record)` for every DIMENSION record of the file, including those in blocks.
    template <class Visit>
    void for_each_dimension(const Sections& sections, const Visit& visit) const;
    /// Returns the largest number of decimals that dimensions show in a DXF file of release 12. In
    /// such a file, dimension styles have no number of decimals. Returns nothing for newer files.
    std::optional<double> shown_decimals(const Sections& sections) const;
    void read_style(const Record& record, const Props& settings, double decimals);
    /// Adds a style that a dimension uses, but that the file doesn't define. Its scale is chosen so
    /// that the text of the dimension is as high as in the file.
    void add_missing_style(const Record& dimension, const Props& settings,
                           std::optional<double> decimals);
    /// Finds the scales of styles that have none in the file. The scale of a style follows from the
    /// text height that a dimension with this style has in the file.
    void find_scales(const Sections& sections);
    Style* find(std::string_view name);
    /// Returns the name of a style with this number of decimals. This is `style` itself, such as
    /// "S", or a copy with other decimals, such as "S (1 decimal)".
    std::string name_with(unsigned decimals, const Style& style) const;
    void fit_to_file(const Record& record, Dim& dim);
    /// The text that a dimension shows in the file, and the height of its digits. A DXF file stores
    /// the lines and the text of each dimension in a block.
    struct BlockText {
        std::string text;
        double height = 0;
    };
    BlockText text_in_block(const Record& dimension) const;

    const DxfGroups& file_;
    const double length_format_;           // the header's format of lengths, for styles without one
    std::map<std::string, Style> styles_;  // by case-folded name
    std::unordered_map<std::string, std::size_t> blocks_;  // indices of BLOCK records, by name
    /// Number of dimensions with a fixed text, which was taken from the file and won't change with
    /// the length.
    std::atomic<std::size_t> kept_texts_ = 0;
};

}  // namespace quv::io_dxf
