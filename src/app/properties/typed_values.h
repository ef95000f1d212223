#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "app/properties/property.h"
#include "model/chosen_lengths.h"

// Converts the numbers of properties into texts for fields, and reads what users type there.
namespace quv::properties {

std::string format(Property::Kind kind, double value, const UnitFormat& units);
/// Reads a number that a user has typed; returns nothing if the text isn't one.
std::optional<double> parse(Property::Kind kind, std::string_view typed, const UnitFormat& units);

}  // namespace quv::properties
