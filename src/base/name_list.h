#pragma once

#include <algorithm>
#include <string>
#include <vector>

#include "base/text.h"

namespace quv {

/// How a sentence ends that lists names: "Walls, Doors." Of many, the first ones: "Walls …".
inline std::string list_at_end(const std::vector<std::string>& names) {
    constexpr std::size_t most_names = 10;
    const std::size_t shown = std::min(names.size(), most_names);
    return join({names.begin(), names.begin() + shown}, ", ") +
           (names.size() > most_names ? " …" : ".");
}

}  // namespace quv
