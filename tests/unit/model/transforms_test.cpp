/*
 * Checks what moving, turning, scaling and mirroring do to each kind of geometry and to an
 * object's properties. An Affine is applied through transform_geom or transform_entity, and the
 * result is compared either with known numbers or with points that were transformed directly. The
 * second way also covers skewed shapes and block references, where the new parameters are hard to
 * state but the points are not. Mirrors need special care, because they reverse the direction of
 * rotation.
 */
#include <gtest/gtest.h>

#include "model/geometry/geom.h"

using namespace quv;

namespace {

// The centre is far from the origin, so the offsets of the matrix are large and rounding shows.
const Affine turn_30 = Affine::rotate({500000, 500000}, pi / 6);
const Affine flip_x = Affine::mirror({0, 0}, {0, 1});  // changes the sign of x
const Affine flip_y = Affine::mirror({0, 0}, {1, 0});
// Doubles x and leaves y alone. Circles don't remain circles under it.
const Affine wide = {2, 0, 0, 1, 0, 0};

// For transforms that keep the kind of geometry: std::get throws if, for example, a circle has
// become an ellipse. The argument is a copy, so the caller's object stays as it was.
template <class Kind>
Kind moved(Kind kind, const Affine& transform) {
    Geom geom = kind;
    geom::transform_geom(geom, transform);
    return std::get<Kind>(geom);
}

void expect_near(P a, P b, double tolerance = 1e-9) {
    EXPECT_NEAR(a.x, b.x, tolerance);
    EXPECT_NEAR(a.y, b.y, tolerance);
}

}  // namespace

TEST(Transforms, ATurnKeepsLengthsToTheLastBit) {
    // Sine and cosine are rounded, so the length computed from them is often off by a last bit.
    // Without a correction, a circle's radius would change a little with each turn; hence the
    // comparisons without a tolerance.
    for (int degrees = 1; degrees < 360; ++degrees) {
        const Affine turn = Affine::rotate({500000, 250000}, degrees * pi / 180);
        EXPECT_EQ(geom::length_factor(turn), 1) << degrees;
        EXPECT_EQ(moved(Circle{{500001, 250000}, 0.1}, turn).r, 0.1) << degrees;
    }
    EXPECT_EQ(geom::length_factor(Affine::scale({}, 3)), 3);
}

TEST(Transforms, CompositionAppliesTheInnerOneFirst) {
    const P p{12, -5};
    // A turn and an uneven scale give different results in different orders, so a swapped product
    // would be noticed.
    expect_near((turn_30 * wide)(p), turn_30(wide(p)));
    expect_near((wide * turn_30)(p), wide(turn_30(p)));
}

TEST(Transforms, ArcsGoOnRunningCounterClockwise) {
    struct Case {
        const char* name;
        Affine transform;
        double a1, a2;
    };
    // Mirroring about x turns the angle w into -w, and mirroring about y turns it into pi - w. The
    // images of 0 and pi / 2 then have to change places, so that the arc still runs
    // counterclockwise from a1 to a2: about y, they are pi and pi / 2, stored as pi / 2 and pi.
    const Case cases[] = {{"move", Affine::move({5, 5}), 0, pi / 2},
                          {"quarter turn", Affine::rotate({}, pi / 2), pi / 2, pi},
                          {"about x", flip_y, -pi / 2, 0},
                          {"about y", flip_x, pi / 2, pi}};
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        const Arc arc = moved(Arc{{1, 2}, 3, 0, pi / 2}, c.transform);
        EXPECT_NEAR(arc.a1, c.a1, 1e-12);
        EXPECT_NEAR(arc.a2, c.a2, 1e-12);
        EXPECT_EQ(arc.r, 3);
        expect_near(arc.c, c.transform({1, 2}));
    }
}

TEST(Transforms, UnevenScalesTurnRoundThingsIntoEllipses) {
    Geom circle = Circle{{1, 1}, 5};
    geom::transform_geom(circle, wide);
    const auto& whole = std::get<Ellipse>(circle);
    expect_near(whole.c, {2, 1});
    // The radius of 5 is doubled along x only, and the centre moves from x = 1 to x = 2.
    EXPECT_DOUBLE_EQ(whole.rx, 10);
    EXPECT_DOUBLE_EQ(whole.ry, 5);
    EXPECT_EQ(whole.rot, 0);
    EXPECT_TRUE(whole.full());

    Geom arc = Arc{{}, 5, 0, pi / 2};
    geom::transform_geom(arc, wide);
    const auto& quarter = std::get<Ellipse>(arc);
    // A full ellipse has no angles, so this must hold before they are read.
    ASSERT_FALSE(quarter.full());
    EXPECT_NEAR(*quarter.a1, 0, 1e-12);
    EXPECT_NEAR(*quarter.a2, pi / 2, 1e-12);
}

