/*
 * Adds lines and arcs to a document, lets plan_join() work out which of the picked objects belong
 * together and join_objects() carry this out, and then checks the objects that are left. Drawing
 * bundles a document with its undo record and edit context, and joins the pieces of long curves;
 * Sheet extends it by layers for cut and creased lines. The later tests use small outlines in
 * which several lines meet at a corner, so that the look of the lines has to decide which of them
 * go together.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <numeric>
#include <random>
#include <set>

#include "commands/modify/join_paths.h"
#include "model/geometry/path.h"

// Tests JOIN with so many lines that the tests would take hours if all pairs of lines were compared
// again after each merge.
namespace quv::commands {
namespace {

constexpr std::size_t count = 50000;

// The order of the members matters: `edit` is built from `doc` and `record`, which must exist
// before it.
struct Drawing {
    Document doc;
    UndoRecord record;
    EditContext edit{doc, record};

    /// Divides the curve `place` into lines, and joins these in a random order and direction.
    Joined join(P (*place)(double share)) {
        std::vector<std::size_t> order(count);
        std::iota(order.begin(), order.end(), 0);
        // A fixed seed, so that a failure can be repeated.
        std::mt19937 random(1);
        std::ranges::shuffle(order, random);
        Picks picks;
        for (const std::size_t i : order) {
            // The end of piece i and the start of piece i + 1 come from the same quotient, so they
            // are equal to the last bit. Only the end of a closed curve may miss its start
            // slightly, as the sine of 2 pi is not exactly 0 in doubles.
            P a = place(static_cast<double>(i) / count), b = place((i + 1.0) / count);
            if (random() % 2) std::swap(a, b);
            picks.push_back(edit.add_new_entity(Line{a, b}));
        }
        return join_objects(edit, plan_join(doc, picks));
    }
};

TEST(Join, PutsManyLinesInARow) {
    Drawing d;
    const Joined joined = d.join([](double share) { return at_angle(2 * pi * share) * 1e4; });
    EXPECT_EQ(joined.sources, count);
    EXPECT_EQ(joined.results, 1U);
    const Pline* outline = d.doc.entity(0)->as<Pline>();
    ASSERT_TRUE(outline);
    // The last corner must not repeat the first: 50000 sides that close give 50000 corners.
    EXPECT_TRUE(outline->closed);
    EXPECT_EQ(outline->pts.size(), count);
}

// The pieces, each 10 long, lie on one straight line. They must become a plain line from end to
// end, 5e5 long as 3e5 and 4e5 are the legs of its triangle, and not a polyline with corners in
// between.
TEST(Join, MakesOneLineOfManyPieces) {
    Drawing d;
    const Joined joined = d.join([](double share) { return P{3e5, 4e5} * share; });
    EXPECT_EQ(joined.results, 1U);
    const Line* line = d.doc.entity(0)->as<Line>();
    ASSERT_TRUE(line);
    EXPECT_NEAR(distance(line->a, line->b), 5e5, 1e-3);
    EXPECT_EQ(d.doc.entities.live_count(), 1U);
}

TEST(Join, IgnoresArcsThatEndFarOutside) {
    Drawing d;
    // This arc goes from near the origin to a point that is a million kilometres away.
    d.edit.add_new_entity(Arc{{0, 1e12}, 1e12, -pi / 2, 0});
    // It runs from (1, 1) to about (0.54, 1.84). Both ends are near the start of the large arc but
    // do not touch it, so there is nothing to join.
    d.edit.add_new_entity(Arc{{0, 1}, 1, 0, 1});
    EXPECT_EQ(join_objects(d.edit, plan_join(d.doc, {0, 1})).results, 0U);
}

TEST(Join, TellsLinesThroughOnePointApart) {
    Drawing d;
    const P center{3e5, 4e5};
    Picks picks;
    for (std::size_t i = 0; i < count; ++i) {
        const double angle = 2 * pi * static_cast<double>(i) / count;
        picks.push_back(d.edit.add_new_entity(Line{center, center + at_angle(angle) * 1e3}));
    }
    const Joined joined = join_objects(d.edit, plan_join(d.doc, picks));
    EXPECT_EQ(joined.sources, count);
    EXPECT_EQ(joined.results, count / 2);
    // The results stand where the first half of the lines stood, so their indexes run from 0
    // without gaps.
    for (std::size_t i = 0; i < count / 2; ++i) {
        const Line* line = d.doc.entity(i)->as<Line>();
        ASSERT_TRUE(line);
        EXPECT_NEAR(distance(line->a, line->b), 2e3, 1e-6);
    }
}

/// Lines that a machine cuts are on layer 1, and lines that it creases are on layer 2.
Entity cut(P a, P b) { return {.geom = Line{a, b}, .layer = 1}; }
Entity crease(P a, P b) { return {.geom = Line{a, b}, .layer = 2}; }

struct Sheet : Drawing {
    Sheet() {
        doc.layers.resize(3);
        // A line on layer 1 with colour 1 of its own looks like its neighbours, and one with
        // colour 5 does not; the cases below use both.
        doc.layers[1].color = Color::aci(1);
        doc.layers[2].color = Color::aci(5);
    }
    // `polyline` is the index of an object that the others are joined onto. In a new sheet the
    // indexes follow `objects`, so 0 means the first of these.
    Joined join(std::vector<Entity> objects, std::optional<EntityIndex> polyline = {}) {
        Picks picks;
        for (Entity& object : objects) picks.push_back(edit.add_entity(std::move(object)));
        return join_objects(edit, plan_join(doc, picks, polyline));
    }
    /// Describes each remaining object by its layer and shape: "1: 4 corners, closed".
    std::vector<std::string> left() const {
        std::vector<std::string> objects;
        doc.entities.for_each([&](EntityIndex, const Entity& entity) {
            std::string& object = objects.emplace_back(std::to_string(entity.layer) + ": ");
            const Pline* pline = entity.as<Pline>();
            object += pline ? std::to_string(pline->pts.size()) + " corners" : "line";
            if (pline && pline->closed) object += ", closed";
        });
        return objects;
    }
};

TEST(Join, ClosesOutlinesOfOneLookFirst) {
    // Returns a changed copy, so the sides that the cases share stay as they are.
    const auto with = [](Entity entity, auto member, auto value) {
        entity.*member = value;
        return entity;
    };
    const P a{0, 0}, b{60, 0}, c{60, 90}, d{0, 90};
    const Entity ab = cut(a, b), bc = cut(b, c), cd = cut(c, d), da = cut(d, a), ac = cut(a, c);
    const Entity open = {.geom = Pline{{a, b, c, d}}, .layer = 1};
    const std::uint8_t dashed = linetype::index_from_name("Dashed");
    // Lines of one look are joined first: in the first case the crease meets two sides at a and
    // two at c, yet the four cuts close without it. Another look is accepted where the outline
    // would otherwise stay open, as in "a side on another layer".
    const struct {
        const char* name;
        std::vector<Entity> objects;
        // Listed by index. In these cases a joined object has the place and the layer of its
        // earliest piece, so a crease followed by a cut gives "2: line".
        std::vector<std::string> left;
        // Such a polyline may pass a corner twice: the one that ends at a triangle runs through
        // (70, 0), b, a, c, d and a again, which makes 6 corners.
        bool onto_first = false;
    } cases[] = {
        {"a crease", {crease(a, c), ab, bc, cd, da}, {"2: line", "1: 4 corners, closed"}},
        {"an engraved line in another colour",
         {ab, with(ac, &Entity::color, Color::aci(5)), bc, cd, da},
         {"1: 4 corners, closed", "1: line"}},
        {"a dashed line",
         {ab, with(ac, &Entity::lt, dashed), bc, cd, da},
         {"1: 4 corners, closed", "1: line"}},
        {"a side that has the layer's colour as a colour of its own",
         {crease(a, c), ab, bc, cd, with(da, &Entity::color, Color::aci(1))},
         {"2: line", "1: 4 corners, closed"}},
        {"creases that meet",
         {ab, bc, cd, da, crease(a, {30, 45}), crease({30, 45}, b)},
         {"1: 4 corners, closed", "2: 3 corners"}},
        {"a slit that ends at a crease",
         {ab, bc, cd, da, cut({30, 0}, {30, 20}), crease({30, 20}, {30, 90})},
         {"1: 4 corners, closed", "1: line", "2: line"}},
        {"a slit in two pieces at a corner, in line with a side",
         {ab, bc, cd, da, cut(b, {60, -9}), cut({60, -9}, {70, -9}), crease(a, c)},
         {"1: 4 corners, closed", "1: 3 corners", "2: line"}},
        {"a hole with a side on another layer",
         {ab, bc, cd, da, cut({9, 9}, {9, 20}), cut({9, 20}, {20, 9}), crease({20, 9}, {9, 9})},
         {"1: 4 corners, closed", "1: 3 corners, closed"}},
        {"lines beside an outline",
         {ab, bc, cd, da, cut({90, 0}, {90, 9}), crease({90, 9}, {99, 9})},
         {"1: 4 corners, closed", "1: 3 corners"}},
        {"a side on another layer", {ab, crease(b, c), cd, da}, {"1: 4 corners, closed"}},
        {"halves of a side on two layers", {crease(a, {30, 0}), cut({30, 0}, b)}, {"2: line"}},
        {"a polyline that gets its last side",
         {open, crease(d, {9, 9}), da},
         {"1: 4 corners, closed", "2: line"},
         true},
        {"a polyline with a slit at its corner",
         {open, cut(b, {70, 0}), da, crease(a, c)},
         {"1: 4 corners, closed", "1: line", "2: line"},
         true},
        {"a polyline that ends at a triangle",
         {cut(b, a), cut(a, c), cut(c, d), cut(d, a), crease(b, {70, 0})},
         {"1: 6 corners"},
         true},
        {"a polyline that goes on around a triangle on another layer",
         {cut(b, a), crease(a, c), crease(c, d), crease(d, a)},
         {"1: 5 corners"},
         true},
    };
    for (const auto& one : cases) {
        Sheet sheet;
        sheet.join(one.objects, one.onto_first ? std::optional<EntityIndex>(0) : std::nullopt);
        EXPECT_EQ(sheet.left(), one.left) << one.name;
    }
}

/// Joins the lines of templates for boxes. A template consists of squares, each of which is
/// connected to an earlier square by a crease. All other sides are cut: the outline, and the slits
/// between neighbouring squares.
TEST(Join, LeavesNoCreaseOrSlitInTheOutlineOfANet) {
    using Square = std::pair<int, int>;
    std::mt19937 random(1);
    for (int net = 0; net < 60; ++net) {
        std::set<Square> squares{{0, 0}};
        std::set<std::pair<Square, Square>> creases;
        while (squares.size() < 8) {
            const Square from = *std::next(squares.begin(), random() % squares.size());
            Square next = from;
            (random() % 2 ? next.first : next.second) += random() % 2 ? 1 : -1;
            // A square that is already there is refused, and another try follows. Eight squares
            // thus get exactly seven creases, each stored with the smaller square first.
            if (squares.insert(next).second) creases.insert(std::minmax(from, next));
        }
        std::vector<Entity> sides;
        double around = 0, slits = 0;
        for (const Square& square : squares) {
            const auto& [x, y] = square;
            const P at{x * 50.0, y * 50.0};
            const std::array corners{at, at + P{50, 0}, at + P{50, 50}, at + P{0, 50}};
            // In the order of the sides: below, right, above and left, so beyond[i] lies across
            // the side that starts at corners[i].
            const Square beyond[] = {{x, y - 1}, {x + 1, y}, {x, y + 1}, {x - 1, y}};
            for (std::size_t i = 0; i < 4; ++i) {
                const bool is_outside = !squares.contains(beyond[i]);
                if (!is_outside && beyond[i] < square) continue;  // the neighbour adds this side
                const P from = corners[i], to = corners[(i + 1) % 4];
                // A neighbour that comes earlier was skipped above, so the pair has the smaller
                // square first, as in `creases`. Pairs with an empty place are not found, and
                // these sides are cut.
                const bool is_crease = creases.contains({square, beyond[i]});
                sides.push_back(is_crease ? crease(from, to) : cut(from, to));
                if (!is_crease) (is_outside ? around : slits) += 50;
            }
        }
        std::ranges::shuffle(sides, random);
        Sheet sheet;
        sheet.join(sides);
        sheet.doc.entities.for_each([&](EntityIndex, const Entity& entity) {
            if (entity.layer != 1) return;
            const auto path = path::from_entity(entity);
            // Takes the cut lengths off again, closed paths from the outline and open ones from
            // the slits. If a slit had become part of the outline, `around` would end below zero
            // and `slits` above it.
            for (const PathSeg& side : path->segs) (path->closed ? around : slits) -= side.length();
        });
        EXPECT_NEAR(around, 0, 1e-6) << "net " << net;
        EXPECT_NEAR(slits, 0, 1e-6) << "net " << net;
    }
}

}  // namespace
}  // namespace quv::commands
