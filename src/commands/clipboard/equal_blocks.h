#pragma once

#include <map>
#include <span>
#include <string>

#include "commands/clipboard/bring_objects.h"
#include "commands/clipboard/pasted_names.h"

namespace quv::commands {

using NamedBlocks = std::map<std::string, Block, std::less<>>;
/// The blocks here that serve for some that come from another drawing: they show the same, with all
/// that stands in them. Such a block has the same name, or got another one when it came before.
/// `present` holds the names of all blocks here; `their_layers` are called as they are here.
BlockNames equal_blocks(const Document& here, const PresentNames& present, const Origin& origin,
                        const NamedBlocks& coming, std::span<const Layer> their_layers);

/// Whether a block of this drawing still holds what it did when it was copied, whatever that
/// looks like.
bool is_unchanged(const Document& here, const Origin& origin, std::string_view name);

}  // namespace quv::commands
