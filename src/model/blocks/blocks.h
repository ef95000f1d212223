#pragma once

#include <map>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "model/document.h"

// What everyone who makes or names blocks has to know of them.
namespace quv::blocks {

/// Names that the program gives, such as "*A1" and "A$C1", are offered to nobody.
bool is_listed(std::string_view name);
std::vector<std::string> listed_names(const BlockMap& blocks);
/// The block that a typed name means: the one of exactly this name, else the first
/// whose name differs only in letter case. Null when there is none.
const BlockMap::Entry* find_typed(const BlockMap& blocks, std::string_view typed);
/// The first of "A$C1", "A$C2" … that no block has and no object refers to, neither in
/// the drawing nor among these.
std::string free_name(const Document& document, std::span<const Entity> objects,
                      std::string_view start, std::size_t first = 1);

/// A new block for objects of the model, a sheet or a block that is edited.
Block made_in(const Document& place);
/// Whether a block was made on paper. Its objects count in millimetres then, wherever they show,
/// and those of all other blocks in the unit of the drawing.
bool is_for_paper(const Block& block);
/// Older files don't say it.
bool says_how_it_counts(const Block& block);
void note_how_it_counts(Block& block, bool for_paper);

/// Whether it is an attached drawing, came with one, or was one before it was bound.
bool is_of_attached(const Block& block);
/// Whether it is such a drawing itself, not one of the blocks that came with it.
bool is_attached_drawing(const Block& block);
/// An attached drawing on a locked layer lies below what one draws, and out of the way.
bool is_locked_plan(const Document& document, EntityIndex index);

/// Whether it is an attached drawing or came with one, and was not bound. It is changed there:
/// the next Reload brings it back as that file has it.
bool is_still_attached(const BlockMap& blocks, const Block& block);
bool is_still_attached(const BlockMap& blocks, const Layer& layer);

/// Gives a block its objects, which cover one another there as they did in the drawing. Whether
/// some were hidden while one drew is forgotten, since nobody could show them again.
void define(Block& block, std::vector<Entity> objects);

/// All blocks, each one behind those that it shows. No open drawing has blocks that contain
/// themselves; they would be left out.
std::vector<const BlockMap::Entry*> from_inside(const BlockMap& blocks);

/// Finds references that show a certain block at any depth. Each name is looked into
/// once, however many references there are.
class Shows {
  public:
    Shows(const BlockMap& blocks, std::string_view target) : blocks_(blocks), target_(target) {}
    bool operator()(const Entity& entity);

  private:
    const BlockMap& blocks_;
    std::string_view target_;
    std::map<std::string, bool, std::less<>> known_;
};

}  // namespace quv::blocks
