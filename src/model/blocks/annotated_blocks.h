#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "model/edit.h"

// Adds annotation scales to annotative objects in blocks, such as the door numbers of an attached
// plan.
namespace quv::annotate {

/// Returns the names of the blocks with annotative objects that lack this annotation scale. Leaves
/// out blocks that aren't used in the model.
std::vector<std::string> shown_blocks_without(const Document& document, double scale);
/// Adds an annotation scale to the annotative objects of all blocks that are used in the model.
void add_scale_to_shown_blocks(EditContext& edit, double scale);

/// To be called for the blocks of new block references. Adds the current annotation scale to
/// annotative objects in these blocks that would otherwise be too large or too small.
///
/// Doesn't change blocks that are used in the model already or, if the edit concerns a sheet, on
/// any sheet. The user may have scaled the references to these blocks to fit, and their objects
/// would change in size. `drawing` is the whole drawing with all its sheets.
void fit_blocks(EditContext& edit, const Document& drawing, std::span<const Entity> references);

/// Key of a list in the block of an attached drawing. The list has the annotation scales that this
/// drawing has added to the objects of the block. The attached file lacks these scales, so a Reload
/// adds them again.
inline constexpr std::string_view added_scales = "xrefAnnoScales";
/// Returns the annotation scales to add to an attached drawing that was just read. A new attached
/// drawing gets the current scale. After a Reload, it gets the scales that were added before. If
/// the setting "annoAutoScale" is on, a new attached drawing in the model also gets the scales of
/// the viewports, and a reloaded one that of the drawing.
std::vector<double> scales_for_attached(const Document& here, std::string_view name);

}  // namespace quv::annotate
