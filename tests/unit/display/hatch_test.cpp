/*
 * Checks how the loops of a hatch turn into strokes, plain triangles and shaded triangles. The
 * drawing tests build a `Hatch`, send it through `tessellate_hatch` into a `Drawn` sink, and
 * compare the collected lengths, areas and colours with numbers worked out by hand. Other tests
 * call the geometry helpers, the pattern table and the gradient field directly. A drawing starts
 * with an empty sink, so no strokes carry over from one to the next. One test changes the free
 * memory that the platform reports and has to set it back before it ends.
 */
#include <gtest/gtest.h>

#include <map>
#include <set>

#include "display/hatch/hatch.h"
#include "model/geometry/geom.h"
#include "platform/memory.h"

using namespace quv;
using namespace quv::hatch;

namespace {

// An offset that makes coordinates large next to the shapes, which are 10 or 100 units wide.
// Differences between such coordinates lose digits, so the checks placed here also test rounding.
constexpr double far = 500000;
// The top byte is the opacity and the lowest byte is the red channel. The expected words below,
// such as 0x800000ff for a half transparent red, follow this layout.
constexpr ColorWord red = 0xff0000ff;
constexpr double not_a_number = std::numeric_limits<double>::quiet_NaN();

// The corners run counterclockwise and the first one is not repeated, because a `Loop` closes
// itself.
Loop square(double low, double high) {
    return {{low, low}, {high, low}, {high, high}, {low, high}};
}
// The corners lie on the circle, so the polygon is slightly smaller than the disc. With 50000
// corners and a radius of 10 the loss is below 1e-6, which fits the tolerance of 1e-5 where the
// area is compared with 100 * pi.
Loop circle(P center, double r, int corners) {
    Loop loop;
    for (int i = 0; i < corners; ++i) loop.push_back(center + at_angle(2 * pi * i / corners) * r);
    return loop;
}

// Adds sizes without their sign, so triangles of opposite direction do not cancel out. Where
// triangles overlap, the shared part counts twice, and the sum then exceeds the expected area.
double area(std::span<const Triangle> triangles) {
    double total = 0;
    for (const Triangle& t : triangles) total += std::abs(cross(t.b - t.a, t.c - t.a)) / 2;
    return total;
}

/// A sink that collects the lines and triangles of a hatch.
struct Drawn : DisplaySink {
    std::vector<std::pair<P, P>> lines;
    std::vector<Triangle> triangles;
    std::set<ColorWord> line_colors, fill_colors;
    // A later corner with the same x replaces the earlier colour. This is enough for gradients
    // that change only along x, and `begin()` then gives the colour at the left edge.
    std::map<double, ColorWord> shades;  // colours at the corners of triangles, by x coordinate

    void line(P a, P b, ColorWord color) override {
        lines.emplace_back(a, b);
        line_colors.insert(color);
    }
    void mask_triangle(P, P, P) override {}
    void triangle(P a, P b, P c, ColorWord color) override {
        triangles.push_back({a, b, c});
        fill_colors.insert(color);
    }
    // Shaded triangles join the plain ones, so `area` covers both kinds. Their colours go to
    // `shades` and leave `fill_colors` as it was.
    void shaded_triangle(const P (&corners)[3], const ColorWord (&colors)[3]) override {
        triangles.push_back({corners[0], corners[1], corners[2]});
        for (int i = 0; i < 3; ++i) shades[corners[i].x] = colors[i];
    }
    void set_line_style(const LineStyle&) override {}
};

// Draws into a fresh sink and returns it. Note the order: `pixel` comes before `unit` here, but
// after it in `tessellate_hatch`.
Drawn drawn(const Hatch& hatch, double pixel = 0.01, bool transparency = false, double unit = 1) {
    Drawn sink;
    tessellate_hatch(hatch, unit, pixel, red, sink, transparency);
    return sink;
}
// Leaves the type of the hatch at its default. Tests of user, solid or gradient hatches set
// `htype` afterwards.
Hatch patterned(std::vector<Loop> loops, const char* pattern) {
    Hatch hatch;
    hatch.loops = std::move(loops);
    hatch.pattern = pattern;
    return hatch;
}

}  // namespace

