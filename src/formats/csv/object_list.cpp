/*
 * Builds the whole table in one string, with a row for each entity of the model and then of each
 * layout. object_list walks the entities and passes them to a single Lines object, whose text
 * starts with the header and grows field by field in the header's order. sizes_of measures an
 * entity before its row is written. A size that an entity lacks stays unset and becomes an empty
 * field, so the columns stay aligned.
 */
#include "formats/csv/object_list.h"

#include "base/numbers.h"
#include "display/hatch/hatch.h"
#include "model/geometry/geom.h"
#include "model/geometry/spline.h"

namespace quv::csv {
namespace {

struct Sizes {
    std::optional<double> length, radius, area;
};

// Kinds other than polylines and ellipses count as closed here, so the answer is useful only for
// objects that have a measured area.
bool is_closed(const Geom& geom) {
    if (const Pline* pline = std::get_if<Pline>(&geom)) {
        return pline->closed || geom::is_one_place(pline->pts.front(), pline->pts.back());
    }
    const Ellipse* ellipse = std::get_if<Ellipse>(&geom);
    // An elliptical arc whose gap to a full turn is below 1e-9 counts as closed, so rounding in
    // the angles doesn't cost it its area.
    return !ellipse || ellipse->full() || 2 * pi - sweep_between(*ellipse->a1, *ellipse->a2) < 1e-9;
}

/// Returns the length, radius and area of an object, as far as its kind has them. Open shapes have
/// no area.
Sizes sizes_of(const Entity& entity) {
    if (entity.as<Line>()) return {.length = geom::line_length(entity)};
    if (const Hatch* hatch = entity.hatch()) return {.area = hatch::net_area(hatch->loops)};
    if (const Solid* solid = entity.as<Solid>()) return {.area = geom::solid_area(*solid)};
    const auto measured = geom::area_perimeter(entity.geom);
    // A spline without a measured area still has a length, which is computed here. A spline with
    // one goes on to the general case below.
    if (const Spline* spline = entity.as<Spline>(); spline && !measured) {
        const double length = geom::measures_of(*spline).length;
        return {.length = geom::without_rounding_error(length, geom::point_tolerance(spline->pts))};
    }
    if (!measured) return {};
    // The pair has the area first, but Sizes begins with the length. The circle's initialiser
    // below relies on the order length, radius, area.
    const auto [area, length] = *measured;
    const auto radius_of = [](P center, double r) {
        return geom::without_rounding_error(r, geom::point_tolerance({center}, r));
    };
    if (const Circle* circle = entity.as<Circle>())
        return {length, radius_of(circle->c, circle->r), area};
    // Arcs must return before the call of is_closed, which would answer true for them and give
    // them an area.
    if (const Arc* arc = entity.as<Arc>())
        return {.length = length, .radius = radius_of(arc->c, arc->r)};
    Sizes sizes;
    if (entity.as<Pline>() || entity.as<Ellipse>() || entity.as<Spline>()) sizes.length = length;
    if (is_closed(entity.geom)) sizes.area = area;
    return sizes;
}

class Lines {
  public:
    explicit Lines(const Document& document) : document_(document) {}

    // The order of these calls must match the header. The last field adds the line end instead of
    // a comma.
    void add(std::string_view space, const Entity& entity) {
        const Insert* insert = entity.as<Insert>();
        const Sizes sizes = sizes_of(entity);
        text(space);
        bare(std::to_string(entity.id));
        text(entity.display_name());
        text(document_.layer_of(entity).name);
        text(entity.color.record_text());
        text(linetype::name(entity.lt));
        number(entity.linetype_scale());
        text(lineweight::display(entity.lw));
        text(insert ? insert->name.view() : std::string_view());
        number(sizes.length);
        number(sizes.radius);
        number(sizes.area);
        out += document_.is_visible(entity) ? "true\r\n" : "false\r\n";
    }

    std::string out =
        "Space,ID,Type,Layer,Color,Linetype,Linetype scale,Lineweight,Block,Length,Radius,Area,"
        "Visible\r\n";

  private:
    // Quotes within the value are doubled: =A"1 becomes "'=A""1" and a comma.
    void text(std::string_view value) {
        out += '"';
        // Spreadsheets take a text that begins with one of these characters for a formula. An
        // apostrophe before it prevents this.
        if (!value.empty() && std::string_view("=-+@").find(value.front()) != value.npos)
            out += '\'';
        for (const char c : value) out.append(c == '"' ? 2 : 1, c);
        out += "\",";
    }
    void bare(std::string_view value) {
        out += value;
        out += ',';
    }
    // An unset value adds just the comma, which leaves the field empty instead of showing 0.
    void number(std::optional<double> value) {
        if (value) append_shortest(out, *value);
        out += ',';
    }

    const Document& document_;
};

}  // namespace

std::string object_list(const Document& document) {
    Lines lines(document);
    document.entities.for_each(
        [&](EntityIndex, const Entity& entity) { lines.add("Model", entity); });
    for (const Layout& layout : document.layouts) {
        layout.entities.for_each(
            [&](EntityIndex, const Entity& entity) { lines.add(layout.name, entity); });
    }
    // `out` is a member, so a plain return would copy the whole text.
    return std::move(lines.out);
}

}  // namespace quv::csv
