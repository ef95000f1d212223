#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "app/properties/property.h"

namespace quv {

class App;

namespace quick_select {

/// A property by which QSELECT finds objects, such as "Layer" or "Radius". It has either a function
/// `number` or a function `text`. These return nothing for objects without the property.
struct Property {
    std::string_view name;
    std::optional<double> (*number)(const Entity&) = nullptr;
    std::optional<std::string_view> (*text)(const Document&, const Entity&,
                                            std::string& room) = nullptr;
    quv::Property::Kind kind = quv::Property::Kind::Number;
    /// Returns a typed name in the spelling of the drawing: "walls" becomes "Walls" if a layer has
    /// that name. Null for properties whose values are no names.
    std::string (*spelling)(const Document&, std::string_view typed) = nullptr;

    /// Returns the comparisons that the dialog offers for this property, such as "=", "<" or
    /// "Contains".
    std::span<const std::string_view> comparisons() const;
};
std::span<const Property> properties();

inline constexpr std::string_view every_type = "Multiple", every_value = "Select all";

}  // namespace quick_select

/// The dialog of QSELECT. It selects the objects of one type whose property has a certain value.
struct QuickSelect {
    std::vector<std::string_view> types;  // types of the objects in the drawing
    std::string_view type = quick_select::every_type;
    const quick_select::Property* property = &quick_select::properties().front();
    std::string_view comparison = "=";
    std::string value;
    bool in_selection = false;      // searches only the selected objects
    bool excludes = false;          // selects the objects that don't match
    bool appends = false;           // adds to the selection
    std::string_view refusal = {};  // why the typed value can't be used

    /// Chooses another property, and resets comparison and value.
    void choose(const quick_select::Property& other);
};

namespace quick_select {

void open(App& app);
/// Selects the objects that match. Returns false if the typed value is no valid value of the
/// property, and `filter.refusal` then says why.
bool apply(App& app, QuickSelect& filter);

}  // namespace quick_select
}  // namespace quv
