#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "app/properties/property.h"
#include "model/chosen_lengths.h"

// Numbers of properties as texts: how they show in a field, and what may be typed there.
namespace quv::properties {

std::string format(Property::Kind kind, double value, const UnitFormat& units);
/// Nothing for a text that is no such number.
std::optional<double> parse(Property::Kind kind, std::string_view typed, const UnitFormat& units);

}  // namespace quv::properties
