#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "base/result.h"
#include "model/edit.h"

// What is done to the layouts of a drawing, by LAYOUT, tabs, menus and dialogs alike.
// The edits are those of the whole drawing.
namespace quv::layout {

/// The wanted name or the first free one of "Plan 2", "Plan 3" …; without a wish
/// "Layout3".
std::string unique_layout_name(const std::vector<Layout>& layouts, std::string_view wanted);

// Each says what it has done, or why not.
Result<std::string> copy(EditContext& edit, LayoutNumber original);
Result<std::string> rename(EditContext& edit, LayoutNumber layout, std::string_view name);
Result<std::string> remove(EditContext& edit, LayoutNumber layout);

/// Exchanges a layout with the next one to its left or right, if there is one.
enum class Side : std::uint8_t { Left, Right };
void move(EditContext& edit, LayoutNumber layout, Side side);

/// Whether the sheet lies across, also one of a size of its own.
bool is_landscape(const Layout& layout);
/// A size of its own stays until another paper is chosen. A viewport that fills the sheet
/// above the title block goes on doing so. `drawn_on` is what `is_drawn_on` says of the layout.
void set_paper(EditContext& edit, LayoutNumber layout, std::string_view paper, bool landscape,
               const BBox& model_extents, bool drawn_on);

}  // namespace quv::layout
