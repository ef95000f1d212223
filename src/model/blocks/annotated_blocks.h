#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "model/edit.h"

// Adds annotation scales to annotative objects in blocks, such as the door numbers of an attached
// plan.
namespace quv::annotate {

/// Returns the names of the blocks in which at least one annotative object lacks this annotation
/// scale. Leaves out blocks that aren't used in the model.
std::vector<std::string> shown_blocks_without(const Document& document, double scale);
/// Adds an annotation scale to the annotative objects of all blocks that are used in the model.
void add_scale_to_shown_blocks(EditContext& edit, double scale);

/// Adds the current annotation scale to annotative objects in the blocks of new block references,
/// if the objects would otherwise appear too large or too small.
///
/// Doesn't change blocks that were in use before, since the size of their objects would change in
/// the older references, too. During an edit of the model, a block counts as in use if the model
/// shows it. During an edit of a sheet, it counts as in use if any sheet shows it. `drawing` is the
/// whole drawing with all its sheets.
void add_scale_to_new_blocks(EditContext& edit, const Document& drawing,
                             std::span<const Entity> references);

/// Key of a list that blocks from attached drawings have. The list has the annotation scales that
/// were added to the objects of the block after the attached file was read. The file lacks these
/// scales, so a Reload adds them again.
inline constexpr std::string_view added_scales = "xrefAnnoScales";
/// Returns the annotation scales to add to the objects of an attached drawing that was just read:
/// - A new attached drawing gets the current annotation scale. If it is attached in the model, and
///   the setting "annoAutoScale" is on, it also gets the scales of the viewports.
/// - After a Reload, the attached drawing gets the scales that were added to it before. If
///   "annoAutoScale" is on, it also gets the present annotation scale of the model.
std::vector<double> scales_for_attached(const Document& here, std::string_view name);

}  // namespace quv::annotate
