/*
 * Draws, measures and labels block references and compares colours, counts and bounds with
 * expected values. Many tests put blocks into a Drawing and collect lines and triangles in a
 * Drawn. Tests of what covers what build a Document with `define` and look at single points of a
 * Scene, because the order of the objects within a block matters there. Results are cached between
 * calls, so several tests show the same block repeatedly under other conditions to make sure that
 * an earlier result isn't used where it doesn't fit.
 */
#include <gtest/gtest.h>

#include <map>

#include "display/tess/block_parts.h"
#include "drawn.h"
#include "model/blocks/blocks.h"
#include "spot.h"

namespace quv {
namespace {

Entity unit_line() { return entity_of(Line{{0, 0}, {1, 0}}); }

/// Adds a block to a drawing. Sorts the objects of the block by their draw order, as the program
/// does with a new block.
void define(Document& document, std::string_view name, std::vector<Entity> objects) {
    Block block;
    blocks::set_objects(block, std::move(objects));
    document.blocks.put(name, Shared<Block>(std::move(block)));
}

TEST(Blocks, ReferencesPlaceAndColourTheirObjects) {
    Drawing drawing;
    Entity red = unit_line();
    red.color = Color::rgb(255, 0, 0);
    Entity dot = entity_of(Solid{{{0, 0}, {1, 0}, {0, 1}}});
    // The base point {1, 0} lands on the position of the reference. At scale 2, the line therefore
    // starts at 10 + 2 * (0 - 1) = 8 and ends at 10.
    drawing.put_block("B", {unit_line(), red, dot}, {1, 0});
    Entity shown = entity_of(reference("B", {10, 20}, 2));
    // The line and the solid have no colour of their own and take this one, and they adapt to the
    // paper with it. The red line keeps its colour.
    shown.color = Color::aci(7);
    shown.lt = linetype::continuous + 3;

    const Drawn drawn = drawing.draw(shown);
    ASSERT_EQ(drawn.lines.size(), 2u);
    EXPECT_TRUE(near(drawn.lines[0].a, {8, 20}) && near(drawn.lines[0].b, {10, 20}));
    EXPECT_EQ(drawn.lines[0].color, 0xFF000000 | Color::aci_to_rgb(7));
    EXPECT_EQ(drawn.lines[0].style.adaptive, 1);
    // A colour word has red in its lowest byte and the opacity in its highest.
    EXPECT_EQ(drawn.lines[1].color, 0xFF0000FFu);
    EXPECT_EQ(drawn.lines[1].style.adaptive, 0);
    ASSERT_EQ(drawn.triangles.size(), 1u);
    EXPECT_EQ(drawn.triangles[0].style.adaptive, 1) << "black on white paper, like the lines";
    EXPECT_EQ(drawing.bounds(shown), (BBox{{8, 20}, {10, 22}}));
}

/// Colour numbers that are not in the palette are shown as white. On white paper they must turn
/// black, like colour 7.
TEST(Blocks, ColoursWithoutAPlaceInThePaletteAdaptLikeColour7) {
    Drawing drawing;
    // Draws a line with its own colour on a layer with another, and tells how the line adapts to
    // the background.
    const auto adaptive = [&](Color own, Color of_layer) {
        drawing.document.layers[0].color = of_layer;
        Entity line = unit_line();
        line.color = own;
        return drawing.draw(line).lines.at(0).style.adaptive;
    };
    const Color red = Color::aci(1), white = Color::rgb(255, 255, 255);
    for (const std::uint16_t index : {0, 7, 256}) {
        EXPECT_EQ(adaptive(Color::aci(index), red), 1) << index;
        EXPECT_EQ(adaptive(Color::by_layer(), Color::aci(index)), 1) << index;
    }
    // A white given by its components is meant as white, and number 255 is in the palette. Neither
    // adapts, and the colour of the layer has no say because the line has its own.
    EXPECT_EQ(adaptive(white, Color::aci(0)), 0);
    EXPECT_EQ(adaptive(Color::aci(255), Color::aci(0)), 0);
}

/// Dark lines would be invisible on the dark canvas, so they are drawn lighter there. Areas may be
/// dark on purpose, so they keep their colour.
TEST(Blocks, DarkLinesAreLighterBesidePaper) {
    Drawing drawing;
    const auto adaptive = [&](Geom geom, std::uint8_t gray) {
        Entity entity = entity_of(std::move(geom));
        entity.color = Color::rgb(gray, gray, gray);
        const Drawn drawn = drawing.draw(entity);
        return drawn.lines.empty() ? drawn.triangles.at(0).style.adaptive
                                   : drawn.lines[0].style.adaptive;
    };
    const Geom line = unit_line().geom, solid = Solid{{{0, 0}, {1, 0}, {0, 1}}};
    Hatch hatch;
    hatch.loops = {{{0, 0}, {99, 0}, {0, 99}}};
    for (const std::uint8_t gray : {0, 35, 75}) {
        EXPECT_EQ(adaptive(line, gray), 4) << +gray;
        EXPECT_EQ(adaptive(solid, gray), 0) << +gray;
    }
    // The limit for a dark line lies between the grays 75 and 80.
    EXPECT_EQ(adaptive(line, 80), 0);
    hatch.htype = HatchType::Solid;
    EXPECT_EQ(adaptive(Shared<Hatch>(hatch), 35), 0);
    // A pattern consists of lines, so it is lightened like them, while a solid hatch counts as an
    // area.
    hatch.htype = HatchType::Pattern;
    hatch.pattern = "ANSI31";
    EXPECT_EQ(adaptive(Shared<Hatch>(hatch), 35), 4);
    // The same holds for objects that take their colour from a block reference.
    for (const auto& [name, geom] : {std::pair("line", line), std::pair("solid", solid)}) {
        drawing.put_block(name, {entity_of(geom)});
        // The colour comes from two references further out, but whether it gets lighter depends on
        // the kind of the innermost object.
        drawing.put_block("outer", {entity_of(reference(name))});
        EXPECT_EQ(adaptive(reference("outer"), 35), adaptive(geom, 35)) << name;
    }
}

TEST(Blocks, KeepTheirColoursWhereSomethingCovers) {
    Drawing drawing;
    // The wipeout lies apart from the other two objects, so it must not change how they look.
    std::vector<Entity> objects{entity_of(Solid{{{0, 0}, {1, 0}, {0, 1}}}), unit_line(),
                                entity_of(Wipeout{{{5, 5}, {6, 5}, {6, 6}}})};
    objects[0].color = Color::rgb(255, 0, 0);
    objects[1].color = Color::rgb(0, 255, 0);
    drawing.put_block("B", objects);
    const Drawn drawn = drawing.draw(entity_of(reference("B")));
    EXPECT_EQ(drawn.triangles.at(0).color, 0xFF0000FFu);
    EXPECT_EQ(drawn.lines.at(0).color, 0xFF00FF00u);
}

/// Adds nested blocks named "0", "1", "2" and so on. Block "0" contains an entity, and each further
/// block contains a reference to the block before it.
void put_nest(Drawing& drawing, int levels, const Entity& innermost,
              const Shared<ArrayDef>& items) {
    drawing.put_block("0", {innermost});
    for (int level = 1; level < levels; ++level) {
        Insert insert = reference(std::to_string(level - 1));
        insert.arr = items;
        drawing.put_block(std::to_string(level), {entity_of(insert)});
    }
}

TEST(Blocks, WhatShowsDoesNotDependOnWhatWasDrawnBefore) {
    Drawing drawing;
    put_nest(drawing, 12, unit_line(), {});
    // A reference to "8" passes through nine blocks, so eight of them are nested in the first. A
    // reference to "11" goes deeper than that.
    const Entity deep = entity_of(reference("11")), shallow = entity_of(reference("8"));
    EXPECT_TRUE(drawing.draw(deep).lines.empty()) << "nested more than eight deep";
    // Drawing the deep reference first has cut off the inner blocks. A stored result of that must
    // not be used here, where they are within the limit, nor the other way around afterwards.
    EXPECT_EQ(drawing.draw(shallow).lines.size(), 1u);
    EXPECT_TRUE(drawing.draw(deep).lines.empty());
}

TEST(Blocks, ASmallFileCannotAskForABillionObjects) {
    Drawing drawing;
    ArrayDef items;
    // 100 * 100 = 10,000 items. Block "1" shows that many lines, and block "7" would show 10,000
    // to the power of 7.
    items.k = ArrayDef::Rect{100, 100, 2, 2};
    put_nest(drawing, 8, unit_line(), Shared<ArrayDef>(items));
    EXPECT_EQ(drawing.draw(entity_of(reference("1"))).lines.size(), 10'000u);
    const Drawn drawn = drawing.draw(entity_of(reference("7")));
    EXPECT_TRUE(drawn.left_out);
    EXPECT_GE(drawn.lines.size(), 4u) << "at least a box";
    EXPECT_LE(drawn.lines.size(), display_budget);

    put_nest(drawing, 8, entity_of(Text{{0, 0}, 1, 0, "x"}), Shared<ArrayDef>(items));
    std::vector<TextLabel> labels;
    for (const char* block : {"7", "1"}) {
        tess::collect_labels(entity_of(reference(block)), drawing.styles(), 0, labels);
    }
    // Block "1" has 10,000 labels, so block "7" stopped at 50,000. A limit shared by both
    // references would have left nothing for the second one.
    EXPECT_EQ(labels.size(), 60'000u) << "each reference has a limit of its own";
}

TEST(Blocks, AnOutputShowsNoBoxes) {
    Drawing drawing;
    ArrayDef items;
    items.k = ArrayDef::Rect{10, 10, 2, 2};
    put_nest(drawing, 3, entity_of(Circle{{0, 0}, 1}), Shared<ArrayDef>(items));
    // Draws the same reference with a given room for primitives. Both calls use the cache of the
    // same drawing.
    const auto draw = [&](std::size_t room) {
        Drawn drawn;
        drawn.room = drawn.room_in_blocks = room;
        tess::show(entity_of(reference("2")), drawing.styles(), 0.1, drawn);
        return drawn;
    };
    const Drawn screen = draw(10'000);
    EXPECT_TRUE(screen.left_out);
    const Drawn output = draw(100'000'000);  // the cache already has the result for the screen
    EXPECT_FALSE(output.left_out);
    EXPECT_GT(output.lines.size(), 100 * screen.lines.size());
    // Block "2" shows 100 * 100 circles with the same number of lines each. A box in place of some
    // circles would spoil the multiple of 10,000.
    EXPECT_EQ(output.lines.size() % 10'000, 0u) << "every circle, and nothing else";
}

TEST(Blocks, OfVeryManyLinesAreDrawnOnlyWhereSomebodyLooks) {
    Drawing drawing;
    drawing.put_block("Few", {unit_line()});
    drawing.put_block("Many", std::vector<Entity>(20'000, unit_line()));
    ArrayDef items;
    items.k = ArrayDef::Rect{10, 10, 5, 5};
    for (const auto& [block, lines, cut] :
         {std::tuple{"Few", 100U, false}, std::tuple{"Many", 4 * 20'000U, true}}) {
        Insert insert = reference(block);
        insert.arr = Shared<ArrayDef>(items);
        Drawn drawn;
        // The items are 5 apart, so those at 0 and 5 in both directions reach into the window: 2 *
        // 2 = 4 of 100. The small block is drawn in full anyway, and the large one gives 4 *
        // 20,000 lines.
        drawn.patterns.window = BBox{{-1, -1}, {8, 8}};
        tess::show(entity_of(insert), drawing.styles(), 0.01, drawn);
        EXPECT_EQ(drawn.lines.size(), lines);
        // `cut` tells that the result holds for this window only.
        EXPECT_EQ(drawn.patterns.cut, cut);
    }
}

TEST(Blocks, ThatShowThemselvesEnd) {
    Drawing drawing;
    drawing.put_block("A", {unit_line(), entity_of(reference("B", {5, 0}))});
    drawing.put_block("B", {unit_line(), entity_of(reference("A", {0, 5}))});
    const Entity shown = entity_of(reference("A"));
    // The drawing goes around until the nesting limit: nine blocks with one line each.
    EXPECT_EQ(drawing.draw(shown).lines.size(), 9u);
    // Measuring stops sooner. B within the inner A would start at {10, 5} and widen the box to 11.
    EXPECT_EQ(drawing.bounds(shown), (BBox{{0, 0}, {6, 5}}));
    // A reference to a block that doesn't exist is measured as its position.
    EXPECT_EQ(drawing.bounds(entity_of(reference("none", {3, 4}))), (BBox{{3, 4}, {3, 4}}));
}

/// Measuring a large attached drawing takes long. So a block is only measured again if it shows
/// something else than before.
TEST(Blocks, AreMeasuredAgainOnlyWhereTheyShowSomethingElse) {
    Drawing drawing;
    Entity note = entity_of(Text{{0, 0}, 1, 0, "Oak"});
    note.set_anno_scales(std::vector{1.0});
    drawing.put_block("Note", {note});
    drawing.put_block("Tree", {unit_line()});
    drawing.put_block("Plan", {entity_of(reference("Tree")), entity_of(reference("Later"))});
    drawing.put_block("House", {unit_line()});
    constexpr const char* names[]{"Note", "Tree", "Plan", "House"};
    std::map<std::string_view, const tess::BlockFacts*> known;
    // Returns the names of the blocks whose facts are another object than at the last call. A
    // block that is gone has no facts, so it is named too if it had some before.
    const auto measured_anew = [&](StyleContext styles) {
        std::string anew;
        for (const char* name : names) {
            const tess::BlockFacts* now = tess::block_table(styles).find(name);
            if (std::exchange(known[name], now) != now) anew += std::string(name) + ' ';
        }
        return anew;
    };
    EXPECT_EQ(measured_anew(drawing.styles()), "Note Tree Plan House ");
    const BlockMap before = drawing.document.blocks;
    // No other block refers to this one, so nothing is measured again. "Later" is different: the
    // plan already has a reference to it that showed nothing until now.
    drawing.put_block("Other", {unit_line()});
    EXPECT_EQ(measured_anew(drawing.styles()), "");
    drawing.put_block("Later", {unit_line()});
    EXPECT_EQ(measured_anew(drawing.styles()), "Plan ");
    drawing.put_block("Tree", {unit_line(), entity_of(Line{{0, 0}, {0, 7}})});
    // A change in the tree also changes the plan that shows it.
    EXPECT_EQ(measured_anew(drawing.styles()), "Tree Plan ");
    EXPECT_EQ(drawing.bounds(entity_of(reference("Plan"))).max.y, 7);

    const BlockMap after = std::exchange(drawing.document.blocks, BlockMap());
    EXPECT_EQ(measured_anew(drawing.styles()), "Note Tree Plan House ") << "all are gone";
    drawing.document.blocks = after;
    measured_anew(drawing.styles());
    // The house is the same block in both maps. Going back to the earlier map must find its facts
    // again, while the plan gets its old height of 0 back.
    const auto house = known["House"];
    drawing.document.blocks = before;
    measured_anew(drawing.styles());
    EXPECT_EQ(known["House"], house);
    EXPECT_EQ(drawing.bounds(entity_of(reference("Plan"))).max.y, 0);

    StyleContext styles = drawing.styles();
    // Only the note has annotation scales, so the others keep their facts even though
    // `clear_looks` has been called.
    styles.anno_scale = 0.5;
    drawing.cache.clear_looks();
    EXPECT_EQ(measured_anew(styles), "Note ");
    styles.current_dim_style.scale = 3;
    drawing.cache.clear_looks();
    EXPECT_EQ(measured_anew(styles), "Note Tree Plan House ");

    TessCache of_sheet;
    // A second cache takes over what the first has measured, so the plan has the same number in
    // both.
    tess::learn_blocks(of_sheet, drawing.cache);
    styles.cache = &of_sheet;
    EXPECT_EQ(tess::block_table(styles).find("Plan")->number, known["Plan"]->number);
}

TEST(Blocks, ShowTheirTextsReadable) {
    Drawing drawing;
    Text text{{2, 1}, 1, 0, "Hall"};
    drawing.put_block("B", {entity_of(text)});
    // Returns the label of a text at {2, 1} with height 1 for a given scale and rotation of the
    // reference.
    const auto label = [&](double sx, double sy, double rot) {
        Insert insert = reference("B");
        insert.sx = sx;
        insert.sy = sy;
        insert.rot = rot;
        std::vector<TextLabel> labels;
        tess::collect_labels(entity_of(insert), drawing.styles(), 0xFF0000FF, labels);
        EXPECT_EQ(labels.size(), 1u);
        return labels.at(0);
    };
    const TextLabel plain = label(2, 2, 0);
    EXPECT_TRUE(near(plain.p, {4, 2}));
    EXPECT_EQ(plain.height, 2);
    EXPECT_EQ(plain.color, 0xFF0000FFu);

    const TextLabel mirrored = label(-1, 1, 0);  // mirrored from left to right
    EXPECT_TRUE(near(mirrored.p, {-2, 1}));
    EXPECT_NEAR(mirrored.rotation, 0, 1e-9);
    // Mirrored, the text runs from -2 to the left. Written readably, it covers the same place if
    // it ends at -2, so it is aligned to the right.
    EXPECT_EQ(mirrored.align, TextAlign::Right);

    const TextLabel flipped = label(1, -1, 0);  // mirrored from top to bottom
    // The text reached from 1 up to 2, so its mirror image lies between -2 and -1. Upright again,
    // it stands on -2.
    EXPECT_TRUE(near(flipped.p, {2, -2}));
    EXPECT_NEAR(flipped.rotation, 0, 1e-9);
    EXPECT_EQ(flipped.align, TextAlign::Left);
}

/// Returns the uppermost colour at each of these points of a drawing.
std::vector<ColorWord> colors_at(const Document& document, std::span<const P> places) {
    Scene scene;
    scene.rebuild(document, {0.01});
    std::vector<ColorWord> colors;
    for (const P at : places) colors.push_back(seen_in_window(scene, document, at).color());
    return colors;
}

constexpr ColorWord red = 0xFF0000FF, green = 0xFF00FF00, blue = 0xFFFF0000;
// Takes the colour apart in the byte order of ColorWord. The alpha byte is dropped.
Entity colored(ColorWord color, Geom geom, int draw_order = 0) {
    Entity entity = entity_of(std::move(geom));
    entity.color = Color::rgb(color & 255, color >> 8 & 255, color >> 16 & 255);
    entity.dorder = draw_order;
    return entity;
}
// The corners of a solid go in a zigzag and not around the area. Going around would give two
// triangles that cross.
Solid area(P from, P to) { return {{from, {to.x, from.y}, {from.x, to.y}, to}}; }

TEST(Blocks, FillsInFrontHideWhatTheyDidInTheDrawing) {
    Document document;
    // The fill has draw order 1 and covers the red line and the start of the text, which goes on
    // beyond the edge at x = 2. The blue line has the same draw order but comes later, so it lies
    // above the fill.
    define(document, "B",
           {colored(green, area({0, 0}, {2, 2}), 1), colored(red, Line{{-1, 1}, {5, 1}}),
            colored(red, Text{{1.9, 0.5}, 0.2, 0, "below"}),
            colored(blue, Line{{-1, 1.5}, {5, 1.5}}, 1)});
    // One more level of nesting must not change the order.
    define(document, "Around", {entity_of(reference("B"))});
    const P places[]{{1, 1}, {3, 1}, {1.95, 0.6}, {2.1, 0.6}, {1, 1.5}};
    for (const char* name : {"B", "Around"}) {
        Document drawing = document;
        drawing.push_entity(entity_of(reference(name)));
        EXPECT_EQ(colors_at(drawing, places), (std::vector{green, red, green, red, blue})) << name;
    }
}

/// If several short lines look alike, the program draws only one of them. This must not be a line
/// that is hidden below a fill.
TEST(Blocks, ShortLinesShowAboveAFillThatHidesOthersLikeThem) {
    Document document;
    define(document, "B",
           {colored(red, Line{{0, 0}, {1, 0}}), colored(green, area({-1, -1}, {2, 2}), 1),
            colored(blue, Line{{0, 0}, {1, 0}}, 2)});
    document.push_entity(entity_of(reference("B")));
    Scene scene;
    // With a tolerance of 1, both lines count as short and alike. The red one comes first but lies
    // below the fill, so blue must be what remains.
    scene.rebuild(document, {1});
    EXPECT_EQ(seen_in_window(scene, document, {0.5, 0}).color(), blue);
}

/// References to large blocks are drawn in parts. The parts must hide the same objects as an
/// undivided reference would, within the block and in other blocks.
TEST(Blocks, LargePlansInAPlanHideWhatLiesBelowThem) {
    constexpr int count = 20'000;
    std::vector<Entity> terrain, house;
    for (int i = 0; i < count; ++i) {
        terrain.push_back(colored(red, Line{{i + 0.5, 0}, {i + 0.5, 1}}));
        house.push_back(colored(blue, Line{{0, i + 10.0}, {1, i + 10.0}}));
    }
    // Starts 5 before the edge of the floor and goes on past it, so one text is partly covered.
    terrain.push_back(colored(red, Text{{0.25 * count - 5, 0.2}, 1, 0, "half below"}));
    // The floor reaches from 0 to 10,000 in x and from -1 to 4 in y. The lines of the house start
    // at y = 10, clear of it.
    house.push_back(colored(green, area({0, -1}, {0.5 * count, 4})));

    Document document;
    define(document, "Terrain", std::move(terrain));
    define(document, "House", std::move(house));
    // The house has half the size of the terrain and is upside down. So its floor covers the first
    // quarter of the terrain.
    Entity above = entity_of(reference("House", {0, 1}, 0.5));
    // The y of the house becomes 1 - 0.5 * y, so the floor lies between -1 and 1.5 and covers the
    // full height of the terrain. In x it ends at 5,000. The lines of the house end up at -4 and
    // below, away from the places that are checked.
    std::get<Insert>(above.geom).sy *= -1;
    above.dorder = 1;
    define(document, "Site",
           {entity_of(reference("Terrain")), above, colored(blue, Line{{-10, 0.7}, {count, 0.7}})});
    const EntityIndex site = document.push_entity(entity_of(reference("Site")));
    const StyleContext styles = StyleContext::from_document(document, nullptr);
    TessCache cache;
    StyleContext with_cache = styles;
    with_cache.cache = &cache;
    // If the reference were drawn undivided, the colours below would prove nothing about parts.
    ASSERT_GT(tess::parts_of_reference(*document.entity(site), with_cache, 1).size(), 10u);

    const double edge = 0.25 * count;
    // Three places over the floor hit a line of the terrain, the blue line and the text. The other
    // three hit the text, the blue line and a line of the terrain beyond the edge.
    const P places[]{{10.5, 0.5},       {edge - 10, 0.7}, {edge - 1, 0.6},
                     {edge + 0.4, 0.6}, {edge + 10, 0.7}, {edge + 20.5, 0.5}};
    EXPECT_EQ(colors_at(document, places), (std::vector{green, green, green, red, blue, red}));
}

/// A hatch that takes its colour from the block reference has the same colours as a hatch outside
/// of blocks with the colour of the reference.
TEST(Blocks, FillsLookAsTheyDoOnTheirOwn) {
    const Color green = Color::rgb(0, 200, 40);
    Hatch solid, gradient, own_colors, to_black, on_ground, dense;
    solid.htype = HatchType::Solid;
    solid.transp = 40;
    gradient.htype = own_colors.htype = to_black.htype = HatchType::Gradient;
    gradient.grad.c2 = green;
    gradient.transp = 20;
    own_colors.grad.c1 = green;
    to_black.grad = {.name = "SPHERICAL", .one = true, .tint = 0.2};
    on_ground.htype = dense.htype = HatchType::User;
    on_ground.spacing = 2;
    on_ground.bg = green;
    // Far denser than the tolerance of 0.01 can show, so this pattern is drawn as a fill.
    dense.spacing = 0.001;
    for (Hatch hatch : {solid, gradient, own_colors, to_black, on_ground, dense}) {
        hatch.loops = {{{0, 0}, {9, 0}, {9, 9}, {0, 9}}};
        Drawing drawing;
        Entity alone = entity_of(Shared<Hatch>(hatch));
        drawing.put_block("Inner", {alone});
        drawing.put_block("Outer", {entity_of(reference("Inner"))});
        Entity shown = entity_of(reference("Outer"));
        // The blocks were made before this, so the hatch inside them still has no colour of its
        // own and has to get it through both references.
        alone.color = shown.color = Color::rgb(200, 30, 10);
        const auto colors_of = [&](const Entity& entity) {
            StyleContext styles = drawing.styles();
            styles.plotting = true;  // plots show transparency
            Drawn drawn;
            tess::show(entity, styles, 0.01, drawn);
            std::vector<ColorWord> colors;
            for (const auto& line : drawn.lines) colors.push_back(line.color);
            for (const auto& triangle : drawn.triangles) colors.push_back(triangle.color);
            return colors;
        };
        const std::vector<ColorWord> own = colors_of(alone), in_block = colors_of(shown);
        // The colours are compared pair by pair, which needs equally many of them in the same
        // order.
        ASSERT_EQ(own.size(), in_block.size());
        for (std::size_t i = 0; i < own.size(); ++i) {
            // Goes through the four bytes of the colour word, the opacity included. Each may
            // differ by 1 from rounding.
            for (int shift = 0; shift < 32; shift += 8) {
                EXPECT_NEAR(own[i] >> shift & 255, in_block[i] >> shift & 255, 1)
                    << static_cast<int>(hatch.htype);
            }
        }
    }
}

TEST(Blocks, PatternsAreAsDenseAsTheyShow) {
    Hatch hatch;
    hatch.htype = HatchType::User;
    hatch.spacing = 1;
    hatch.loops = {{{0, 0}, {9, 0}, {9, 9}, {0, 9}}};
    Drawing drawing;
    drawing.put_block("B", {entity_of(Shared<Hatch>(hatch))});
    for (const double scale : {0.1, 1.0, 3.0}) {
        // The lines of the hatch can be told apart if the tolerance is less than a fifth of their
        // distance. Otherwise, they are drawn as a fill.
        for (const double tolerance : {0.19, 0.21, 0.11, 0.19}) {
            const Drawn drawn =
                drawing.draw(entity_of(reference("B", {}, scale)), tolerance * scale);
            EXPECT_EQ(drawn.triangles.empty(), tolerance < 0.2) << tolerance;
        }
    }
}

}  // namespace
}  // namespace quv
