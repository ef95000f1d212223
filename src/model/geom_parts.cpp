#include "model/geom_parts.h"

#include "model/geometry/geom.h"

namespace quv::geom {
namespace {

/// Points of a polyline that serve as grips.
constexpr std::size_t key_vertices_limit = 200;

struct PointVisitor {
    const std::function<void(P&)>& visit;

    void place(P& p) const { visit(p); }
    void places(Points& list) const {
        std::vector<P> points = list.copy();
        for (P& p : points) visit(p);
        if (!std::ranges::equal(points, list)) list = Points(points);
    }
    void size(double&) const {}
    void number(double&) const {}
    void numbers(Numbers&) const {}
};

struct FiniteCheck {
    bool good = true;

    void place(P p) { good = good && finite(p); }
    void places(const Points& list) { good = good && std::ranges::all_of(list, finite); }
    void size(double value) { good = good && std::isfinite(value); }
    void number(double value) { size(value); }
    void numbers(const Numbers& list) {
        good = good && std::ranges::all_of(list, [](double x) { return std::isfinite(x); });
    }
};

void edit_text(SharedText& text, const std::function<void(std::string&)>& visit) {
    std::string edited = text.str();
    visit(edited);
    if (edited != text.view()) text = SharedText(edited);
}

}  // namespace

void visit_points(Geom& geom, const std::function<void(P&)>& visit) {
    walk_parts(geom, PointVisitor{visit});
}

bool all_finite(const Geom& geom) {
    FiniteCheck check;
    walk_parts(geom, check);
    return check.good;
}

std::vector<std::string_view> texts_of(const Geom& geom) {
    if (const auto* text = std::get_if<Text>(&geom)) return {text->has_src ? text->src : text->s};
    if (const auto* leader = std::get_if<Leader>(&geom)) return {leader->s};
    std::vector<std::string_view> texts;
    if (const auto* dim = std::get_if<Shared<Dim>>(&geom)) {
        if (const auto& over = content(*dim).over) texts.push_back(*over);
    } else if (const auto* table = std::get_if<Shared<Table>>(&geom)) {
        for (const auto& row : content(*table).cells)
            texts.insert(texts.end(), row.begin(), row.end());
    }
    return texts;
}

void visit_texts(Geom& geom, const std::function<void(std::string&)>& visit) {
    if (auto* text = std::get_if<Text>(&geom)) {
        edit_text(text->has_src ? text->src : text->s, visit);
    } else if (auto* leader = std::get_if<Leader>(&geom)) {
        edit_text(leader->s, visit);
    } else if (auto* dim = std::get_if<Shared<Dim>>(&geom)) {
        if (content(std::as_const(*dim)).over) edit_text(*dim->edit().over, visit);
    } else if (auto* table = std::get_if<Shared<Table>>(&geom)) {
        for (auto& row : table->edit().cells) {
            for (auto& cell : row) visit(cell);
        }
    }
}

std::vector<P> entity_key_points(const Geom& geom) {
    if (const auto* g = std::get_if<Line>(&geom)) return {g->a, midpoint(g->a, g->b), g->b};
    if (const auto* g = std::get_if<Circle>(&geom)) {
        return {g->c, g->c + P{g->r, 0}, g->c + P{0, g->r}, g->c - P{g->r, 0}, g->c - P{0, g->r}};
    }
    if (const auto* g = std::get_if<Arc>(&geom)) {
        const double middle = g->a1 + sweep_between(g->a1, g->a2) / 2;
        return {g->c, g->c + at_angle(g->a1) * g->r, g->c + at_angle(g->a2) * g->r,
                g->c + at_angle(middle) * g->r};
    }
    if (const auto* g = std::get_if<Pline>(&geom)) {
        return {g->pts.begin(), g->pts.begin() + std::min(g->pts.size(), key_vertices_limit)};
    }
    if (const auto* g = std::get_if<Ellipse>(&geom)) return {g->c};
    if (const auto* g = std::get_if<Text>(&geom)) return {g->p};
    if (const auto* g = std::get_if<Point>(&geom)) return {g->p};
    if (const auto* g = std::get_if<Insert>(&geom)) return {g->p};
    if (const auto* g = std::get_if<Donut>(&geom)) return {g->c};
    if (const auto* box = std::get_if<Shared<Dim>>(&geom)) {
        const Dim& dim = content(*box);
        if (dim.kind == DimKind::Radius || dim.kind == DimKind::Diameter) return {dim.loc};
        return {dim.a, dim.b, dim.loc};
    }
    return {};
}

}  // namespace quv::geom
