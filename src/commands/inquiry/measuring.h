#pragma once

#include <functional>
#include <optional>
#include <span>
#include <string>

#include "base/result.h"
#include "commands/command.h"

// Functions that several measuring commands use: they calculate areas and tell the user measured
// values.
namespace quv::commands {

struct Extent {
    double area = 0;
    std::optional<double> perimeter;
};
/// A rule for objects with an area that `extent_of` can measure, such as circles and closed
/// splines.
extern const PickRule has_area;
/// Returns the area and perimeter of a closed object, or only the area of a hatch. Fails if the
/// object has no area.
Result<Extent> extent_of(const Document& document, EntityIndex index);
Extent extent_of(std::span<const P> corners);

/// Returns a message with the distance from `a` to `b`, the angle of this direction, Delta X and
/// Delta Y. `length_text` formats the lengths.
std::string distance_line(P a, P b, const std::function<std::string(double)>& length_text);

/// Tells the user a measured value. On a sheet, adds "(on paper)", because a length on paper is not
/// the true length of an object in a viewport.
void say_measured(const Answer& a, std::string line);

/// Converts an angle from radians to a text in degrees with two decimals.
std::string degrees_text(double angle);

}  // namespace quv::commands
