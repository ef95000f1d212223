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

/// Whether a block of this drawing still holds what it did when it was copied, whatever that
/// looks like.
bool is_unchanged(const Document& here, const Origin& origin, std::string_view name);

}  // namespace quv::commands
