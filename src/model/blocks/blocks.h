#pragma once

#include <map>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "model/document.h"

// Functions for code that creates, names or lists blocks.
//
// An attached drawing is stored as a block. The blocks in its file are stored, too, and their names
// begin with that of the attached drawing: "plan|Door". To bind an attached drawing means to make
// it an ordinary block, without a link to its file.
namespace quv::blocks {

/// Whether users see this block name in lists. They don't see names that the program has given,
/// such as "*A1" and "A$C1".
bool is_listed(std::string_view name);
std::vector<std::string> listed_names(const BlockMap& blocks);
/// Returns the block that a typed name means: the block with exactly this name, or else the first
/// one whose name differs only in letter case. Returns null if there is none.
const BlockMap::Entry* find_typed(const BlockMap& blocks, std::string_view typed);
/// Returns the first free name of the series "A$C1", "A$C2" …, where `start` is "A$C". A name is
/// free if no block has it and no object refers to it, neither in the drawing nor among `objects`.
std::string free_name(const Document& document, std::span<const Entity> objects,
                      std::string_view start, std::size_t first = 1);

/// Returns an empty block for objects from `place`, which is the model, an open sheet or an open
/// block. The new block stores whether it was made on a sheet.
Block made_in(const Document& place);
/// Whether a block was made on a sheet. The lengths of its objects are then in millimetres,
/// wherever the block is used. In all other blocks, lengths are in the unit of the drawing.
bool is_for_paper(const Block& block);
/// Whether a block has the flag that tells if it was made on a sheet. Blocks from older files lack
/// this flag.
bool stores_paper_flag(const Block& block);
void store_paper_flag(Block& block, bool for_paper);

/// Whether a block is an attached drawing or came with one. Stays true after the attached drawing
/// was bound.
bool is_of_attached(const Block& block);
/// Whether a block is a whole attached drawing, not one of the blocks that came with it. Stays true
/// after the attached drawing was bound.
bool is_attached_drawing(const Block& block);
/// Whether an object is a reference to an attached drawing on a locked layer. Users draw over such
/// a plan. So the pointer doesn't highlight the reference, and a selection window selects it only
/// if it lies completely inside.
bool is_locked_plan(const Document& document, EntityIndex index);

/// Whether a block or layer belongs to an attached drawing that was not bound. Changes to such a
/// block or layer would be lost, because the next Reload reads it from the attached file again.
bool is_still_attached(const BlockMap& blocks, const Block& block);
bool is_still_attached(const BlockMap& blocks, const Layer& layer);

/// Stores these objects in a block, sorted by their draw order. Hidden objects become visible,
/// because users could not make them visible inside a block.
void set_objects(Block& block, std::vector<Entity> objects);

/// Returns all blocks, sorted so that each block comes after all blocks to which it has references.
/// Leaves out blocks that contain themselves, and blocks with references to these. No open drawing
/// has such blocks.
std::vector<const BlockMap::Entry*> innermost_first(const BlockMap& blocks);

/// Finds out whether an entity is a reference to the block `target`, or to a block that contains
/// `target` at any depth. Stores the answer for each block name, so that only the first of many
/// references to the same block takes time.
class ShowsBlock {
  public:
    ShowsBlock(const BlockMap& blocks, std::string_view target)
        : blocks_(blocks), target_(target) {}
    bool operator()(const Entity& entity);

  private:
    const BlockMap& blocks_;
    std::string_view target_;
    std::map<std::string, bool, std::less<>> known_;
};

}  // namespace quv::blocks