// Nesting has to follow from where the loops lie, not from their direction or their order in the
// list. So the outer loop runs clockwise, and in the second case it comes after its island.
TEST(HatchAreas, LoopsNestByHowTheyLie) {
    Loop clockwise = square(0, 100);
    std::reverse(clockwise.begin(), clockwise.end());
    struct Case {
        const char* name;
        std::vector<Loop> loops;
        double net;
        P inside;
    };
    // The net areas alternate with depth: an island in an island gives 10000 - 1600 + 100 = 8500.
    // The island on the boundary is a triangle of (50 * 50 - 20 * 20) / 2 = 1050, which leaves
    // 8950. Loops with no corners, two corners or corners in one line add nothing, and a loop with
    // one coordinate that is not a number is left out as a whole.
    const Case cases[] = {
        {"island", {clockwise, square(20, 60)}, 10000 - 1600, {10, 10}},
        {"island in an island", {square(20, 60), clockwise, square(30, 40)}, 8500, {35, 35}},
        {"island on the boundary", {square(0, 100), {{0, 0}, {50, 20}, {20, 50}}}, 8950, {90, 90}},
        {"side by side", {square(0, 10), square(20, 30)}, 200, {25, 25}},
        {"nothing to fill",
         {square(0, 10), {{1, 1}, {2, 2}}, {{3, 3}, {4, 4}, {5, 5}}, {}},
         100,
         {5, 2}},
        {"broken", {square(0, 10), {{1, 1}, {not_a_number, 2}, {2, 1}}}, 100, {5, 2}},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        EXPECT_DOUBLE_EQ(net_area(c.loops), c.net);
        EXPECT_TRUE(point_in_loops(c.loops, c.inside));
        EXPECT_NEAR(area(triangulate_fill(c.loops)), c.net, 1e-9);
    }
    // A point in several loops belongs to the innermost one: (30, 30) lies in both squares and
    // yields index 1. Outside of the loops there is no index.
    const std::vector<Loop> ring{square(0, 100), square(20, 60)};
    EXPECT_EQ(loop_at_point(ring, {30, 30}), 1u);
    EXPECT_EQ(loop_at_point(ring, {10, 30}), 0u);
    EXPECT_EQ(loop_at_point(ring, {-10, 30}), std::nullopt);
}

TEST(HatchFill, CoversWhatTheEvenOddRuleCallsInside) {
    // The two halves of the bow run in opposite directions, so a signed sum would give 0. The
    // even-odd rule fills both triangles of 25 each, 50 together.
    const Loop bow{{0, 0}, {10, 10}, {10, 0}, {0, 10}};
    const Loop repeated{{0, 0}, {0, 0}, {10, 0}, {10, 0}, {10, 10}, {10, 10}, {0, 10}};
    // The edge goes out to (20, 5) and straight back, so the spike has no width and the area stays
    // 100.
    const Loop spike{{0, 0}, {10, 0}, {10, 5}, {20, 5}, {10, 5}, {10, 10}, {0, 10}};
    // The islands share the corner (far + 3, far + 5), and the first one also touches the left
    // side of the square. Their areas are 3 * 3 / 2 = 4.5 and 3 * 4 / 2 = 6.
    const std::vector<Loop> touching{square(far, far + 10),
                                     {{far, far + 2}, {far + 3, far + 2}, {far + 3, far + 5}},
                                     {{far + 3, far + 5}, {far + 6, far + 5}, {far + 6, far + 9}}};
    struct Case {
        const char* name;
        std::vector<Loop> loops;
        double area;
    };
    // A negative area means that the total is not compared. The star then only has the check that
    // its triangles lie inside, which leaves out its centre, where the line winds around twice.
    const Case cases[] = {{"bow tie", {bow}, 50},
                          {"star", {{{0, 0}, {4, 12}, {8, 0}, {-2, 8}, {10, 8}}}, -1},
                          {"repeated points", {repeated}, 100},
                          {"spike", {spike}, 100},
                          {"touching islands", touching, 100 - 4.5 - 6},
                          {"many corners", {circle({far, far}, 10, 50000)}, 100 * pi}};
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        const auto triangles = triangulate_fill(c.loops);
        if (c.area >= 0) {
            EXPECT_NEAR(area(triangles), c.area, 1e-5);
        }
        // Testing a point against 50000 corners takes time, so at most the first 50 triangles are
        // tested. The area above covers the whole list.
        for (const Triangle& t :
             std::span(triangles).first(std::min<std::size_t>(triangles.size(), 50))) {
            // The centre of an almost flat triangle may lie on an edge, where rounding decides
            // whether it counts as inside.
            if (std::abs(cross(t.b - t.a, t.c - t.a)) < 1e-6) continue;
            EXPECT_TRUE(point_in_loops(c.loops, (t.a + t.b + t.c) * (1.0 / 3)));
        }
    }
}

