/*
 * Checks that taking an entity apart, mirroring it or turning it leaves what it shows in place.
 * The Explode tests call tess::explode_entity, often on a reference to a block, and look at the
 * geometry, looks, groups and order of the pieces. Where the whole result counts, picture turns
 * strokes and labels into sorted texts, so that a reference and its pieces can be compared. The
 * Mirror tests transform an entity, and corners and are_images then compare its points with the
 * image of the old ones.
 */
#include <gtest/gtest.h>

#include <algorithm>

#include "base/numbers.h"
#include "base/text.h"
#include "drawn.h"
#include "model/geometry/geom.h"

namespace quv {
namespace {

using Pieces = std::optional<std::vector<Entity>>;

TEST(Explode, RefusesWhatHasNoParts) {
    Drawing drawing;
    for (const Geom& geom :
         {Geom(Line{}), Geom(Circle{}), Geom(Text{}), Geom(Solid{}), Geom(reference("none"))}) {
        // An empty optional is the refusal. A reference to a block that does not exist is refused
        // in the same way.
        EXPECT_FALSE(tess::explode_entity(entity_of(geom), drawing.document));
    }
}

TEST(Explode, GivesPiecesTheLooksOfTheReference) {
    Drawing drawing;
    Entity plain = entity_of(Line{{1, 0}, {2, 0}}), on_layer = plain, by_block = plain;
    on_layer.layer = by_block.layer = 1;
    by_block.color = Color::by_block();
    by_block.lt = linetype::by_block;
    by_block.lw = lineweight::by_block;
    drawing.put_block("B", {plain, on_layer, by_block}, {1, 0});
    Entity shown = entity_of(reference("B", {100, 0}, 2));
    shown.layer = 5;
    shown.color = Color::aci(3);
    shown.lt = 4;
    shown.lw = 30;

    const Pieces pieces = tess::explode_entity(shown, drawing.document);
    ASSERT_TRUE(pieces && pieces->size() == 3);
    const auto& p = *pieces;
    // The base is taken off before the scale, and the place is added last: (2 - 1) * 2 + 100 =
    // 102.
    EXPECT_EQ(p[0].as<Line>()->b, (P{102, 0}));
    // This line was left on the default layer, so it takes both the layer and the color of the
    // reference.
    EXPECT_TRUE(p[0].layer == 5 && p[0].color == Color::aci(3));
    // A piece with a layer of its own stays there, and its color goes on coming from that layer.
    EXPECT_TRUE(p[1].layer == 1 && p[1].color == Color::by_layer());
    // What is set by block comes from the reference, but the layer does not.
    EXPECT_TRUE(p[2].layer == 1 && p[2].color == Color::aci(3) && p[2].lt == 4 && p[2].lw == 30);
}

TEST(Explode, GivesEachCopyGroupsOfItsOwn) {
    Drawing drawing;
    Entity single = entity_of(Line{{0, 0}, {1, 0}}), grouped = single, inside = single;
    grouped.group = 7;
    inside.group = 1;
    drawing.put_block("Inner", {inside});
    // The inner reference is rotated, and the outer one has an uneven scale. Together they would
    // shear the block, so both references have to be exploded.
    Insert turned = reference("Inner");
    turned.rot = 1;
    drawing.put_block("B", {grouped, single, grouped, entity_of(turned)});
    Insert row = reference("B", {}, 2);
    row.sy = 1;
    row.arr = Shared<ArrayDef>(ArrayDef{ArrayDef::Rect{2, 1, 5, 0}});
    const Pieces pieces = tess::explode_entity(entity_of(row), drawing.document);
    std::vector<std::uint32_t> groups;
    for (const Entity& piece : *pieces) groups.push_back(piece.group);
    // Group 7 becomes 1 in the first copy and 3 in the second, while the group inside Inner
    // becomes 2 and 4. A 0 means no group and has to stay 0, or single lines would be tied
    // together.
    EXPECT_EQ(groups, (std::vector<std::uint32_t>{1, 0, 1, 2, 3, 0, 3, 4}));
}

TEST(Explode, KeepsArcsRoundUnderUnevenScales) {
    Drawing drawing;
    // The bulge of 1 makes the first side a half circle; the second side is straight.
    drawing.put_block("B", {entity_of(Pline{{{0, 0}, {2, 0}, {2, 5}}, {1}, false})});
    Insert insert = reference("B", {}, 2);
    EXPECT_EQ(tess::explode_entity(entity_of(insert), drawing.document)->at(0).kind(),
              GeomKind::Pline);
    insert.sy = 1;
    const Pieces pieces = tess::explode_entity(entity_of(insert), drawing.document);
    ASSERT_EQ(pieces->size(), 2u);
    // A bulge describes an arc of a circle, so the stretched half circle has to leave the polyline
    // as an ellipse. The straight side at x = 2 becomes a line at x = 4.
    EXPECT_EQ(pieces->at(0).kind(), GeomKind::Ellipse);
    EXPECT_EQ(pieces->at(1).as<Line>()->b, (P{4, 5}));
}

TEST(Explode, TurnsTextsAndDimensionsIntoWhatTheyShow) {
    Drawing drawing;
    Text text{{0, 10}, 2, 0, "first\n \nthird"};
    text.mw = 50;
    const Pieces lines = tess::explode_entity(entity_of(text), drawing.document);
    ASSERT_EQ(lines->size(), 2u);
    // The blank line gives no piece but keeps its room. The third line therefore lies two steps of
    // 1.6 * 2 = 3.2 below y = 10, at 3.6.
    EXPECT_TRUE(near(lines->at(1).as<Text>()->p, {0, 10 - 2 * 1.6 * 2}));
    EXPECT_FALSE(lines->at(1).as<Text>()->multiline());

    Dim dim;
    dim.b = {10, 0};
    dim.loc = {0, 5};
    const Pieces parts = tess::explode_entity(entity_of(Shared<Dim>(dim)), drawing.document);
    std::array<int, geom_kind_count> kinds{};
    // The index of the geometry is read as a GeomKind below, so both have to keep the same order.
    for (const Entity& piece : *parts) ++kinds[piece.geom.index()];
    EXPECT_EQ(kinds[static_cast<int>(GeomKind::Line)], 3);
    EXPECT_EQ(kinds[static_cast<int>(GeomKind::Hatch)], 2) << "arrowheads";
    EXPECT_EQ(kinds[static_cast<int>(GeomKind::Text)], 1);
}

TEST(Explode, TakesDenseHatchesApartWhateverTheUnit) {
    Hatch hatch;
    hatch.htype = HatchType::User;
    hatch.spacing = 0.03;
    hatch.loops = {{{0, 0}, {1, 0}, {1, 1}, {0, 1}}};
    Drawing drawing;
    const Pieces lines = tess::explode_entity(entity_of(Shared<Hatch>(hatch)), drawing.document);
    // Lines at 0, 0.03 and so on up to 0.99 cross the unit square: 33 steps fit into it, which
    // makes 34 lines.
    EXPECT_EQ(lines->size(), 34u);
}

/// Exploding an annotative text of two lines gives a text for each line. These texts store their
/// height on paper, but their places are those of the lines in the model.
TEST(Explode, LeavesAnnotativeLinesWhereTheyShow) {
    Drawing drawing;
    drawing.document.settings.set_number("annoScale", 0.01);
    Text text{{0, 10}, 2, 0, "first\nsecond"};
    text.mw = 50;
    Entity paragraph = entity_of(text);
    paragraph.set_anno_scales(std::vector{0.01});
    const Pieces lines = tess::explode_entity(paragraph, drawing.document);
    ASSERT_EQ(lines->size(), 2u);
    // A height of 2 on paper is 200 in the model at a scale of 0.01, so the second line lies 1.6 *
    // 200 = 320 below the first, at -310.
    EXPECT_TRUE(near(lines->at(1).as<Text>()->p, {0, 10 - 1.6 * 200}));
    EXPECT_EQ(lines->at(1).as<Text>()->h, 2);

    drawing.put_block("B", {paragraph});
    Insert mirrored = reference("B");
    mirrored.sy = -1;  // the block is upside down
    const Pieces whole = tess::explode_entity(entity_of(mirrored), drawing.document);
    // In the block, the two lines reach from 210 down to -310, so their mirror image fills -210 to
    // 310. The text stays upright, so its first line, 200 high, has its top at 310 and its base at
    // 110, which is -10 + 120.
    EXPECT_TRUE(near(whole->at(0).as<Text>()->p, {0, -10 + (1.6 - 1) * 200}));
}

TEST(Explode, KeepsTheJointsAndTheGroundOfHatches) {
    Hatch hatch;
    hatch.htype = HatchType::User;
    hatch.spacing = 1;
    hatch.bg = Color::aci(3);
    hatch.loops = {{{0, 0}, {9, 0}, {9, 9}, {0, 9}}};
    Drawing drawing;
    drawing.put_block("B", {entity_of(Shared<Hatch>(hatch))}, {1, 1});
    const Pieces placed =
        tess::explode_entity(entity_of(reference("B", {0.5, 20.5})), drawing.document);
    // The hatch has no origin of its own, so its lines are counted from (0, 0) in the block. That
    // point moves to (0 - 1 + 0.5, 0 - 1 + 20.5) and has to be stored, or the lines would shift.
    // If it is missing, P{} stands in and the check fails.
    EXPECT_TRUE(near(placed->at(0).hatch()->origin.value_or(P{}), {-0.5, 19.5}));
    const Pieces pieces = tess::explode_entity(placed->at(0), drawing.document);
    // The ground comes first, as a solid hatch in the background color, and the lines follow, so
    // they can lie over it.
    EXPECT_EQ(pieces->at(0).hatch()->htype, HatchType::Solid);
    EXPECT_EQ(pieces->at(0).color, Color::aci(3));
    EXPECT_TRUE(pieces->at(1).as<Line>());
}

/// Returns everything that some entities draw, as a sorted list of texts. Two such lists can be
/// compared.
std::vector<std::string> picture(Drawing& drawing, const std::vector<Entity>& entities) {
    std::vector<std::string> strokes;
    const auto of_point = [](P p) {
        // Adding 0.0 turns a negative zero into a positive one, so that both give the same text.
        return format_fixed_decimals(p.x + 0.0, 6) + "," + format_fixed_decimals(p.y + 0.0, 6);
    };
    for (const Entity& entity : entities) {
        // The loop binds to a member of the temporary Drawn, which keeps the whole object alive
        // until the loop ends. A function that returned a reference to the lines would not do so.
        for (const auto& [a, b, color, style] : drawing.draw(entity).lines) {
            strokes.push_back(message("line {} {} color {} scale {} weight {} pattern {} width {}",
                                      of_point(a), of_point(b), color,
                                      format_shortest(style.lt_scale), style.lw, style.pattern,
                                      style.width));
        }
        std::vector<TextLabel> labels;
        tess::collect_labels(entity, drawing.styles(), 0, labels);
        // The cosine gives the same text for angles that differ by a full turn.
        for (const TextLabel& label : labels) {
            strokes.push_back(message(
                "\"{}\" at {} height {} turned {} aligned {}", label.text.view(), of_point(label.p),
                format_fixed_decimals(label.height, 6),
                format_fixed_decimals(std::cos(label.rotation), 6), static_cast<int>(label.align)));
        }
    }
    // Pieces may be drawn in another order than the reference draws them, and that is not to count
    // as a difference.
    std::ranges::sort(strokes);
    return strokes;
}

TEST(Explode, LeavesThePictureOfAReferenceAsItWas) {
    Drawing drawing;
    Document& document = drawing.document;
    document.layers.push_back({.name = "Walls", .linetype = "Dashed", .color = Color::aci(1)});
    document.layers.push_back({.name = "Axes", .linetype = "Center", .color = Color::aci(3)});
    // The two new layers are addressed as 2 and 3, which counts on a fresh document having two
    // layers already.
    document.layers[2].lineweight = 50;
    document.layers[3].lineweight = 100;

    const auto looking = [](Geom geom, std::uint32_t layer, bool by_block) {
        Entity entity = entity_of(std::move(geom));
        entity.layer = layer;
        if (!by_block) return entity;
        entity.color = Color::by_block();
        entity.lt = linetype::by_block;
        entity.lw = lineweight::by_block;
        return entity;
    };
    drawing.put_block(
        "Leaf", {looking(Line{{0, 0}, {1, 0}}, 0, false), looking(Line{{0, 1}, {1, 1}}, 3, true)});
    Insert leaf = reference("Leaf", {4, 1}, 2);
    leaf.rot = 0.5;  // so the outer reference, with its uneven scale, shears it
    Text text{{1, 2}, 1.5, 0.3, "first\nsecond"};
    Text right = text;
    right.align = TextAlign::Right;
    Table table{.p = {2, 9}, .rows = {3, 2, 2}, .cols = {4, 7, 5}, .th = 1};
    table.cells = {{"Doors"}, {"Type", "Width", "Count"}};
    table.title = true;
    std::vector<Entity> objects{entity_of(leaf), entity_of(text), entity_of(right),
                                entity_of(Shared(table))};
    table.rot = pi / 2;
    objects.push_back(entity_of(Shared(table)));
    for (const std::uint32_t layer : {0, 2, 3}) {
        for (const bool by_block : {false, true}) {
            // Layers 0, 2 and 3 give x = 0, 4 and 6, and by_block adds 1, so no two of the six
            // lines coincide.
            const double x = layer * 2 + by_block;
            objects.push_back(looking(Line{{x, 0}, {x, 5}}, layer, by_block));
        }
    }
    drawing.put_block("B", objects, {1, 1});

    // The first three scales keep shapes similar, two of them mirrored. The last two are uneven,
    // and only these shear the rotated leaf, so that it has to be exploded as well.
    for (const P scale : {P{1, 1}, P{-2, 2}, P{2, -2}, P{3, 1}, P{-1, 0.5}}) {
        for (const bool own_looks : {false, true}) {
            Insert insert = reference("B", {10, 20});
            insert.sx = scale.x;
            insert.sy = scale.y;
            insert.rot = 0.7;
            Entity shown = looking(insert, 2, false);
            // Without looks of its own, the reference hands on those of layer 2. With them, parts
            // that are set by block have to show the color, linetype and weight given here.
            if (own_looks) {
                shown.color = Color::aci(5);
                shown.lt = linetype::index_from_name("Hidden");
                shown.lw = 30;
                shown.props.set_number("linetypeScale", 3);
            }
            const Pieces pieces = tess::explode_entity(shown, document);
            EXPECT_EQ(picture(drawing, *pieces), picture(drawing, {shown}))
                << scale.x << " by " << scale.y;
        }
    }
}

TEST(Explode, GoesOnHidingWhatACoverHides) {
    Drawing drawing;
    std::vector<Entity> objects(3, entity_of(Line{{-5, 1}, {5, 1}}));
    objects[1].geom = Wipeout{{{0, 0}, {2, 0}, {2, 2}, {0, 2}}};
    // The cover gets order 5, between two equal lines at 0 and 10, so it hides the first line but
    // not the last.
    for (int i = 0; i < 3; ++i) objects[i].dorder = 5 * i;
    drawing.put_block("B", objects);
    Entity shown = entity_of(reference("B"));
    shown.dorder = 7;
    const Pieces pieces = tess::explode_entity(shown, drawing.document);
    EXPECT_LT(pieces->at(0).dorder, pieces->at(1).dorder);
    EXPECT_LT(pieces->at(1).dorder, pieces->at(2).dorder);
    // The orders 0, 5 and 10 count only inside the block. Outside, the last piece takes the 7 of
    // the reference, and the others stay below it in their old sequence; otherwise the cover would
    // hide the wrong line.
    EXPECT_EQ(pieces->at(2).dorder, 7);
}

// Each axis runs through the two points given: x = 3, y = 2, a sloping line and the diagonal. For
// example, flip_x takes x = 5 to 2 * 3 - 5 = 1.
const Affine flip_x = Affine::mirror({3, 0}, {3, 1}), flip_y = Affine::mirror({0, 2}, {1, 2}),
             slanted = Affine::mirror({1, 1}, {4, 2}), swap_axes = Affine::mirror({0, 0}, {1, 1});

// Tells whether the transform takes the points of one list onto those of the other, in whatever
// order. Each match is struck off, so a point cannot serve twice, and a point left over on either
// side makes the answer false.
bool are_images(std::vector<P> from, const std::vector<P>& to, const Affine& transform) {
    std::vector<P> left = to;
    for (const P p : from) {
        const auto image =
            std::ranges::find_if(left, [&](P q) { return near(transform(p), q, 1e-6); });
        if (image == left.end()) return false;
        left.erase(image);
    }
    return left.empty();
}

// Returns the corners of the box around a text, or else the ends of all lines that the entity
// draws. Ends within 1e-6 of each other count once, so it does not matter how many lines meet at a
// corner of a table.
std::vector<P> corners(Drawing& drawing, const Entity& entity) {
    if (const Text* text = entity.as<Text>()) {
        const auto box = text::rotated_box("", text->p, text->h, text->rot, text->s, text->align);
        return {box.begin(), box.end()};
    }
    std::vector<P> ends;
    for (const auto& line : drawing.draw(entity).lines) {
        for (const P end : {line.a, line.b}) {
            const auto is_there = [end](P other) { return near(end, other, 1e-6); };
            if (std::ranges::none_of(ends, is_there)) ends.push_back(end);
        }
    }
    return ends;
}

TEST(Mirror, PutsTextsAndTablesOntoTheirImageButReadable) {
    Drawing drawing;
    for (const int degrees : {0, 30, 90, 120, 180, 270}) {
        std::vector<Entity> objects;
        for (const auto align : {TextAlign::Left, TextAlign::Center, TextAlign::Right}) {
            for (const char* lines : {"Kitchen", "Kitchen\n12.5 m²"}) {
                Text text{{5, 7}, 2, degrees * pi / 180, lines};
                text.align = align;
                objects.push_back(entity_of(text));
            }
        }
        Table table{.p = {5, 7}, .rows = {4, 4}, .cols = {20, 20, 20}, .s = 0.5};
        table.rot = degrees * pi / 180;
        objects.push_back(entity_of(Shared(table)));
        for (const Entity& object : objects) {
            for (const Affine& mirror : {flip_x, flip_y, slanted, swap_axes}) {
                SCOPED_TRACE(
                    message("{} at {} degrees", object.as<Text>() ? "Text" : "Table", degrees));
                Entity image = object;
                geom::transform_entity(image, mirror);
                // At 0 degrees, flip_x takes the box of a left-aligned text from 5 to 5 + w onto 1
                // - w to 1. The letters still run from left to right, so the place or the
                // alignment has to change for the box to fit.
                EXPECT_TRUE(are_images(corners(drawing, object), corners(drawing, image), mirror));
                const double rotation =
                    image.as<Text>() ? image.as<Text>()->rot : image.table()->rot;
                // A box looks the same when the text in it is upside down, so the angle needs a
                // check of its own.
                EXPECT_TRUE(is_readable(rotation)) << rotation;
            }
        }
    }
}

TEST(Mirror, TurnsPatternsOntoTheirImage) {
    Drawing drawing;
    for (const char* pattern : {"ANSI31", "ansi32", "BRICK", "PLAST", "SWAMP", "INSUL", ""}) {
        for (const double angle : {0.0, 0.3}) {
            Hatch hatch;
            hatch.htype = *pattern ? HatchType::Pattern : HatchType::User;
            hatch.pattern = pattern;
            hatch.angle = angle;
            hatch.spacing = 7;
            // The origin pins the pattern down, so an image whose lines are shifted fails the
            // comparison.
            hatch.origin = P{1, 2};
            hatch.loops = {{{0, 0}, {50, 0}, {50, 30}, {10, 40}}};
            const Entity object = entity_of(Shared(hatch));
            for (const Affine& mirror : {flip_x, flip_y, slanted, swap_axes}) {
                SCOPED_TRACE(pattern);
                Entity image = object;
                geom::transform_entity(image, mirror);
                const std::vector<P> before = corners(drawing, object);
                // Two empty lists would count as images of each other, so the pattern must have
                // drawn something.
                EXPECT_GT(before.size(), 10u);
                EXPECT_TRUE(are_images(before, corners(drawing, image), mirror));
            }
        }
    }
}

TEST(Mirror, LetsTheLinesOfAStretchedSectionRunAsTheyShow) {
    // Takes (x, y) to (-x, 2y), so angles change as well: the direction (1, 1) at 45 degrees
    // becomes (-1, 2) at about 116.6 degrees.
    const Affine stretched{-1, 0, 0, 2, 0, 0};
    for (const double angle : {0.0, 0.3}) {
        Hatch hatch;
        hatch.pattern = "ANSI31";
        hatch.angle = angle;
        Entity image = entity_of(Shared(hatch));
        geom::transform_entity(image, stretched);
        // The lines of this pattern run at 45 degrees by themselves, and the angle of the hatch is
        // added to that.
        const double lines = image.hatch()->angle + pi / 4;
        const double shown = geom::map_direction(stretched, angle + pi / 4);
        // A line looks the same in both directions, so angles that differ by a multiple of pi
        // count as equal.
        EXPECT_NEAR(std::remainder(lines - shown, pi), 0, 1e-9);
    }
}

TEST(Explode, PartsOfMovedDimensionsAreThoseOfTheOldOnesMoved) {
    Drawing drawing;
    const P a{30, 40}, b{50, 45};
    Dim oblique{.kind = DimKind::Horizontal, .projection = 0.3, .a = a, .b = b, .loc = {0, 60}};
    Dim height{.kind = DimKind::Ordinate, .a = a, .b = a, .loc = {50, 41}, .axis_y = true};
    Dim length{.kind = DimKind::Angular, .c = a, .r = 10, .a1 = 0.1, .a2 = 1.3, .l1 = 4};
    Dim arc = length;
    arc.arclen = true;
    const Dim dims[]{{.kind = DimKind::Horizontal, .a = a, .b = b, .loc = {0, 60}},
                     {.kind = DimKind::Vertical, .a = a, .b = b, .loc = {60, 0}},
                     {.kind = DimKind::Aligned, .a = a, .b = b, .loc = {0, 60}},
                     oblique,
                     {.kind = DimKind::Ordinate, .a = a, .b = a, .loc = {31, 60}},
                     height,
                     {.kind = DimKind::Radius, .loc = {40, 50}, .c = a, .r = 10},
                     {.kind = DimKind::Diameter, .loc = {33, 42}, .c = a, .r = 10},
                     length};
    // Each of these takes the directions of the axes to directions of the axes, so a horizontal
    // dimension goes on measuring along an axis.
    const Affine transforms[]{flip_x, flip_y, swap_axes, Affine::rotate({1, 2}, pi / 2),
                              Affine::rotate({1, 2}, pi)};
    struct Parts {
        std::vector<P> ends;
        std::string text;
    };
    // Gathers the ends of the lines, repeated ones included, and the text. Arrowheads come as
    // hatches and are left out.
    const auto parts_of = [&](const Entity& dim) {
        Parts parts;
        const Pieces pieces = tess::explode_entity(dim, drawing.document);
        for (const Entity& piece : *pieces) {
            if (const Line* line = piece.as<Line>())
                parts.ends.insert(parts.ends.end(), {line->a, line->b});
            if (const Text* text = piece.as<Text>()) parts.text = text->s;
        }
        return parts;
    };
    for (const Dim& dim : dims) {
        const Entity before = entity_of(Shared(dim));
        for (const Affine& transform : transforms) {
            Entity after = before;
            geom::transform_entity(after, transform);
            const Parts old = parts_of(before), moved = parts_of(after);
            // The ends have to match one to one, so a dimension that gains or loses a line fails
            // too.
            EXPECT_TRUE(are_images(old.ends, moved.ends, transform)) << old.text;
            // Under flip_x, for instance, the x of 30 becomes 2 * 3 - 30 = -24.
            if (dim.kind == DimKind::Ordinate) continue;  // its number depends on its place
            EXPECT_EQ(moved.text, old.text);
        }
    }
}

}  // namespace
}  // namespace quv
