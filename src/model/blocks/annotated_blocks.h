#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "model/edit.h"

// Annotative objects in blocks, such as the door numbers of an attached plan.
namespace quv::annotate {

/// Returns the names of the blocks that the model shows and that have annotative objects which lack
/// this annotation scale.
std::vector<std::string> shown_blocks_without(const Document& document, double scale);
/// Adds an annotation scale to the annotative objects of all blocks that the model shows.
void add_scale_to_shown_blocks(EditContext& edit, double scale);

/// Makes the annotative objects of blocks fit the place where new references to these blocks are
/// added: adds the current annotation scale to objects that would show too large or too small.
///
/// Doesn't change blocks that show already: in the model or, if the edit concerns a sheet, on any
/// sheet. Their references may have been scaled by hand to fit, and would change. `drawing` is the
/// whole drawing with all its sheets.
void fit_blocks(EditContext& edit, const Document& drawing, std::span<const Entity> references);

/// Member of an attached drawing's block that lists the annotation scales which this drawing has
/// added to the block's objects. The attached file doesn't have them, so a Reload adds them again.
inline constexpr std::string_view added_scales = "xrefAnnoScales";
/// Returns the annotation scales to add to an attached drawing that was just read. On Reload these
/// are the scales that were added before. For a new attached drawing it is the current scale. If
/// the setting "annoAutoScale" is on, a new one in the model also gets the scales of the viewports.
std::vector<double> scales_for_attached(const Document& here, std::string_view name);

}  // namespace quv::annotate