// Pins the number of line families of some patterns and the rules of the search by name. Upper and
// lower case are the same, but a mere beginning of a name or an added space finds nothing. `SOLID`
// is found although it has no lines.
TEST(HatchPatterns, AreAllThereAndCanBeFound) {
    const std::map<std::string, std::size_t> families{
        {"SOLID", 0}, {"ANSI34", 4},  {"AR-B816C", 4}, {"AR-BRELM", 8}, {"AR-RSHKE", 8},
        {"BOX", 8},   {"BRSTONE", 8}, {"CORK", 4},     {"EARTH", 6},    {"GOST_WOOD", 3},
        {"INSUL", 3}, {"PLASTI", 4},  {"TRIANG", 3},   {"ZIGZAG", 2},   {"ISO15W100", 1}};
    ASSERT_EQ(patterns().size(), 72u);
    for (const auto& [name, count] : families) {
        const Pattern* pattern = find_pattern(name);
        // Stops the test on a null result, because the next line follows the pointer.
        ASSERT_TRUE(pattern) << name;
        EXPECT_EQ(pattern->lines.size(), count) << name;
    }
    EXPECT_EQ(find_pattern("ar-b816c")->name, "AR-B816C");
    EXPECT_FALSE(find_pattern("ANSI3"));
    EXPECT_FALSE(find_pattern("ANSI31 "));
    EXPECT_EQ(find_pattern("AR-CONC")->tile->segments.size(), 33u);
    EXPECT_EQ(find_pattern("AR-CONC")->tile->dots.size(), 40u);
}

// Every pattern must draw several strokes. They must lie inside the outer loop and outside of the
// island.
TEST(HatchPatterns, StayInsideTheirLoops) {
    for (const Pattern& pattern : patterns()) {
        SCOPED_TRACE(pattern.name);
        // The larger area for the names with `AR-` leaves room for several strokes. The pixel
        // grows with the size, 0.01 for 60 and about 0.17 for 1000, so both drawings are 6000
        // pixels wide.
        const double size = pattern.name.starts_with("AR-") ? 1000 : 60;
        const Drawn shown =
            drawn(patterned({square(0, size), square(size / 3, size / 2)}, pattern.name.c_str()),
                  size / 6000);
        EXPECT_GT(shown.lines.size(), 5u);
        // Triangles would mean that the pattern counted as too dense and was replaced by a fill.
        EXPECT_TRUE(shown.triangles.empty());
        for (const auto& [a, b] : shown.lines) {
            const P middle = midpoint(a, b);
            // A stroke cut at a loop ends right on the boundary, so its middle tells on which side
            // it lies. The margin of 0.1 forgives strokes that run along an edge.
            const bool on_island = middle.x > size / 3 + 0.1 && middle.x < size / 2 - 0.1 &&
                                   middle.y > size / 3 + 0.1 && middle.y < size / 2 - 0.1;
            ASSERT_FALSE(on_island);
            ASSERT_TRUE(BBox::around({0, 0}, {size, size}).grown(0.1).contains(middle));
        }
    }
}

