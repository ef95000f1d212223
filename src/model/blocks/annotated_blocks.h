#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "model/edit.h"

// Annotative objects in blocks: door numbers, room tags of attached plans.
namespace quv::annotate {

/// The blocks that the model shows with annotative objects that aren't made for this scale.
std::vector<std::string> shown_blocks_without(const Document& document, double scale);
/// Adds a scale to the blocks that the model shows.
void add_scale_to_shown_blocks(EditContext& edit, double scale);

/// Whoever places references first adds the scale that holds here to their blocks. Those of
/// which one stands here already stay as they are, or references that were fitted by hand would
/// change. `drawing` knows all sheets.
void fit_blocks(EditContext& edit, const Document& drawing, std::span<const Entity> references);

/// Where an attached drawing notes the scales that its objects have got here, which its file
/// doesn't know.
inline constexpr std::string_view added_scales = "xrefAnnoScales";
/// The scales that an attached drawing gets when it is read: on Reload those that it had, and in
/// the model those of the viewports, too, when the drawing adds scales by itself.
std::vector<double> scales_for_attached(const Document& here, std::string_view name);

}  // namespace quv::annotate
