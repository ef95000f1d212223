#pragma once

#include <functional>
#include <set>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "model/document.h"

// The title block of a sheet: its border, and a strip with cells for the name of the drawing, the
// name of the sheet, its scale and a date. A cell shows the present value, until the user types
// another text into it.
namespace quv::layout {

std::vector<Entity> default_title_block(double width, double height, std::string_view project,
                                        std::string_view sheet, std::string_view scale);
/// If a layout has a title block, replaces it by a new one for the present size of the paper. The
/// cells keep their texts. Parts that the user has erased come back, but have no ids yet.
void refresh_title_block(Layout& layout, const Document& drawing);

/// Returns a sentence if the frame and title block of a layout are hidden, such as "Layer 0 is off,
/// so the frame and title block are hidden." Returns an empty text if they are visible or missing.
std::string why_title_block_is_hidden(const Layout& layout, const std::vector<Layer>& layers);

/// Updates the cells of all title blocks to the present values, in a text height that fits. Returns
/// whether any cell has changed.
///
/// Texts and text heights that the user has changed stay as they are. Only a typed scale is
/// replaced, when the scale of the sheet changes.
bool update_cells(std::vector<Layout>& layouts, const Document& drawing);
/// Restores the program's own text in a cell of the title block, such as the scale of the sheet, if
/// the user has typed another text there. To be called when the typed text has become wrong. This
/// is the case for the scale after the user has chosen another one, and for the sheet's name after
/// the sheet was copied.
void restore_cell_value(Layout& layout, std::string_view field);
/// Changes the name of a drawing, also in its title blocks.
void rename_drawing(Document& drawing, std::string name);

// --- parts that come to another sheet ----------------------------------------

bool is_title_block_part(const Entity& entity);
/// Turns a part of a title block into an ordinary line or text.
void leave_title_block(Entity& part);

/// Decides whether objects that come to a sheet, from a block or from the clipboard, belong to its
/// title block. The objects may have been parts of another title block.
///
/// A cell, which is a text with a value such as the scale, becomes a part of the title block if the
/// sheet has no cell for this value yet. Lines and labels become parts of it under two conditions:
/// the sheet has no title block yet, and the border of a title block is among the objects. All
/// other objects become ordinary ones.
class ComingParts {
  public:
    explicit ComingParts(const EntityStore& sheet) : sheet_(sheet) {}
    void settle(std::span<Entity> coming);

  private:
    const EntityStore& sheet_;
    bool knows_sheet_ = false, has_title_block_ = false;
    // The values for which the sheet has a cell, such as "scale".
    std::set<std::string, std::less<>> fields_;
};

/// Sets the date in a title block to the present day, for a new sheet that was made from another
/// one. Changes only dates such as "2024-05-31". A date in any other format was typed by the user.
void take_today(Entity& part);

}  // namespace quv::layout
