#pragma once

#include "ui/icons/shapes.h"

// What returns in several icons is drawn once.
namespace quv::icons {

/// Its tip is at that place and points along the angle, in degrees: 0 right, 90 down.
Shape svg_arrowhead(float x, float y, float angle, std::string_view color);
Shapes svg_lock(float x, float y, bool open);
Shapes svg_block_glyph(float x, float y, float scale);
Shapes svg_layer_stack(std::string_view top, std::string_view lower);
/// A whole dimension, its line at that height.
Shapes svg_dimension(float y);
/// A layout's sheet of paper with its title strip.
Shapes svg_sheet(float x, float width);
Shape svg_pencil(float x, float y);
Shape svg_letter_a(float x, float y, float scale);
/// Twelve units wide and sixteen high.
Shape svg_document(float x, float y, std::string_view color);
Shapes svg_magnifier(float x, float y, std::string_view color);
/// The cells of three rows of three, counted from 0.
Shapes svg_dot_grid(int first, int end);
Shapes svg_ring_dots(int first, int end);
Shapes svg_square_grid(int first_row, int end_row);

/// "Done", nine units wide and six high.
Shape tick(float x, float y);
Shapes cross(float x, float y, float side, std::string_view color);
Shapes snowflake(float x, float y, float radius);
Shape folder();
Shape funnel(float x, float y);
Shapes gear();
Shapes clipboard();
/// A bulb with its base, filled with light or only an outline.
Shapes bulb(std::string_view light);
Shapes dark_bulb();

}  // namespace quv::icons
