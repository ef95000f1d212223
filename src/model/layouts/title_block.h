#pragma once

#include <functional>
#include <set>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "model/document.h"

// The title block of a sheet: its border, and a strip with cells for the name of the drawing, the
// name of the sheet, its scale and a date. A cell shows its present value until the user types
// another text into it.
namespace quv::layout {

std::vector<Entity> default_title_block(double width, double height, std::string_view project,
                                        std::string_view sheet, std::string_view scale);
/// Draws the title block anew for the layout's present paper, if the layout has one. The cells keep
/// their texts. Parts that were erased come back, without ids.
void refresh_title_block(Layout& layout, const Document& drawing);

/// Returns a sentence if the frame and title block of a layout are hidden, such as "Layer 0 is off,
/// so the frame and title block are hidden." Returns an empty text if they show or are missing.
std::string why_title_block_is_hidden(const Layout& layout, const std::vector<Layer>& layers);

/// Lets the cells of all title blocks show their present values, in a text height that fits.
/// Returns whether any cell has changed.
///
/// Texts and heights that the user has chosen stay. Only a typed scale is replaced, when the scale
/// itself changes.
bool update_cells(std::vector<Layout>& layouts, const Document& drawing);
/// Lets a cell show its value again if the user has typed another text into it. To be called when
/// that text can't be true any more: for the scale after another one was chosen, for the sheet's
/// name after the sheet was copied.
void tell_again(Layout& layout, std::string_view field);
/// Changes the name of a drawing, also in its title blocks.
void rename_drawing(Document& drawing, std::string name);

// --- parts that come to another sheet ----------------------------------------

bool is_title_block_part(const Entity& entity);
/// Makes a part of a title block an ordinary line or text.
void leave_title_block(Entity& part);

/// Objects that come to a sheet out of blocks or from the clipboard, and may have been parts of a
/// title block.
///
/// A cell becomes a part of this sheet's title block if the sheet has no cell for the same value.
/// Lines and labels do if the border comes with them, and the sheet has no title block. All other
/// objects become ordinary ones.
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

/// Sets the date on a sheet that was made from another one to the present day. A date in another
/// format than "2024-05-31" was typed by the user, and stays.
void take_today(Entity& part);

}  // namespace quv::layout
