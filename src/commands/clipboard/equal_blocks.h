#pragma once

#include <map>
#include <span>
#include <string>

#include "commands/clipboard/bring_objects.h"
#include "commands/clipboard/pasted_names.h"

namespace quv::commands {

using NamedBlocks = std::map<std::string, Block, std::less<>>;
/// Finds blocks of this drawing that look exactly like blocks from another drawing, so that the
/// `coming` blocks needn't be added. Returns a map from the names of such `coming` blocks to the
/// names of the equal blocks here.
///
/// `present` has the names of all blocks here. `their_layers` are the layers of the other drawing,
/// with the names that they will have in this drawing.
BlockNames equal_blocks(const Document& here, const PresentNames& present, const Origin& origin,
                        const NamedBlocks& coming, std::span<const Layer> their_layers);

/// Whether a block of this drawing still has the same content as when it was copied. Ignores the
/// looks of its layers.
bool is_unchanged(const Document& here, const Origin& origin, std::string_view name);

}  // namespace quv::commands