// The points of a transformed elliptical arc must be the transformed points of the original arc, in
// the same order. If the transform mirrors, the order is reversed.
TEST(Transforms, EllipticalArcsKeepTheirPoints) {
    const Ellipse arc{{500000, 400000}, 8, 3, 0.4, 0.5, 4.0};
    const Affine shear{1, 0.7, 0, 1, 10, 20};
    const Affine cases[] = {turn_30,        flip_x,
                            shear,          wide * turn_30,
                            flip_y * shear, Affine::scale({500000, 400000}, 0.5) * flip_x};
    for (const Affine& transform : cases) {
        const Ellipse image = moved(arc, transform);
        // The sweep is 4.0 - 0.5 = 3.5. Two steps give three points: start, middle and end.
        const auto before = geom::ellipse_points(arc, 0.5, 3.5, 2);
        const double sweep = sweep_between(*image.a1, *image.a2);
        const auto after = geom::ellipse_points(image, *image.a1, sweep, 2);
        // The image runs counterclockwise again, so after a mirror its first point is the image of
        // the last one. The middle stays the middle, because an affine map keeps even steps of the
        // ellipse's parameter even.
        const bool mirrors = transform.mirrors();
        expect_near(transform(before[0]), after[mirrors ? 2 : 0], 1e-7);
        expect_near(transform(before[2]), after[mirrors ? 0 : 2], 1e-7);
        expect_near(transform(before[1]), after[1], 1e-7);
    }
}

TEST(Transforms, MirrorsTurnBulgesButNotTexts) {
    // The vertices keep their order, but left and right are exchanged, so each bulge changes its
    // sign.
    const Pline pline = moved(Pline{{{0, 0}, {10, 0}}, {1, -0.5}, true}, flip_x);
    EXPECT_EQ(pline.pts, (Points{{0, 0}, {-10, 0}}));
    EXPECT_EQ(pline.bulges, (Numbers{-1, 0.5}));

    // The text must stay readable. Its mirrored direction would be pi - 0.25, which is upside
    // down, so it is turned by half a circle to -0.25 and aligned right, to extend to the same
    // side of its point as the mirror image.
    const Text text = moved(Text{.p = {3, 4}, .rot = 0.25, .s = "north"}, flip_x);
    expect_near(text.p, {-3, 4});
    EXPECT_NEAR(text.rot, -0.25, 1e-12);
    EXPECT_EQ(text.align, TextAlign::Right);
}

// When a block reference is transformed, each point of the block must move as the transform says.
TEST(Transforms, BlockReferencesFollowTheirContents) {
    const P base{1, 1}, inside{4, 7};
    const Insert insert{.name = "door", .p = {500000, 200}, .sx = 2, .sy = 3, .rot = 0.3};
    for (const Affine& transform : {flip_x, flip_y, turn_30, Affine::scale({7, 7}, 2.5),
                                    flip_x * Affine::rotate({3, 3}, 1.1)}) {
        // Places the point with the reference and then transforms it; the next line transforms the
        // reference first. Both ways must lead to the same place. Index 0 is the reference's
        // single item, as it has no array.
        const P before = geom::instance_transforms(insert, base).at(0)(inside);
        const P after = geom::instance_transforms(moved(insert, transform), base).at(0)(inside);
        expect_near(transform(before), after, 1e-8);
    }
    const Insert flipped = moved(Insert{.name = "door"}, flip_x);
    // The mirror goes into the sign of sx. A negative sy with half a turn would look the same, but
    // the rotation is expected to stay 0.
    EXPECT_EQ(flipped.sx, -1);
    EXPECT_NEAR(flipped.rot, 0, 1e-12);
}

