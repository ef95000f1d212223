#pragma once

#include <cstddef>
#include <functional>
#include <string_view>

#include "model/edit.h"
#include "model/styles/style_records.h"

// Removes unused blocks, layers and styles from a drawing.
namespace quv::manage {

/// Tells whether a block may be removed if no object refers to it.
using CanRemove = std::function<bool(std::string_view name, const Block& block)>;
/// Removes the blocks to which no object refers, if `can_remove` accepts them. Then also removes
/// blocks to which only removed blocks have referred. Returns how many blocks were removed.
std::size_t remove_unused_blocks(EditContext& edit, const CanRemove& can_remove);
/// Removes all unused blocks, except those whose names begin with "*". Returns how many blocks were
/// removed.
std::size_t purge_blocks(EditContext& edit);
std::size_t purge_layers(EditContext& edit);
std::size_t purge_styles(EditContext& edit, const StyleKind& kind);
/// Removes the unused styles that `can_remove` accepts. Returns how many styles were removed.
std::size_t remove_unused_styles(EditContext& edit, const StyleKind& kind,
                                 const std::function<bool(std::string_view name)>& can_remove);

}  // namespace quv::manage
