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

/// The dimension styles of a file. They make its dimensions look as in the other program;
/// dim_styles.cpp begins with the method.
class DimStyles {
  public:
    DimStyles(const DxfGroups& file, const Sections& sections, const Props& settings);

    /// Gives a dimension or leader its style, its size and its text. Threads may call this at the
    /// same time.
    void settle(const Record& record, Entity& entity);

    /// Stores the styles that objects have. The most frequent style becomes the current one.
    void store(Document& drawing) const;
    /// Tells how many dimensions have a fixed text from the file; empty for none.
    std::string note() const;

  private:
    struct Style {
        std::string name;  // as the file spells it
        Groups record;
        bool has_scale = true;
        Json members;
        DimStyle resolved;
        std::atomic<std::size_t> leaders = 0;
        /// The counts of dimensions by their decimals: those with 0 decimals, with 1 …
        std::array<std::atomic<std::size_t>, 9> dimensions{};

        /// Returns the decimals of new dimensions. These are the style's own, unless all dimensions
        /// have others.
        unsigned usual_decimals() const;
    };
    /// Calls `visit(record)` for every dimension, also in blocks.
    template <class Visit>
    void for_each_dimension(const Sections& sections, const Visit& visit) const;
    /// Returns the decimals of all styles in a file of release 12, and nothing for other files. In
    /// that release styles have no decimals. The header mostly has more than the dimensions show,
    /// so the blocks of dimensions tell them.
    std::optional<double> shown_decimals(const Sections& sections) const;
    void read_style(const Record& record, const Props& settings, double decimals);
    /// Adds the style that a dimension names and the file lacks. The new style is the drawing's own
    /// one, scaled to the letters of this dimension.
    void add_missing_style(const Record& dimension, const Props& settings,
                           std::optional<double> decimals);
    /// Gives a scale to the styles that have 0 for it: that of their first dimension.
    void find_scales(const Sections& sections);
    Style* find(std::string_view name);
    /// Returns the name of a style with these decimals: "S", or "S (1 decimal)" for a copy.
    std::string name_with(unsigned decimals, const Style& style) const;
    void settle(const Record& record, Dim& dim);
    /// The text in the block of a dimension, and the height of its number.
    struct Letters {
        std::string text;
        double height = 0;
    };
    Letters shown_letters(const Record& dimension) const;

    const DxfGroups& file_;
    const double length_format_;           // that of the header, for styles without one
    std::map<std::string, Style> styles_;  // by folded name
    std::unordered_map<std::string, std::size_t> blocks_;  // the records of BLOCKs, by name
    std::atomic<std::size_t> kept_texts_ = 0;
};

}  // namespace quv::io_dxf
