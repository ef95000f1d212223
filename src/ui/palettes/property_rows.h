#pragma once

#include <span>

#include "app/properties/properties.h"

// Rows of properties, in a Form. They show what the selected objects have in common, and
// what is entered counts for all of them.
namespace quv::ui {

using properties::Among, properties::Refusal;

struct PropertyLook {
    Refusal refusal = Refusal::Plain;
    Among among = Among::Listed;  // what it shows and changes
};
/// Nothing where an object has no such property.
void property_row(App& app, const Property& property, const PropertyLook& look = {});
/// … with what is known already of the objects.
void property_row(App& app, const Property& property, const CommonValue& common,
                  const PropertyLook& look = {});
void property_rows(App& app, std::span<const Property> table);
/// What the field of a property has just given, read as after a double click on the object.
void enter_text(App& app, const Property& property, std::string_view typed, Among among);
/// Layer, colour, linetype and lineweight; without a selection those of new objects.
void general_rows(App& app);
/// The first ones that the selected objects have; 0: all.
void geometry_rows(App& app, std::size_t most = 0);
void annotative_rows(App& app);
/// The layer on which one draws.
void current_layer_row(App& app);

/// A number that is typed; what has been entered.
std::optional<double> typed_number(App& app, std::string_view label, Property::Kind kind,
                                   double value);

inline constexpr std::string_view varies = "*VARIES*", on_locked_layer = "On a locked layer";

}  // namespace quv::ui
