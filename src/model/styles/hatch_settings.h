#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "model/edit.h"

namespace quv {

/// The options for the next hatch. The drawing stores all of them except the origin in the setting
/// "hatch".
struct HatchSettings : HatchFill {
    std::string pattern = "ANSI31";
    double angle = 0;            // angle of the pattern in degrees
    std::optional<Color> color;  // colour of the hatch; absent: the current colour
    bool annotative = false;

    /// Reads the options from the settings of a drawing. `has_pattern(name)` tells whether a
    /// pattern exists. If the stored pattern doesn't exist, uses the default pattern.
    static HatchSettings from_drawing_settings(
        const Props& settings, const std::function<bool(std::string_view)>& has_pattern);
    /// Stores the options in the drawing, unless it has the same ones already.
    void save_to_drawing(EditContext& edit) const;

    Hatch to_hatch(std::vector<std::vector<P>> loops) const;
    static HatchSettings from_hatch(const Hatch& hatch);
    /// Gives an existing hatch these options, but keeps its boundary. Stores the pattern and its
    /// angle even if the type of the hatch doesn't use them, because the hatch may get another type
    /// later.
    void restyle_hatch(Hatch& hatch) const;

    friend bool operator==(const HatchSettings&, const HatchSettings&) = default;
};

/// Returns the name of a hatch type in files and settings: "solid", "pattern", "user" or
/// "gradient".
std::string_view hatch_type_name(HatchType type);
/// Returns the hatch type of this name; Pattern for an unknown name.
HatchType hatch_type_named(std::string_view name);

}  // namespace quv
