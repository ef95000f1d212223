#pragma once

#include <cstdint>
#include <optional>

#include "model/selection.h"

namespace quv {

class App;

/// The drafting aids, which are switched in the status bar, and their settings.
struct DraftingAids {
    bool grid = true, snap = false, ortho = false, isometric = false;
    bool object_snap = true, polar = true, tracking = true;
    bool dynamic_input = true, selection_cycling = false;
    bool lineweights = true;
    double polar_increment = 90;  // degrees
    std::uint16_t snap_modes = 127;
    KindFilter filter = 0;
    bool pick_add = true;
    /// Object snap modes for the next point only, in place of `snap_modes`. The value 0 means no
    /// object snap.
    std::optional<std::uint16_t> snap_override;
    /// The length that Tab has locked for the next point: its distance from the last point, or the
    /// width of a rectangle.
    std::optional<double> locked_length;
};

// Functions that switch drafting aids. Keys, buttons, commands and dialogs all use them.
namespace drafting {

using Aid = bool DraftingAids::*;
enum class Tell : std::uint8_t { Nothing, State };  // `State` logs the new state, as in "<Snap on>"

bool is_on(const App& app, Aid aid);
void set(App& app, Aid aid, bool on, Tell tell = Tell::Nothing);
void toggle(App& app, Aid aid, Tell tell = Tell::Nothing);

/// Shows or ignores the transparency of objects, layers and hatches, in all open drawings.
void show_transparency(App& app, bool shown);

}  // namespace drafting
}  // namespace quv
