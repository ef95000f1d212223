#pragma once

#include "ui/icons/shapes.h"

// Parts that several icons have in common.
namespace quv::icons {

/// Returns a filled arrowhead with its tip at x, y. `angle` is its direction in degrees: 0 points
/// right, 90 down.
Shape svg_arrowhead(float x, float y, float angle, std::string_view color);
Shapes svg_lock(float x, float y, bool open);
Shapes svg_block_glyph(float x, float y, float scale);
Shapes svg_layer_stack(std::string_view top, std::string_view lower);
/// Returns a dimension with extension lines and arrows. Its dimension line is at the height `y`.
Shapes svg_dimension(float y);
/// Returns the sheet of a layout with the strip of its title block.
Shapes svg_sheet(float x, float width);
Shape svg_pencil(float x, float y);
Shape svg_letter_a(float x, float y, float scale);
/// Returns a page with a folded corner. It is 12 units wide and 16 high, in an icon of 24 by 24
/// units.
Shape svg_document(float x, float y, std::string_view color);
Shapes svg_magnifier(float x, float y, std::string_view color);
/// Returns some dots of a grid with three rows of three dots: those from `first` to before `end`.
Shapes svg_dot_grid(int first, int end);
/// Returns some of five circles that stand in a ring: those from `first` to before `end`.
Shapes svg_ring_dots(int first, int end);
/// Returns some rows of a grid with three squares in each row: those from `first_row` to before
/// `end_row`.
Shapes svg_square_grid(int first_row, int end_row);

/// Returns a check mark. It is 9 units wide and 6 high, in an icon of 24 by 24 units.
Shape tick(float x, float y);
Shapes cross(float x, float y, float side, std::string_view color);
Shapes snowflake(float x, float y, float radius);
Shape folder();
Shape funnel(float x, float y);
Shapes gear();
Shapes clipboard();
/// Returns a light bulb that is filled with the colour `light`.
Shapes bulb(std::string_view light);
/// Returns a light bulb that is off: only its grey outline.
Shapes dark_bulb();

}  // namespace quv::icons
