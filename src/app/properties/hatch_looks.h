#pragma once

#include <optional>

#include "model/hatch_settings.h"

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
/// Hands on what differs from `before`. Selected hatches keep everything else of their own.
void change_hatches(App& app, const HatchSettings& before, const HatchSettings& after,
                    std::optional<EditRun> run = {});

}  // namespace properties
}  // namespace quv
