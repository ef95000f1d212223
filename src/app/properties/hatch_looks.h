#pragma once

#include <functional>
#include <optional>

#include "display/hatch/hatch.h"
#include "model/styles/hatch_settings.h"

namespace quv {

class App;

/// The look of hatches, as the ribbon shows it. It belongs to the hatch that a command is about to
/// make, or else to the selected hatches.
struct HatchLooks {
    HatchSettings settings;  // settings of the new hatch, or of the first selected one
    Color shown;             // visible colour of this hatch, which may come from the layer
    /// Whether a command is about to make the hatch.
    bool is_new = false;
};

namespace properties {

/// Returns the look of the new or selected hatches; nothing if there are none.
std::optional<HatchLooks> hatch_looks(const App& app);
/// Changes the type of a hatch, for example from a solid fill to a pattern. Every hatch stores the
/// name of a pattern, even while it is a solid fill. A hatch that changes to a pattern shows the
/// pattern with the stored name. If the program has no such pattern, another one is drawn, and this
/// function stores the name of that pattern in the hatch.
template <class Looks>
void choose_type(Looks& looks, HatchType type) {
    if (type == HatchType::Pattern && looks.htype != type)
        looks.pattern = hatch::drawn_pattern(looks.pattern).name;
    looks.htype = type;
}

/// A function that changes some settings of a hatch.
using HatchChange = std::function<void(HatchSettings&)>;
/// Applies `change` to the hatch that a command is about to make, or else to the selected hatches.
/// Each hatch keeps its own values for all settings that `change` leaves alone.
void change_hatches(App& app, const HatchChange& change, std::optional<EditRun> run = {});

}  // namespace properties
}  // namespace quv
