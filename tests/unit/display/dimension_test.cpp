/*
 * Draws dimensions and leaders from small hand-made inputs and compares text, lines, arcs,
 * arrowheads and the place of the number with values worked out beforehand. Some tests look at the
 * result of `tess::dimension_graphics`, others put the dimension through `tess::collect_labels` to
 * see where the letters end up. Where a style matters there, it is set as `current_dim_style` of a
 * `StyleContext`. The two results use different anchors: `text_at` lies at half the height of the
 * first line of text, but a label's `p` lies on its baseline. So a gap of 0.4 letter heights shows
 * up as 0.9 in `text_at`.
 */
#include <gtest/gtest.h>

#include <algorithm>

#include "base/numbers.h"
#include "base/text.h"
#include "display/tess/parts.h"
#include "drawn.h"

namespace quv {
namespace {

Dim measured(DimKind kind, P a, P b, P loc) {
    Dim dim;
    dim.kind = kind;
    dim.a = a;
    dim.b = b;
    dim.loc = loc;
    return dim;
}

TEST(DimensionGraphics, MeasureAlongTheirDirection) {
    const P a{0, 0}, b{30, 40};
    // The points are 30 apart in x and 40 in y. Along a direction of 45 degrees that makes (30 +
    // 40) / √2 = 49.50.
    Dim slanted = measured(DimKind::Horizontal, a, b, {0, 50});
    slanted.projection = pi / 4;
    Dim radius, jogged;
    radius.kind = jogged.kind = DimKind::Radius;
    radius.r = jogged.r = 5;
    radius.loc = jogged.loc = {-9, 0};
    jogged.jog = P{-7, 3};
    Dim diameter = radius;
    diameter.kind = DimKind::Diameter;
    Dim angle;
    angle.kind = DimKind::Angular;
    angle.r = 10;
    angle.a2 = pi / 2;
    angle.l1 = 3;
    // Equal start and end angles mean a full turn, so `around` must read 360° and not 0°. The arc
    // length is measured at the radius `ar`, not at `r`, where the arc is drawn: 100 * pi / 2 =
    // 157.08.
    Dim around = angle, length = angle;
    around.a2 = 0;
    length.arclen = true;
    length.ar = 100;
    Dim height = measured(DimKind::Ordinate, b, b, {50, 41});
    height.axis_y = true;

    // Numbers of linear dimensions are expected 2.25 from their line: -10 + 2.25 = -7.75 for the
    // horizontal one. On the arc of radius 10 this makes 12.25 from the corner. Swapping the
    // points of the vertical dimension must change nothing. A `text_angle` of NAN leaves both the
    // place and the angle of the text unchecked.
    const struct {
        Dim dim;
        const char* text;
        std::size_t lines, arcs, arrows;
        P text_at;
        double text_angle;
    } cases[] = {
        {measured(DimKind::Horizontal, a, b, {0, -10}), "30.00", 3, 0, 2, {15, -7.75}, 0},
        {measured(DimKind::Vertical, a, b, {-10, 0}), "40.00", 3, 0, 2, {-12.25, 20}, pi / 2},
        {measured(DimKind::Vertical, b, a, {-10, 0}), "40.00", 3, 0, 2, {-12.25, 20}, pi / 2},
        {measured(DimKind::Aligned, a, b, a), "50.00", 3, 0, 2, {13.2, 21.35}, std::atan2(4, 3)},
        {slanted, "49.50", 3, 0, 2, {}, NAN},
        {radius, "R5.00", 1, 0, 1, {-9, 0}, 0},
        {jogged, "R5.00", 5, 0, 1, {-9, 0}, 0},
        {diameter, "Ø10.00", 1, 0, 2, {-9, 0}, 0},
        {angle, "90°", 1, 1, 2, at_angle(pi / 4) * 12.25, 7 * pi / 4},
        {around, "360°", 1, 1, 2, {-12.25, 0}, pi / 2},
        {length, "157.08", 1, 2, 2, at_angle(pi / 4) * 12.25, 7 * pi / 4},
        {measured(DimKind::Ordinate, b, b, {35, 60}), "30.00", 3, 0, 0, {35, 60.75}, pi / 2},
        {height, "40.00", 3, 0, 0, {50.75, 41}, 0},
    };
    for (const auto& c : cases) {
        const tess::DimGraphics drawn = tess::dimension_graphics(c.dim, {});
        EXPECT_EQ(drawn.text, c.text);
        EXPECT_EQ(drawn.lines.size(), c.lines) << c.text;
        EXPECT_EQ(drawn.arcs.size(), c.arcs) << c.text;
        EXPECT_EQ(drawn.arrows.size(), c.arrows) << c.text;
        if (std::isnan(c.text_angle)) continue;
        EXPECT_TRUE(near(drawn.text_at, c.text_at, 1e-6))
            << c.text << " at " << drawn.text_at.x << ", " << drawn.text_at.y;
        EXPECT_NEAR(drawn.text_angle, c.text_angle, 1e-9) << c.text;
    }
}

/// Returns the distance between the text of a dimension and its dimension line, in text heights.
/// The line must lie 50 units above or below the origin.
double room(const Dim& dim, const DimStyle& style) {
    Drawing drawing;
    StyleContext styles = drawing.styles();
    styles.current_dim_style = style;
    std::vector<TextLabel> labels;
    tess::collect_labels(entity_of(Shared<Dim>(dim)), styles, 0, labels);
    const TextLabel& label = labels.at(0);
    // Further lines of text hang below the baseline at `p`. Above the origin the last baseline is
    // next to the dimension line, below the origin the top of the first line is. With a height of
    // 2.5, a `p.y` of 51 gives (51 - 50) / 2.5 = 0.4, and a `p.y` of -53.5 gives (-50 + 51) / 2.5
    // = 0.4.
    const auto more_lines = static_cast<double>(std::ranges::count(label.text.view(), '\n'));
    const double top = label.p.y + label.height;
    const double bottom = label.p.y - more_lines * Text::line_pitch * label.height;
    return (label.p.y > 0 ? bottom - 50 : -50 - top) / label.height;
}

TEST(DimensionGraphics, NumbersStandClearOfTheirLines) {
    DimStyle two_lines;
    // An alternate value adds a second line of text, so the gap below the text no longer starts at
    // the first baseline.
    two_lines.alternate = DimStyle::Alternate();
    // The arc runs from 60 to 120 degrees, so its middle is at y = 50. Adding half a turn to both
    // angles moves it to y = -50. These are the two heights that `room` can handle.
    const Dim arc{.kind = DimKind::Angular, .r = 50, .a1 = pi / 3, .a2 = 2 * pi / 3};
    Dim length = arc, below = arc, length_below = arc;
    length.arclen = length_below.arclen = true;
    for (Dim* turned : {&below, &length_below}) {
        turned->a1 += pi;
        turned->a2 += pi;
    }
    for (const DimStyle& style : {DimStyle(), two_lines}) {
        EXPECT_NEAR(room(measured(DimKind::Aligned, {0, 0}, {40, 0}, {0, 50}), style), 0.4, 1e-9);
        EXPECT_NEAR(room(arc, style), 0.4, 1e-9);
        EXPECT_NEAR(room(length, style), 0.4, 1e-9);
        EXPECT_NEAR(room(below, style), 0.4, 1e-9);
        EXPECT_NEAR(room(length_below, style), 1, 1e-9);  // with room for the arc symbol
    }
}

TEST(DimensionGraphics, AnAngleKeepsItsDecimalsWithItsArcInTheCorner) {
    // 0.35877 radians are 20.556 degrees. With so tiny a radius the ends of the arc nearly
    // coincide, yet the number must keep both decimals.
    const Dim angle{.kind = DimKind::Angular, .r = 1e-9, .a1 = 0, .a2 = 0.35877};
    DimStyle style;
    style.angular_precision = 2;
    EXPECT_EQ(tess::dimension_graphics(angle, style).text, "20.56°");
}

TEST(DimensionGraphics, HeadsWithoutRoomStandOutside) {
    Dim hole{.kind = DimKind::Diameter, .loc = {3, 0}, .r = 2};
    Dim number_inside = hole;
    number_inside.loc = {1, 0};
    Dim angle{.kind = DimKind::Angular, .r = 10, .a1 = 1, .a2 = 1.3, .l1 = 5, .l2 = 5};
    Dim length = angle;
    length.arclen = true;
    const Dim sheet = measured(DimKind::Horizontal, {0, 0}, {2, 0}, {0, 10});
    const Dim chamfer = measured(DimKind::Aligned, {0, 0}, {1, 1}, {-5, 5});
    const Dim with_room = measured(DimKind::Horizontal, {0, 0}, {8, 0}, {0, 10});
    const double head = DimStyle().arrow_size;
    for (const Dim& dim : {hole, number_inside, angle, length, sheet, chamfer, with_room}) {
        const auto drawn = tess::dimension_graphics(dim, {});
        ASSERT_EQ(drawn.arrows.size(), 2U);
        for (const int i : {0, 1}) {
            const auto& [tip, towards] = drawn.arrows[i];
            // `back` is the blunt end of the arrowhead. If it is farther from the other tip than
            // its own tip is, the head stands outside and points inwards. The tips of `sheet` are
            // at x = 0 and x = 2, so the head at 0 must reach into negative x.
            const P other = drawn.arrows[1 - i].tip, back = tip - at_angle(towards) * head;
            EXPECT_EQ(distance(back, other) > distance(tip, other), dim != with_room)
                << *drawn.text;
        }
    }
    // The arrow of a small radius must also stand outside and point back to the center. The
    // numbers then start beyond the rim at x = 2, with space for two head lengths in between.
    Dim rounding = number_inside;
    rounding.kind = DimKind::Radius;
    EXPECT_TRUE(near(at_angle(tess::dimension_graphics(rounding, {}).arrows.at(0).angle), {-1, 0}));
    for (const Dim& small : {hole, number_inside, rounding})
        EXPECT_GE(tess::dimension_graphics(small, {}).text_at.x, 2 + 2 * head);
    const Dim wide{.kind = DimKind::Diameter, .loc = {1, 0}, .r = 5};  // has room for arrowheads
    // `loc` asks for x = 1, inside the circle, yet the number must go beyond the rim at x = 5.
    EXPECT_GT(tess::dimension_graphics(wide, {}).text_at.x, 5);
}

// Short dimension lines have smaller or upright numbers. Upright text runs at a right angle to the
// dimension line. `room` is the length of the line, and `depth` its distance from the measured
// points, both in text heights.
TEST(DimensionGraphics, ShortLinesHaveSmallerOrUprightNumbers) {
    // `Level` text runs along the line and `Upright` text across it. Neither may be anchored below
    // the line, whichever side the measured points are on. `UprightInwards` text stands between
    // the line and the points. `BeyondTheEnds` text is level and stands on the side of the line
    // away from the points.
    enum Place { Level, UprightInwards, Upright, BeyondTheEnds };
    const struct {
        double room, depth;
        const char* text;
        double size;
        Place place;
    } cases[] = {
        {8, 4, "0.18", 1, Level},
        {3.2, 4, "0.18", 0.87, Level},
        {2.2, 4, "0.18", 0.65, Upright},
        {0.7, 1, "0.18", 0.63, Upright},
        {0.7, 7, "0.18", 0.63, Upright},
        {2.2, 4, "0.18\n[7]", 0.65, Upright},
        {3, 4, "1'-2 5/16\"", 0.6, UprightInwards},
        {3, 5, "1'-2 5/16\"", 0.6, Upright},  // not inwards: other dimensions may be there
        {1, 4, "joint, sealed and filled with cork", 1, BeyondTheEnds},
        {0.4, 4, "joint, sealed and filled with cork", 1, BeyondTheEnds},
        {8, 4, "\n\n0.18\n", 1, Level},  // texts of older drawings have such empty lines
    };
    const double h = DimStyle().text_height;
    for (const auto& c : cases) {
        SCOPED_TRACE(message("{} in {}", c.text, format_readable(c.room)));
        for (const double side : {1, -1}) {
            const double line = side * c.depth * h;
            Dim dim = measured(DimKind::Horizontal, {}, {c.room * h, 0}, {0, line});
            // A text without `<>` replaces the measured value, so the length of the line and that
            // of the text can be chosen independently.
            dim.over = c.text;
            const auto drawn = tess::dimension_graphics(dim, {});
            // The sizes in the table are given to two decimals, hence the wide tolerance.
            EXPECT_NEAR(drawn.text_height / h, c.size, 0.01);
            const bool is_upright = c.place == Upright || c.place == UprightInwards;
            EXPECT_NEAR(drawn.text_angle, is_upright ? pi / 2 : 0, 1e-9);
            // With a depth of 4 the line is at y = 4h, then at y = -4h, and the points are at y =
            // 0. Inward text is below the first line and above the second. Text beyond the ends is
            // the other way round.
            const bool stands_below =
                c.place == UprightInwards ? side > 0 : c.place == BeyondTheEnds && side < 0;
            EXPECT_EQ(drawn.text_at.y < line, stands_below);
        }
    }
}

// The dimension of a thin wall has no room for its text between the extension lines. So the text is
// smaller and stands beside them, below the dimension line. Only the tail of an arrow is there.
TEST(DimensionGraphics, NumbersOfPartitionsStandSmallBesideThemBelowTheLine) {
    DimStyle in_cm, in_feet;
    in_cm.precision = 1;
    in_cm.scale = 10;
    in_feet.units.format = UnitFormat::Style::Architectural;
    in_feet.scale = 100;
    // The third wall is 114.3 / 25.4 = 4.5 inches thick. `style` is a reference, so the styles
    // above must outlive this table.
    const struct {
        double thickness;
        const DimStyle& style;
        const char* text;
    } walls[] = {{11.5, in_cm, "11.5"}, {15, in_cm, "15.0"}, {114.3, in_feet, "4 1/2\""}};
    for (const auto& wall : walls) {
        // The scale of the style enlarges the letters, so the distances below are multiples of
        // `letter`. Text without room is expected at 0.6 of its full height.
        const double letter = wall.style.scale * wall.style.text_height, small = 0.6 * letter;
        // Runs through 24 directions, each with two places for the number: 46 and 47 both give 345
        // degrees, first with the number in the middle, then behind `b`.
        for (int i = 0; i < 48; ++i) {
            const bool is_behind = i % 2 > 0;
            const int degrees = i / 2 * 15;
            SCOPED_TRACE(message("{} at {}", wall.text, degrees));
            const P way = at_angle(degrees * pi / 180), a{300, 200}, b = a + way * wall.thickness;
            const P line = left_of(way) * (4 * letter);
            // A place one letter past `b` selects that end for the number. A place in the middle,
            // where there is no room, must lead to `a`.
            const P loc = line + (is_behind ? b + way * letter : midpoint(a, b));
            const auto drawn =
                tess::dimension_graphics(measured(DimKind::Aligned, a, b, loc), wall.style);
            EXPECT_EQ(drawn.text, wall.text);
            EXPECT_NEAR(drawn.text_height, small, 1e-9);
            const P end = line + (is_behind ? b : a);
            EXPECT_TRUE(near(drawn.line_middle, end, 1e-6));

            // The text is parallel to the dimension line but must not be upside down, so it may
            // run against `way`. The small margin admits vertical text, whose x is zero except for
            // rounding.
            const P reading = at_angle(drawn.text_angle);
            EXPECT_GT(reading.x, -1e-9);
            EXPECT_NEAR(std::abs(dot(reading, way)), 1, 1e-9);
            // `left_of(reading)` points up for the reader, so subtracting it leads below the line.
            // The 0.9 consists of the gap of 0.4 and half a letter.
            EXPECT_TRUE(near(drawn.text_at, end - left_of(reading) * (0.9 * small), 1e-6));
            // The text must run away from the wall. If it reads along `way`, text at `b` starts
            // there and is aligned left, while text at `a` ends there and is aligned right.
            // Reading against `way` swaps the two.
            const bool runs_on = is_behind == (dot(way, reading) > 0);
            EXPECT_EQ(drawn.text_align, runs_on ? TextAlign::Left : TextAlign::Right);
        }
    }
}

TEST(DimensionGraphics, TolerancesOfUprightNumbersHaveLinesOfTheirOwn) {
    // The space before a tolerance and the slash between its two limits become line breaks, but
    // the slash in 1/16 or in +/- must stay. A line of 2 letter heights has room for two lines of
    // text but not for three, so the text with two limits stays in one piece there. Level text is
    // not split either.
    const struct {
        double room;  // length of the dimension line, in text heights
        const char *text, *shown;
        bool is_upright = true;
    } cases[] = {
        {4.8, "12.00 ±0.10", "12.00\n±0.10"},
        {4.8, "12.00 +0.10/−0.20", "12.00\n+0.10\n−0.20"},
        {4.8, "12.00 −0.10/−0.20", "12.00\n−0.10\n−0.20"},
        {4.8, "12 H7 +0.021/-0", "12 H7\n+0.021\n-0"},
        {4.8, "12.00 +/-0.10", "12.00\n+/-0.10"},
        {4.8, "1/2\" +1/16\"/−1/32\"", "1/2\"\n+1/16\"\n−1/32\""},
        {2, "12.00 ±0.10", "12.00\n±0.10"},
        {1.5, "12.00 ±0.10", "12.00 ±0.10"},  // too short for two lines of text
        {2, "12.00 +0.10/−0.20", "12.00 +0.10/−0.20"},
        {0.4, "12.00 ±0.10", "12.00 ±0.10", false},
        {6, "12.00 ±0.10", "12.00 ±0.10", false},
    };
    const double h = DimStyle().text_height;
    for (const auto& c : cases) {
        SCOPED_TRACE(message("{} in {}", c.text, format_readable(c.room)));
        for (int degrees = 0; degrees < 360; degrees += 45) {
            const P way = at_angle(degrees * pi / 180), b = way * (c.room * h);
            Dim dim = measured(DimKind::Aligned, {}, b, left_of(way) * (8 * h));
            dim.over = c.text;
            // The line breaks belong to the drawn text only. The text of the dimension itself
            // stays as it was written.
            EXPECT_EQ(tess::dimension_text(dim, {}), c.text);
            const auto drawn = tess::dimension_graphics(dim, {});
            EXPECT_EQ(drawn.text, c.shown);
            // `up` runs across the lines of text. For upright text that is along the dimension
            // line, so the product is 1 or -1. For level text it is 0.
            const P up = left_of(at_angle(drawn.text_angle));
            EXPECT_NEAR(std::abs(dot(up, way)), c.is_upright ? 1 : 0, 1e-9);
            if (!c.is_upright) continue;
            // All lines of the text lie between the extension lines.
            const auto more_lines = static_cast<double>(std::ranges::count(*drawn.text, '\n'));
            // Positions of the first and the last line of text, measured from the origin along
            // `up`. Their middle must be the middle of the dimension line.
            const double first = dot(drawn.text_at, up),
                         last = first - Text::line_pitch * more_lines * drawn.text_height;
            const double middle = dot(midpoint({}, b), up);
            EXPECT_NEAR(0.5 * (first + last), middle, 1e-6);
            // Half a letter stands out beyond the anchors at either end, so one text height is
            // added to their distance.
            EXPECT_LT(first - last + drawn.text_height, c.room * h);
        }
    }
}

TEST(DimensionGraphics, HeadsStayInsideWhereOnlyRoundingTakesTheirRoom) {
    const auto head = [](const Dim& dim) {
        return tess::dimension_graphics(dim, {}).arrows.at(0).angle;
    };
    // In doubles, 16.4 - 11.4 is slightly less than 5, which must still count as enough for two
    // heads. The first head then stands inside and points left, at angle pi.
    EXPECT_NEAR(head(measured(DimKind::Horizontal, {11.4, 0}, {16.4, 0}, {13, 9})), pi, 1e-9);
    // This is the next double below 2.5. An angle of 0 means that the arrow points from the center
    // to the rim, so its head lies inside the circle.
    const double r = std::nextafter(2.5, 0);
    for (const DimKind kind : {DimKind::Radius, DimKind::Diameter})
        EXPECT_NEAR(head({.kind = kind, .loc = {9, 0}, .r = r}), 0, 1e-9);
}

TEST(DimensionGraphics, AnUnevenScaleLeavesTheNumberAtItsLine) {
    Drawing drawing;
    // The dimension line is 40 long at y = 10, so the middle of a scaled reference is at (20 * sx,
    // 10 * sy).
    drawing.put_block("B",
                      {entity_of(Shared(measured(DimKind::Horizontal, {0, 0}, {40, 0}, {0, 10})))});
    // The letter height follows the smaller scale, without its sign: 5 and 1 give 2.5 * 1, while 2
    // and 2 give 2.5 * 2.
    const struct {
        double sx, sy, height;
    } cases[]{{1, 5, 2.5}, {5, 1, 2.5}, {2, 2, 5}, {-1, 5, 2.5}, {1, -5, 2.5}};
    for (const auto& c : cases) {
        Insert insert = reference("B");
        insert.sx = c.sx;
        insert.sy = c.sy;
        std::vector<TextLabel> labels;
        tess::collect_labels(entity_of(insert), drawing.styles(), 0, labels);
        const TextLabel& label = labels.at(0);
        EXPECT_NEAR(label.height, c.height, 1e-9);
        BBox box;
        for (const P corner : text::rotated_box(label.font, label.p, label.height, label.rotation,
                                                label.text, label.align))
            box.add(corner);
        EXPECT_NEAR(box.center().x, 20 * c.sx, 0.01 * c.height);
        // Accepts the number on either side of the line, as long as its middle is about 0.9 letter
        // heights away.
        const double away = std::abs(box.center().y - 10 * c.sy);
        EXPECT_NEAR(away, 0.9 * c.height, 0.1 * c.height);

        // Exploding the reference must give the same letter height, now through the style found
        // for the new dimension.
        const auto pieces = tess::explode_entity(entity_of(insert), drawing.document);
        ASSERT_EQ(pieces->size(), 1U);
        const Dim& dim = *pieces->front().dim();
        const auto drawn = tess::dimension_graphics(dim, drawing.styles().dim_style(dim));
        EXPECT_NEAR(drawn.text_height, c.height, 1e-9);
    }

    drawing.put_block("Short",
                      {entity_of(Shared(measured(DimKind::Horizontal, {0, 0}, {2, 0}, {0, 10})))});
    // Only y is stretched, so the line is still 2 long but lies at y = 50. The number must fit
    // between the extension lines at x = 0 and x = 2 and begin less than half a letter above the
    // line.
    Insert higher = reference("Short");
    higher.sy = 5;
    std::vector<TextLabel> labels;
    tess::collect_labels(entity_of(higher), drawing.styles(), 0, labels);
    const BBox box = tess::label_box(labels.at(0));
    EXPECT_GT(box.min.x, 0);
    EXPECT_LT(box.max.x, 2);
    EXPECT_GT(box.min.y, 50);
    EXPECT_LT(box.min.y, 50 + 0.5 * labels.at(0).height);
}

TEST(DimensionGraphics, ARadiusInsideItsCircleReachesItsArrowAndLeavesTheNumberFree) {
    Drawing drawing;
    DimStyle two_lines;
    two_lines.alternate = DimStyle::Alternate();
    for (int degrees = 0; degrees < 360; degrees += 30) {
        for (const DimKind kind : {DimKind::Radius, DimKind::Diameter}) {
            for (const DimStyle& style : {DimStyle(), two_lines}) {
                SCOPED_TRACE(degrees);
                const P way = at_angle(degrees * pi / 180), c{7, 8};
                // The number is asked for at 20 from the center of a circle of radius 50, so it
                // lies inside, beside the line to the arrow.
                const Dim dim{.kind = kind, .loc = c + way * 20, .c = c, .r = 50};
                const auto drawn = tess::dimension_graphics(dim, style);
                ASSERT_EQ(drawn.lines.size(), 1U);
                EXPECT_TRUE(near(drawn.lines[0].second, drawn.arrows[0].tip));
                StyleContext styles = drawing.styles();
                styles.current_dim_style = style;
                std::vector<TextLabel> labels;
                tess::collect_labels(entity_of(Shared(dim)), styles, 0, labels);
                const TextLabel& label = labels.at(0);
                double least = 1e9, most = -1e9;
                for (const P corner : text::rotated_box(label.font, label.p, label.height,
                                                        label.rotation, label.text, label.align)) {
                    // The cross product with a unit vector is the signed distance of the corner
                    // from the line through the center, here in letter heights.
                    const double side = cross(way, corner - c) / label.height;
                    least = std::min(least, side);
                    most = std::max(most, side);
                }
                // The whole text must be on one side of the line. Distances from 0.4 to 1.4 pass,
                // but from -0.2 to 0.8 the line would cut through the number. The limit of 0.39
                // leaves some margin below the gap of 0.4, and the next check stops the text from
                // drifting away.
                EXPECT_TRUE(least > 0.39 || most < -0.39) << least << " to " << most;
                EXPECT_LT(std::min(std::abs(least), std::abs(most)), 0.8);
            }
        }
    }
}

/// Returns the bounding box of a dimension's text, which must be horizontal.
BBox number_box(const Dim& dim, const DimStyle& style) {
    Drawing drawing;
    StyleContext styles = drawing.styles();
    styles.current_dim_style = style;
    std::vector<TextLabel> labels;
    tess::collect_labels(entity_of(Shared(dim)), styles, 0, labels);
    BBox box;
    for (const P corner :
         text::rotated_box(labels.at(0).font, labels.at(0).p, labels.at(0).height,
                           labels.at(0).rotation, labels.at(0).text, labels.at(0).align)) {
        // The box encloses the corners of the text, so it would be larger than turned text.
        box.add(corner);
    }
    return box;
}

TEST(DimensionGraphics, NoOutlineRunsThroughTheNumberOfAHoleOrARoundedCorner) {
    DimStyle two_lines;
    two_lines.alternate = DimStyle::Alternate();
    for (const DimStyle& style : {DimStyle(), two_lines}) {
        for (double r = 1; r < 16; r += 0.7) {
            for (int degrees = 0; degrees < 360; degrees += 15) {
                // Asks for the number near the center, just inside the rim, on it and just outside
                // it.
                for (const double share : {0.1, 0.9, 1.0, 1.1}) {
                    SCOPED_TRACE(message("{} times {} at {}", format_readable(r),
                                         format_readable(share), degrees));
                    const P way = at_angle(degrees * pi / 180), c{7, 8};
                    Dim hole{
                        .kind = DimKind::Diameter, .loc = c + way * (share * r), .c = c, .r = r};
                    const BBox number = number_box(hole, style);
                    // The box is inside the circle if its farthest corner is, and outside if its
                    // nearest point is. In between, the outline would run through the number.
                    // Clamping the center to the box gives that nearest point.
                    double farthest = 0;
                    for (const P corner : number.corners())
                        farthest = std::max(farthest, distance(corner, c));
                    const P nearest{std::clamp(c.x, number.min.x, number.max.x),
                                    std::clamp(c.y, number.min.y, number.max.y)};
                    EXPECT_TRUE(farthest < r || distance(nearest, c) > r);

                    // Also tests the radius of a rounded corner at the bottom of a plate. The text
                    // must not touch the edges of the plate, which lie below and beside the corner.
                    if (share >= 1 || r < style.arrow_size || degrees <= 180 || degrees == 270)
                        continue;
                    hole.kind = DimKind::Radius;
                    const BBox radius = number_box(hole, style);
                    // The arc touches the bottom edge at `c.y - r`. Directions below 270 degrees
                    // belong to a left corner with its edge at `c.x - r`, those above to a right
                    // corner with its edge at `c.x + r`.
                    EXPECT_GT(radius.min.y, c.y - r);
                    if (degrees < 270) EXPECT_GT(radius.min.x, c.x - r);
                    if (degrees > 270) EXPECT_LT(radius.max.x, c.x + r);
                }
            }
        }
    }
}

TEST(DimensionGraphics, AJoggedLinePassesThroughTheTipOfItsArrow) {
    // The center is the origin, so the tip belongs at (0, 50), on the way to `loc`. One line must
    // end in this point and the next one start there.
    const Dim jogged{.kind = DimKind::Radius, .loc = {0, 60}, .r = 50, .jog = P{20, 30}};
    const auto drawn = tess::dimension_graphics(jogged, {});
    ASSERT_EQ(drawn.lines.size(), 5U);
    for (const P p : {drawn.arrows[0].tip, drawn.lines[3].second, drawn.lines[4].first}) {
        EXPECT_TRUE(near(p, {0, 50}, 1e-9));
    }
    // The arrow comes from the jog: (0, 50) - (20, 30) = (-20, 20), which is 135 degrees.
    EXPECT_NEAR(drawn.arrows[0].angle, direction({-20, 20}), 1e-9);
}

TEST(DimensionGraphics, ExtensionLinesLeaveAGapAndPassTheDimensionLine) {
    const auto drawn =
        tess::dimension_graphics(measured(DimKind::Horizontal, {0, 0}, {10, 2}, {5, -8}), {});
    // The gap is counted from each measured point: 0 - 0.625 = -0.625 and 2 - 0.625 = 1.375. Both
    // lines pass the dimension line at y = -8 by 1.25 and so end at -9.25.
    EXPECT_EQ(drawn.lines[0], (std::pair{P{0, -0.625}, P{0, -9.25}}));
    EXPECT_EQ(drawn.lines[1], (std::pair{P{10, 1.375}, P{10, -9.25}}));
    EXPECT_EQ(drawn.lines[2], (std::pair{P{0, -8}, P{10, -8}}));
}

TEST(LeaderGraphics, AreAsLargeAsTheTextWhateverStyleIsCurrent) {
    // `scale` must have no effect. Doubling `text_height` halves the arrow, because the leader
    // keeps its own text size of 5. A `text_height` of 0 must give the same arrow as 2.5.
    const struct {
        double scale, text_height, arrow;
    } cases[] = {{1, 2.5, 5}, {250, 2.5, 5}, {1, 5, 2.5}, {1, 0, 5}};
    for (const auto& c : cases) {
        Drawing drawing;
        drawing.document.settings.set_number("dimScale", c.scale);
        drawing.document.settings.set_number("dimTxt", c.text_height);
        const Drawn drawn = drawing.draw(entity_of(Leader{{{0, 0}, {50, 0}}, "Oak", 5}));
        ASSERT_EQ(drawn.triangles.size(), 1U);
        // The leader starts at the origin and runs along x, so the x of this corner is the length
        // of the arrow.
        EXPECT_NEAR(drawn.triangles[0].corners[1].x, c.arrow, 1e-9);
    }
}

TEST(DimensionText, FollowsTheStyle) {
    DimStyle style;
    style.suffix = " mm";
    // A value that rounds to zero must not keep its minus sign.
    EXPECT_EQ(tess::dimension_value_text(style, -0.001), "0.00 mm");
    style.tolerance = {0.1, 0.1};
    EXPECT_EQ(tess::dimension_value_text(style, 2), "2.00 mm ±0.10");
    style.tolerance = {0.1, 0.2};
    // 25.4 * (1 / 25.4) = 1, shown with 3 decimals. The alternate value has a line of its own and
    // does not repeat the tolerance.
    style.alternate = {1 / 25.4, 3, "\""};
    EXPECT_EQ(tess::dimension_value_text(style, 25.4), "25.40 mm +0.10/−0.20\n[1.000\"]");

    using Format = UnitFormat::Style;
    // The second limit counts downwards, so {-0.02, 0.02} means -0.02 twice and must not become
    // ±0.02. Limits may show more decimals than the number, up to four significant digits: 0.025 /
    // 25.4 gives 0.0009843. Formats in inches divide by 25.4 first. There 1.5875 is exactly 1/16,
    // but 0.635 is 0.025, which is no such fraction and stays decimal.
    const struct {
        DimStyle::Tolerance tolerance;
        unsigned decimals;
        const char* shown;
        Format format = Format::Decimal;
    } tolerances[] = {
        {{0.025, 0.004}, 2, "60.00 +0.025/−0.004"},
        {{0.025, 0.025}, 0, "60 ±0.025"},
        {{1.5, 0}, 0, "60 +1.5/−0"},
        {{-0.02, 0.041}, 2, "60.00 −0.02/−0.041"},
        {{-0.02, 0.02}, 2, "60.00 −0.02/−0.02"},
        {{-0.0508, 0.0762}, 1, "2.4\" −0.002\"/−0.003\"", Format::Engineering},
        {{0.025 / 25.4, 0.004 / 25.4}, 3, "60.000 +0.0009843/−0.0001575"},
        {{0.99996, 12.345}, 1, "60.0 +1.0/−12.35"},
        {{0.635, 0.0508}, 1, "2.4\" +0.025\"/−0.002\"", Format::Engineering},
        {{0.025, 0.00125}, 1, "6.0E+01 +2.5E-02/−1.25E-03", Format::Scientific},
        {{0.025, 0.125}, 2, "60 +0.025/−1/8", Format::Fractional},
        {{0.635, 1.5875}, 1, "2 3/8\" +0.025\"/−1/16\"", Format::Architectural},
        {{0.79375, 0.79375}, 1, "2 3/8\" ±1/32\"", Format::Architectural},
    };
    for (const auto& c : tolerances) {
        DimStyle exact;
        exact.tolerance = c.tolerance;
        exact.precision = c.decimals;
        exact.units.format = c.format;
        EXPECT_EQ(tess::dimension_value_text(exact, 60), c.shown);
    }

    Dim dim = measured(DimKind::Horizontal, {0, 0}, {10, 0}, {0, 5});
    // `<>` stands for the measured value, an empty text leaves the value alone, and other text
    // replaces it.
    for (const auto& [over, shown] : {std::pair{"<> m", "10.00 m"}, {"", "10.00"}, {"?", "?"}}) {
        dim.over = over;
        EXPECT_EQ(tess::dimension_graphics(dim, {}).text, shown);
    }
}

}  // namespace
}  // namespace quv
