#pragma once

#include <algorithm>
#include <string>
#include <vector>

#include "base/text.h"

namespace quv {

/// Returns a list of names for the end of a sentence: "Walls, Doors." Of more than ten names only
/// the first ten are listed, with "…" behind them.
inline std::string list_at_end(const std::vector<std::string>& names) {
    constexpr std::size_t most_names = 10;
    const std::size_t shown = std::min(names.size(), most_names);
    return join({names.begin(), names.begin() + shown}, ", ") +
           (names.size() > most_names ? " …" : ".");
}

}  // namespace quv
