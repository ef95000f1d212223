#pragma once

#include <functional>
#include <set>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "model/document.h"

// The border of a sheet and the cells below it, which name the drawing, the sheet, its scale
// and a day.
namespace quv::layout {

std::vector<Entity> default_title_block(double width, double height, std::string_view project,
                                        std::string_view sheet, std::string_view scale);
/// Draws the title block anew for the layout's present paper, if it has one. It says what it
/// said before. Parts that had been erased come back without ids.
void refresh_title_block(Layout& layout, const Document& drawing);

/// "Layer 0 is off, so the frame and title block are hidden."; empty where they show or are
/// missing.
std::string why_title_block_is_hidden(const Layout& layout, const std::vector<Layer>& layers);

/// Each cell knows what it had to tell last. Where it says so, it says what holds now, and its
/// letters get the room that they need; texts and heights that somebody has chosen stay. A typed
/// scale holds as long as the scale itself does. Whether something has changed.
bool update_cells(std::vector<Layout>& layouts, const Document& drawing);
/// A scale was chosen, or the sheet is a new one: what somebody has typed into the cell of this
/// field is no longer true.
void tell_again(Layout& layout, std::string_view field);
/// Title blocks that show the old name show the new one.
void rename_drawing(Document& drawing, std::string name);

// --- parts that come to another sheet ----------------------------------------

bool is_title_block_part(const Entity& entity);
/// What stands there from now on is a line or a text like all others.
void leave_title_block(Entity& part);

/// What comes to a sheet out of blocks or from the clipboard. Cells that it lacks go on telling,
/// of this sheet. Lines and labels belong to its title block when they bring the border along, and
/// it has none. All others leave theirs.
class ComingParts {
  public:
    explicit ComingParts(const EntityStore& sheet) : sheet_(sheet) {}
    void settle(std::span<Entity> coming);

  private:
    const EntityStore& sheet_;
    bool knows_sheet_ = false, has_title_block_ = false;
    std::set<std::string, std::less<>> fields_;  // of the cells that are there
};

/// The day of a sheet that is made from another one, unless somebody has written it in his own
/// way.
void take_today(Entity& part);

}  // namespace quv::layout
