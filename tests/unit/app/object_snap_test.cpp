/*
 * Asks `object_snap` for the best snap point near a pointer among hand-made objects, and compares
 * the kind and the place with points worked out by geometry. `object` and `construction_line` make
 * the entities, `among` hands them over, and `at` builds the question, with an aperture of 1
 * against which the distances in the tables are to be read. Some tests switch on a single kind, so
 * that the geometry alone decides. Others let several kinds compete and check which one wins. One
 * test also sets `chosen`, which lets a snap lie farther from the pointer than the aperture.
 */
#include "app/pointer/object_snap.h"

#include <gtest/gtest.h>

namespace quv {
namespace {

using enum SnapKind;

// Everything except the geometry keeps its default, so the tests that use this depend on the shape
// alone.
Entity object(Geom geom) {
    Entity entity;
    entity.geom = std::move(geom);
    return entity;
}
// Without `ray` the line is endless both ways, and `a` and `b` only give its place and direction.
// With `ray` it begins at `a` and runs through `b`. The flag is written in both cases, even when
// it is false.
Entity construction_line(P a, P b, bool ray) {
    Entity entity = object(Line{a, b});
    entity.props.set_flag("constructionRay", ray);
    return entity;
}

/// Visits all objects, including those far away. So `object_snap` itself has to find out which ones
/// are near.
ObjectsAround among(const std::vector<Entity>& objects) {
    // The returned function refers to `objects` and does not copy them, so the list must outlive
    // it. A temporary list as in `among({cover, wire})` works because `object_snap` runs within
    // the same full expression.
    return [&](P, const BBox&, Sought, const VisitObject& visit) {
        for (const Entity& entity : objects) visit(entity);
    };
}

// `chosen` keeps its default here, which the tests treat as a mode that is always on. The visible
// area reaches 100 to each side of the origin, and the pointers of the tests lie within it.
SnapQuestion at(P pointer, SnapModes modes, std::optional<P> base = {}) {
    return {.pointer = pointer,
            .aperture = 1,
            .modes = modes,
            .base = base,
            .visible = {{-100, -100}, {100, 100}}};
}
// A mask with a single bit keeps other kinds from winning, so a case fails if its own kind finds
// nothing.
SnapQuestion at(P pointer, SnapKind kind, std::optional<P> base = {}) {
    return at(pointer, mode_bit(kind), base);
}

TEST(ObjectSnap, FindsThePointsOfEveryKind) {
    // `quarter` runs from (5, 0) to (0, 5). The bulge of 1 makes the first segment of `half_disc`
    // a half circle of radius 2 about the origin, and the closing segment is its straight side.
    // `half_ellipse` has its long axis turned upright: it starts at (0, 6), passes (-2, 0) and
    // ends at (0, -6), so (2, 0) is not on it.
    const Geom line = Line{{0, 0}, {10, 0}}, circle = Circle{{0, 0}, 5};
    const Geom quarter = Arc{{0, 0}, 5, 0, pi / 2};
    const Geom square = Pline{{{0, 0}, {4, 0}, {4, 4}, {0, 4}}, {}, true};
    const Geom half_disc = Pline{{{-2, 0}, {2, 0}}, {1.0}, true};  // the round side is below
    const Geom half_ellipse = Ellipse{{0, 0}, 6, 2, pi / 2, 0.0, pi};
    Dim dim;
    dim.a = {1, 1};
    dim.b = {9, 1};
    const double root = std::sqrt(0.5);

    // An empty `found` means that no snap may be returned. `base` is the point from which the user
    // draws, and matters to Parallel, Perpendicular and Tangent. From the base (25/3, 0) a tangent
    // touches the circle of radius 5 at x = 25 / (25/3) = 3, hence at (3, 4). The centroid of a
    // half disc of radius 2 lies 4 * 2 / (3 * pi) from its straight side, which gives -8 / (3 *
    // pi).
    const struct {
        std::string_view name;
        Geom geom;
        SnapKind kind;
        P pointer;
        std::optional<P> found;
        std::optional<P> base = {};
    } cases[] = {
        {"line end", line, Endpoint, {10.3, 0.2}, {{10, 0}}},
        {"line middle", line, Midpoint, {5.3, 0.2}, {{5, 0}}},
        {"nearest on a line", line, Nearest, {3, 0.5}, {{3, 0}}},
        {"too far", line, Nearest, {3, 1.5}, {}},
        {"beyond the end", line, Extension, {14, 0.5}, {{14, 0}}},
        {"no extension within", line, Extension, {4, 0.5}, {}},
        {"beside the line through the base", line, Parallel, {7, 3.4}, {{7, 3}}, {{2, 3}}},
        {"no parallel without a base", line, Parallel, {7, 3.4}, {}},
        {"foot of the base", line, Perpendicular, {3.4, 0.3}, {{3, 0}}, {{3, 7}}},
        {"foot beside the line", line, Perpendicular, {10, 0}, {}, {{11, 7}}},
        {"circle centre", circle, Center, {0.3, 0.3}, {{0, 0}}},
        {"circle quadrant", circle, Quadrant, {0.3, 5.3}, {{0, 5}}},
        {"nearest on a circle", circle, Nearest, {5.5, 0}, {{5, 0}}},
        {"tangent", circle, Tangent, {3, 4}, {{3, 4}}, {{25 / 3.0, 0}}},
        {"no tangent from inside", circle, Tangent, {3, 4}, {}, {{1, 0}}},
        {"perpendicular to a circle", circle, Perpendicular, {-5, 0.2}, {{-5, 0}}, {{2, 0}}},
        {"arc end", quarter, Endpoint, {0.2, 5.2}, {{0, 5}}},
        {"arc middle", quarter, Midpoint, {3.5, 3.5}, {{5 * root, 5 * root}}},
        {"quadrant beside the arc", quarter, Quadrant, {-5, 0}, {}},
        {"nearest beside the arc", quarter, Nearest, {-5, 0}, {}},
        {"centre of an arc that is far away",
         Arc{{0, 0}, 50, 0.1, 0.2},
         Center,
         {0.1, 0},
         {{0, 0}}},
        {"closing segment", square, Midpoint, {0.2, 2.2}, {{0, 2}}},
        {"middle of a square", square, GeometricCenter, {2.2, 2.2}, {{2, 2}}},
        {"middle of a half disc", half_disc, GeometricCenter, {0, -0.5}, {{0, -8 / (3 * pi)}}},
        {"centre of an arc segment", half_disc, Center, {0.2, 0.2}, {{0, 0}}},
        {"single vertex", Pline{{{3, 3}}, {}, false}, Endpoint, {3.2, 3}, {{3, 3}}},
        {"ellipse quadrant", half_ellipse, Quadrant, {-2.2, 0}, {{-2, 0}}},
        {"ellipse quadrant beside the arc", half_ellipse, Quadrant, {2, 0}, {}},
        {"elliptical arc end", half_ellipse, Endpoint, {0, 6.3}, {{0, 6}}},
        {"text", Text{{1, 2}}, Insertion, {1.3, 2}, {{1, 2}}},
        {"block reference", Insert{.p = {1, 2}}, Insertion, {1.3, 2}, {{1, 2}}},
        {"point", Point{{1, 2}}, Node, {1.3, 2}, {{1, 2}}},
        {"dimension", Shared<Dim>(dim), Node, {9.3, 1}, {{9, 1}}},
        {"donut", Donut{{1, 2}, 1, 3}, Center, {1.3, 2}, {{1, 2}}},
        {"leader", Leader{{{0, 0}, {4, 4}}}, Midpoint, {2.2, 2}, {{2, 2}}},
        {"solid, corners in rows",
         Solid{{{0, 0}, {4, 0}, {0, 4}, {4, 4}}},
         Midpoint,
         {4, 2},
         {{4, 2}}},
    };
    for (const auto& c : cases) {
        const auto snap = object_snap(at(c.pointer, c.kind, c.base), among({object(c.geom)}));
        // This has to be an ASSERT: it leaves the test on a mismatch, so `*c.found` below is read
        // only if it holds a point.
        ASSERT_EQ(snap.has_value(), c.found.has_value()) << c.name;
        if (!snap) continue;
        EXPECT_EQ(snap->kind, c.kind) << c.name;
        EXPECT_LT(distance(snap->at, *c.found), 1e-9) << c.name;
    }
}

TEST(ObjectSnap, ComparesKindsByOneScoreWhateverTheOrder) {
    // Extension is on as well. In the first part the pointer lies exactly on the extension of the
    // first line, at distance 0, and still an endpoint or a midpoint has to win.
    constexpr SnapModes modes = mode_bit(Endpoint) | mode_bit(Midpoint) | mode_bit(Nearest) |
                                mode_bit(Quadrant) | mode_bit(Extension);
    // The pointer is 0.4 away from a midpoint, and `to_end` away from an endpoint.
    for (const auto& [to_end, wins] : {std::pair(0.55, Endpoint), std::pair(0.65, Midpoint)}) {
        // Both lines stay within the aperture of the pointer at (0, 0). The endpoint wins at 0.55
        // although the midpoint is nearer, but loses at 0.65. So a kind has an advantage of
        // limited size, not a fixed rank.
        std::vector<Entity> objects{object(Line{{to_end, 0}, {50, 0}}),
                                    object(Line{{-0.4, -30}, {-0.4, 30}})};
        // The second round has the two lines swapped, to show that the winner does not depend on
        // which object is visited first.
        for (int order = 0; order < 2; ++order) {
            const auto snap = object_snap(at({0, 0}, modes), among(objects));
            ASSERT_TRUE(snap);
            EXPECT_EQ(snap->kind, wins) << to_end;
            std::swap(objects[0], objects[1]);
        }
    }
    // A quadrant wins over the nearest point on the circle, and an endpoint over the nearest point
    // on the line. But they must be close to the pointer.
    const std::vector<Entity> circle{object(Circle{{0, 0}, 5})};
    // Here the quadrant and the nearest point are the same point, so the kind decides.
    EXPECT_EQ(object_snap(at({5, 0}, modes), among(circle))->kind, Quadrant);
    // The quadrant is 0.8 away, within the aperture, but the circle itself passes only about 0.06
    // from the pointer.
    EXPECT_EQ(object_snap(at({5, 0.8}, modes), among(circle))->kind, Nearest);
    const std::vector<Entity> line{object(Line{{0, 0}, {5, 0}})};
    // The end is 0.6 away and is also the nearest point of the line. The extension runs right
    // through the pointer and loses.
    EXPECT_EQ(object_snap(at({5.6, 0}, modes), among(line))->kind, Endpoint);
}

TEST(ObjectSnap, FindsCrossings) {
    // Each pointer is tested among all five objects. The circles have their centres 4 apart, so
    // they cross at x = 2 and y = ±sqrt(9 - 4). The endless line x = 0.5 meets the first circle at
    // y = ±sqrt(9 - 0.25). The ray starts at (-1, 1) and goes up. If it went down as well, it
    // would cross the first line at (-1, 0), within the aperture of the last pointer.
    const std::vector<Entity> objects{
        object(Line{{-5, 0}, {5, 0}}), object(Circle{{0, 0}, 3}), object(Circle{{4, 0}, 3}),
        construction_line({0.5, 0}, {0.5, 1}, false), construction_line({-1, 1}, {-1, 2}, true)};
    const double root = std::sqrt(5.0);
    const struct {
        P pointer;
        std::optional<P> found;
    } cases[] = {
        {{3.3, 0.2}, {{3, 0}}},     // a line crosses a circle
        {{2.1, 2.1}, {{2, root}}},  // two circles cross
        {{0.7, 0.1}, {{0.5, 0}}},   // an endless line crosses far from the points that define it
        {{0.7, -2.7}, {{0.5, -std::sqrt(8.75)}}},
        {{-1, 0.2}, {}},  // the ray begins above this point
    };
    for (const auto& c : cases) {
        const auto snap = object_snap(at(c.pointer, Intersection), among(objects));
        ASSERT_EQ(snap.has_value(), c.found.has_value()) << c.pointer.x;
        if (!snap) continue;
        EXPECT_LT(distance(snap->at, *c.found), 1e-9) << c.pointer.x;
    }
    // The same crossing is found under the other kind, and the snap names the kind that was asked
    // for.
    EXPECT_EQ(object_snap(at({3.3, 0.2}, ApparentIntersection), among(objects))->kind,
              ApparentIntersection);
}

TEST(ObjectSnap, AChosenModeAlsoFindsWhatLiesFartherAlongTheCurve) {
    // With its width of 6 this polyline covers y = 77 to 83. A pointer at 82.5 is therefore on it,
    // though 2.5 from the centre line, and the foot is expected on the centre line at y = 80.
    Entity wide = object(Pline{{{0, 80}, {30, 80}}});
    wide.props.set_number("constantWidth", 6);
    const std::vector<Entity> objects{
        wide,
        object(Text{{70, 70}}),
        object(Donut{{90, 0}, 4, 6}),
        object(Line{{0, 0}, {30, 0}}),
        object(Line{{20, -9}, {20, 50}}),
        object(Line{{0, 30}, {30, 36}}),
        object(Circle{{-20, 0}, 8}),
        object(Pline{{{50, 0}, {60, 0}, {60, 10}, {50, 10}}, {}, true}),
        construction_line({0, -50}, {1, -50}, true)};
    // The pointer has to be on an object, while the point found may be far along it. For the foot
    // on the sloping line, the base (12, 0) projects onto the direction (5, 1) from (0, 30) with
    // the factor 30/26, which gives (5 + 10/13, 31 + 2/13). That pointer also lies on the upright
    // through the base, and the foot wins.
    const struct {
        std::string_view name;
        SnapKind kind;
        P pointer;
        std::optional<P> found;
        std::optional<P> base = {};
    } cases[] = {
        {"foot", Perpendicular, {12, 0.5}, {{5, 0}}, {{5, 9}}},
        {"foot beyond the end", Perpendicular, {12, 0.5}, {}, {{35, 9}}},
        {"foot on a ray", Perpendicular, {40, -50}, {{5, -50}}, {{5, 9}}},
        {"nothing under the pointer", Perpendicular, {12, 5}, {}, {{5, 9}}},
        {"nearer end", Endpoint, {10, 0.5}, {{0, 0}}},
        {"middle", Midpoint, {10, 0.5}, {{15, 0}}},
        {"crossing", Intersection, {10, 0.5}, {{20, 0}}},
        {"no crossing", Intersection, {-12, 0}, {}},
        {"centre", Center, {-12, 0.5}, {{-20, 0}}},
        {"quadrant", Quadrant, {-20 + 7, 4}, {{-12, 0}}},
        {"tangent", Tangent, {-12, 0}, {{-20, 8}}, {{-50, 8}}},
        {"middle of an area", GeometricCenter, {57, 0}, {{55, 5}}},
        {"foot on a wide polyline", Perpendicular, {12, 82.5}, {{5, 80}}, {{5, 95}}},
        {"text", Insertion, {76, 70.5}, {{70, 70}}},
        {"centre of a ring", Center, {95, 0}, {{90, 0}}},

        // If the base point lies on a line, the perpendicular begins at the base point.
        {"up from a line", Perpendicular, {5.5, 9}, {{5, 9}}, {{5, 0}}},
        {"up from its end", Perpendicular, {0.5, 9}, {{0, 9}}, {{0, 0}}},
        {"too far beside", Perpendicular, {6.5, 9}, {}, {{5, 0}}},
        {"along the line itself", Perpendicular, {12, 0.5}, {}, {{5, 0}}},
        {"foot on another line",
         Perpendicular,
         {12, 32.2},
         {{5.0 + 10 / 13.0, 31 + 2 / 13.0}},
         {{12, 0}}},
        {"not up from an arc", Perpendicular, {-12, 20}, {}, {{-12, 0}}},
    };
    for (const auto& c : cases) {
        SnapQuestion question = at(c.pointer, c.kind, c.base);
        question.chosen = true;
        const auto snap = object_snap(question, among(objects));
        ASSERT_EQ(snap.has_value(), c.found.has_value()) << c.name;
        if (snap) EXPECT_LT(distance(snap->at, *c.found), 1e-9) << c.name;
        // A snap mode that is always on finds only points near the pointer. A mode that the user
        // chooses for a single point also finds points further away.
        const auto running = object_snap(at(c.pointer, c.kind, c.base), among(objects));
        if (running) EXPECT_LE(distance(running->at, c.pointer), 1) << c.name;
    }
}

TEST(ObjectSnap, PrefersWhatOneSeesToCoversAndChords) {
    constexpr SnapModes modes = 127;  // the modes that are on when the program starts
    // The shift by 0.3 of a step keeps corners off the angle 0. With radius 5 and 352 corners a
    // step is about 0.09 long, so the corner next to (5, 0) is about 0.03 away from it, and a
    // pointer near the outline has some corner closer than the quadrant.
    const auto around = [](double radius, int count) {
        return Points::build(count, [=](auto i) {
            return at_angle(2 * pi * (static_cast<double>(i) + 0.3) / count) * radius;
        });
    };
    const Entity lamp = object(Circle{{0, 0}, 5}), cover = object(Wipeout{around(5, 352)});
    // At x = 0.2 the circle has a height of about 4.996, so the crossing with the cover lies some
    // 0.004 below the end of the wire and slightly nearer to the pointer at (0.1, 4.9).
    const Entity wire = object(Line{{0.2, 5}, {0.2, 40}});
    for (const P pointer : {P{4.9, 0.4}, P{5, -0.7}, P{5.2, 0.1}}) {
        const auto snap = object_snap(at(pointer, modes), among({cover, lamp, wire}));
        ASSERT_TRUE(snap);
        EXPECT_EQ(snap->kind, Quadrant);
        EXPECT_LT(distance(snap->at, {5, 0}), 1e-9);
    }
    // The outline of the wipeout crosses the wire close to the end of the wire. The end of the wire
    // wins.
    EXPECT_EQ(object_snap(at({0.1, 4.9}, modes), among({cover, wire}))->at, (P{0.2, 5}));
    // The corners of a cover still count if nothing else is there. They just come after what other
    // objects offer.
    EXPECT_EQ(object_snap(at({4.9, 0.4}, modes), among({cover}))->kind, Endpoint);

    // The midpoint of a line lies beside an outline with 352 corners. The midpoint wins.
    const Entity beam = object(Line{{5.6, -20}, {5.6, 20}});
    const Entity outline = object(Pline{around(5, 352), {}, true});
    // The midpoint is 0.6 away while a corner is about 0.03 away, so distance alone would choose
    // the corner.
    EXPECT_EQ(object_snap(at({5, 0}, modes), among({outline, beam}))->kind, Midpoint);
    const Entity bent = object(Pline{{{5, -8}, {5.1, 0}, {5, 8}}, {}, false});
    // A polyline with few corners keeps the full weight of its corners: (5.1, 0) is 0.2 away and
    // beats the midpoint at 0.3.
    EXPECT_EQ(object_snap(at({5.3, 0}, modes), among({bent, beam}))->kind, Endpoint);
}

}  // namespace
}  // namespace quv
