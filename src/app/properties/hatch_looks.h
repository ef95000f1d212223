#pragma once

#include <functional>
#include <optional>

#include "display/hatch/hatch.h"
#include "model/styles/hatch_settings.h"

namespace quv {

class App;

/// The looks of a hatch that the interface offers to change: of the one that a command is
/// about to make or, without such a command, of the selected ones.
struct HatchLooks {
    HatchSettings settings;  // of the first selected one
    Color shown;             // its color, also where the layer gives it
    bool is_new = false;
};

namespace properties {

/// Nothing when there is no such hatch.
std::optional<HatchLooks> hatch_looks(const App& app);
/// A hatch that becomes a pattern keeps the one that it has stored. Where no lines belong to
/// that name, it takes the name of those that are drawn.
template <class Looks>
void choose_type(Looks& looks, HatchType type) {
    if (type == HatchType::Pattern && looks.htype != type)
        looks.pattern = hatch::drawn_pattern(looks.pattern).name;
    looks.htype = type;
}

/// Selected hatches keep everything of their own that the change doesn't touch.
using HatchChange = std::function<void(HatchSettings&)>;
void change_hatches(App& app, const HatchChange& change, std::optional<EditRun> run = {});

}  // namespace properties
}  // namespace quv
