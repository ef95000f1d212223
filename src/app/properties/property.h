#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "model/edit.h"
#include "model/styles/styles.h"

namespace quv {

using PropertyValue = std::variant<double, bool, std::string, std::optional<Color>>;
/// Whether two values are equal except for rounding errors.
bool same_value(const PropertyValue& a, const PropertyValue& b);

/// A property of objects: its name, and how it is read, checked and written. A new property needs
/// only a row in a table, such as that of `properties::general`.
struct Property {
    enum class Kind : std::uint8_t {
        // numbers that the user types
        Length,
        Angle,  // in radians, but shown in degrees
        Area,
        Number,
        Transparency,  // in percent; -1: by layer
        // numbers that the user types or drags
        Count,
        Size,
        Factor,
        Percent,
        // values that are not numbers
        Flag,
        Text,
        Lines,
        Choice,
        Options,  // a choice with buttons side by side
        Color,
    };

    std::string_view key, label;
    Kind kind = Kind::Number;
    /// Returns the value of an object; nothing if it has no such property.
    std::optional<PropertyValue> (*read)(const Entity&, const StyleContext&) = nullptr;
    /// Sets the value. If null, the property can only be read.
    void (*write)(Entity&, const PropertyValue&, const StyleContext&) = nullptr;
    /// Returns why an object can't have this number; an empty text if it can.
    std::string_view (*refuse)(const Entity&, double) = nullptr;

    /// If present, this function is called with the value that the user has chosen, and returns the
    /// value that the objects get. Example: if the user chooses a dimension style of an attached
    /// drawing, the objects get a copy of this style in the units of the present drawing.
    PropertyValue (*take_over)(EditContext&, const PropertyValue&) = nullptr;

    double least = -1e12, most = 1e12;  // limits for numbers that can be dragged

    struct Choices {
        std::vector<PropertyValue> (*all)(const Document&) = nullptr;
        std::string (*name)(const PropertyValue&, const Document&) = nullptr;
        std::string (*explain)(const PropertyValue&) = nullptr;
    } choices = {};

    bool has_lines = false;  // whether "\P" in a typed text begins a new line

    std::string_view hint = {};  // shown in place of an empty text or a missing colour
    std::string_view tooltip = {};
    bool only_looks = false;  // changes colour, linetype or lineweight, and no bounding box
    /// Whether the property is a length that users set, such as the height of a text, and not one
    /// that is measured, such as the length of a line. Lengths that users set are shown without
    /// rounding. Annotative objects store them in millimetres of paper.
    bool is_chosen = false;

    bool is_typed_number() const { return kind <= Kind::Transparency; }
};

namespace properties {

/// Returns the properties layer, colour, linetype and lineweight.
std::span<const Property> general();
/// Returns more properties that all kinds of objects have, such as the hyperlink. They are not in
/// `general`.
std::span<const Property> general_more();
/// Returns the properties for the places, sizes and angles of all kinds of objects. The palette
/// also shows them if several objects are selected.
std::span<const Property> geometry();
/// Returns the properties that only one kind has, such as the rows of a table or the pattern of a
/// hatch. The palette shows them if a single object is selected. `contents_title` in
/// ui/palettes/properties.cpp names their section of the palette.
std::span<const Property> contents();
extern const Property text_style, font;

const Property* find(std::span<const Property> table, std::string_view key);
/// Returns the properties in `table` that an object has, in the order of `table`.
std::vector<const Property*> of(std::span<const Property> table, const Entity& entity,
                                const StyleContext& styles);

/// Returns the type of an object, such as "Dimension (Aligned)" or "Polar Array". It is more exact
/// than `Entity::display_name`.
std::string_view type_name(const Entity& entity);

// --- details for the tables --------------------------------------------------

template <class Kind>
inline constexpr bool is_boxed =
    std::is_same_v<Kind, Hatch> || std::is_same_v<Kind, Dim> || std::is_same_v<Kind, Table>;

template <class Kind>
const Kind* shape(const Entity& entity) {
    if constexpr (is_boxed<Kind>) {
        const auto* box = std::get_if<Shared<Kind>>(&entity.geom);
        return box ? box->get() : nullptr;
    } else {
        return std::get_if<Kind>(&entity.geom);
    }
}
template <class Kind>
Kind* shape(Entity& entity) {
    if constexpr (is_boxed<Kind>) {
        auto* box = std::get_if<Shared<Kind>>(&entity.geom);
        return box ? &box->edit() : nullptr;
    } else {
        return std::get_if<Kind>(&entity.geom);
    }
}

/// Returns the scale of a hatch pattern as users see it. For an annotative hatch, that is the scale
/// on paper.
std::optional<PropertyValue> pattern_scale(const Entity& hatch, const StyleContext& styles);

/// Returns a copy of `property` with `is_chosen` set.
constexpr Property chosen(Property property) {
    property.is_chosen = true;
    return property;
}

/// Makes a property that can only be read, from geometries of the type `Kind`. `read(const Kind&)`
/// returns the value, or nothing.
template <class Kind, class Read>
constexpr Property reads(std::string_view key, std::string_view label, Property::Kind kind, Read) {
    return {key, label, kind,
            [](const Entity& entity, const StyleContext&) -> std::optional<PropertyValue> {
                const Kind* own = shape<Kind>(entity);
                if (!own) return {};
                return Read()(*own);
            }};
}
/// Makes a property of geometries of the type `Kind`. `read(const Kind&)` returns the value, or
/// nothing. `write(Kind&, value)` sets it.
template <class Value, class Kind, class Read, class Write>
constexpr Property edits(std::string_view key, std::string_view label, Property::Kind kind,
                         Read read, Write) {
    Property made = reads<Kind>(key, label, kind, read);
    made.write = [](Entity& entity, const PropertyValue& value, const StyleContext&) {
        if (Kind* own = shape<Kind>(entity)) Write()(*own, std::get<Value>(value));
    };
    return made;
}

}  // namespace properties
}  // namespace quv
