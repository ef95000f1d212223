#pragma once

#include <cstdint>
#include <set>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "model/document.h"

// Sheets count in millimetres whatever the unit of the drawing, and so do the blocks that only
// sheets show.
namespace quv {

/// What shows in a part of a drawing: its objects, the blocks at any depth, and theirs.
struct ShownObjects {
    std::vector<std::span<const Entity>> objects;
    std::set<std::string, std::less<>> blocks;
};
/// In the model, or on all sheets.
enum class ShownIn : std::uint8_t { Model, Sheets };
ShownObjects shown_in(const Document& drawing, ShownIn where);
/// Without attached drawings, which count in the unit of this one.
ShownObjects shown_on_sheets(const Document& drawing);
/// In the model, and in all blocks that no sheet shows.
ShownObjects shown_elsewhere(const Document& drawing, const ShownObjects& on_sheets);

bool is_drawn_for_paper(const Document& drawing, std::string_view block);

}  // namespace quv
