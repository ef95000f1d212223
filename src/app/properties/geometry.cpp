/*
 * Builds one table of rows that show and change the shape of entities: their points, sizes,
 * angles, lengths and areas. Small factories make the rows: `plain` for a stored number, `derived`
 * for a number that is converted in both directions, `reads` for one without a `write`, and
 * special ones for lines, arrays, elliptical arcs and dimensions. In a row, `read` returns nothing
 * if the entity has no such number, and `refuse` returns an empty string for a good number or else
 * the reason against it. Writes such as those of a radius store what they get, so `refuse` must be
 * asked before `write`. `type_name` chooses the name of an entity from the same geometry.
 */
#include <algorithm>
#include <cmath>
#include <utility>

#include "app/properties/property.h"
#include "display/hatch/hatch.h"
#include "model/editable_text.h"
#include "model/geometry/geom.h"

// The places, sizes and angles of all kinds of objects, as properties that users see and change.
namespace quv::properties {
namespace {

using Maybe = std::optional<PropertyValue>;
// `Factor` is the kind for numbers without a length or angle unit. Besides scales, it serves the
// degree of a spline and the transparency of a hatch.
constexpr auto Length = Property::Kind::Length, Angle = Property::Kind::Angle,
               Area = Property::Kind::Area, Factor = Property::Kind::Number;

// --- checks --------------------------------------------------------------------

constexpr double tiny = 1e-12;

// Refuses NaN and both infinities and accepts all other numbers, including negative ones.
std::string_view number(const Entity&, double value) {
    return std::isfinite(value) ? "" : "must be a number";
}
// Numbers up to `tiny` count as zero, so 5e-13 is refused. This keeps radii and heights from
// collapsing to a size that later divisions cannot handle.
std::string_view positive(const Entity&, double value) {
    return std::isfinite(value) && value > tiny ? "" : "must be greater than zero";
}
// Only the magnitude is tested, so -1 passes and 0 does not.
std::string_view mirrors(const Entity&, double value) {
    return std::isfinite(value) && std::abs(value) > tiny
               ? ""
               : "cannot be zero (a negative value mirrors)";
}
std::string_view spacing(const Entity&, double value) {
    return std::isfinite(value) && std::abs(value) > tiny ? ""
                                                          : "cannot be zero (items would stack)";
}
// Zero has to pass, because `height_of_dim` uses it to remove a dimension's own height.
std::string_view zero_or_more(const Entity&, double value) {
    return std::isfinite(value) && value >= 0 ? "" : "must be zero (use the style) or more";
}
// No test for finite numbers is needed here: NaN fails both comparisons, and an infinity fails one
// of them.
std::string_view percent(const Entity&, double value) {
    return value >= 0 && value <= 90 ? "" : "must be from 0 to 90";
}
// The user enters a diameter but the donut stores radii, so the value is halved before it is
// compared. With `ro` = 5, 9.8 passes because 4.9 < 5, and 10 is refused. For an entity that is
// not a donut, only the sign and finiteness are checked.
std::string_view inside_diameter(const Entity& entity, double value) {
    const Donut* donut = shape<Donut>(entity);
    return std::isfinite(value) && value >= 0 && (!donut || value / 2 < donut->ro)
               ? ""
               : "must be at least zero and smaller than the outside diameter";
}
// Together with `inside_diameter`, this keeps `ri` smaller than `ro`. With `ri` = 2, the value 4
// is refused because the ring would have no width. As `ri` is not negative, the comparison also
// excludes zero and negative diameters.
std::string_view outside_diameter(const Entity& entity, double value) {
    const Donut* donut = shape<Donut>(entity);
    return std::isfinite(value) && (!donut || value / 2 > donut->ri)
               ? ""
               : "must be larger than the inside diameter";
}

using Check = std::string_view (*)(const Entity&, double);

// --- rows ----------------------------------------------------------------------

/// Makes a property for a number that is stored in the geometry. `place(Kind&)` returns a reference
/// to it.
template <class Kind, class Place>
constexpr Property plain(std::string_view key, std::string_view label, Property::Kind kind,
                         Check check, Place) {
    // The last argument of `plain` matters only for its type. A lambda without captures can be
    // created again with `Place()`, so the two inner lambdas need no captures either. The
    // accessors take `auto&`, so the same one gives a const reference for reading and a writable
    // one for changing.
    Property made = edits<double, Kind>(
        key, label, kind, [](const Kind& own) -> Maybe { return Place()(own); },
        [](Kind& own, double value) { Place()(own) = value; });
    made.refuse = check;
    return made;
}
/// Makes a property for a number that is calculated from the geometry, such as a diameter.
/// `write(Kind&, value)` changes the geometry so that it gets this number.
template <class Kind, class Read, class Write>
constexpr Property derived(std::string_view key, std::string_view label, Property::Kind kind,
                           Check check, Read read, Write write) {
    Property made = edits<double, Kind>(key, label, kind, read, write);
    made.refuse = check;
    return made;
}

// Replaces only how a row is read; its `write` and `refuse` stay. The pattern scale of hatches
// uses this to show what `pattern_scale` returns.
constexpr Property read_by(Property property, decltype(Property::read) read) {
    property.read = read;
    return property;
}

// The optional angles are dereferenced only if `full()` is false, so `full()` must be true for an
// ellipse that lacks either angle.
double sweep_of(const Ellipse& g) { return g.full() ? 2 * pi : sweep_between(*g.a1, *g.a2); }
// An ellipse can have both angles and still go all the way round. If its sweep is within 1e-9 of a
// full turn, it counts as whole: it gets no rows for its end angles, and `type_name` does not call
// it an arc.
bool is_part(const Ellipse& g) { return !g.full() && std::abs(sweep_of(g) - 2 * pi) > 1e-9; }
/// Returns the area between an arc with radius 1 and its chord.
double segment_of(double sweep) { return (sweep - std::sin(sweep)) / 2; }

// Call this after each change of the height or width, because it reads the new `h` and `mw`. The
// first call copies `s` to `src` and sets `has_src`; later calls leave `src` alone, because `s`
// then already contains the result of wrapping.
void wrap_again(Text& text) {
    if (!text.multiline()) return;
    // `src` keeps the text as it is before its lines are wrapped.
    if (!std::exchange(text.has_src, true)) text.src = text.s;
    // Wrapping starts from `src` and not from `s`. Otherwise line breaks made for an earlier width
    // would remain in the text when it becomes wider.
    text.s = text::wrap_to_width(text.src, text.h, text.mw);
}

/// Makes a property for a coordinate of one end of a line. A construction line moves as a whole,
/// because its ends are not visible.
template <P Line::*end, double P::*axis>
constexpr Property place_of_line(std::string_view key, std::string_view label) {
    Property made =
        reads<Line>(key, label, Length, [](const Line& g) -> Maybe { return g.*end.*axis; });
    made.write = [](Entity& entity, const PropertyValue& value, const StyleContext&) {
        Line* line = shape<Line>(entity);
        if (!line) return;
        // The shift is calculated before either end moves. Suppose a.x = 2, b.x = 5 and the user
        // enters 10 for the start: the shift is 8. A normal line then goes from 10 to 5, and a
        // construction line from 10 to 13, which keeps its direction.
        const double way = std::get<double>(value) - line->*end.*axis;
        const bool is_endless = entity.is_construction_line();
        if (is_endless || end == &Line::a) line->a.*axis += way;
        if (is_endless || end == &Line::b) line->b.*axis += way;
        // Sets the coordinate to exactly the number entered, because the old coordinate plus the
        // shift can differ from it by a rounding error.
        line->*end.*axis = std::get<double>(value);
    };
    made.refuse = number;
    return made;
}

Property length_of_line() {
    return {"len",
            "Length",
            Length,
            [](const Entity& entity, const StyleContext&) -> Maybe {
                // If there is no length to measure, the row returns nothing instead of zero.
                const auto length = geom::line_length(entity);
                return length ? Maybe(*length) : Maybe();
            },
            [](Entity& entity, const PropertyValue& value, const StyleContext&) {
                if (Line* line = shape<Line>(entity)) {
                    // The start and the direction stay and only the end moves. A line from (1, 1)
                    // to (4, 1) that gets length 5 then ends at (6, 1). The direction must be
                    // taken before `b` is overwritten.
                    const P way = at_angle(direction(line->b - line->a));
                    line->b = line->a + way * std::get<double>(value);
                }
            },
            [](const Entity& entity, double value) {
                // The test for a construction line has to be here, because `positive` looks only
                // at the number and `write` does not make this test.
                return entity.is_construction_line() ? "cannot be set for a construction line"
                                                     : positive(entity, value);
            }};
}

void turn_line(Entity& entity, const PropertyValue& value, const StyleContext&) {
    if (Line* line = shape<Line>(entity)) {
        *line = geom::turned_line(entity, std::get<double>(value));
    }
}
constexpr Property angle_of_line() {
    // The angle runs from `a` to `b`, so a line with its ends swapped shows an angle that differs
    // by half a turn.
    Property made = reads<Line>("ang", "Angle", Angle, [](const Line& g) -> Maybe {
        return full_turn_remainder(direction(g.b - g.a));
    });
    made.write = turn_line;
    made.refuse = number;
    return made;
}

// Gets the area from the first half of the pair that `area_perimeter` returns, as `length_of` gets
// the length from the second half. If there is no result, both return 0 and not an empty value, so
// the row still has a number to show.
Maybe area_of(const Geom& geom) {
    const auto both = geom::area_perimeter(geom);
    return both ? both->first : 0.0;
}
Maybe length_of(const Geom& geom) {
    const auto both = geom::area_perimeter(geom);
    return both ? both->second : 0.0;
}

template <class Kind>
constexpr Property area(std::string_view key) {
    return reads<Kind>(key, "Area", Area, [](const Kind& own) { return area_of(own); });
}

// --- dimensions ------------------------------------------------------------------

bool is_linear(const Dim& dim) { return dim.is_linear(); }
// This and the tests around it are template arguments of `of_dim`, where they decide which
// dimensions have a row. Radius and diameter are separate because a radius dimension shows `r` and
// a diameter dimension shows twice `r`.
bool is_radius(const Dim& dim) { return dim.kind == DimKind::Radius; }
bool is_round(const Dim& dim) { return is_radius(dim) || dim.kind == DimKind::Diameter; }
bool is_angular(const Dim& dim) { return dim.kind == DimKind::Angular; }
bool is_ordinate(const Dim& dim) { return dim.kind == DimKind::Ordinate; }
// Linear and ordinate dimensions both use the point `a`; the rows for the second point `b` are for
// linear ones only.
bool has_first(const Dim& dim) { return is_linear(dim) || is_ordinate(dim); }
bool has_center(const Dim& dim) { return is_round(dim) || is_angular(dim); }

/// Makes a property for a number that only some kinds of dimensions have.
template <auto has, class Place>
constexpr Property of_dim(std::string_view key, std::string_view label, Property::Kind kind,
                          Check check, Place) {
    return derived<Dim>(
        key, label, kind, check,
        [](const Dim& dim) -> Maybe {
            // Returning nothing for other dimensions lets several rows share a key. For example,
            // "dlx" is the dimension line, the text position or the end of the leader, depending
            // on the kind. The tests of rows with the same key must therefore not overlap, or two
            // rows would answer for one dimension.
            if (!has(dim)) return {};
            return Place()(dim);
        },
        [](Dim& dim, double value) { Place()(dim) = value; });
}
template <bool measures_length, class Read>
constexpr Property of_angle(std::string_view key, std::string_view label, Property::Kind kind,
                            Read) {
    return reads<Dim>(key, label, kind, [](const Dim& dim) -> Maybe {
        // An angular dimension measures either an angle or the length of an arc, as `arclen` says.
        // The rows made with `true` and `false` are therefore never both shown for one dimension.
        // They have no `write`: the measurement changes through the start angle, the end angle or
        // the radius.
        if (dim.kind != DimKind::Angular || dim.arclen != measures_length) return {};
        return Read()(dim);
    });
}
template <auto place>
constexpr Property angle_of_dim(std::string_view key, std::string_view label) {
    return derived<Dim>(
        key, label, Angle, number,
        [](const Dim& dim) -> Maybe {
            if (dim.kind != DimKind::Angular) return {};
            // The angle is reduced to one turn only for display. `write` stores the number as it
            // was entered.
            return full_turn_remainder(dim.*place);
        },
        [](Dim& dim, double value) { dim.*place = value; });
}

/// Returns the factor that converts the text height of an annotative dimension to the height of the
/// printed text; 1 for other dimensions.
double scale_on_paper(const Entity& entity, const StyleContext& styles) {
    // An entity that is not annotative, or not a dimension, leaves this pointer null and so gets
    // the factor 1.
    const Dim* dimension = entity.anno_scales() ? entity.dim() : nullptr;
    return dimension ? styles.dim_style(*dimension).scale : 1;
}

/// Makes the property for the text height of a dimension. If the dimension has no text height of
/// its own, shows the text height of its style. If the user enters 0, removes the dimension's own
/// height.
constexpr Property height_of_dim() {
    return {
        "dth",
        "Text height",
        Length,
        [](const Entity& entity, const StyleContext& styles) -> Maybe {
            const Dim* dim = entity.dim();
            if (!dim) return {};
            // Only the dimension's own height is divided by the stored height factor; the height
            // from the style is used as it is. Both are then multiplied by the scale on paper.
            const double height = dim->text_h ? *dim->text_h / styles.stored_height_factor(entity)
                                              : styles.dim_style(*dim).text_height;
            return height * scale_on_paper(entity, styles);
        },
        [](Entity& entity, const PropertyValue& value, const StyleContext& styles) {
            // Reverses the calculation in `read`, so that the user sees the same number again.
            // With a stored height factor of 2 and a paper scale of 50, entering 100 stores 100 *
            // 2 / 50 = 4, and reading gives 4 / 2 * 50 = 100. Change both directions together.
            const double height = std::get<double>(value) * styles.stored_height_factor(entity) /
                                  scale_on_paper(entity, styles);
            // Zero is not stored but clears `text_h`, after which `read` takes the height from the
            // style.
            if (Dim* dim = shape<Dim>(entity))
                dim->text_h = height > 0 ? std::optional(height) : std::nullopt;
        },
        zero_or_more};
}

/// Makes a property for the distance between the columns or rows of a rectangular array.
template <double ArrayDef::Rect::*place>
constexpr Property array_spacing(std::string_view key, std::string_view label) {
    return derived<Insert>(
        key, label, Length, spacing,
        [](const Insert& insert) -> Maybe {
            // `arr` is empty for a plain block reference, and `k` holds another type for a polar
            // or path array. In both cases the pointer is null and the row returns nothing.
            const auto* rect = insert.arr ? std::get_if<ArrayDef::Rect>(&insert.arr->k) : nullptr;
            if (!rect) return {};
            return rect->*place;
        },
        [](Insert& insert, double value) {
            if (!insert.arr) return;
            // `edit()` gives access for changing the array, while `read` uses the const one. The
            // check above must come first, because a plain block reference has no array to edit.
            if (auto* rect = std::get_if<ArrayDef::Rect>(&insert.arr.edit().k))
                rect->*place = value;
        });
}

/// Makes a property for the angle at which an elliptical arc starts or ends. Users see the
/// direction from the centre, but the ellipse stores a parameter.
template <OptionalAngle Ellipse::*place>
constexpr Property end_of_ellipse(std::string_view key, std::string_view label) {
    return derived<Ellipse>(
        key, label, Angle, number,
        [](const Ellipse& g) -> Maybe {
            // A whole ellipse has no visible ends, so it shows no end angles. This test also
            // protects the dereference below, since `is_part` is false whenever `full()` is true.
            if (!is_part(g)) return {};
            // The parameter and the direction differ unless both radii are equal. With `rx` = 2,
            // `ry` = 1 and no rotation, the parameter 45° gives the point (1.41, 0.71), which the
            // user sees at about 26.6° from the centre. `write` converts in the opposite
            // direction.
            return full_turn_remainder(geom::ellipse_direction(g, *(g.*place)));
        },
        [](Ellipse& g, double value) { g.*place = geom::ellipse_parameter(g, value); });
}

// clang-format off
const Property table[] = {
    place_of_line<&Line::a, &P::x>("ax", "Start X"),
    place_of_line<&Line::a, &P::y>("ay", "Start Y"),
    place_of_line<&Line::b, &P::x>("bx", "End X"),
    place_of_line<&Line::b, &P::y>("by", "End Y"),
    reads<Line>("dx", "Delta X", Length, [](const Line& g) -> Maybe { return g.b.x - g.a.x; }),
    reads<Line>("dy", "Delta Y", Length, [](const Line& g) -> Maybe { return g.b.y - g.a.y; }),
    length_of_line(),
    angle_of_line(),

    plain<Circle>("cx", "Center X", Length, number, [](auto& g) -> auto& { return g.c.x; }),
    plain<Circle>("cy", "Center Y", Length, number, [](auto& g) -> auto& { return g.c.y; }),
    plain<Circle>("r", "Radius", Length, positive, [](auto& g) -> auto& { return g.r; }),
    derived<Circle>("d", "Diameter", Length, positive,
        [](const Circle& g) -> Maybe { return 2 * g.r; }, [](Circle& g, double v) { g.r = v / 2; }),
    derived<Circle>("circ", "Circumference", Length, positive,
        [](const Circle& g) -> Maybe { return 2 * pi * g.r; },
        [](Circle& g, double v) { g.r = v / (2 * pi); }),
    derived<Circle>("area", "Area", Area, positive,
        [](const Circle& g) -> Maybe { return pi * g.r * g.r; },
        [](Circle& g, double v) { g.r = std::sqrt(v / pi); }),

    plain<Arc>("cx", "Center X", Length, number, [](auto& g) -> auto& { return g.c.x; }),
    plain<Arc>("cy", "Center Y", Length, number, [](auto& g) -> auto& { return g.c.y; }),
    plain<Arc>("r", "Radius", Length, positive, [](auto& g) -> auto& { return g.r; }),
    plain<Arc>("a1", "Start angle", Angle, number, [](auto& g) -> auto& { return g.a1; }),
    plain<Arc>("a2", "End angle", Angle, number, [](auto& g) -> auto& { return g.a2; }),
    reads<Arc>("sweep", "Total angle", Angle,
        [](const Arc& g) -> Maybe { return sweep_between(g.a1, g.a2); }),
    area<Arc>("area"),
    reads<Arc>("alen", "Arc length", Length, [](const Arc& g) { return length_of(g); }),

    reads<Pline>("plen", "Length", Length, [](const Pline& g) { return length_of(g); }),
    area<Pline>("parea"),

    plain<Ellipse>("cx", "Center X", Length, number, [](auto& g) -> auto& { return g.c.x; }),
    plain<Ellipse>("cy", "Center Y", Length, number, [](auto& g) -> auto& { return g.c.y; }),
    plain<Ellipse>("rx", "Local X radius", Length, positive, [](auto& g) -> auto& { return g.rx; }),
    plain<Ellipse>("ry", "Local Y radius", Length, positive, [](auto& g) -> auto& { return g.ry; }),
    plain<Ellipse>("rot", "Rotation", Angle, number, [](auto& g) -> auto& { return g.rot; }),
    reads<Ellipse>("ellipse_length", "Length", Length,
        [](const Ellipse& g) { return length_of(g); }),
    end_of_ellipse<&Ellipse::a1>("ea1", "Start angle"),
    end_of_ellipse<&Ellipse::a2>("ea2", "End angle"),
    reads<Ellipse>("area", "Area", Area, [](const Ellipse& g) -> Maybe {
        // Stretching a circle of radius 1 by `rx` and `ry` multiplies each area by their product.
        // A whole ellipse with radii 3 and 2 gives 6 * pi, about 18.85. For an elliptical arc,
        // this is the area between the arc and its chord.
        return std::abs(g.rx * g.ry) * segment_of(sweep_of(g));
    }),

    plain<Text>("px", "Position X", Length, number, [](auto& g) -> auto& { return g.p.x; }),
    plain<Text>("py", "Position Y", Length, number, [](auto& g) -> auto& { return g.p.y; }),
    chosen(derived<Text>("h", "Height", Length, positive, [](const Text& g) -> Maybe { return g.h; },
        [](Text& g, double v) { g.h = v; wrap_again(g); })),
    plain<Text>("rot", "Rotation", Angle, number, [](auto& g) -> auto& { return g.rot; }),
    chosen(derived<Text>("mw", "Width", Length, positive,
        [](const Text& g) -> Maybe { if (!g.multiline()) return {}; return g.mw; },
        [](Text& g, double v) { if (g.multiline()) { g.mw = std::max(v, g.h); wrap_again(g); } })),

    plain<Point>("px", "Position X", Length, number, [](auto& g) -> auto& { return g.p.x; }),
    plain<Point>("py", "Position Y", Length, number, [](auto& g) -> auto& { return g.p.y; }),

    reads<Spline>("sdeg", "Degree", Factor,
        [](const Spline& g) -> Maybe { return static_cast<double>(g.degree); }),

    plain<Insert>("px", "Position X", Length, number, [](auto& g) -> auto& { return g.p.x; }),
    plain<Insert>("py", "Position Y", Length, number, [](auto& g) -> auto& { return g.p.y; }),
    plain<Insert>("sx", "Scale X", Factor, mirrors, [](auto& g) -> auto& { return g.sx; }),
    plain<Insert>("sy", "Scale Y", Factor, mirrors, [](auto& g) -> auto& { return g.sy; }),
    plain<Insert>("rot", "Rotation", Angle, number, [](auto& g) -> auto& { return g.rot; }),
    chosen(array_spacing<&ArrayDef::Rect::dx>("adx", "Column spacing")),
    chosen(array_spacing<&ArrayDef::Rect::dy>("ady", "Row spacing")),

    read_by(plain<Hatch>("hs", "Pattern scale", Factor, positive, [](auto& g) -> auto& { return g.scale; }),
        pattern_scale),
    plain<Hatch>("ha", "Pattern angle", Angle, number, [](auto& g) -> auto& { return g.angle; }),
    plain<Hatch>("ht", "Transparency", Factor, percent, [](auto& g) -> auto& { return g.transp; }),
    reads<Hatch>("harea", "Area", Area, [](const Hatch& g) -> Maybe { return hatch::net_area(g.loops); }),

    reads<Solid>("sarea", "Area", Area, [](const Solid& g) -> Maybe { return geom::solid_area(g); }),
    area<Wipeout>("sarea"),

    area<Donut>("ring_area"),
    reads<Donut>("ring_per", "Total boundary", Length, [](const Donut& g) { return length_of(g); }),
    plain<Donut>("cx", "Center X", Length, number, [](auto& g) -> auto& { return g.c.x; }),
    plain<Donut>("cy", "Center Y", Length, number, [](auto& g) -> auto& { return g.c.y; }),
    derived<Donut>("di", "Inside diameter", Length, inside_diameter,
        [](const Donut& g) -> Maybe { return 2 * g.ri; }, [](Donut& g, double v) { g.ri = v / 2; }),
    derived<Donut>("do", "Outside diameter", Length, outside_diameter,
        [](const Donut& g) -> Maybe { return 2 * g.ro; }, [](Donut& g, double v) { g.ro = v / 2; }),

    chosen(plain<Leader>("h", "Text height", Length, positive, [](auto& g) -> auto& { return g.h; })),

    of_dim<has_first>("dax", "First point X", Length, number, [](auto& g) -> auto& { return g.a.x; }),
    of_dim<has_first>("day", "First point Y", Length, number, [](auto& g) -> auto& { return g.a.y; }),
    of_dim<is_linear>("dbx", "Second point X", Length, number, [](auto& g) -> auto& { return g.b.x; }),
    of_dim<is_linear>("dby", "Second point Y", Length, number, [](auto& g) -> auto& { return g.b.y; }),
    of_dim<has_center>("dcx", "Center X", Length, number, [](auto& g) -> auto& { return g.c.x; }),
    of_dim<has_center>("dcy", "Center Y", Length, number, [](auto& g) -> auto& { return g.c.y; }),
    of_dim<is_radius>("dr", "Measured radius", Length, positive, [](auto& g) -> auto& { return g.r; }),
    derived<Dim>("diam", "Diameter", Length, positive,
        [](const Dim& g) -> Maybe { if (g.kind != DimKind::Diameter) return {}; return 2 * g.r; },
        [](Dim& g, double v) { g.r = v / 2; }),
    of_dim<is_angular>("dr", "Dimension arc radius", Length, positive, [](auto& g) -> auto& { return g.r; }),
    angle_of_dim<&Dim::a1>("da1", "Start angle"),
    angle_of_dim<&Dim::a2>("da2", "End angle"),
    of_angle<true>("darc", "Arc length", Length, [](const Dim& g) {
        // The length is the angle in radians times the radius. The radius of the measured arc,
        // `ar`, is used if it is set; otherwise `r`, the radius of the dimension arc, takes its
        // place. A quarter turn with `ar` = 10 and `r` = 12 gives about 15.71, not 18.85.
        return sweep_between(g.a1, g.a2) * (g.ar > 0 ? g.ar : g.r);
    }),
    of_angle<false>("dangle", "Angle", Angle,
        [](const Dim& g) { return sweep_between(g.a1, g.a2); }),
    of_dim<is_linear>("dlx", "Dimension line X", Length, number, [](auto& g) -> auto& { return g.loc.x; }),
    of_dim<is_linear>("dly", "Dimension line Y", Length, number, [](auto& g) -> auto& { return g.loc.y; }),
    of_dim<is_round>("dlx", "Text position X", Length, number, [](auto& g) -> auto& { return g.loc.x; }),
    of_dim<is_round>("dly", "Text position Y", Length, number, [](auto& g) -> auto& { return g.loc.y; }),
    of_dim<is_ordinate>("dlx", "Leader end X", Length, number, [](auto& g) -> auto& { return g.loc.x; }),
    of_dim<is_ordinate>("dly", "Leader end Y", Length, number, [](auto& g) -> auto& { return g.loc.y; }),
    chosen(height_of_dim()),

    plain<Table>("px", "Position X", Length, number, [](auto& g) -> auto& { return g.p.x; }),
    plain<Table>("py", "Position Y", Length, number, [](auto& g) -> auto& { return g.p.y; }),
    chosen(derived<Table>("th", "Text height", Length, positive, [](const Table& g) -> Maybe { return g.th; },
        [](Table& g, double v) { g.th = v; table::make_room_for_letters(g); })),
    plain<Table>("ts", "Scale", Factor, positive, [](auto& g) -> auto& { return g.s; }),
};
// clang-format on

}  // namespace

// A key does not identify a row on its own: "cx" occurs for circles, arcs, ellipses and donuts,
// and "dr" twice for dimensions. The type, and for dimensions also the kind, decides which row
// applies.
std::span<const Property> geometry() { return table; }

// The special cases come first, and each returns at once. An entity that matches none of them,
// such as a whole ellipse, gets its general display name at the end.
std::string_view type_name(const Entity& entity) {
    if (const Ellipse* ellipse = entity.as<Ellipse>(); ellipse && is_part(*ellipse))
        return "Elliptical arc";
    if (const Insert* insert = entity.as<Insert>()) {
        constexpr std::string_view arrays[]{"Rectangular Array", "Polar Array", "Path Array"};
        // The index of the alternative in `k` selects the name, so the names must stay in the
        // order of the alternatives. A new kind of array needs a name here too, or the index would
        // go past the end.
        return insert->arr ? arrays[insert->arr->k.index()] : "Block reference";
    }
    if (const Dim* dim = entity.dim()) {
        // These names must follow the order of the values of `DimKind`, because the value is used
        // directly as an index below.
        constexpr std::string_view kinds[]{"Dimension (Horizontal)", "Dimension (Vertical)",
                                           "Dimension (Aligned)",    "Dimension (Radius)",
                                           "Dimension (Diameter)",   "Dimension (Angular)",
                                           "Dimension (Ordinate)"};
        // This must be tested before the list is used: a dimension with a projection is called
        // rotated whatever its `kind` says. The arc length test comes before the list for a
        // similar reason, as the list would call such a dimension angular.
        if (dim->projection) return "Dimension (Rotated)";
        if (dim->kind == DimKind::Angular && dim->arclen) return "Dimension (Arc Length)";
        return kinds[static_cast<std::size_t>(dim->kind)];
    }
    if (entity.as<Other>()) return "Object";
    return entity.display_name();
}

}  // namespace quv::properties