TEST(HatchPatterns, AreMeasuredInTheDrawingsUnits) {
    const auto length_drawn = [](const Hatch& hatch, double unit = 1) {
        double total = 0;
        for (const auto& [a, b] : drawn(hatch, 1e-4, false, unit).lines) total += distance(a, b);
        return total;
    };
    // Parallel lines at a distance d in an area A have the total length A / d.
    const std::vector<Loop> loops{square(far, far + 100)};
    // `unit` converts the distance between lines to drawing units: 3.175 / 25.4 = 0.125, which
    // gives 80000 units of line instead of about 3150. An unknown name draws the same length as
    // `ANSI31`. The ISO pattern is expected at 10000 / 5 * 0.8 = 1600, so its lines lie 5 units
    // apart even with 25.4, and a fifth of them is gaps.
    EXPECT_NEAR(length_drawn(patterned(loops, "ANSI31")), 10000 / 3.175, 20);
    EXPECT_NEAR(length_drawn(patterned(loops, "ANSI31"), 25.4), 10000 / 0.125, 20);
    EXPECT_NEAR(length_drawn(patterned(loops, "no such pattern")), 10000 / 3.175, 20);
    EXPECT_NEAR(length_drawn(patterned(loops, "ISO02W100"), 25.4), 2000 * 0.8, 40);

    Hatch user = patterned(loops, "");
    user.htype = HatchType::User;
    // A user hatch takes its distance from `spacing` alone. The scale of 77 must have no effect,
    // the sign of -2 is ignored, and `double_` adds a second set of lines, so the length is twice
    // 10000 / 2.
    user.scale = 77;
    user.spacing = -2;
    user.double_ = true;
    user.angle = pi / 6;
    EXPECT_NEAR(length_drawn(user), 2 * 10000 / 2, 50);
}

TEST(HatchPatterns, TooDenseOnesBecomeATranslucentFill) {
    const Hatch lines = patterned({square(0, 100)}, "ANSI31");
    // The limit lies between these two pixel sizes: 3.175 / 0.6 is about 5.3 pixels between lines,
    // 3.175 / 0.7 only about 4.5.
    EXPECT_TRUE(drawn(lines, 0.6).triangles.empty());
    const Drawn dense = drawn(lines, 0.7);
    EXPECT_TRUE(dense.lines.empty());
    EXPECT_NEAR(area(dense.triangles), 10000, 1e-9);
    // The opacity 0x59 is 89 of 255, about 35 percent. It applies although `transparency` is off,
    // since it stands for the gaps between the lines.
    EXPECT_EQ(dense.fill_colors, std::set<ColorWord>{0x590000ff});
}

// If the tile of a pattern has many dots, it turns into an even bright area when the user zooms
// out, long before the tile itself becomes too small to be seen.
TEST(HatchPatterns, AreTooDenseForAScreenWhenItsPixelsSaySo) {
    struct Case {
        const char* pattern;
        double spacing;  // distance between lines, or side of the tile
        double pixels;   // smallest `spacing` on the screen, in pixels
    };
    // For `AR-SAND` the limit comes from its 75 strokes per tile: at 4 square pixels for each, the
    // tile needs 300 square pixels, a side of about 17.3.
    for (const Case& c : {Case{"ANSI31", 3.175, 5}, {"AR-SAND", 76.2, std::sqrt(4 * 75)}}) {
        SCOPED_TRACE(c.pattern);
        const Hatch hatch = patterned({square(0, 500)}, c.pattern);
        const auto shows_lines = [&](double pixels) {
            Drawn sink;
            sink.coarse = true;
            // Turns a distance in pixels into the size of a pixel. For `ANSI31` at 5.05 pixels,
            // one pixel is 3.175 / 5.05, about 0.63 units, before `pixel_share` is applied.
            tessellate_hatch(hatch, 1, c.spacing / pixels * pixel_share, red, sink, false);
            // Exactly one of the two lists may be empty: a hatch shows either its strokes or the
            // fill, not both and not neither.
            EXPECT_NE(sink.lines.empty(), sink.triangles.empty());
            return !sink.lines.empty();
        };
        EXPECT_FALSE(shows_lines(c.pixels * 0.99));
        EXPECT_TRUE(shows_lines(c.pixels * 1.01));
    }
}

