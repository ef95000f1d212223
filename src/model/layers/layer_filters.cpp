/*
 * Decides which layers a saved filter accepts, and converts filters between their structure and
 * the JSON of the setting. A group is resolved to a set of layer indices once, while conditions
 * are tested layer by layer, with the name going through the wildcard matcher. Reading tolerates
 * missing entries, and writing stores unset conditions as null, so that they stay distinct from
 * false.
 */
#include "model/layers/layer_filters.h"

#include <algorithm>

#include "base/json.h"
#include "base/letters.h"
#include "base/text.h"

namespace quv {

namespace {

// All conditions must hold. An unset condition is replaced by the layer's own value, so that the
// comparison is true: with `frozen` unset, both frozen and thawed layers pass, but with `frozen`
// false, only thawed ones do.
bool has_properties(const Layer& layer, const LayerFilter& wanted) {
    const auto fits = [](const std::optional<bool>& flag, bool present) {
        return flag.value_or(present) == present;
    };
    return layer_filters::name_fits(trim(wanted.pattern), layer.name) &&
           fits(wanted.on, layer.on) && fits(wanted.frozen, layer.frozen) &&
           fits(wanted.locked, layer.locked) && fits(wanted.plot, layer.plot) &&
           wanted.color.value_or(layer.color) == layer.color &&
           (!wanted.linetype || equal_ignoring_case(*wanted.linetype, layer.linetype));
}

}  // namespace

// The result runs parallel to `present`: entry i belongs to the layer with index i. The names of a
// group are therefore looked up before the loop, which then only checks indices.
std::vector<bool> LayerFilter::accepted(const std::vector<Layer>& present) const {
    const LayerSet named = group ? layers_named(present, layers) : LayerSet();
    std::vector<bool> all(present.size());
    for (std::size_t i = 0; i < present.size(); ++i) {
        all[i] = group ? named.contains(static_cast<std::uint32_t>(i))
                       : has_properties(present[i], *this);
    }
    return all;
}

namespace layer_filters {
namespace {

// Connects a JSON key with the member that it fills. Reading and writing both go through this
// table, so a new flag needs just one more row. The keys are part of the stored format and may
// differ from the member, as "lock" does.
struct Flag {
    const char* key;
    std::optional<bool> LayerFilter::*flag;
};
constexpr Flag flags[]{{"on", &LayerFilter::on},
                       {"frozen", &LayerFilter::frozen},
                       {"lock", &LayerFilter::locked},
                       {"plot", &LayerFilter::plot}};

LayerFilter read_one(const Json& stored) {
    const auto text = [&](const char* key) { return json_as_text(json_member(&stored, key)); };
    LayerFilter filter;
    if (const auto name = text("name")) filter.name = *name;
    filter.group = json_as_flag(json_member(&stored, "group")).value_or(false);
    filter.pattern = text("pattern").value_or("");
    for (const Flag& row : flags) filter.*row.flag = json_as_flag(json_member(&stored, row.key));
    const Json* color = json_member(&stored, "color");
    // Null means that any colour is accepted, so it must not reach the conversion to a colour.
    if (color && !color->is_null()) filter.color = Color::from_json(color);
    if (const auto linetype = text("lt")) filter.linetype = *linetype;
    if (const Json* names = json_member(&stored, "layers"); names && names->is_array()) {
        for (const Json& name : *names) {
            // Entries that aren't text are skipped, and the other names in the list are kept.
            if (const auto layer = json_as_text(&name)) filter.layers.emplace_back(*layer);
        }
    }
    return filter;
}

/// Whether a pattern with the wildcards "*" and "?" matches a whole name. If a character doesn't
/// match, goes back to the last "*" before it in the pattern, and lets this "*" stand for one more
/// character of the name. Earlier "*" never have to stand for more characters, because the last "*"
/// can take these characters as well.
bool fits_whole(std::string_view pattern, std::string_view name) {
    struct Star {
        // `behind`: the position after the "*" in the pattern. `taken`: the end of the characters
        // in the name for which the "*" stands.
        std::size_t behind, taken;
    };
    std::optional<Star> star;
    std::size_t p = 0, n = 0;
    // With "a*b" and "abab", the first "b" matches too early, as the pattern ends while "ab" is
    // left. The "*" then takes "b" and after that "ba", until the last "b" ends both the pattern
    // and the name.
    while (n < name.size()) {
        // Steps by whole characters, so that "?" and a longer "*" never stop inside a character of
        // several bytes.
        std::size_t next = n;
        next_character(name, next);
        const std::string_view rest = pattern.substr(p);
        if (rest.starts_with('*')) {
            // The "*" stands for nothing at first. It only grows when a later character doesn't
            // fit.
            star = Star{++p, n};
        } else if (rest.starts_with('?')) {
            ++p;
            n = next;
        } else if (rest.starts_with(name.substr(n, next - n))) {
            p += next - n;
            n = next;
        } else if (star) {
            next_character(name, star->taken);
            p = star->behind;
            n = star->taken;
        } else {
            return false;
        }
    }
    // The name is used up, so what is left of the pattern must be able to stand for nothing. Only
    // "*" can do this: "a*" fits "a", but "a?" doesn't.
    return pattern.find_first_not_of('*', p) == std::string_view::npos;
}

}  // namespace

std::vector<LayerFilter> read(const Props& settings) {
    std::vector<LayerFilter> filters;
    const Json* stored = settings.find(key);
    if (!stored || !stored->is_array()) return filters;
    for (const Json& filter : *stored) filters.push_back(read_one(filter));
    return filters;
}

Json to_json(const std::vector<LayerFilter>& filters) {
    Json all = Json::array();
    for (const LayerFilter& filter : filters) {
        // This reference points into `all` and is only valid until the next filter is appended.
        Json& stored = all.emplace_back(Json::object());
        stored["name"] = filter.name;
        stored["group"] = filter.group;
        stored["pattern"] = filter.pattern;
        for (const Flag& row : flags) {
            const std::optional<bool> flag = filter.*row.flag;
            stored[row.key] = flag ? Json(*flag) : Json();
        }
        stored["color"] = filter.color ? filter.color->to_json() : Json();
        stored["lt"] = filter.linetype ? Json(*filter.linetype) : Json();
        stored["layers"] = filter.layers;
    }
    return all;
}

bool name_fits(std::string_view pattern, std::string_view name) {
    // Both sides are folded once here, so the matcher can compare bytes. An empty pattern occurs
    // in every name and thus accepts all layers.
    const std::string wanted = folded(pattern), present = folded(name);
    const bool has_wildcards = wanted.find_first_of("*?") != std::string::npos;
    return has_wildcards ? fits_whole(wanted, present) : present.find(wanted) != std::string::npos;
}

}  // namespace layer_filters
}  // namespace quv
