#pragma once

#include <map>
#include <set>
#include <span>
#include <string>
#include <vector>

#include "commands/clipboard/bring_objects.h"

namespace quv::commands {

using NamedBlocks = std::map<std::string, Block, std::less<>>;
/// Which blocks that come from another drawing show the same as those of their names here, with all
/// that stands in them. Layers are the same by their names.
std::set<std::string, std::less<>> equal_blocks(const Document& here, const NamedBlocks& coming,
                                                std::span<const Layer> their_layers);

/// Whether a block of this drawing still holds what it did when it was copied, whatever that
/// looks like.
bool is_unchanged(const Document& here, const Origin& origin, std::string_view name);

}  // namespace quv::commands
