/*
 * Converts the options for hatches between three forms: the JSON object in the setting "hatch",
 * the struct with its angle in degrees, and a `Hatch` with its angle in radians. Reading starts
 * from the struct's defaults and replaces what the stored object supplies; saving writes back into
 * a copy of that object. `restyle_hatch` uses both directions of the other conversion:
 * `from_hatch` to detect a changed angle, and `to_hatch` to build the new hatch.
 */
#include "model/styles/hatch_settings.h"

#include <algorithm>
#include <array>

#include "base/json.h"

namespace quv {

namespace {

// The order must match the values of `HatchType`: `hatch_type_name` uses the value as an index,
// and `hatch_type_named` turns the position back into a type.
constexpr std::array<std::string_view, 4> type_names{"solid", "pattern", "user", "gradient"};
constexpr double degree = 0.017453292519943295;

/// Reads a stored colour. Returns nothing if it is absent or null, and ByLayer if it can't be read.
std::optional<Color> read_color(const Json* value) {
    if (!value || value->is_null()) return std::nullopt;
    return Color::from_json(value);
}

/// Reads a stored colour. Returns nothing if the value is absent, null or "ByLayer". In this
/// setting, "ByLayer" means that hatches have no colour of their own.
std::optional<Color> read_own_color(const Json* value) {
    return json_as_text(value) == "ByLayer" ? std::nullopt : read_color(value);
}

// Writes an absent colour as null, which `read_color` reads as absent again.
Json color_json(const std::optional<Color>& color) { return color ? color->to_json() : Json(); }

double number(const Json* object, std::string_view key, double otherwise) {
    return json_as_number(json_member(object, key)).value_or(otherwise);
}

bool flag(const Json* object, std::string_view key, bool otherwise) {
    return json_as_flag(json_member(object, key)).value_or(otherwise);
}

Grad read_gradient(const Json* stored) {
    Grad grad;
    grad.name = json_as_text(json_member(stored, "name")).value_or(grad.name);
    // Unlike the hatch's own colour, "ByLayer" stays a colour here, so this calls `read_color`
    // directly.
    grad.c1 = read_color(json_member(stored, "c1"));
    grad.c2 = read_color(json_member(stored, "c2"));
    grad.one = flag(stored, "one", grad.one);
    grad.tint = number(stored, "tint", grad.tint);
    grad.angle = number(stored, "angle", grad.angle);
    grad.centered = flag(stored, "centered", grad.centered);
    return grad;
}

Json gradient_json(const Grad& grad) {
    return {{"name", grad.name},
            {"c1", color_json(grad.c1)},
            {"c2", color_json(grad.c2)},
            {"one", grad.one},
            {"tint", json_number(grad.tint)},
            {"angle", json_number(grad.angle)},
            {"centered", grad.centered}};
}

}  // namespace

std::string_view hatch_type_name(HatchType type) {
    return type_names[static_cast<std::size_t>(type)];
}

HatchType hatch_type_named(std::string_view name) {
    const auto found = std::find(type_names.begin(), type_names.end(), name);
    return found == type_names.end() ? HatchType::Pattern : HatchType(found - type_names.begin());
}

HatchSettings HatchSettings::from_drawing_settings(
    const Props& settings, const std::function<bool(std::string_view)>& has_pattern) {
    HatchSettings read;
    const Json* stored = settings.find("hatch");
    read.htype = hatch_type_named(json_as_text(json_member(stored, "type")).value_or("pattern"));
    const auto pattern = json_as_text(json_member(stored, "pattern"));
    if (pattern && has_pattern(*pattern)) read.pattern = *pattern;
    const double scale = number(stored, "scale", read.scale);
    // Zero, negative numbers and NaN all fail this comparison, so the scale is always positive: a
    // stored -2 becomes 1e-9.
    read.scale = scale > 1e-9 ? scale : 1e-9;
    read.angle = number(stored, "angle", read.angle);
    read.spacing = number(stored, "spacing", read.spacing);
    read.double_ = flag(stored, "double", read.double_);
    read.color = read_own_color(json_member(stored, "color"));
    read.bg = read_own_color(json_member(stored, "bg"));
    read.transp = number(stored, "transp", read.transp);
    read.annotative = flag(stored, "annotative", read.annotative);
    read.grad = read_gradient(json_member(stored, "grad"));
    return read;
}

void HatchSettings::save_to_drawing(EditContext& edit) const {
    const Json* stored = edit.document().settings.find("hatch");
    // Starting from the stored object keeps members that this function doesn't write. A setting
    // that is no object is replaced.
    Json object = stored && stored->is_object() ? *stored : Json::object();
    object["type"] = hatch_type_name(htype);
    object["pattern"] = pattern;
    object["scale"] = json_number(scale);
    object["angle"] = json_number(angle);
    object["spacing"] = json_number(spacing);
    object["double"] = double_;
    // An absent colour is stored as ByLayer, but an absent background as null. `read_own_color`
    // accepts both forms.
    object["color"] = color.value_or(Color::by_layer()).to_json();
    object["bg"] = color_json(bg);
    object["transp"] = json_number(transp);
    object["annotative"] = annotative;
    object["grad"] = gradient_json(grad);
    if (!stored || !json_value_eq(object, *stored)) edit.set_setting("hatch", std::move(object));
}

Hatch HatchSettings::to_hatch(std::vector<std::vector<P>> loops) const {
    Hatch hatch{*this, std::move(loops)};
    hatch.pattern = htype == HatchType::Solid ? "SOLID" : pattern;
    // A gradient has an angle of its own in `grad`, so the pattern's angle is 0. For other types,
    // 30 degrees become about 0.5236.
    hatch.angle = htype == HatchType::Gradient ? 0 : angle * degree;
    if (htype == HatchType::Solid || htype == HatchType::Gradient) hatch.bg.reset();
    return hatch;
}

void HatchSettings::restyle_hatch(Hatch& hatch) const {
    // An unchanged angle stays exactly as it is. Converted to degrees and back, it would have a
    // rounding error.
    const bool is_turned = angle != from_hatch(hatch).angle;
    // Must be read before the next line, which replaces the whole hatch. The two assignments after
    // it undo what `to_hatch` does for solid hatches and gradients: the name "SOLID" and the angle
    // 0.
    const double kept = is_turned ? angle * degree : hatch.angle;
    hatch = to_hatch(std::move(hatch.loops));
    hatch.pattern = pattern;
    hatch.angle = kept;
}

HatchSettings HatchSettings::from_hatch(const Hatch& hatch) {
    HatchSettings settings{hatch};
    // For other types, the default pattern stays. Otherwise, the "SOLID" that `to_hatch` sets
    // would appear as the chosen pattern.
    if (hatch.htype == HatchType::Pattern) settings.pattern = hatch.pattern.str();
    settings.angle = hatch.angle * 57.29577951308232;
    return settings;
}

}  // namespace quv
