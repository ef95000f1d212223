#pragma once

#include <string>

#include "model/units.h"

namespace quv {

class App;

/// The dialog that chooses in which unit a drawing counts and how it writes lengths.
struct DrawingUnits {
    UnitFormat format;
    std::string unit_before;
    bool converts = false;  // the model keeps its true size in another unit

    /// Whether lengths can be converted from one unit to the other.
    bool can_convert() const;
};

namespace drawing_units {

void open(App& app);
void apply(App& app, const DrawingUnits& chosen);

}  // namespace drawing_units
}  // namespace quv
