#pragma once

#include <map>
#include <span>
#include <string>

#include "commands/clipboard/bring_objects.h"
#include "commands/clipboard/pasted_names.h"

namespace quv::commands {

using NamedBlocks = std::map<std::string, Block, std::less<>>;
/// Finds the pasted blocks that needn't be added to the drawing, because it has blocks that look
/// exactly the same. Returns a map from the names of these pasted blocks to the names of the equal
/// blocks in the drawing.
///
/// - `here` is the drawing into which the user pastes, and `present` has the names of all its
///   blocks.
/// - `origin` is the drawing from which the blocks were copied, and `coming` has the pasted blocks.
/// - `their_layers` has, for each layer of `origin`, the layer that takes its place in `here`.
BlockNames equal_blocks(const Document& here, const PresentNames& present, const Origin& origin,
                        const NamedBlocks& coming, std::span<const Layer> their_layers);

/// Whether a block of this drawing still has the same content as when it was copied. Ignores the
/// looks of its layers.
bool is_unchanged(const Document& here, const Origin& origin, std::string_view name);

}  // namespace quv::commands
