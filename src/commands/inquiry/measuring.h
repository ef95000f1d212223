#pragma once

#include <functional>
#include <optional>
#include <span>
#include <string>

#include "base/result.h"
#include "commands/command.h"

// What the inquiry commands have in common.
namespace quv::commands {

struct Extent {
    double area = 0;
    std::optional<double> perimeter;
};
/// For what `extent_of` can measure, such as a closed spline.
extern const PickRule has_area;
/// The area of a closed object, or why it has none.
Result<Extent> extent_of(const Document& document, EntityIndex index);
Extent extent_of(std::span<const P> corners);

/// "Distance = …,  Angle in XY Plane = …°,  Delta X = …,  Delta Y = …"
std::string distance_line(P a, P b, const std::function<std::string(double)>& length_text);

/// Says what was measured. On a sheet that is no length of what its viewports show.
void say_measured(const Answer& a, std::string line);

/// An angle in degrees with two decimals.
std::string degrees_text(double angle);

}  // namespace quv::commands
