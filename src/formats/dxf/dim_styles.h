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

/// The dimension styles of a file, and what its dimensions show in them.
class DimStyles {
  public:
    DimStyles(const DxfGroups& file, const Sections& sections, const Props& settings);

    /// Gives a dimension or leader the size that the file gives it. Where the file shows
    /// another number than we would, its text stays. Objects may come from all threads.
    void settle(const Record& record, Entity& entity);

    /// Stores the styles that objects name. The one used most becomes the current one.
    void store(Document& drawing) const;
    /// How many texts stayed; empty when none did.
    std::string note() const;

  private:
    struct Style {
        std::string name;  // as its record spells it
        Groups record;
        bool has_scale = true;
        Json members;
        DimStyle resolved;
        std::atomic<std::size_t> leaders = 0;
        /// How many dimensions have each number of decimals, that of the style or another one.
        std::array<std::atomic<std::size_t>, 9> dimensions{};

        /// Those of new dimensions: of the style, unless only others occur.
        unsigned usual_decimals() const;
    };
    /// Calls `visit(record)` for every dimension, also in blocks.
    template <class Visit>
    void for_each_dimension(const Sections& sections, const Visit& visit) const;
    /// Release 12 knows no decimals for dimensions, and its header mostly counts more than they
    /// have. So what they show tells how many their styles have. Nothing for other files.
    std::optional<double> shown_decimals(const Sections& sections) const;
    void read_style(const Record& record, const Props& settings, double decimals);
    /// Adds the style that a dimension names and the file lacks: the drawing's own one, scaled to
    /// the letters of this dimension.
    void add_missing_style(const Record& dimension, const Props& settings,
                           std::optional<double> decimals);
    /// Letters of a style without a scale fit the one at which a plan is shown. Its first
    /// dimension tells which that is.
    void find_scales(const Sections& sections);
    Style* find(std::string_view name);
    /// What a style is called with other decimals than its own: "S (1 decimal)".
    std::string name_with(unsigned decimals, const Style& style) const;
    void settle(const Record& record, Dim& dim);
    /// What is written in the block that draws a dimension, and how high its number is.
    struct Letters {
        std::string text;
        double height = 0;
    };
    Letters shown_letters(const Record& dimension) const;

    const DxfGroups& file_;
    const double length_format_;           // what the oldest files say only in their header
    std::map<std::string, Style> styles_;  // by folded name
    std::unordered_map<std::string, std::size_t> blocks_;  // their records, by name
    std::atomic<std::size_t> kept_texts_ = 0;
};

}  // namespace quv::io_dxf
