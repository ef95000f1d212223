#pragma once

#include <bitset>

namespace quv::platform {

/// The keys that are down at this moment, wherever they were pressed, by their scancodes.
using HeldKeys = std::bitset<256>;
HeldKeys keys_held_now();

/// The same of the pointer's buttons, in the order of `Button`.
using HeldButtons = std::bitset<3>;
HeldButtons buttons_held_now();

}  // namespace quv::platform
