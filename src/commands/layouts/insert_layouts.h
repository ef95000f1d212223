#pragma once

#include <cstddef>
#include <vector>

#include "model/edit.h"

namespace quv::commands {

struct InsertedLayouts {
    std::size_t layouts = 0;
    std::size_t renamed_blocks = 0;  // that came, and whose names meant something else here
};
/// Copies layouts of another drawing, by their places there, to the end of this one's,
/// with the layers, blocks and styles that they need. Nothing that is here changes.
InsertedLayouts insert_layouts(EditContext& edit, const Document& from,
                               const std::vector<std::size_t>& chosen);

}  // namespace quv::commands
