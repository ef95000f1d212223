/*
 * Two tables of rows through which the data that an entity carries whatever its shape, such as
 * colour, lineweight or hyperlink, is shown and changed. `general()` and `general_more()` hand out
 * views of the tables, and callers work through the functions in a row: `read` turns a field or
 * stored property into a `PropertyValue`, `write` puts such a value back, and `choices` lists the
 * possible values and names one of them. Layers, linetypes and lineweights travel as doubles and
 * are narrowed to the field's integer type when written. A row without `write` only shows its
 * value.
 */
#include <array>

#include "app/properties/property.h"
#include "base/json.h"
#include "base/numbers.h"
#include "model/stored_names.h"

// The properties that all kinds of objects have, such as their layer.
namespace quv::properties {
namespace {

using Maybe = std::optional<PropertyValue>;
using Kind = Property::Kind;

// Each item becomes a double, because `whole` and `layer_name` take numbers out of a
// `PropertyValue` as doubles.
template <class Value>
std::vector<PropertyValue> values(const Value& from) {
    std::vector<PropertyValue> all;
    for (const auto value : from) all.emplace_back(static_cast<double>(value));
    return all;
}
/// Returns the numbers from 0 to `rows` - 1.
std::vector<PropertyValue> numbers_of(std::size_t rows) {
    std::vector<PropertyValue> all;
    for (std::size_t i = 0; i < rows; ++i) all.emplace_back(double(i));
    return all;
}
// The value must hold a double: `std::get` throws if it holds another type.
int whole(const PropertyValue& value) { return saturate<int>(std::get<double>(value)); }

// --- layer, colour, linetype, lineweight -------------------------------------------

std::vector<PropertyValue> all_layers(const Document& document) {
    return numbers_of(document.layers.size());
}
std::string layer_name(const PropertyValue& value, const Document& document) {
    const auto layer = saturate<std::size_t>(std::get<double>(value));
    // An index past the end falls back to the first layer: with 3 layers, 7 gives the name of
    // layer 0. This relies on the document having at least one layer.
    return document.layers[layer < document.layers.size() ? layer : 0].name;
}

std::vector<PropertyValue> all_linetypes(const Document&) { return numbers_of(linetype::count); }
std::vector<PropertyValue> all_lineweights(const Document&) {
    std::vector<PropertyValue> all =
        values(std::array{lineweight::by_layer, lineweight::by_block, lineweight::standard});
    // The special values go first and the real widths follow, in the order of
    // `lineweight::choices`.
    const std::vector<PropertyValue> widths = values(lineweight::choices);
    all.insert(all.end(), widths.begin(), widths.end());
    return all;
}

const Property first_rows[]{
    {.key = "layer",
     .label = "Layer",
     .kind = Kind::Choice,
     .read = [](const Entity& entity, const StyleContext&) -> Maybe {
         return double(entity.layer);
     },
     .write = [](Entity& entity, const PropertyValue& value,
                 const StyleContext&) { entity.layer = static_cast<std::uint32_t>(whole(value)); },
     .choices = {all_layers, layer_name}},
    {.key = "color",
     .label = "Color",
     .kind = Kind::Color,
     .read = [](const Entity& entity, const StyleContext&) -> Maybe {
         // The colour is wrapped in an optional because `write` takes a `std::optional<Color>` out
         // of the value. A bare `Color` would be a different type.
         return PropertyValue(std::optional(entity.color));
     },
     .write =
         [](Entity& entity, const PropertyValue& value, const StyleContext&) {
             // An empty colour means that the entity gets its colour from its layer.
             entity.color = std::get<std::optional<Color>>(value).value_or(Color::by_layer());
         },
     .only_looks = true},
    {.key = "linetype",
     .label = "Linetype",
     .kind = Kind::Choice,
     .read = [](const Entity& entity, const StyleContext&) -> Maybe { return double(entity.lt); },
     .write = [](Entity& entity, const PropertyValue& value,
                 const StyleContext&) { entity.lt = static_cast<std::uint8_t>(whole(value)); },
     .choices = {all_linetypes,
                 [](const PropertyValue& value, const Document&) {
                     return std::string(linetype::name(static_cast<std::uint8_t>(whole(value))));
                 }},
     .only_looks = true},
    {.key = "lineweight",
     .label = "Lineweight",
     .kind = Kind::Choice,
     .read = [](const Entity& entity, const StyleContext&) -> Maybe { return double(entity.lw); },
     .write = [](Entity& entity, const PropertyValue& value,
                 const StyleContext&) { entity.lw = static_cast<std::int16_t>(whole(value)); },
     .choices = {all_lineweights,
                 [](const PropertyValue& value, const Document&) {
                     return lineweight::display(static_cast<std::int16_t>(whole(value)));
                 }},
     .only_looks = true},
};

// --- linetype scale, transparency, hyperlink and others ---

template <const char* text>
Maybe always(const Entity&, const StyleContext&) {
    return std::string(text);
}
// These are named arrays at namespace scope because a string literal cannot be a template
// argument, as `always` needs.
constexpr char plot_style[] = "ByColor (fixed)", thickness[] = "0.0000 (2D only)";

/// Whether the user can set the transparency of an object of this kind. Otherwise it follows from
/// the layer or from settings of the hatch.
bool has_transparency(const Entity& entity) {
    switch (entity.kind()) {
        case GeomKind::Line:
        case GeomKind::Circle:
        case GeomKind::Arc:
        case GeomKind::Pline:
        case GeomKind::Ellipse:
        case GeomKind::Spline:
        case GeomKind::Solid:
        case GeomKind::Donut:
            return true;
        // A new geometry kind has no transparency of its own until it is listed above.
        default:
            return false;
    }
}
// Returns nothing for kinds without their own transparency, and -1 for an entity that could have
// one but has none set. `set_transparency` understands the same -1.
Maybe transparency(const Entity& entity, const StyleContext&) {
    if (!has_transparency(entity)) return {};
    return entity.object_transparency().value_or(-1);
}
void set_transparency(Entity& entity, const PropertyValue& value, const StyleContext&) {
    const double percent = std::get<double>(value);
    // -1 removes the stored number instead of storing it, so the next read finds no value and
    // gives -1 again. The exact comparison works because a double holds -1 exactly.
    if (percent == -1) {
        entity.props.erase(stored::object_transparency);
    } else {
        entity.props.set_number(stored::object_transparency, percent);
    }
}
// Makes text for each kind of entity, also for those where `transparency` returns nothing. A hatch
// shows the number from its own settings, and "ByLayer" appears only if an entity that is not a
// hatch has no number.
Maybe shown_transparency(const Entity& entity, const StyleContext&) {
    const Hatch* hatch = entity.hatch();
    const auto percent = hatch ? std::optional(hatch->transp) : entity.object_transparency();
    return percent ? format_shortest(*percent) + "%" : std::string("ByLayer");
}

void set_hyperlink(Entity& entity, const PropertyValue& value, const StyleContext&) {
    const std::string& link = std::get<std::string>(value);
    // Empty text removes the property. Reading gives empty text for a missing property, so a
    // removed link and an empty one look the same to the user.
    if (link.empty()) {
        entity.props.erase("hyperlink");
    } else {
        entity.props.set_text("hyperlink", link);
    }
}

const Property other_rows[]{
    {.key = "object-lts",
     .label = "Linetype scale",
     .read = [](const Entity& entity, const StyleContext&) -> Maybe {
         return entity.linetype_scale();
     },
     .write =
         [](Entity& entity, const PropertyValue& value, const StyleContext&) {
             entity.props.set_number(stored::linetype_scale, std::get<double>(value));
         },
     .refuse = [](const Entity&, double value) -> std::string_view {
         // An empty message means that the number is accepted. Zero, negative numbers and NaN all
         // fail this comparison. `write` stores the number without a check, so this has to be
         // asked first.
         return value > 1e-12 ? "" : "must be greater than zero";
     }},
    {.key = "plot-style",
     .label = "Plot style",
     .kind = Kind::Text,
     .read = always<plot_style>,
     .tooltip = "Plotting uses object colors. Named plot styles are unavailable."},
    {.key = "object-alpha",
     .label = "Transparency",
     .kind = Kind::Transparency,
     .read = transparency,
     .write = set_transparency},
    {.key = "shown-alpha",
     .label = "Transparency",
     .kind = Kind::Text,
     .read = shown_transparency,
     .tooltip = "Read-only here. Use layer or hatch settings."},
    {.key = "thickness",
     .label = "Thickness",
     .kind = Kind::Text,
     .read = always<thickness>,
     .tooltip = "Objects are planar in the native 2D edition."},
    {.key = "hyperlink",
     .label = "Hyperlink",
     .kind = Kind::Text,
     .read = [](const Entity& entity, const StyleContext&) -> Maybe {
         return std::string(entity.props.text("hyperlink").value_or(""));
     },
     .write = set_hyperlink,
     .hint = "None"},
};

}  // namespace

// The views point to arrays that live as long as the program, so callers may keep them.
std::span<const Property> general() { return first_rows; }
std::span<const Property> general_more() { return other_rows; }

}  // namespace quv::properties
