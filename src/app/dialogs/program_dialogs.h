#pragma once

#include "app/interface/interface_options.h"

// The states of the dialogs about the program itself.
namespace quv {

/// The dialog "Options". It has no state, as its switches take effect at once.
struct ProgramOptions {};

/// The dialog that chooses the buttons of the quick access toolbar. It changes a copy of the
/// options, which takes effect with "OK".
struct QuickAccessChoice {
    InterfaceOptions options;
};

struct WhatsNew {};

}  // namespace quv
