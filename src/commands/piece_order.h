#pragma once

#include "commands/command.h"

namespace quv::commands {

/// An object that is replaced by its pieces. One list has the pieces of all replaced objects: first
/// all pieces of the first object, then all of the second one, and so on.
struct Whole {
    EntityIndex index;
    std::size_t end;  // index after the last piece of this object
};

/// Replaces objects by their pieces, which take the place of the objects in the draw order. If an
/// object was drawn above a hatch, its pieces are drawn above this hatch, too. If a hatch was drawn
/// above the object, it is drawn above the pieces.
void replace_by_pieces(const StepContext& here, std::vector<Entity> pieces,
                       const std::vector<Whole>& wholes);

/// Replaces objects by one reference to the block that was made from these objects. If another
/// object was drawn above a filled area of the block, it is drawn above the reference, too. An
/// object that was drawn only above lines of the block may be drawn below the reference.
void replace_by_reference(const StepContext& here, const Picks& objects, Insert insert);

}  // namespace quv::commands
