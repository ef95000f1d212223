#pragma once

#include "model/document.h"

namespace quv {

/// Completes a drawing from an older version or from another program, without changing its look.
/// From then on, every object names its style. Every block says whether the coordinates of its
/// objects are drawing units or millimetres of paper, unless it belongs to an attached drawing. The
/// lengths in dimension styles are drawing units, also for dimensions on paper.
void complete_older_drawing(Document& drawing);

}  // namespace quv
