#pragma once

#include <cstddef>
#include <string_view>

#include "model/edit.h"

// Removes what a drawing defines but nothing uses.
namespace quv::manage {

/// Blocks that only removed ones showed go, too. Names that begin with "*" stay.
std::size_t purge_blocks(EditContext& edit);
std::size_t purge_layers(EditContext& edit);
/// Of "dimStyles" or "textStyles".
std::size_t purge_styles(EditContext& edit, std::string_view collection);

}  // namespace quv::manage
