#pragma once

#include <cstddef>
#include <functional>
#include <string_view>

#include "model/edit.h"
#include "model/styles/style_records.h"

// Removes what a drawing defines but nothing uses.
namespace quv::manage {

/// Removes the blocks that nothing shows and that may go, and then those that only they
/// have shown. How many there were.
using CanRemove = std::function<bool(std::string_view name, const Block& block)>;
std::size_t remove_unused_blocks(EditContext& edit, const CanRemove& can_remove);
/// All but those whose names begin with "*".
std::size_t purge_blocks(EditContext& edit);
std::size_t purge_layers(EditContext& edit);
std::size_t purge_styles(EditContext& edit, const StyleKind& kind);
/// Only those that may go.
std::size_t remove_unused_styles(EditContext& edit, const StyleKind& kind,
                                 const std::function<bool(std::string_view name)>& can_remove);

}  // namespace quv::manage
