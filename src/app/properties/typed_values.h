#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "app/properties/property.h"
#include "model/chosen_lengths.h"

// Numbers of properties as texts: how they show in a field, and what may be typed there.
namespace quv::properties {

/// How lengths are shown: as the drawing wants it, on paper always in millimetres.
UnitFormat display_units(const Document& document);

/// The same for lengths that are chosen, such as the height of a text; those of annotative
/// objects are on paper.
ChosenLengths chosen_lengths(const Document& document, bool annotative = false);

std::string format(Property::Kind kind, double value, const UnitFormat& units);
/// Nothing for a text that is no such number.
std::optional<double> parse(Property::Kind kind, std::string_view typed, const UnitFormat& units);

}  // namespace quv::properties
