#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "base/result.h"
#include "model/edit.h"

// Changes the layouts of a drawing. The command LAYOUT, the tabs, menus and dialogs all use these
// functions. They need the `EditContext` of the whole drawing, not that of an open sheet.
namespace quv::layout {

/// Returns a free name for a layout. This is `wanted`, if no layout has this name. If "Plan" is
/// taken, it is the first free name of "Plan 2", "Plan 3" … If `wanted` is empty, it is the first
/// free name of "Layout1", "Layout2" …
std::string unique_layout_name(const std::vector<Layout>& layouts, std::string_view wanted);

// The three functions `copy`, `rename` and `remove` return a message for the user: what they have
// done, or why they couldn't.
Result<std::string> copy(EditContext& edit, LayoutNumber original);
Result<std::string> rename(EditContext& edit, LayoutNumber layout, std::string_view name);
Result<std::string> remove(EditContext& edit, LayoutNumber layout);

/// The direction in which `move` moves a layout in the row of tabs.
enum class Side : std::uint8_t { Left, Right };
/// Exchanges a layout with its neighbour on the left or right. Does nothing if there is none.
void move(EditContext& edit, LayoutNumber layout, Side side);

/// Whether a sheet is wider than high. For a square sheet, returns whether the user has chosen the
/// landscape orientation.
bool is_landscape(const Layout& layout);
/// Sets the paper of a layout and its orientation. A custom size stays until another paper is
/// chosen. A viewport that fills the area above the title block also fills it on the new paper.
/// `drawn_on` tells whether the user has drawn objects in this area (`is_drawn_on`).
void set_paper(EditContext& edit, LayoutNumber layout, std::string_view paper, bool landscape,
               const BBox& model_extents, bool drawn_on);

}  // namespace quv::layout
