#pragma once

#include <cstdint>
#include <map>
#include <vector>

#include "model/document.h"

namespace quv {

/// For groups of which copies are made, the new ones that the copies form.
std::map<std::uint32_t, std::uint32_t> groups_for_copies(const Document& document,
                                                         const std::vector<std::uint32_t>& groups);

}  // namespace quv
