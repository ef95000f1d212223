#pragma once

#include <map>
#include <span>
#include <string>

#include "commands/clipboard/bring_objects.h"
#include "commands/clipboard/pasted_names.h"

namespace quv::commands {

using NamedBlocks = std::map<std::string, Block, std::less<>>;
/// Finds blocks of this drawing that can replace blocks from another one, because they show exactly
/// the same. Returns their names by the names of the `coming` blocks. `present` has the names of
/// all blocks here. `their_layers` are the layers of the other drawing, with the names that they
/// get here.
BlockNames equal_blocks(const Document& here, const PresentNames& present, const Origin& origin,
                        const NamedBlocks& coming, std::span<const Layer> their_layers);

/// Whether a block of this drawing has the same content as when it was copied. The looks of its
/// layers don't matter.
bool is_unchanged(const Document& here, const Origin& origin, std::string_view name);

}  // namespace quv::commands
