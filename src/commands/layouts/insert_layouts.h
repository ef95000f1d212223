#pragma once

#include <cstddef>
#include <vector>

#include "model/edit.h"

namespace quv::commands {

struct InsertedLayouts {
    std::size_t layouts = 0;
    /// Number of blocks that got a new name, because this drawing has a different block with the
    /// same name.
    std::size_t renamed_blocks = 0;
};
/// Copies layouts from the drawing `from` to the end of this drawing's list of layouts, together
/// with the layers, blocks and styles that they need. `chosen` has the indices of these layouts in
/// `from`. Doesn't change existing layers, blocks and styles.
InsertedLayouts insert_layouts(EditContext& edit, const Document& from,
                               const std::vector<std::size_t>& chosen);

}  // namespace quv::commands
