#pragma once

#include "app/interface/interface_options.h"

// What the dialogs about the program itself hold while they are open.
namespace quv {

/// Its switches act at once.
struct ProgramOptions {};

/// Which buttons the title row has: a copy, until "OK".
struct QuickAccessChoice {
    InterfaceOptions options;
};

struct WhatsNew {};

}  // namespace quv
