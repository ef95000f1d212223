/*
 * Both functions append the cursor to their own copy of the points, so the caller's list never
 * gains it.
 */
#include "commands/draw/preview.h"

namespace quv::commands {

std::vector<Geom> open_through(std::vector<P> points, P cursor) {
    points.push_back(cursor);
    return preview_shapes(Pline{.pts = points});
}

std::vector<Geom> closed_through(std::vector<P> points, P cursor) {
    points.push_back(cursor);
    return preview_shapes(Pline{.pts = points, .closed = true});
}

}  // namespace quv::commands
