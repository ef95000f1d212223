#include "formats/csv/object_list.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "model/geometry/geom.h"

namespace quv::csv {
namespace {

struct Sizes {
    std::optional<double> length, radius, area;
};

Sizes sizes_of(const Entity& entity) {
    if (entity.as<Line>()) return {.length = geom::line_length(entity)};
    if (const Circle* circle = entity.as<Circle>()) {
        return {2 * pi * circle->r, circle->r, pi * circle->r * circle->r};
    }
    if (const Arc* arc = entity.as<Arc>()) {
        return {.length = arc->r * sweep_between(arc->a1, arc->a2), .radius = arc->r};
    }
    const Pline* pline = entity.as<Pline>();
    const auto is_straight = [](double bulge) { return bulge == 0; };
    if (pline && pline->closed && std::ranges::all_of(pline->bulges, is_straight)) {
        return {.area = std::abs(geom::polygon_area_signed(pline->pts))};
    }
    return {};
}

class Lines {
  public:
    explicit Lines(const Document& document) : document_(document) {}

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
    void text(std::string_view value) {
        out += '"';
        // A spreadsheet would take it for a formula.
        if (!value.empty() && std::string_view("=-+@").find(value.front()) != value.npos)
            out += '\'';
        for (const char c : value) out.append(c == '"' ? 2 : 1, c);
        out += "\",";
    }
    void bare(std::string_view value) {
        out += value;
        out += ',';
    }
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
    return std::move(lines.out);
}

}  // namespace quv::csv