TEST(HatchPatterns, AreCompleteWhereverOneLooks) {
    // The window lies wholly inside the circle and contains the square island, so the strokes cut
    // at the island are compared too.
    const BBox window{{40, 55}, {70, 72}};
    const auto seen = [&](const Drawn& drawn) {
        double total = 0;
        for (const auto& [a, b] : drawn.lines) {
            // Long lines may reach out of the window. Only their part inside the window counts.
            constexpr int steps = 400;
            // Samples the middle of 400 equal pieces and adds a piece's length if its middle is in
            // the window. The result is approximate, hence the relative tolerance of 1e-3 below.
            for (int i = 0; i < steps; ++i) {
                if (window.contains(a + (b - a) * ((i + 0.5) / steps))) {
                    total += distance(a, b) / steps;
                }
            }
        }
        return total;
    };
    for (const char* name : {"ANSI33", "DOTS", "AR-HBONE", "HEX", "GRAVEL", "ESCHER"}) {
        SCOPED_TRACE(name);
        Hatch hatch = patterned({circle({50, 50}, 50, 100), square(60, 65)}, name);
        hatch.scale = std::string_view(name) == "AR-HBONE" ? 0.02 : 0.5;
        hatch.angle = 0.3;
        Drawn whole, part;
        tessellate_hatch(hatch, 1, 0.01, red, whole, false);
        // The window has to be set before drawing. Afterwards `cut` tells that strokes outside of
        // it were left out, so this drawing is incomplete and does not serve for another window.
        part.patterns.window = window;
        tessellate_hatch(hatch, 1, 0.01, red, part, false);
        EXPECT_FALSE(whole.patterns.cut);
        EXPECT_TRUE(part.patterns.cut);
        EXPECT_LT(part.lines.size(), whole.lines.size());
        EXPECT_GT(seen(whole), 1);
        EXPECT_NEAR(seen(part), seen(whole), seen(whole) * 1e-3);
    }
}

TEST(HatchPatterns, GiveWayWhereAnOutputHasTooManyStrokes) {
    // The square is one tile of 76.2 units wide, so the estimate equals the strokes of the tile.
    EXPECT_NEAR(stroke_count(patterned({square(0, 76.2)}, "AR-SAND"), 1), 75, 1e-9);
    // This long strip has more hatch lines than a screen would ever show.
    const Hatch strip = patterned({{{0, 0}, {1e5, 0}, {1e5, 100}, {0, 100}}}, "ANSI31");
    // A pixel of 0 keeps the lines from counting as too dense, so the estimate can be compared
    // with the strokes really drawn.
    EXPECT_NEAR(stroke_count(strip, 1), static_cast<double>(drawn(strip, 0).lines.size()), 2);
    // Three patterns of 3e5 strokes, 9e5 together, still fit, and the limit is infinite. With
    // three of 4e5 the limit falls between 200 and 4e5: the small patterns stay, and the large
    // ones give way together, even though one of them alone would fit.
    EXPECT_TRUE(std::isinf(largest_pattern({3e5, 3e5, 3e5})));
    const double largest = largest_pattern({100, 4e5, 4e5, 4e5, 200});
    EXPECT_GT(largest, 200);
    EXPECT_LT(largest, 4e5) << "those of one size look alike";
}

