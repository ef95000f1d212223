#pragma once

#include <bitset>

namespace quv::platform {

/// The keys that are held down now, in any window, by their scancodes.
using HeldKeys = std::bitset<256>;
HeldKeys keys_held_now();

/// The pointer's buttons that are held down now, in any window, in the order of `Button`.
using HeldButtons = std::bitset<3>;
HeldButtons buttons_held_now();

}  // namespace quv::platform
