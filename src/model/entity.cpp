/*
 * Looks up the fixed names of geometry kinds, and reads and writes entity properties that are kept
 * as loosely typed values. The readers check what they find: an unusable linetype scale becomes 1,
 * an unusable transparency becomes nothing, and unusable annotation scales are left out. Callers
 * can therefore use the results without checking the ranges again.
 */
#include "model/entity.h"

#include <algorithm>

#include "base/json.h"
#include "model/stored_names.h"

namespace quv {

const GeomKindInfo& kind_info(GeomKind kind) {
    // The rows must follow the order of `GeomKind`, because the kind is used as the index. A
    // missing row wouldn't stop compilation but would leave empty names at the end. Kinds can
    // share a filter bit: Circle and Donut both have 2.
    static constexpr std::array<GeomKindInfo, geom_kind_count> kinds{{
        {"Line", "Line", "line", 0},
        {"Circle", "Circle", "circle", 2},
        {"Arc", "Arc", "arc", 1},
        {"Polyline", "Pline", "pline", 3},
        {"Ellipse", "Ellipse", "ellipse", 4},
        {"Text", "Text", "text", 7},
        {"Point", "Point", "point", 6},
        {"Spline", "Spline", "spline", 5},
        {"Block reference", "Insert", "insert", 11},
        {"Hatch", "Hatch", "hatch", 10},
        {"Solid", "Solid", "solid", 13},
        {"Donut", "Donut", "donut", 2},
        {"Wipeout", "Wipeout", "wipeout", 13},
        {"Leader", "Leader", "leader", 9},
        {"Dimension", "Dim", "dim", 8},
        {"Table", "Table", "table", 12},
        {"Object", "Other", "", 13},
    }};
    return kinds[static_cast<std::size_t>(kind)];
}

std::string_view Entity::display_name() const {
    if (const Text* text = as<Text>(); text && text->multiline()) return "Multiline text";
    if (const Insert* insert = as<Insert>(); insert && insert->arr) return "Array";
    return kind_info(kind()).name;
}

void Entity::retain_style_props() {
    // Returns early so that no property list is created for an entity without one.
    if (!props.present()) return;
    Props kept;
    kept.create();
    for (const std::string_view key :
         {stored::object_transparency, stored::constant_width, stored::linetype_scale}) {
        if (const Json* value = props.find(key)) kept.set(key, *value);
    }
    props = std::move(kept);
}

double Entity::linetype_scale() const {
    const double scale = props.number(stored::linetype_scale).value_or(1);
    // Zero, negative, infinite and NaN scales count as 1, like a missing one.
    return std::isfinite(scale) && scale > 0 ? scale : 1;
}

std::optional<double> Entity::object_transparency() const {
    const auto percent = props.number(stored::object_transparency);
    // NaN fails both comparisons and so gives nothing. The limits 0 and 90 themselves are valid.
    return percent && *percent >= 0 && *percent <= 90 ? percent : std::nullopt;
}

// An annotative entity without a usable list gives an empty vector, which differs from nothing.
// Numbers that aren't positive are skipped: 2, 0, -1, 50 becomes 2, 50.
std::optional<std::vector<double>> Entity::anno_scales() const {
    if (!props.is_true("annotative")) return std::nullopt;
    std::vector<double> scales;
    if (const Json* list = props.find("annoScales"); list && list->is_array()) {
        for (const Json& item : *list) {
            if (const auto scale = json_as_number(&item); scale && *scale > 0) {
                scales.push_back(*scale);
            }
        }
    }
    return scales;
}

// Nothing removes both properties, while an empty vector keeps the entity annotative with an empty
// list. `anno_scales` relies on this difference.
void Entity::set_anno_scales(const std::optional<std::vector<double>>& scales) {
    props.create();
    if (!scales) {
        props.erase("annotative");
        props.erase("annoScales");
        return;
    }
    Json list = Json::array();
    for (const double scale : *scales) list.push_back(json_number(scale));
    props.set_flag("annotative", true);
    props.set("annoScales", std::move(list));
}

// Starts from a default entity, so a field that isn't copied here keeps its default. A new field
// of `Entity` that copies should inherit has to be added.
Entity Entity::with_geom(Geom new_geom) const {
    Entity made;
    made.props = props;
    made.geom = std::move(new_geom);
    made.layer = layer;
    made.dorder = dorder;
    made.color = color;
    made.lw = lw;
    made.lt = lt;
    return made;
}

bool Entity::is_construction_line() const {
    const Line* line = as<Line>();
    return line && props.flag(stored::construction_ray) && distance(line->a, line->b) >= 1e-12;
}

}  // namespace quv