// Damaged files may contain any number as a scale, an angle or a coordinate. Drawing the hatch must
// still end, with a limited number of strokes.
TEST(HatchPatterns, BearAnyNumber) {
    for (const double bad :
         {0.0, -1.0, 1e-300, 1e300, not_a_number, std::numeric_limits<double>::infinity()}) {
        for (const char* name : {"ANSI33", "DOTS", "GRAVEL"}) {
            SCOPED_TRACE(bad);
            const std::vector<Loop> loops{square(0, 100)};
            // The copies are made before any field is damaged, so `scaled`, `turned` and `moved`
            // have one bad value each. `user` is copied later and has a bad scale as well as a bad
            // spacing.
            Hatch scaled = patterned(loops, name), turned = scaled, moved = scaled;
            scaled.scale = bad;
            turned.angle = bad;
            moved.origin = P{bad, bad};
            Hatch wide = patterned({square(0, 100), {{bad, 0}, {1, 1}, {5, 5}}}, name);
            Hatch user = scaled;
            user.htype = HatchType::User;
            user.spacing = bad;
            for (const Hatch& hatch : {scaled, turned, moved, wide, user}) {
                // With such tiny pixels even very dense lines count as visible, so the number of
                // strokes has to be bounded in another way.
                const Drawn shown = drawn(hatch, 1e-6);
                EXPECT_LE(shown.lines.size(), 900'000u);
            }
        }
    }
}

TEST(HatchPatterns, TakeNoMemoryForACornerFarAway) {
    // Pretends that no memory is left. The hatch must then become a fill instead of collecting
    // strokes up to a corner 3e12 units away.
    platform::pretend_free_memory(0);
    for (const char* name : {"ANSI31", "ANSI37", "BRICK", "DASH", "AR-SAND"}) {
        const platform::MemoryLimit limit;
        const Hatch immense = patterned({{{0, 0}, {100, 0}, {3e12, 2e12}, {0, 100}}}, name);
        EXPECT_NO_THROW(EXPECT_FALSE(drawn(immense).triangles.empty())) << name;
    }
    // Restores the real value for the tests that follow. The loop uses `EXPECT` checks, which do
    // not return early, so this line is reached after a failure too.
    platform::pretend_free_memory({});
}

TEST(HatchFill, TransparencyCountsWhenShown) {
    Hatch solid = patterned({square(0, 10)}, "SOLID");
    solid.htype = HatchType::Solid;
    // 50 percent gives the opacity 0x80, but only if the caller asks for transparency. Otherwise
    // the fill stays opaque.
    solid.transp = 50;
    EXPECT_EQ(drawn(solid).fill_colors, std::set<ColorWord>{0xff0000ff});
    EXPECT_EQ(drawn(solid, 0.01, true).fill_colors, std::set<ColorWord>{0x800000ff});
}

/// A cylinder gradient changes from one colour to another and back. A triangle blends the colours
/// of its corners. So no triangle may cross the line where the colours turn back, even in a coarse
/// drawing.
TEST(HatchFill, NoTriangleOfACylinderCrossesItsCrease) {
    Hatch ring = patterned({square(0, 30), square(11, 17)}, "");
    ring.htype = HatchType::Gradient;
    for (const double angle : {0.0, 20.0, 90.0}) {
        // The angle of a gradient is in degrees, while `Hatch::angle` is in radians.
        ring.grad = {.name = "CYLINDER", .c1 = Color::rgb(0, 0, 0), .angle = angle};
        const GradientField field(ring, red);
        // A pixel of 10 is a third of the side, so hardly any triangles are needed for smooth
        // colours. The split at the crease has to happen anyway.
        const Drawn shown = drawn(ring, 10);
        EXPECT_NEAR(area(shown.triangles), 900 - 36, 1e-6);
        for (const Triangle& t : shown.triangles) {
            const double sides[] = {field.beside_crease(t.a), field.beside_crease(t.b),
                                    field.beside_crease(t.c)};
            const auto [least, most] = std::ranges::minmax(sides);
            // The sign of `beside_crease` tells the side of the crease. A triangle passes if its
            // corners lie on one side, where corners on the crease itself, up to 1e-9, fit both.
            EXPECT_TRUE(least > -1e-9 || most < 1e-9);
        }
    }
}

TEST(HatchFill, GradientsTurnAndMirrorWithTheirObject) {
    const Affine transforms[] = {Affine::move({far, 5}),         Affine::rotate({3, 4}, pi / 2),
                                 Affine::rotate({3, 4}, pi),     Affine::rotate({3, 4}, 0.5),
                                 Affine::mirror({0, 0}, {1, 0}), Affine::mirror({0, 0}, {0, 1}),
                                 Affine::mirror({0, 0}, {1, 1})};
    for (const Gradient& gradient : gradients()) {
        for (const bool centered : {true, false}) {
            for (const Affine& transform : transforms) {
                using Form = Gradient::Form;
                const bool is_bowl =
                    gradient.form == Form::Hemispherical || gradient.form == Form::Curved;
                // These gradients lean to one side if they are not centred. So a mirrored gradient
                // looks different.
                if (is_bowl && !centered && transform.mirrors()) continue;
                Hatch hatch;
                // The sides differ in length, so a gradient that took its size from the wrong
                // direction after a turn would show other colours.
                hatch.loops = {{{0, 0}, {10, 0}, {10, 6}, {0, 6}}};
                hatch.htype = HatchType::Gradient;
                hatch.grad.name = gradient.name;
                hatch.grad.angle = 30;
                hatch.grad.centered = centered;
                Geom geom = Shared(hatch);
                geom::transform_geom(geom, transform);
                const GradientField before(hatch, red), after(*std::get<Shared<Hatch>>(geom), red);
                // Compares the colour at a point with the colour at the moved point. Only the
                // three colour bytes are compared, and a difference of 1 is allowed for rounding.
                for (const P p : {P{1, 1}, P{9, 1}, P{9, 5}, P{1, 5}, P{5, 2}}) {
                    for (const int channel : {0, 8, 16}) {
                        const int was = before.color_at(p) >> channel & 0xff;
                        const int is = after.color_at(transform(p)) >> channel & 0xff;
                        EXPECT_NEAR(was, is, 1) << gradient.name << (centered ? "" : ", aside");
                    }
                }
            }
        }
    }
}

TEST(HatchFill, GradientsRunFromOneColorToTheOther) {
    struct Case {
        const char* name;
        Grad grad;
        ColorWord left, middle, right;
    };
    const Color black = Color::rgb(0, 0, 0), white = Color::rgb(255, 255, 255);
    // An unknown name falls back to the linear gradient. With one colour, the hatch's own red is
    // the start and `tint` sets the end: 1 gives white, 0.5 the same red again. The cylinder
    // starts and ends with `c1` and reaches `c2` in the middle. It needs an angle of 90 to run
    // along x, as the linear gradient does at 0.
    const Case cases[] = {
        {"linear",
         {.name = "LINEAR", .c1 = black, .c2 = white},
         0xff000000,
         0xff808080,
         0xffffffff},
        {"unknown",
         {.name = "spherical", .c1 = black, .c2 = white},
         0xff000000,
         0xff808080,
         0xffffffff},
        {"one colour, to white", {.one = true, .tint = 1}, 0xff0000ff, 0xff8080ff, 0xffffffff},
        {"one colour, flat", {.one = true, .tint = 0.5}, 0xff0000ff, 0xff0000ff, 0xff0000ff},
        {"cylinder",
         {.name = "CYLINDER", .c1 = black, .c2 = white, .angle = 90},
         0xff000000,
         0xffffffff,
         0xff000000},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        Hatch hatch = patterned({square(far, far + 10)}, "");
        hatch.htype = HatchType::Gradient;
        hatch.grad = c.grad;
        const GradientField field(hatch, red);
        EXPECT_EQ(field.color_at({far, far + 5}), c.left);
        EXPECT_EQ(field.color_at({far + 5, far + 5}), c.middle);
        EXPECT_EQ(field.color_at({far + 10, far + 5}), c.right);
        const Drawn shown = drawn(hatch);
        EXPECT_NEAR(area(shown.triangles), 100, 1e-6);
        EXPECT_EQ(shown.shades.begin()->second, c.left);
    }
}
