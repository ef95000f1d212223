#pragma once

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
        std::atomic<std::size_t> uses = 0;
    };
    void read_style(const Record& record, const Props& settings);
    /// Letters of a style without a scale fit the one at which a plan is shown. Its first
    /// dimension tells which that is.
    void find_scales(RecordRange range);
    Style* find(std::string_view name);
    Style* use(std::string_view name);
    void settle(const Record& record, Dim& dim);
    /// What is written in the block that draws a dimension, and how high its largest text is.
    struct Letters {
        std::string text;
        double height = 0;
    };
    Letters shown_letters(const Record& dimension) const;

    const DxfGroups& file_;
    const DimStyle unnamed_;                 // what a dimension has whose style isn't in the file
    const double length_format_, decimals_;  // what the oldest files say only in their header
    std::map<std::string, Style> styles_;    // by folded name
    std::unordered_map<std::string, std::size_t> blocks_;  // their records, by name
    std::atomic<std::size_t> kept_texts_ = 0;
};

}  // namespace quv::io_dxf
