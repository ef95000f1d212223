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
/// Equal but for rounding.
bool same_value(const PropertyValue& a, const PropertyValue& b);

/// One property of objects: how it is named, read, checked and written. A new one is a row
/// in one of the tables below, which say by themselves where it shows.
struct Property {
    enum class Kind : std::uint8_t {
        // numbers that are typed
        Length,
        Angle,  // radians, shown in degrees
        Area,
        Number,
        Transparency,  // -1 is by layer
        // numbers that are also dragged
        Count,
        Size,
        Factor,
        Percent,
        // others
        Flag,
        Text,
        Lines,
        Choice,
        Options,  // a few choices side by side
        Color,
    };

    std::string_view key, label;
    Kind kind = Kind::Number;
    /// Nothing for an object that has no such property.
    std::optional<PropertyValue> (*read)(const Entity&, const StyleContext&) = nullptr;
    /// Without it the property can only be read.
    void (*write)(Entity&, const PropertyValue&, const StyleContext&) = nullptr;
    /// Why an object can't have this number; empty when it can.
    std::string_view (*refuse)(const Entity&, double) = nullptr;

    /// What an object gets in place of a value that isn't meant for this drawing.
    PropertyValue (*take_over)(EditContext&, const PropertyValue&) = nullptr;

    double least = -1e12, most = 1e12;  // that can be entered, of numbers that are dragged

    struct Choices {
        std::vector<PropertyValue> (*all)(const Document&) = nullptr;
        std::string (*name)(const PropertyValue&, const Document&) = nullptr;
        std::string (*explain)(const PropertyValue&) = nullptr;
    } choices = {};

    bool has_lines = false;  // \P in a typed text begins another one

    std::string_view hint = {};  // where there is no text or no colour
    std::string_view tooltip = {};
    bool only_looks = false;  // leaves all boxes as they are
    /// A length that is chosen, not measured: it is shown exactly. Annotative objects have it
    /// in millimetres on paper.
    bool is_chosen = false;

    bool is_typed_number() const { return kind <= Kind::Transparency; }
};

namespace properties {

/// Layer, colour, linetype and lineweight.
std::span<const Property> general();
/// What every object has beside them.
std::span<const Property> general_more();
/// Places, sizes and angles of every kind, also of several objects at once.
std::span<const Property> geometry();
/// What is particular to a kind, of a single object: the lines of a table, the pattern of a
/// hatch. `contents_title` in ui/palettes/properties.cpp names their section of the palette.
std::span<const Property> contents();
extern const Property text_style, font;

const Property* find(std::span<const Property> table, std::string_view key);
/// Those that an object has, in their order.
std::vector<const Property*> of(std::span<const Property> table, const Entity& entity,
                                const StyleContext& styles);

/// "Dimension (Aligned)", "Polar Array": finer than what lists say.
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

/// The scale of a pattern, on paper where the hatch is annotative; see `as_on_paper`.
std::optional<PropertyValue> pattern_scale(const Entity& hatch, const StyleContext& styles);

/// See `Property::is_chosen`.
constexpr Property chosen(Property property) {
    property.is_chosen = true;
    return property;
}

/// A property that is read from a geometry: `read(const Kind&)` gives a value or nothing.
template <class Kind, class Read>
constexpr Property reads(std::string_view key, std::string_view label, Property::Kind kind, Read) {
    return {key, label, kind,
            [](const Entity& entity, const StyleContext&) -> std::optional<PropertyValue> {
                const Kind* own = shape<Kind>(entity);
                if (!own) return {};
                return Read()(*own);
            }};
}
/// … and also written to it: `write(Kind&, value)`.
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
