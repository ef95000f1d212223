#pragma once

#include <optional>
#include <span>

#include "model/edit.h"
#include "model/entity.h"

namespace quv::commands {

/// Copies the text and dimension styles that `objects` use from the settings `source` to the
/// settings `target` of another drawing. Leaves out a style if the target has one that looks the
/// same. If the target has a different style of the same name, the copy is called "name$paste1",
/// and the objects use this name. Returns whether `target` has changed.
bool merge_named_styles(Props& target, const Props& source,
                        std::span<const std::span<Entity>> objects);

/// Returns a message such as "2 dimensions changed with the style Detail 10." Returns an empty text
/// if no dimension uses the style. A dimension in a block counts once, however often the block
/// shows. While a block is edited, `edited` has its objects and all other blocks.
std::string changed_dimensions(const Document& drawing, const Document& edited,
                               std::optional<std::string_view> edited_block,
                               std::string_view style);

/// A dimension style that measures in the units of this drawing.
struct StyleForHere {
    std::string name;
    double growth = 1;  // factor by which the sizes of the style were multiplied
};
/// Returns the style that a dimension of this drawing uses in place of the style `name`. If that
/// style comes from an attached drawing, it measures in the units of the other file. Then this
/// function stores a converted copy and returns that one.
StyleForHere dim_style_for_here(EditContext& edit, std::string_view name);

}  // namespace quv::commands
