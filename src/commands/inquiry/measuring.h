#pragma once

#include <functional>
#include <optional>
#include <span>
#include <string>

#include "base/result.h"
#include "commands/command.h"

// Functions that several inquiry commands use: areas, and messages about measured values.
namespace quv::commands {

struct Extent {
    double area = 0;
    std::optional<double> perimeter;
};
/// Rule for objects whose area `extent_of` can measure, such as circles and closed splines.
extern const PickRule has_area;
/// Returns the area and perimeter of a closed object. Fails if the object has no area. For a hatch,
/// returns only the area.
Result<Extent> extent_of(const Document& document, EntityIndex index);
Extent extent_of(std::span<const P> corners);

/// Returns "Distance = …,  Angle in XY Plane = …°,  Delta X = …,  Delta Y = …" for the line from
/// `a` to `b`. `length_text` formats the lengths.
std::string distance_line(P a, P b, const std::function<std::string(double)>& length_text);

/// Tells the user what was measured. On a sheet, adds "(on paper)": a length there is not the
/// length of what a viewport shows.
void say_measured(const Answer& a, std::string line);

/// Returns an angle, given in radians, as degrees with two decimals.
std::string degrees_text(double angle);

}  // namespace quv::commands
