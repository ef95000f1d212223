#pragma once

#include <string>

#include "model/units.h"

namespace quv {

class App;

/// The dialog that sets the unit of a drawing, and the format in which lengths are written.
struct DrawingUnits {
    UnitFormat format;
    std::string unit_before;
    bool converts = false;  // whether objects keep their true size in the new unit

    /// Whether lengths can be converted from the old unit to the chosen one.
    bool can_convert() const;
};

namespace drawing_units {

void open(App& app);
void apply(App& app, const DrawingUnits& chosen);

}  // namespace drawing_units
}  // namespace quv
