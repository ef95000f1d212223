#pragma once

#include <set>
#include <string>
#include <vector>

#include "commands/clipboard/bring_objects.h"

namespace quv::commands {

/// Which of these blocks of another drawing show the same here, with all that stands
/// in them. Layers are the same by their names.
std::set<std::string, std::less<>> equal_blocks(const Document& here, const Origin& origin,
                                                const std::vector<std::string>& names);

}  // namespace quv::commands
