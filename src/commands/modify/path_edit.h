#pragma once

#include "base/result.h"
#include "model/geometry/path.h"

namespace quv::commands {

/// Changes one end of an open path: the start if `at_start` is true, and otherwise the end.
/// `change` always edits the last segment, because the path is reversed for a change at the start.
/// Fails if `change` fails.
template <class Change>
Result<Path> change_end(Path path, bool at_start, const Change& change) {
    if (at_start) path = path::reversed(path);
    const Outcome outcome = change(path);
    if (!outcome) return Failure{outcome.reason()};
    return at_start ? path::reversed(path) : path;
}

}  // namespace quv::commands
