#pragma once

#include <array>
#include <string>
#include <string_view>
#include <vector>

#include "model/document.h"

// Sheets of paper: new layouts, their title blocks and their viewports' scales.
namespace quv::layout {

/// A Letter sheet with one viewport on the model's extents and a title block.
Layout new_layout(std::string_view name, std::string_view project, const BBox& model_extents);
/// Gives a drawing without layouts "Layout1" and "Layout2", both still blank.
void default_layouts(Document& document);

/// Those that every list of scales offers, from 10:1 to 1:1000.
struct StandardScale {
    double value;
    std::string_view label;
};
extern const std::array<StandardScale, 14> standard_scales;
/// "1:50", "2:1", "1:2.5"
std::string scale_label(double scale);
/// Fills the viewport with the model.
void fit_viewport(Viewport& viewport, const BBox& model_extents);

std::vector<Entity> default_title_block(double width, double height, std::string_view project,
                                        std::string_view sheet, std::string_view scale);
/// Sets the title-block texts of one field: "name", "sheet", "scale" or "date".
void set_field_text(std::vector<Entity>& entities, std::string_view field, std::string_view text);
/// Draws the title block anew for the layout's present paper, if it has one.
void refresh_title_block(Layout& layout, std::string_view project);

}  // namespace quv::layout
