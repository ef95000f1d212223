#pragma once

#include <cstdint>
#include <optional>

#include "model/selection.h"

namespace quv {

class App;

/// Toggles of the status bar and their values.
struct DraftingAids {
    bool grid = true, snap = false, ortho = false, isometric = false;
    bool object_snap = true, polar = true, tracking = true;
    bool dynamic_input = true, selection_cycling = false;
    bool lineweights = true;
    double polar_increment = 90;  // degrees
    std::uint16_t snap_modes = 127;
    KindFilter filter = 0;
    bool pick_add = true;
    /// For the next point only; "none" is an override too.
    std::optional<std::uint16_t> snap_override;
    /// The distance of the point that is asked for, or the width of a rectangle, fixed with Tab.
    std::optional<double> locked_length;
};

// The one way to switch an aid, for keys, buttons, commands and dialogs.
namespace drafting {

using Aid = bool DraftingAids::*;
enum class Tell : std::uint8_t { Nothing, State };  // "<Snap on>"

bool is_on(const App& app, Aid aid);
void set(App& app, Aid aid, bool on, Tell tell = Tell::Nothing);
void toggle(App& app, Aid aid, Tell tell = Tell::Nothing);

/// Objects, layers and hatches show their transparency, in all drawings.
void show_transparency(App& app, bool shown);

}  // namespace drafting
}  // namespace quv
