#pragma once

#include <span>

#include "app/properties/properties.h"

// Rows for properties, which are laid out in a `Form`. Each row shows the value that the selected
// objects have in common. A value that the user enters applies to all selected objects.
namespace quv::ui {

using properties::Among, properties::Refusal;

struct PropertyLook {
    Refusal refusal = Refusal::Plain;
    Among among = Among::Listed;  // objects whose value the row shows and changes
};
/// Shows the row of a property. Shows nothing if one of the objects lacks this property.
void property_row(App& app, const Property& property, const PropertyLook& look = {});
/// Shows the row of a property. The caller has already found out the value that the objects have in
/// common.
void property_row(App& app, const Property& property, const CommonValue& common,
                  const PropertyLook& look = {});
void property_rows(App& app, std::span<const Property> table);
/// Assigns the text from the field of a property to objects. Codes such as %%c become characters,
/// as they do when the user edits the text in the drawing.
void enter_text(App& app, const Property& property, std::string_view typed, Among among);
/// Shows layer, colour, linetype and lineweight of the selected objects. If nothing is selected,
/// shows what new objects will get.
void general_rows(App& app);
/// Shows the geometric properties of the selected objects, such as radius and area. Shows at most
/// `most` rows, or all rows if `most` is 0.
void geometry_rows(App& app, std::size_t most = 0);
void annotative_rows(App& app);
/// Shows the choice of the current layer, on which new objects are drawn.
void current_layer_row(App& app);

/// Shows a field for a number. Returns the number if the user has entered a new one.
std::optional<double> typed_number(App& app, std::string_view label, Property::Kind kind,
                                   double value);

inline constexpr std::string_view varies = "*VARIES*", on_locked_layer = "On a locked layer";

}  // namespace quv::ui
