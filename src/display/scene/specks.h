#pragma once

#include "display/scene/vertex.h"
#include "display/scene/vertex_buffer.h"

namespace quv {

/// Replaces specks, which are lines of at most 4 pixels, if there are clearly more specks than
/// pixels. Drawing them all would take long, though they can't be told apart on the screen. The new
/// lines are horizontal. Each of them covers a row of neighbouring specks. Longer lines stay as
/// they are. Returns whether specks were replaced. `pixel` is the size of a pixel in the unit of
/// the positions.
bool merge_specks(VertexBuffer<PlainVertex>& lines, double pixel);

}  // namespace quv
