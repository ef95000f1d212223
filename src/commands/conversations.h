#pragma once

#include "commands/command.h"

// The conversations behind the command names, by the file in which they stand.
// One that serves several names tells them apart by CommandStart::name.
namespace quv::commands {

// line.cpp
Conversation line(CommandStart start);

}  // namespace quv::commands
