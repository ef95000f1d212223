#pragma once

#include "display/scene/vertex.h"
#include "display/scene/vertex_buffer.h"

namespace quv {

/// Where more lines lie than pixels, nobody can tell them apart, but drawing them
/// takes its time. Lines of a few pixels give way to rows of the half pixels
/// that they touch; longer ones stay. Returns whether there were so many.
bool merge_specks(VertexBuffer<PlainVertex>& lines, double pixel);

}  // namespace quv
