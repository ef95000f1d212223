#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "model/edit.h"

namespace quv {

/// The options of the next hatch. The drawing remembers them, all but the
/// origin, under the setting "hatch".
struct HatchSettings : HatchFill {
    std::string pattern = "ANSI31";
    double angle = 0;            // degrees
    std::optional<Color> color;  // of the entity; absent: the current colour
    bool annotative = false;

    /// `has_pattern` says whether there is a pattern of a name; the default
    /// takes the place of one that there isn't.
    static HatchSettings from_drawing_settings(
        const Props& settings, const std::function<bool(std::string_view)>& has_pattern);
    /// Leaves the drawing alone when it holds the same settings already.
    void save_to_drawing(EditContext& edit) const;

    Hatch to_hatch(std::vector<std::vector<P>> loops) const;
    static HatchSettings from_hatch(const Hatch& hatch);
    /// Gives a hatch these settings; its loops stay. Pattern and angle are kept also where the
    /// type hides them: another type may show them again.
    void restyle_hatch(Hatch& hatch) const;

    friend bool operator==(const HatchSettings&, const HatchSettings&) = default;
};

/// "solid", "pattern", "user" or "gradient", as files and settings name it.
std::string_view hatch_type_name(HatchType type);
/// Pattern for any other name.
HatchType hatch_type_named(std::string_view name);

}  // namespace quv
