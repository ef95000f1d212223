/*
 * Compares property values with allowance for rounding errors, converts the stored scale of a
 * hatch pattern to the one users see, and searches property tables by key or by what an object can
 * supply.
 */
#include "app/properties/property.h"

#include <algorithm>
#include <cmath>

#include "display/tess/unit.h"

namespace quv {

bool same_value(const PropertyValue& a, const PropertyValue& b) {
    const double *first = std::get_if<double>(&a), *second = std::get_if<double>(&b);
    // Settles values that aren't numbers, and equal numbers. Two equal infinities must end here,
    // since their difference is not a number and would fail the test below.
    if (!first || !second || *first == *second) return a == b;
    return std::abs(*first - *second) <= std::abs(*first) * 0x1p-50 + 1e-10;
}

std::optional<PropertyValue> properties::pattern_scale(const Entity& hatch,
                                                       const StyleContext& styles) {
    if (!hatch.hatch()) return {};
    return hatch.hatch()->scale / tess::unit_in_scale(hatch, styles.unit_factor);
}

const Property* properties::find(std::span<const Property> table, std::string_view key) {
    const auto found = std::ranges::find(table, key, &Property::key);
    return found == table.end() ? nullptr : &*found;
}

std::vector<const Property*> properties::of(std::span<const Property> table, const Entity& entity,
                                            const StyleContext& styles) {
    std::vector<const Property*> found;
    for (const Property& property : table) {
        // A property belongs to an object if `read` returns a value.
        if (property.read(entity, styles)) found.push_back(&property);
    }
    return found;
}

}  // namespace quv
