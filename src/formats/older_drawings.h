#pragma once

#include "model/document.h"

namespace quv {

/// Completes a drawing from an older version or from another program, without changing its look.
/// From then on, every object names its style, and every block says in which unit its objects
/// count, unless it belongs to an attached drawing. Dimension styles count in the unit of the
/// drawing, also on paper.
void complete_older_drawing(Document& drawing);

}  // namespace quv
