#pragma once

#include <optional>
#include <span>

#include "model/edit.h"
#include "model/entity.h"

namespace quv::commands {

/// Brings the text and dimension styles that objects name into another drawing's settings, where
/// they don't look the same there. A style that differs from one of the same name comes as
/// "name$paste1", and the objects follow. Whether anything was added.
bool merge_named_styles(Props& target, const Props& source,
                        std::span<const std::span<Entity>> objects);

/// "2 dimensions changed with the style Detail 10.", each counted once; nothing for none. While a
/// block is edited, its objects and all blocks are those of the editor.
std::string changed_dimensions(const Document& drawing, const Document& edited,
                               std::optional<std::string_view> edited_block,
                               std::string_view style);

/// What belongs to this drawing counts in its units. For a style that came with an attached
/// drawing, this is the name of a copy that does; `growth` as in `dim_styles::own_dim_style`.
struct StyleForHere {
    std::string name;
    double growth = 1;
};
StyleForHere dim_style_for_here(EditContext& edit, std::string_view name);

}  // namespace quv::commands
