#pragma once

#include <concepts>
#include <vector>

#include "model/geom_kinds.h"

// Tells for each kind of geometry which of its numbers are points, lengths or other numbers. Code
// that transforms or checks all kinds of geometry uses `walk_parts`, and needs no case for each
// kind.
namespace quv::geom {

template <class T, class Kind>
concept Like = std::same_as<std::remove_const_t<T>, Kind>;

template <class T>
T& content(Shared<T>& box) {
    return box.edit();
}
template <class T>
const T& content(const Shared<T>& box) {
    static const T nothing{};
    return box ? *box : nothing;
}

/// Calls one of these functions for every number of a geometry:
///   parts.place(P)          a point of the drawing
///   parts.places(Points)    a shared list of points
///   parts.size(double)      a length that grows when the geometry is scaled
///   parts.number(double)    any other number: an angle, a factor
///   parts.numbers(Numbers)  a shared list of other numbers: bulges, knots, weights
/// Each argument is a reference. The function can write to it, unless the geometry is const.
template <class G, class Parts>
requires Like<G, Geom>
void walk_parts(G& geom, Parts&& parts);

// --- `parts_of`: one overload for each kind of geometry ---

void parts_of(Like<Line> auto& g, auto& parts) {
    parts.place(g.a);
    parts.place(g.b);
}
void parts_of(Like<Circle> auto& g, auto& parts) {
    parts.place(g.c);
    parts.size(g.r);
}
void parts_of(Like<Arc> auto& g, auto& parts) {
    parts.place(g.c);
    parts.size(g.r);
    parts.number(g.a1);
    parts.number(g.a2);
}
void parts_of(Like<Pline> auto& g, auto& parts) {
    parts.places(g.pts);
    parts.numbers(g.bulges);
}
void parts_of(Like<Ellipse> auto& g, auto& parts) {
    parts.place(g.c);
    parts.size(g.rx);
    parts.size(g.ry);
    parts.number(g.rot);
}
void parts_of(Like<Text> auto& g, auto& parts) {
    parts.place(g.p);
    parts.size(g.h);
    parts.size(g.mw);
    parts.number(g.rot);
}
void parts_of(Like<Point> auto& g, auto& parts) { parts.place(g.p); }
void parts_of(Like<Spline> auto& g, auto& parts) {
    parts.places(g.pts);
    parts.numbers(g.knots);
    parts.numbers(g.weights);
}
void parts_of(Like<Insert> auto& g, auto& parts) {
    parts.place(g.p);
    parts.size(g.sx);
    parts.size(g.sy);
    parts.number(g.rot);
}
void parts_of(Like<Shared<Hatch>> auto& box, auto& parts) {
    auto& g = content(box);
    for (auto& loop : g.loops) {
        for (auto& p : loop) parts.place(p);
    }
    if (g.origin) parts.place(*g.origin);
    const bool user = g.htype == HatchType::User;
    parts.size(user ? g.spacing : g.scale);
    parts.number(user ? g.scale : g.spacing);
    parts.number(g.angle);
}
void parts_of(Like<Solid> auto& g, auto& parts) { parts.places(g.pts); }
void parts_of(Like<Donut> auto& g, auto& parts) {
    parts.place(g.c);
    parts.size(g.ri);
    parts.size(g.ro);
}
void parts_of(Like<Wipeout> auto& g, auto& parts) { parts.places(g.pts); }
void parts_of(Like<Leader> auto& g, auto& parts) {
    parts.places(g.pts);
    parts.size(g.h);
}
void parts_of(Like<Shared<Dim>> auto& box, auto& parts) {
    auto& g = content(box);
    for (auto* p : {&g.a, &g.b, &g.loc, &g.c}) parts.place(*p);
    if (g.jog) parts.place(*g.jog);
    for (auto* length : {&g.r, &g.l1, &g.l2, &g.ar}) parts.size(*length);
    for (auto* other : {&g.a1, &g.a2, &g.k}) parts.number(*other);
    if (g.text_h) parts.number(*g.text_h);
}
/// Returns pointers to the points of a dimension that the user can drag. Which points these are
/// depends on the kind of the dimension. If `loc` is among them, it comes last.
template <Like<Dim> D>
auto dim_points(D& dim) {
    using Places = std::vector<decltype(&dim.loc)>;
    switch (dim.kind) {
        case DimKind::Radius:
        case DimKind::Diameter:
            return Places{&dim.loc};
        case DimKind::Angular:
            return Places{};
        case DimKind::Ordinate:
            return Places{&dim.a, &dim.loc};
        default:
            return Places{&dim.a, &dim.b, &dim.loc};
    }
}

void parts_of(Like<Shared<Table>> auto& box, auto& parts) {
    auto& g = content(box);
    parts.place(g.p);
    parts.size(g.s);
    parts.number(g.rot);
    parts.number(g.th);
    for (auto& height : g.rows) parts.number(height);
    for (auto& width : g.cols) parts.number(width);
}
void parts_of(Like<Other> auto&, auto&) {}

template <class G, class Parts>
requires Like<G, Geom>
void walk_parts(G& geom, Parts&& parts) {
    std::visit([&](auto& kind) { parts_of(kind, parts); }, geom);
}

}  // namespace quv::geom
