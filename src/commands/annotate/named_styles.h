#pragma once

#include <optional>
#include <span>

#include "model/edit.h"
#include "model/entity.h"

namespace quv::commands {

/// Copies the text and dimension styles that `objects` use from the settings `source` of one
/// drawing to the settings `target` of another drawing. Doesn't copy a style if `target` has one
/// that looks the same.
///
/// If `target` has a different style with the name "Detail", the copy is called "Detail$paste1",
/// and `objects` are changed to this name. Returns whether `target` has changed.
bool merge_named_styles(Props& target, const Props& source,
                        std::span<const std::span<Entity>> objects);

/// Returns a message such as "2 dimensions changed with the style Detail 10." Returns an empty text
/// if no dimension uses the style. A dimension in a block counts once, even if several references
/// show the block.
///
/// If a block is open in the block editor, `edited_block` is its name, and `edited` is the document
/// of the block editor. Dimensions in blocks are then counted in `edited`, because `drawing` gets
/// the changed blocks only when the block editor is closed.
std::string changed_dimensions(const Document& drawing, const Document& edited,
                               std::optional<std::string_view> edited_block,
                               std::string_view style);

/// A dimension style that measures in the units of this drawing.
struct StyleForHere {
    std::string name;
    double growth = 1;         // factor by which the sizes of the style were multiplied
    double number_growth = 1;  // factor for the numbers in dimensions of this style
};
/// Returns the style that a dimension of this drawing must use in place of the style `name`. Mostly
/// this is the same style. But if the style comes from an attached drawing, it measures in the
/// units of that file. Then this function stores a copy for the units of this drawing, and returns
/// the copy.
StyleForHere dim_style_for_here(EditContext& edit, std::string_view name);

}  // namespace quv::commands
