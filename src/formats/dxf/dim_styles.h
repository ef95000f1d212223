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

/// The dimension styles of a DXF file. They are read so that dimensions look as in the program that
/// wrote the file. dim_styles.cpp begins with an explanation of the method.
class DimStyles {
  public:
    DimStyles(const DxfGroups& file, const Sections& sections, const Props& settings);

    /// Gives a dimension its style, its sizes and its text, and a leader the height of its text.
    /// `record` is what the file says about the entity. Several threads may call this at the same
    /// time.
    void fit_to_file(const Record& record, Entity& entity);

    /// Gives `drawing` the styles that its dimensions and leaders use. The most frequent style
    /// becomes the current one.
    void store(Document& drawing) const;
    /// Returns a sentence for the user that tells how many dimensions have a fixed text, which
    /// doesn't follow their length. Returns an empty text if there are none.
    std::string note() const;

  private:
    /// One dimension style of the file.
    struct Style {
        std::string name;  // the name as the file spells it
        Groups record;
        /// Whether the style has a scale. The file has the scale 0 for a style without one.
        bool has_scale = true;
        /// The values of the style, as the settings of a drawing store them.
        Json members;
        DimStyle resolved;
        std::atomic<std::size_t> leaders = 0;
        /// How many dimensions use the style with 0 decimals, with 1 decimal, and so on.
        std::array<std::atomic<std::size_t>, 9> dimensions{};

        /// Returns the number of decimals for new dimensions. This is the number in the style if
        /// any dimension of the style has it. Otherwise it is the most frequent number among the
        /// dimensions of the style.
        unsigned usual_decimals() const;
    };
    /// Calls `visit(record)` for every DIMENSION record of the file, including those in blocks.
    template <class Visit>
    void for_each_dimension(const Sections& sections, const Visit& visit) const;
    /// Returns the number of decimals for the dimension styles of a file of release 12. These
    /// styles have no such number, and the one in the header is mostly too large. So the result is
    /// the largest number of decimals in the blocks of dimensions. Returns nothing for newer files.
    std::optional<double> shown_decimals(const Sections& sections) const;
    void read_style(const Record& record, const Props& settings, double decimals);
    /// Adds a style that `dimension` names but the file doesn't define. The new style has the
    /// values of a new drawing. Its scale makes the text as high as in the dimension's block.
    void add_missing_style(const Record& dimension, const Props& settings,
                           std::optional<double> decimals);
    /// Finds the missing scales of styles. A scale follows from the height of the text in the block
    /// of a dimension with this style.
    void find_scales(const Sections& sections);
    Style* find(std::string_view name);
    /// Returns the name of a style for dimensions with this number of decimals. This is the style's
    /// own name, such as "S", or the name of a copy, such as "S (1 decimal)".
    std::string name_with(unsigned decimals, const Style& style) const;
    void fit_to_file(const Record& record, Dim& dim);
    /// The text in the block of a dimension, and the text height of the digits in it.
    struct BlockText {
        std::string text;
        double height = 0;
    };
    BlockText text_in_block(const Record& dimension) const;

    const DxfGroups& file_;
    const double length_format_;           // the header's format of lengths, for styles without one
    std::map<std::string, Style> styles_;  // by case-folded name
    std::unordered_map<std::string, std::size_t> blocks_;  // BLOCK records, by block name
    /// Number of dimensions with a fixed text, which was taken from the file and doesn't follow the
    /// length.
    std::atomic<std::size_t> kept_texts_ = 0;
};

}  // namespace quv::io_dxf