TEST(Transforms, ArrayItemsStandWhereTheirPlacementsSay) {
    ArrayDef row;
    row.k = ArrayDef::Rect{.cols = 2, .rows = 1, .dx = 10, .dy = 0};
    const Insert insert{.name = "seat", .p = {100, 0}, .sx = 2, .sy = 2, .arr = Shared(row)};
    const auto items = geom::instance_transforms(insert, {0, 0});
    ASSERT_EQ(items.size(), 2u);
    // The spacing is scaled along with the block: 100 + 2 * 10 for the second item, plus 2 * 1 for
    // the point within it.
    expect_near(items[1]({1, 0}), {122, 0});
}

TEST(Transforms, LinearDimensionsMeasureAlongTheirTurnedDirection) {
    struct Case {
        double degrees;
        DimKind kind;
        std::optional<double> projection;
    };
    // Directions along an axis need no angle, just the matching kind. Others are stored as a
    // projection from 0 to pi, since a measuring direction and its opposite are the same: -30
    // degrees becomes 150.
    const Case cases[] = {{90, DimKind::Vertical, {}},
                          {180, DimKind::Horizontal, {}},
                          {30, DimKind::Horizontal, pi / 6},
                          {-30, DimKind::Horizontal, pi * 5 / 6}};
    for (const Case& c : cases) {
        Geom geom = Shared(Dim{.kind = DimKind::Horizontal, .b = {5, 0}});
        geom::transform_geom(geom, Affine::rotate({}, c.degrees * pi / 180));
        const Dim& dim = *std::get<Shared<Dim>>(geom);
        EXPECT_EQ(dim.kind, c.kind) << c.degrees;
        ASSERT_EQ(dim.projection.has_value(), c.projection.has_value()) << c.degrees;
        EXPECT_NEAR(dim.projection.value_or(0), c.projection.value_or(0), 1e-12);
    }
}

TEST(Transforms, OrdinateDimensionsGoOnMeasuringTheSameAxis) {
    // The leader of `width` points up. After 30 degrees it is still closer to the vertical, so x
    // is measured; after 60 degrees it is closer to the horizontal, so y is measured.
    const struct {
        Affine transform;
        bool y_of_width, y_of_height;  // whether `width` and `height` measure y afterwards
    } cases[] = {{Affine::rotate({}, pi / 2), true, false},
                 {Affine::rotate({}, pi), false, true},
                 {flip_x, false, true},
                 {Affine::mirror({0, 0}, {1, 1}), true, false},
                 {Affine::rotate({}, pi / 6), false, true},  // the leader's direction decides
                 {Affine::rotate({}, pi / 3), true, false}};
    const Dim width{.kind = DimKind::Ordinate, .a = {30, 5}, .b = {30, 5}, .loc = {30, 20}};
    const Dim height{
        .kind = DimKind::Ordinate, .a = {30, 5}, .b = {30, 5}, .loc = {50, 5}, .axis_y = true};
    for (const auto& c : cases) {
        EXPECT_EQ(moved(Shared(width), c.transform)->axis_y, c.y_of_width);
        EXPECT_EQ(moved(Shared(height), c.transform)->axis_y, c.y_of_height);
    }
    // This dimension measures x, although its leader runs along x, as usual for one that measures
    // y. The direction of the leader must not change the measured axis.
    Dim aside = width;
    aside.loc = {50, 6};
    // A quarter turn exchanges the axes, and a mirror about y keeps them, whatever way the leader
    // points.
    EXPECT_TRUE(moved(Shared(aside), Affine::rotate({}, pi / 2))->axis_y);
    EXPECT_FALSE(moved(Shared(aside), flip_x)->axis_y);
}

TEST(Transforms, PropertiesFollow) {
    Entity pline;
    pline.geom = Pline{{{0, 0}, {10, 0}}, {}, false};
    pline.props.set_number("constantWidth", 0.5);
    pline.props.set_flag("assoc", true);
    // Taken before the transforms, to show at the end that they don't reach data which a copy
    // might share.
    const Entity copy = pline;

    geom::transform_entity(pline, Affine::rotate({3, 3}, 0.7));
    // A turn keeps widths, while the scale by 2 below must double them. The flag "assoc" is
    // dropped when the object is transformed.
    EXPECT_EQ(pline.props.number("constantWidth"), 0.5);
    EXPECT_FALSE(pline.props.has("assoc"));
    geom::transform_entity(pline, Affine::scale({}, 2));
    EXPECT_EQ(pline.props.number("constantWidth"), 1.0);

    EXPECT_TRUE(copy.props.has("assoc"));
    EXPECT_EQ(std::get<Pline>(copy.geom).pts[1], (P{10, 0}));
}
