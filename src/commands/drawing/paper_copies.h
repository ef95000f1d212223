#pragma once

#include <map>
#include <set>

#include "commands/drawing/unit_conversion.h"

namespace quv {

/// Sheets count in millimetres whatever the unit of the drawing, and so do the blocks on them.
/// Where a converted model shows the same blocks and dimension styles, the sheets need copies
/// that stay as they were.
class PaperCopies {
  public:
    using Names = std::set<std::string, std::less<>>;
    /// `settings` are those before the conversion.
    PaperCopies(const Document& before, const Props& settings, const UnitConversion& change);

    /// Whether nothing but sheets shows a block.
    bool has_alone(std::string_view block) const {
        return drawn_for_paper_.contains(block) && !blocks_.contains(block);
    }
    /// The names of the copies, by those of their blocks.
    const BlockNames& blocks() const { return blocks_; }
    /// The dimension styles of sheets, as records by their names.
    const std::map<std::string, Json, std::less<>>& dim_styles() const { return dim_styles_; }

    /// For objects on sheets, and for those in their blocks: lets them show what they did.
    bool concerns(const Entity& entity) const;
    void keep(Entity& entity) const;

  private:
    void copy_dim_styles(const Props& settings, const Names& on_sheets, Names others);
    bool shows_attached(const Insert& reference) const;

    const BlockMap before_;
    const UnitConversion change_;
    Names drawn_for_paper_;
    BlockNames blocks_, styles_;  // of copies, by the names of the originals
    std::map<std::string, Json, std::less<>> dim_styles_;
};

}  // namespace quv
