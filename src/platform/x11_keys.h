#pragma once

#include <bitset>

namespace quv::platform {

/// The keys that are down at this moment, wherever they were pressed, by their scancodes.
using HeldKeys = std::bitset<256>;
HeldKeys keys_held_now();

}  // namespace quv::platform
