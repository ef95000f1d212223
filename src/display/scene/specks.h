#pragma once

#include "display/scene/vertex.h"
#include "display/scene/vertex_buffer.h"

namespace quv {

/// Replaces specks, which are lines of at most 4 pixels, where there are clearly more of them than
/// pixels. Drawing them takes long, and on the screen they can't be told apart. The new lines are
/// horizontal and cover the half pixels that the specks touched. Longer lines stay. Returns whether
/// specks were replaced. `pixel` is the size of a pixel in the unit of the positions.
bool merge_specks(VertexBuffer<PlainVertex>& lines, double pixel);

}  // namespace quv
