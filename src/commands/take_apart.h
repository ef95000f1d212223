#pragma once

#include "commands/command.h"

namespace quv::commands {

struct TakenApart {
    std::size_t objects = 0, pieces = 0;
};
/// Replaces objects by what they consist of; those without parts stay. Pieces of each copy
/// of a block have groups of their own. What lay on an object lies on its pieces.
TakenApart take_apart(EditContext& edit, Picks picks);

}  // namespace quv::commands
