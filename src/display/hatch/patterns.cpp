/*
 * Builds the table of hatch patterns on first use and finds patterns in it by name. A pattern has
 * families of parallel lines or a tile; the solid fill has neither. The families are either
 * written out as angle, origin, offset and dashes, or worked out by `stroke` from one figure and
 * the two vectors that repeat it. The first number of an offset runs along the line, the second
 * across it. Among the dashes, a positive number is drawn, a negative one is a gap and zero is a
 * dot, while an empty list means an unbroken line.
 */
#include <cmath>
#include <limits>

#include "base/text.h"
#include "display/hatch/hatch.h"
#include "display/hatch/tiles.h"

// The built-in hatch patterns. Their lengths are in inches, except for those of the ISO lines,
// which are in drawing units.
namespace quv::hatch {
namespace {

using Lines = std::vector<PatternLine>;

/// The two vectors by which a figure is repeated over the plane.
struct Repeat {
    P first, second;
};
constexpr Repeat grid(double width, double height) { return {{width, 0}, {0, height}}; }
/// Repeats a figure like the bricks of a wall: each row is shifted by half a width.
constexpr Repeat brick(double width, double height) { return {{width, 0}, {width / 2, height}}; }
/// Repeats a figure at the corners of equilateral triangles.
const Repeat triangles(double side) { return {{side, 0}, {side / 2, side * std::sqrt(0.75)}}; }

/// Returns a family of dashed lines that draws one stroke of a repeated figure. Each dash is a copy
/// of the stroke. The next copy in the direction of the stroke must be at most 12 repetitions of
/// the figure away.
PatternLine stroke(const Repeat& repeat, P from, P to) {
    // The search runs equally far both ways, so each copy is met together with its opposite. That
    // is why the loop can ignore lines with a negative `step.y`.
    constexpr int steps = 12;
    const double length_ = distance(from, to);
    const P along = (to - from) * (1 / length_);
    double period = 0;
    P offset{0, std::numeric_limits<double>::infinity()};
    for (int i = -steps; i <= steps; ++i) {
        for (int j = -steps; j <= steps; ++j) {
            const P copy = repeat.first * i + repeat.second * j;
            // Turns the way to a copy into the axes of the stroke: x runs along it and y to its
            // left.
            const P step{dot(copy, along), cross(along, copy)};
            // The nearest copy ahead on the same line sets the period. The other copies compete
            // for the offset: the nearest line wins, and on that line the copy with the least
            // shift. For `stroke(brick(8, 8), {0, 0}, {0, 8})`, the copy at (0, 16) gives the
            // period 16 and the copy at (-4, 8) the offset {8, 4}. The tolerances keep rounding
            // errors from splitting one line into two.
            if (std::abs(step.y) < 1e-9) {
                if (step.x > 1e-9 && (period == 0 || step.x < period)) period = step.x;
            } else if (step.y > 0 && (step.y < offset.y - 1e-9 ||
                                      (step.y < offset.y + 1e-9 &&
                                       std::abs(step.x) < std::abs(offset.x) - 1e-9))) {
                offset = step;
            }
        }
    }
    const double angle = direction(along) * 180 / pi;
    // Copies that touch or overlap merge into an unbroken line. The period is still 0 if no copy
    // was found on the line, and this also gives an unbroken line; hence the limit of 12
    // repetitions. Otherwise a stroke of length 8 with the period 16 becomes the dashes {8, -8}.
    if (period - length_ < 1e-9) return {angle, from, offset, {}};
    return {angle, from, offset, {length_, length_ - period}};
}

Lines strokes(const Repeat& repeat, std::initializer_list<std::pair<P, P>> figure) {
    Lines lines;
    for (const auto& [from, to] : figure) lines.push_back(stroke(repeat, from, to));
    return lines;
}

// Takes the left list by value, so a chain of sums keeps extending one list. A braced list can't
// be an operand, so callers have to write `Lines{...}`.
Lines operator+(Lines lines, const Lines& more) {
    lines.insert(lines.end(), more.begin(), more.end());
    return lines;
}

PatternLine continuous(double angle, double spacing, P origin = {}) {
    return {angle, origin, {0, spacing}, {}};
}
/// Returns several families of lines at 45 degrees. Each number in `across` is the distance of one
/// family from the origin. The lines of a family are `spacing` apart.
Lines slanted(double spacing, std::initializer_list<double> across) {
    Lines lines;
    for (const double gap : across) {
        // A line at 45 degrees through (x, 0) passes the origin at the distance x / sqrt(2), so
        // the gap is multiplied by sqrt(2). A gap of 0.125 gives x = 0.176777, the number that
        // some patterns below write out.
        lines.push_back(continuous(45, spacing, {gap * std::sqrt(2.0), 0}));
    }
    return lines;
}
Lines level(double spacing, std::initializer_list<double> heights) {
    Lines lines;
    for (const double height : heights) lines.push_back(continuous(0, spacing, {0, height}));
    return lines;
}

struct Box {
    double left, bottom, width, height;
};
// All four sides run to the right or upwards, so they become families at 0 and 90 degrees.
Lines outline(const Repeat& repeat, Box box) {
    const P a{box.left, box.bottom}, b = a + P{box.width, 0}, c = b + P{0, box.height};
    const P d = a + P{0, box.height};
    return strokes(repeat, {{a, b}, {d, c}, {a, d}, {b, c}});
}

Pattern drawn(const char* name, const char* description, Lines lines) {
    return {name, description, std::move(lines), {}, false};
}
Pattern tiled(const char* name, const char* description, PatternTile tile) {
    return {name, description, {}, std::move(tile), false};
}
Pattern iso(const char* name, const char* description, std::vector<double> dashes) {
    // The lines are 5 drawing units apart and not shifted against each other, so their dashes
    // stand in columns. The last value marks the pattern as metric, which makes `PlacedPattern`
    // leave out the conversion from inches.
    return {name, description, {{0, {}, {0, 5}, std::move(dashes)}}, {}, true};
}

void add_section_linings(std::vector<Pattern>& table) {
    table.push_back(drawn("ANSI31", "ANSI iron, brick, stone masonry", {continuous(45, 0.125)}));
    table.push_back(drawn("ANSI32", "ANSI steel", slanted(0.375, {0, 0.125})));
    // The dashed lines run midway between the unbroken ones, because 0.176777 / sqrt(2) = 0.125 is
    // half the spacing.
    table.push_back(
        drawn("ANSI33", "ANSI bronze, brass, copper",
              {continuous(45, 0.25), {45, {0.176777, 0}, {0, 0.25}, {0.125, -0.0625}}}));
    table.push_back(
        drawn("ANSI34", "ANSI plastic, rubber", slanted(0.75, {0, 0.125, 0.25, 0.375})));
    table.push_back(drawn("ANSI35", "ANSI fire brick, refractory material",
                          {continuous(45, 0.25),
                           {45, {0.176777, 0}, {0, 0.25}, {0.3125, -0.0625, 0.03125, -0.0625}}}));
    table.push_back(drawn("ANSI36", "ANSI marble, slate, glass",
                          {{45, {}, {0.25, 0.125}, {0.3125, -0.0625, 0.03125, -0.0625}}}));
    table.push_back(drawn("ANSI37", "ANSI lead, zinc, magnesium, insulation",
                          {continuous(45, 0.125), continuous(135, 0.125)}));
    // Each dashed line is shifted by 0.25, half its period, so its dashes lie beside the gaps of
    // the next line.
    table.push_back(drawn("ANSI38", "ANSI aluminum",
                          {continuous(45, 0.125), {135, {}, {0.25, 0.125}, {0.25, -0.25}}}));
}

void add_buildings(std::vector<Pattern>& table) {
    // Vertical joints stand 8 apart and are shifted by 8, half their period. So each course has a
    // joint every 16 inches, in the middle of the blocks above and below.
    table.push_back(drawn("AR-B816", "8x16 block elevation stretcher bond",
                          {continuous(0, 8), {90, {}, {8, 8}, {8, -8}}}));
    // The block is 0.375 smaller than its repetition in both directions, which leaves room for the
    // mortar.
    table.push_back(drawn("AR-B816C", "8x16 block elevation stretcher bond with mortar joints",
                          outline(brick(16, 8), {0, 0, 15.625, 7.625})));
    table.push_back(drawn("AR-B88", "8x8 block elevation stretcher bond",
                          {continuous(0, 8), stroke(brick(8, 8), {0, 0}, {0, 8})}));

    // Three courses are 8 inches high. The mortar between them takes 8 / 3 - 2.25, about 0.417.
    const double course = 8.0 / 3, height = 2.25;
    // Courses of long and short bricks alternate, so the figure repeats after two courses. The
    // start at 2 centers short bricks on the joints of the long ones: the brick from 6 to 9.625
    // and the joint from 7.625 to 8 both have their middle at 7.8125.
    table.push_back(drawn("AR-BRELM", "Standard brick elevation English bond with mortar joints",
                          outline(grid(8, 2 * course), {0, 0, 7.625, height}) +
                              outline(grid(4, 2 * course), {2, course, 3.625, height})));
    table.push_back(drawn("AR-BRSTD", "Standard brick elevation",
                          {continuous(0, course), stroke(brick(8, course), {0, 0}, {0, course})}));
    table.push_back(tiled("AR-CONC", "Random dot and stone pattern (concrete)", concrete_tile()));
    // The second family starts 4 inches along a line of the first, as 2.828427 * sqrt(2) = 4.
    // Neighboring lines are shifted by 4, a quarter of the period 12 + 4, so the dashes line up
    // again after four lines.
    table.push_back(
        drawn("AR-HBONE", "Standard brick herringbone pattern at 45 degrees",
              {{45, {}, {4, 4}, {12, -4}}, {135, {2.828427, 2.828427}, {4, -4}, {12, -4}}}));
    table.push_back(tiled("AR-PARQ1", "2x12 parquet flooring: pattern of 12x12", parquet_tile()));

    // Draws the lower edges of the shingles, the thickness of some shingles, and the slots between
    // them.
    table.push_back(drawn("AR-RROOF", "Roof shingle texture",
                          {continuous(0, 5),
                           {0, {0.5, 0.5}, {17, 5}, {11, -1, 7, -2, 14, -1.5}},
                           stroke(brick(12, 5), {0, 0}, {0, 5})}));
    // Draws rows of six wooden shakes with different widths. Every second shake is a little longer.
    const Repeat rows = brick(36, 12);
    // The dashes of the two families must fit the slots at 0, 6, 11, 18, 22 and 30. The first
    // family draws 0 to 6, 11 to 18 and 22 to 30; the second, 0.75 higher, draws 6 to 11, 18 to 22
    // and 30 to 36. Both have the period 36, the width of the repeated figure, so a changed width
    // must be changed in all three places.
    table.push_back(drawn("AR-RSHKE", "Roof wood shake texture",
                          Lines{{0, {0, 0}, {18, 12}, {6, -5, 7, -4, 8, -6}},
                                {0, {6, 0.75}, {18, 12}, {5, -7, 4, -8, 6, -6}}} +
                              strokes(rows, {{{0, 0}, {0, 12}},
                                             {{6, 0}, {6, 12}},
                                             {{11, 0}, {11, 12}},
                                             {{18, 0}, {18, 12}},
                                             {{22, 0}, {22, 12}},
                                             {{30, 0}, {30, 12}}})));
    table.push_back(tiled("AR-SAND", "Random dot pattern (sand)", sand_tile()));
}

void add_materials_to_grass(std::vector<Pattern>& table) {
    const Repeat angles = grid(0.3125, 0.3125);
    table.push_back(drawn("ANGLE", "Angle steel",
                          strokes(angles, {{{0, 0}, {0.225, 0}}, {{0, 0}, {0, 0.225}}})));
    const Repeat tubes = grid(1, 1);
    // The negative offset places the next vertical line to the right, since the left side of an
    // upward line is at smaller x. The inner square is inset by 0.125 on all sides: 0.125 + 0.5 +
    // 0.125 = 0.75.
    table.push_back(drawn("BOX", "Box steel",
                          Lines{{90, {}, {0, -1}, {}}, {90, {0.75, 0}, {0, -1}, {}}} +
                              strokes(tubes, {{{0, 0}, {0.75, 0}}, {{0, 0.75}, {0.75, 0.75}}}) +
                              outline(tubes, {0.125, 0.125, 0.5, 0.5})));
    table.push_back(drawn("BRASS", "Brass material",
                          {continuous(0, 0.25), {0, {0, 0.125}, {0, 0.25}, {0.125, -0.0625}}}));
    // The second family of joints begins with a gap, so its dashes fall into the courses that the
    // first one leaves free.
    table.push_back(drawn("BRICK", "Brick or masonry type surface",
                          {continuous(0, 0.25),
                           {90, {}, {0, -0.5}, {0.25, -0.25}},
                           {90, {0.25, 0}, {0, -0.5}, {-0.25, 0.25}}}));
    // A stone beside two courses of brick.
    const Repeat wall = brick(1, 0.5);
    // The stone reaches from 0 to 0.4 and the bricks from there to 1, where the next stone begins.
    // Only the lower course has a joint, at 0.7. The last three strokes are marks on the stone.
    table.push_back(drawn("BRSTONE", "Brick and stone",
                          Lines{continuous(0, 0.5)} + strokes(wall, {{{0, 0}, {0, 0.5}},
                                                                     {{0.4, 0}, {0.4, 0.5}},
                                                                     {{0.4, 0.25}, {1, 0.25}},
                                                                     {{0.7, 0}, {0.7, 0.25}},
                                                                     {{0.08, 0.14}, {0.2, 0.14}},
                                                                     {{0.2, 0.36}, {0.3, 0.36}},
                                                                     {{0.24, 0.2}, {0.3, 0.26}}})));
    // The dashes at 0.175 lie in the middle of the free band between 0.1 and 0.25.
    table.push_back(
        drawn("CLAY", "Clay material",
              level(0.25, {0, 0.05, 0.1}) + Lines{{0, {0, 0.175}, {0.16, 0.25}, {0.2, -0.12}}}));
    const Repeat bark = grid(0.25, 0.25);
    // The slanted strokes are 0.125 high but repeat every 0.25, so every second band between the
    // level lines stays empty.
    table.push_back(
        drawn("CORK", "Cork material",
              Lines{continuous(0, 0.125)} + strokes(bark, {{{0.125, 0}, {0, 0.125}},
                                                           {{0.165, 0}, {0.04, 0.125}},
                                                           {{0.205, 0}, {0.08, 0.125}}})));
    table.push_back(drawn(
        "CROSS", "A series of crosses",
        strokes(brick(0.5, 0.25), {{{-0.0625, 0}, {0.0625, 0}}, {{0, -0.0625}, {0, 0.0625}}})));
    table.push_back(drawn("DASH", "Dashed lines", {{0, {}, {0.125, 0.125}, {0.125, -0.125}}}));
    // The next slanted stroke on the same line is one column to the right and two rows up, at
    // (0.5, 0.5). This gives a period of 0.7071 with a dash of 0.3536, so the line is drawn in
    // every second layer.
    table.push_back(
        drawn("DOLMIT", "Geological rock layering",
              {continuous(0, 0.25), stroke({{0.5, 0}, {0, 0.25}}, {0, 0}, {0.25, 0.25})}));
    // Each row is shifted by 0.03125, half the distance between dots, so its dots stand over the
    // gaps of the row below.
    table.push_back(drawn("DOTS", "A series of dots", {{0, {}, {0.03125, 0.0625}, {0, -0.0625}}}));
    // Squares with three horizontal strokes, and between them squares with three vertical ones.
    table.push_back(drawn("EARTH", "Earth or ground (subterranean)",
                          strokes(brick(0.5, 0.25), {{{0.01, 0.04}, {0.24, 0.04}},
                                                     {{0.01, 0.125}, {0.24, 0.125}},
                                                     {{0.01, 0.21}, {0.24, 0.21}},
                                                     {{0.29, 0.01}, {0.29, 0.24}},
                                                     {{0.375, 0.01}, {0.375, 0.24}},
                                                     {{0.46, 0.01}, {0.46, 0.24}}})));
    table.push_back(tiled("ESCHER", "Escher pattern", escher_tile()));
    // The second stroke ends at (0.5, 0), where the next copy of the first one begins, so each row
    // is an unbroken zigzag line.
    table.push_back(
        drawn("FLEX", "Flexible material",
              strokes(grid(0.5, 0.25), {{{0, 0}, {0.25, 0.125}}, {{0.25, 0.125}, {0.5, 0}}})));
    table.push_back(drawn("GOST_GLASS", "Glass material",
                          strokes(brick(0.5, 0.25), {{{0.02, 0.1}, {0.1, 0.18}},
                                                     {{0.02, 0.02}, {0.18, 0.18}},
                                                     {{0.1, 0.02}, {0.18, 0.1}}})));
    table.push_back(drawn(
        "GOST_GROUND", "Ground (GOST)",
        strokes(brick(0.6, 0.3),
                {{{0, 0}, {0.22, 0.22}}, {{0.08, 0}, {0.3, 0.22}}, {{0.16, 0}, {0.38, 0.22}}})));
    // Each family has a vertical line every 0.25. The origins at 0, 0.0833 and 0.1667 divide this
    // into thirds, and different dashes keep the gaps from forming a regular figure.
    table.push_back(drawn("GOST_WOOD", "Wood material",
                          {{90, {}, {0.35, -0.25}, {0.6, -0.06}},
                           {90, {0.0833, 0}, {0.5, -0.25}, {0.4, -0.1}},
                           {90, {0.1667, 0.2}, {0.2, -0.25}, {0.9, -0.08}}}));
    table.push_back(tiled("GRASS", "Grass area", grass_tile()));
}

void add_materials_from_grate(std::vector<Pattern>& table) {
    table.push_back(drawn("GRATE", "Grated area", {continuous(0, 0.0625), continuous(90, 0.25)}));
    table.push_back(tiled("GRAVEL", "Gravel pattern", gravel_tile()));
    table.push_back(tiled("HEX", "Hexagons", hexagon_tile()));
    table.push_back(tiled("HONEY", "Honeycomb pattern", honeycomb_tile()));
    // Each line is shifted by as much as it is spaced, so the ends of the dashes form slopes at 45
    // degrees to the lines. After eight lines the shift is 0.5, a whole period.
    table.push_back(drawn(
        "HOUND", "Houndstooth check",
        {{0, {}, {0.0625, 0.0625}, {0.25, -0.25}}, {90, {}, {0.0625, 0.0625}, {0.25, -0.25}}}));
    const Repeat batt = grid(0.25, 0.25);
    table.push_back(
        drawn("INSUL", "Insulation material",
              Lines{continuous(0, 0.25)} +
                  strokes(batt, {{{0, 0}, {0.125, 0.25}}, {{0.125, 0.25}, {0.25, 0}}})));
    table.push_back(drawn("LINE", "Parallel horizontal lines", {continuous(0, 0.125)}));
    // A dash of 0.25 is followed by three dots, at 0.35, 0.45 and 0.55. The next dash begins at
    // 0.65.
    table.push_back(drawn("MUDST", "Mud and sand",
                          {{0, {}, {0.35, 0.125}, {0.25, -0.1, 0, -0.1, 0, -0.1, 0, -0.1}}}));
    table.push_back(drawn("NET", "Horizontal and vertical grid",
                          {continuous(0, 0.125), continuous(90, 0.125)}));
    // All three families have a line through the origin and equal spacing, so their lines meet in
    // common points and form triangles only.
    table.push_back(drawn("NET3", "Network pattern 0-60-120",
                          {continuous(0, 0.125), continuous(60, 0.125), continuous(120, 0.125)}));
    table.push_back(drawn("PLAST", "Plastic material", level(0.25, {0, 0.04, 0.08})));
    table.push_back(drawn("PLASTI", "Plastic material", level(0.25, {0, 0.04, 0.08, 0.165})));
    // The rows of dots run midway between the lines, as 0.0884 / sqrt(2) is about 0.0625, half the
    // spacing.
    table.push_back(drawn("SACNCR", "Concrete",
                          {continuous(45, 0.125), {45, {0.0884, 0}, {0.05, 0.125}, {0, -0.1}}}));
    table.push_back(
        drawn("SQUARE", "Small aligned squares",
              {{0, {}, {0, 0.125}, {0.125, -0.125}}, {90, {}, {0, 0.125}, {0.125, -0.125}}}));
    // Three families of lines that form hexagons, each with six triangles around it.
    table.push_back(
        drawn("STARS", "Star of David",
              {continuous(0, 0.25 * std::sqrt(0.75)), continuous(60, 0.25 * std::sqrt(0.75)),
               continuous(120, 0.25 * std::sqrt(0.75), {0.125, 0})}));
    table.push_back(drawn("STEEL", "Steel material", slanted(0.1875, {0, 0.0625})));
    table.push_back(tiled("SWAMP", "Marshy area", swamp_tile()));
    table.push_back(drawn("TRANS", "Heat transfer material",
                          {continuous(0, 0.25), {0, {0, 0.125}, {0.125, 0.25}, {0.125, -0.125}}}));
    const double side = 0.1875, rise = side * std::sqrt(0.75);
    // The figure repeats at twice the side of a triangle. So in each of the three directions a
    // stroke of 0.1875 is followed by an equal gap, and neighboring triangles touch only at their
    // corners.
    table.push_back(drawn(
        "TRIANG", "Equilateral triangles",
        strokes(triangles(2 * side),
                {{{0, 0}, {side, 0}}, {{0, 0}, {side / 2, rise}}, {{side, 0}, {side / 2, rise}}})));
    // The first vector leads from one step to the next: the upright stroke ends at (0.125, 0.125),
    // where the next level one begins. The second vector sets the staircases 0.25 apart.
    const Repeat stairs{{0.125, 0.125}, {0.25, 0}};
    table.push_back(drawn("ZIGZAG", "Staircase effect",
                          strokes(stairs, {{{0, 0}, {0.125, 0}}, {{0.125, 0}, {0.125, 0.125}}})));
}

void add_iso_lines(std::vector<Pattern>& table) {
    const double dot = 0.5;  // length of a dash that is short enough to look like a dot
    table.push_back(iso("ISO02W100", "Dashed line", {12, -3}));
    table.push_back(iso("ISO03W100", "Dashed space line", {12, -18}));
    table.push_back(iso("ISO04W100", "Long dashed dotted line", {24, -3, dot, -3}));
    table.push_back(iso("ISO05W100", "Long dashed double dotted line", {24, -3, dot, -3, dot, -3}));
    table.push_back(iso("ISO06W100", "Long dashed triplicate dotted line",
                        {24, -3, dot, -3, dot, -3, dot, -3}));
    table.push_back(iso("ISO07W100", "Dotted line", {dot, -3}));
    table.push_back(iso("ISO08W100", "Long dashed short dashed line", {24, -3, 6, -3}));
    table.push_back(
        iso("ISO09W100", "Long dashed double short dashed line", {24, -3, 6, -3, 6, -3}));
    table.push_back(iso("ISO10W100", "Dashed dotted line", {12, -3, dot, -3}));
    table.push_back(iso("ISO11W100", "Double dashed dotted line", {12, -3, 12, -3, dot, -3}));
    table.push_back(iso("ISO12W100", "Dashed double dotted line", {12, -3, dot, -3, dot, -3}));
    table.push_back(
        iso("ISO13W100", "Double dashed double dotted line", {12, -3, 12, -3, dot, -3, dot, -3}));
    table.push_back(
        iso("ISO14W100", "Dashed triplicate dotted line", {12, -3, dot, -3, dot, -3, dot, -3}));
    table.push_back(iso("ISO15W100", "Double dashed triplicate dotted line",
                        {12, -3, 12, -3, dot, -3, dot, -3, dot, -3}));
}

std::vector<Pattern> build_table() {
    std::vector<Pattern> table;
    // Has neither lines nor a tile, and `drawn_pattern` recognizes it by that.
    table.push_back(drawn("SOLID", "Solid fill", {}));
    add_section_linings(table);
    add_buildings(table);
    add_materials_to_grass(table);
    add_materials_from_grate(table);
    add_iso_lines(table);
    return table;
}

}  // namespace

// The table is built on the first call and doesn't change afterwards. So references and pointers
// to its patterns stay valid, and `PlacedPattern` relies on this when it keeps a pointer to a
// tile.
const std::vector<Pattern>& patterns() {
    static const std::vector<Pattern> table = build_table();
    return table;
}

// Returns the first match, or null if no pattern has this name.
const Pattern* find_pattern(std::string_view name) {
    for (const Pattern& pattern : patterns()) {
        if (equal_ignoring_case(pattern.name, name)) return &pattern;
    }
    return nullptr;
}

// Falls back to ANSI31 for unknown names and for patterns without lines or tile, such as SOLID.
// The fallback is dereferenced without a test, so ANSI31 must stay in the table.
const Pattern& drawn_pattern(std::string_view name) {
    const Pattern* found = find_pattern(name);
    return found && (found->tile || !found->lines.empty()) ? *found : *find_pattern("ANSI31");
}

}  // namespace quv::hatch
