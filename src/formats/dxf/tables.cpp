/*
 * Reads the units and the layer table of a DXF file into a drawing. Both unit functions search the
 * header through `header_variable`. For layers, `read_layers` walks the records of the tables,
 * `LayerIndex::define` gives each name a place in the drawing's list, and `read_layer` fills in
 * the layer there. `LayerIndex` refers to layers by index, so its names must stay in step with
 * that list.
 */
#include "formats/dxf/tables.h"

#include <algorithm>
#include <array>
#include <cstdlib>

#include "base/json.h"
#include "base/letters.h"
#include "base/text.h"
#include "formats/dxf/linetypes.h"

namespace quv::io_dxf {
namespace {

/// Returns the name of the unit for a value of $INSUNITS: "mm" for "4", and "unitless" for unknown
/// values.
std::string_view unit_name(std::string_view value) {
    const std::size_t number = read_integer<std::uint16_t>(value).value_or(0);
    // The eight names have the indices 0 to 7, so 8 falls back to 0 instead of reading past the
    // array.
    return insertion_units[number < insertion_units.size() ? number : 0];
}

// A record that means colour 7 wins over a true colour, and the index counts only if neither
// applies. Its sign is dropped: -3 gives 3, 0 gives 1 and 300 gives 255.
Color layer_color(const Record& record, std::int32_t index) {
    if (means_color_7(record)) return Color::aci(7);
    if (const auto color = read_true_color(record.value(420))) return *color;
    // Widened first, since the lowest 32-bit integer has no positive counterpart in 32 bits.
    const std::int64_t size = std::abs(std::int64_t{index});
    return Color::aci(static_cast<std::uint16_t>(std::clamp<std::int64_t>(size, 1, 255)));
}

/// Returns the transparency of a layer in percent. The file has it among the extended data of the
/// layer: a group with a name, followed by a group with the value.
double layer_transparency(const Record& record) {
    constexpr std::int32_t owner = 1001, number = 1071;
    const Group* group = std::find_if(record.begin(), record.end(), [](const Group& next) {
        return next.code == owner && trim(next.value()) == "AcCmTransparency";
    });
    // The order matters: `group` may only move on if it isn't at the end, and may only be read
    // after the second check.
    if (group == record.end() || ++group == record.end() || group->code != number) return 0;
    return read_transparency(group->value()).value_or(0);
}

void read_layer(const Record& record, const Linetypes& linetypes, Layer& layer) {
    constexpr std::int32_t frozen = 1, locked = 4;
    const std::int32_t flags = record.integer(70);
    const std::int32_t color = record.has(62) ? read_integer(record.value(62)).value_or(7) : 7;
    const std::int32_t weight = read_integer(record.value(370)).value_or(lineweight::standard);
    // A negative colour number switches the layer off: -5 is an off layer with colour 5.
    layer.on = color >= 0;
    layer.color = layer_color(record, color);
    layer.frozen = (flags & frozen) != 0;
    layer.locked = (flags & locked) != 0;
    if (record.has(290)) layer.plot = record.number(290) != 0;
    layer.lineweight =
        weight >= 0 && weight <= 211 ? static_cast<std::int16_t>(weight) : lineweight::standard;
    if (record.has(6)) layer.linetype = linetype::name(linetypes.look_of(record.name(6)).index);
    const double transparency = layer_transparency(record);
    if (transparency > 0) layer.kept.set_number("transparency", transparency);
}

}  // namespace

// The first entry wins in both maps, so adding the same name again keeps its old index.
void NameIndex::add(const std::string& name, std::uint32_t place) {
    places_.try_emplace(name, place);
    first_spellings_.try_emplace(folded(name), name);
}

const std::pair<const std::string, std::uint32_t>* NameIndex::find(std::string_view name) const {
    auto place = places_.find(name);
    if (place == places_.end()) {
        const auto first = first_spellings_.find(folded(name));
        if (first == first_spellings_.end()) return nullptr;
        // This finds an entry, because `add` puts each first spelling into `places_` too.
        place = places_.find(first->second);
    }
    return &*place;
}

LayerIndex::LayerIndex(Document& drawing) : drawing_(drawing), own_(drawing.layers.size()) {
    for (std::size_t i = 0; i < own_; ++i) {
        names_.add(drawing.layers[i].name, static_cast<std::uint32_t>(i));
    }
}

std::uint32_t LayerIndex::index_or_add(const std::string& name) {
    const auto* known = names_.find(name);
    return known ? known->second : add(name);
}

std::uint32_t LayerIndex::define(const std::string& name) {
    const auto* known = names_.find(name);
    // After "Wall" from the file, "WALL" gets a new layer, but a second "Wall" gets the existing
    // one.
    return known && (known->first == name || known->second < own_) ? known->second : add(name);
}

std::uint32_t LayerIndex::add(const std::string& name) {
    const auto place = static_cast<std::uint32_t>(drawing_.layers.size());
    drawing_.layers.emplace_back().name = name;
    names_.add(name, place);
    return place;
}

const Group* header_variable(const Sections& sections, std::string_view name) {
    if (!sections.header) return nullptr;
    const Group* found = nullptr;
    // The last group can't be a variable's name, since no value would follow it. If a variable
    // occurs twice, the last one counts.
    const Group* last = sections.header->end() - 1;
    for (const Group* group = sections.header->begin(); group < last; ++group) {
        if (group->code == 9 && trim(group->value()) == name) found = group + 1;
    }
    return found;
}

void read_units(const Sections& sections, Document& drawing) {
    const Group* units = header_variable(sections, "$INSUNITS");
    const std::string_view unit = unit_name(units ? units->value() : "");
    drawing.settings.set("units", Json{{"insertion", unit}});
}

PatternUnits pattern_units(const Sections& sections, const Document& drawing) {
    PatternUnits units{.unit_factor = drawing.unit_factor()};
    if (const Group* measurement = header_variable(sections, "$MEASUREMENT")) {
        // Any value but 1 counts as inches: with a unit factor of 1, the scale factor is then 1 /
        // 25.4, about 0.039.
        const bool metric = read_integer(measurement->value()) == 1;
        units.hatch_scale_factor = units.unit_factor / (metric ? 1 : 25.4);
    }
    return units;
}

// `layers` must have been built for the same `drawing`, since its indices are used in that list.
void read_layers(const DxfGroups& file, const Sections& sections, const Linetypes& linetypes,
                 Document& drawing, LayerIndex& layers) {
    for (std::size_t i = sections.tables.first; i < sections.tables.last; ++i) {
        const Record record(file, i);
        if (record.name() != "LAYER") continue;
        const std::string name = record.name(2);
        if (!name.empty()) read_layer(record, linetypes, drawing.layers[layers.define(name)]);
    }
}

}  // namespace quv::io_dxf
