#include <gtest/gtest.h>

#include "display/tess/block_parts.h"
#include "drawn.h"
#include "model/blocks/blocks.h"

namespace quv {
namespace {

Entity unit_line() { return entity_of(Line{{0, 0}, {1, 0}}); }

/// Of objects that go on hiding each other by their draw orders.
void define(Document& document, std::string_view name, std::vector<Entity> objects) {
    Block block;
    blocks::define(block, std::move(objects));
    document.blocks.put(name, Shared<Block>(std::move(block)));
}

Drawn drawn_in_parts(const Entity& shown, const StyleContext& styles) {
    Drawn drawn;
    for (const tess::ReferencePart& part : tess::parts_of_reference(shown, styles, 1)) {
        tess::draw_part(shown, part, styles, 0.01, drawn, 0xFFFFFFFF);
    }
    return drawn;
}

TEST(Blocks, ReferencesPlaceAndColourTheirObjects) {
    Drawing drawing;
    Entity red = unit_line();
    red.color = Color::rgb(255, 0, 0);
    Entity dot = entity_of(Solid{{{0, 0}, {1, 0}, {0, 1}}});
    drawing.put_block("B", {unit_line(), red, dot}, {1, 0});
    Entity shown = entity_of(reference("B", {10, 20}, 2));
    shown.color = Color::aci(7);
    shown.lt = linetype::continuous + 3;

    const Drawn drawn = drawing.draw(shown);
    ASSERT_EQ(drawn.lines.size(), 2u);
    EXPECT_TRUE(near(drawn.lines[0].a, {8, 20}) && near(drawn.lines[0].b, {10, 20}));
    EXPECT_EQ(drawn.lines[0].color, 0xFF000000 | Color::aci_to_rgb(7));
    EXPECT_EQ(drawn.lines[0].style.adaptive, 1);
    EXPECT_EQ(drawn.lines[1].color, 0xFF0000FFu);
    EXPECT_EQ(drawn.lines[1].style.adaptive, 0);
    ASSERT_EQ(drawn.triangles.size(), 1u);
    EXPECT_EQ(drawn.triangles[0].style.adaptive, 1) << "black on white paper, like the lines";
    EXPECT_EQ(drawing.bounds(shown), (BBox{{8, 20}, {10, 22}}));
}

/// Numbers that the palette lacks show white, so they need the same care on paper.
TEST(Blocks, ColoursWithoutAPlaceInThePaletteAdaptLikeColour7) {
    Drawing drawing;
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
    EXPECT_EQ(adaptive(white, Color::aci(0)), 0);
    EXPECT_EQ(adaptive(Color::aci(255), Color::aci(0)), 0);
}

TEST(Blocks, KeepTheirColoursWhereSomethingCovers) {
    Drawing drawing;
    std::vector<Entity> objects{entity_of(Solid{{{0, 0}, {1, 0}, {0, 1}}}), unit_line(),
                                entity_of(Wipeout{{{5, 5}, {6, 5}, {6, 6}}})};
    objects[0].color = Color::rgb(255, 0, 0);
    objects[1].color = Color::rgb(0, 255, 0);
    drawing.put_block("B", objects);
    const Drawn drawn = drawing.draw(entity_of(reference("B")));
    EXPECT_EQ(drawn.triangles.at(0).color, 0xFF0000FFu);
    EXPECT_EQ(drawn.lines.at(0).color, 0xFF00FF00u);
}

/// "0" holds an entity; each further block shows the one before it.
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
    const Entity deep = entity_of(reference("11")), shallow = entity_of(reference("8"));
    EXPECT_TRUE(drawing.draw(deep).lines.empty()) << "nested more than eight deep";
    EXPECT_EQ(drawing.draw(shallow).lines.size(), 1u);
    EXPECT_TRUE(drawing.draw(deep).lines.empty());
}

TEST(Blocks, ASmallFileCannotAskForABillionObjects) {
    Drawing drawing;
    ArrayDef items;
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
    EXPECT_EQ(labels.size(), 60'000u) << "each reference has a limit of its own";
}

TEST(Blocks, AnOutputShowsNoBoxes) {
    Drawing drawing;
    ArrayDef items;
    items.k = ArrayDef::Rect{10, 10, 2, 2};
    put_nest(drawing, 3, entity_of(Circle{{0, 0}, 1}), Shared<ArrayDef>(items));
    const auto draw = [&](std::size_t room) {
        Drawn drawn;
        drawn.room = drawn.room_in_blocks = room;
        tess::show(entity_of(reference("2")), drawing.styles(), 0.1, drawn);
        return drawn;
    };
    const Drawn screen = draw(10'000);
    EXPECT_TRUE(screen.left_out);
    const Drawn output = draw(100'000'000);  // after the screen, from the same cache
    EXPECT_FALSE(output.left_out);
    EXPECT_GT(output.lines.size(), 100 * screen.lines.size());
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
        drawn.patterns.window = BBox{{-1, -1}, {8, 8}};
        tess::show(entity_of(insert), drawing.styles(), 0.01, drawn);
        EXPECT_EQ(drawn.lines.size(), lines);
        EXPECT_EQ(drawn.patterns.cut, cut);
    }
}

TEST(Blocks, ThatShowThemselvesEnd) {
    Drawing drawing;
    drawing.put_block("A", {unit_line(), entity_of(reference("B", {5, 0}))});
    drawing.put_block("B", {unit_line(), entity_of(reference("A", {0, 5}))});
    const Entity shown = entity_of(reference("A"));
    EXPECT_EQ(drawing.draw(shown).lines.size(), 9u);
    EXPECT_EQ(drawing.bounds(shown), (BBox{{0, 0}, {6, 5}}));
    EXPECT_EQ(drawing.bounds(entity_of(reference("none", {3, 4}))), (BBox{{3, 4}, {3, 4}}));
}

TEST(Blocks, ShowTheirTextsReadable) {
    Drawing drawing;
    Text text{{2, 1}, 1, 0, "Hall"};
    drawing.put_block("B", {entity_of(text)});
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

    const TextLabel mirrored = label(-1, 1, 0);  // left and right exchanged
    EXPECT_TRUE(near(mirrored.p, {-2, 1}));
    EXPECT_NEAR(mirrored.rotation, 0, 1e-9);
    EXPECT_EQ(mirrored.align, TextAlign::Right);

    const TextLabel flipped = label(1, -1, 0);  // top and bottom exchanged
    EXPECT_TRUE(near(flipped.p, {2, -2}));
    EXPECT_NEAR(flipped.rotation, 0, 1e-9);
    EXPECT_EQ(flipped.align, TextAlign::Left);
}

TEST(Blocks, CoversHideWhatWasDrawnBeforeThem) {
    Drawing drawing;
    Text label{{0.5, 0.5}, 0.2, 0, "below"}, later = label, outside = label;
    later.s = "above";
    outside.p = {5, 5};
    outside.s = "outside";
    drawing.put_block("Cover", {entity_of(Wipeout{{{0, 0}, {2, 0}, {2, 2}, {0, 2}}})});
    drawing.put_block("B", {entity_of(Line{{-1, 1}, {5, 1}}), entity_of(Line{{0.5, 1}, {1, 1.5}}),
                            entity_of(label), entity_of(outside), entity_of(reference("Cover")),
                            entity_of(Line{{-1, 1.2}, {5, 1.2}}), entity_of(later)});
    const Entity shown = entity_of(reference("B", {10, 0}));
    std::vector<std::pair<P, P>> level;
    for (const Drawn::Piece& piece : drawing.draw(shown).lines) {
        if (piece.a.y == piece.b.y && piece.a.y > 0 && piece.a.y < 2) {
            level.emplace_back(piece.a, piece.b);
        }
    }
    ASSERT_EQ(level.size(), 3u);
    EXPECT_TRUE(near(level[0].first, {9, 1}) && near(level[0].second, {10, 1}));
    EXPECT_TRUE(near(level[1].first, {12, 1}) && near(level[1].second, {15, 1}));
    EXPECT_TRUE(near(level[2].first, {9, 1.2}) && near(level[2].second, {15, 1.2}));

    std::vector<TextLabel> labels;
    tess::collect_labels(shown, drawing.styles(), 0, labels);
    ASSERT_EQ(labels.size(), 2u);
    EXPECT_EQ(labels[0].text.view(), "outside");
    EXPECT_EQ(labels[1].text.view(), "above");
}

/// Texts that a fill hides in part are drawn below it, letter by letter.
TEST(Blocks, FillsInFrontHideWhatTheyDidInTheDrawing) {
    const Text label{{1.9, 0.5}, 0.2, 0, "below"};
    Text far_away = label;
    far_away.p = {5, 5};
    std::vector<Entity> objects{entity_of(Solid{{{0, 0}, {2, 0}, {0, 2}, {2, 2}}}),
                                entity_of(Line{{-1, 1}, {5, 1}}), entity_of(label),
                                entity_of(far_away), entity_of(Line{{-1, 1.5}, {5, 1.5}})};
    objects.front().dorder = objects.back().dorder = 1;
    const auto labels_of = [](Drawing& drawing, const Entity& shown) {
        std::vector<TextLabel> labels;
        tess::collect_labels(shown, drawing.styles(), 0, labels);
        return labels.size();
    };

    Drawing drawing;
    Block block;
    blocks::define(block, objects);
    drawing.document.blocks.put("B", Shared<Block>(block));
    drawing.put_block("Around", {entity_of(reference("B"))});
    for (const char* name : {"B", "Around"}) {
        const Entity shown = entity_of(reference(name, {10, 0}));
        const Drawn drawn = drawing.draw(shown);
        ASSERT_EQ(drawn.lines.size(), 3u);
        EXPECT_TRUE(near(drawn.lines[0].b, {10, 1}) && near(drawn.lines[1].a, {12, 1}));
        EXPECT_TRUE(near(drawn.lines[2].a, {9, 1.5}) && near(drawn.lines[2].b, {15, 1.5}));
        ASSERT_GT(drawn.triangles.size(), 20u);
        EXPECT_TRUE(near(drawn.triangles.back().corners[2], {10, 2})) << "the fill comes last";
        EXPECT_EQ(labels_of(drawing, shown), 1u);
    }

    Drawing older;  // there the draw orders of a block mean nothing
    older.put_block("B", block.entities);
    const Entity shown = entity_of(reference("B"));
    EXPECT_EQ(older.draw(shown).lines.size(), 2u);
    EXPECT_EQ(older.draw(shown).triangles.size(), 2u);
    EXPECT_EQ(labels_of(older, shown), 2u);
}

/// Lines stay whole there, or their dashes would begin anew at each of its triangles.
TEST(Blocks, TranslucentFillsDimLinesAndTextsOfAllColours) {
    Hatch hatch;
    hatch.htype = HatchType::Solid;
    hatch.transp = 60;
    std::vector<P>& octagon = hatch.loops.emplace_back();
    for (int i = 0; i < 8; ++i) octagon.push_back(at_angle(i * pi / 4) * 10);
    Entity marker = entity_of(Pline{{{-10, 2}, {10, 2}}});
    marker.props.set_number("constantWidth", 10);
    marker.props.set_number("objectTransparency", 60);
    Hatch gradient = hatch;
    gradient.htype = HatchType::Gradient;
    const Entity covers[] = {entity_of(Shared<Hatch>(hatch)), entity_of(Shared<Hatch>(gradient)),
                             marker};
    const Color colors[] = {Color::by_layer(), Color::by_block(), Color::rgb(255, 0, 0)};
    for (int i = 0; i < 9; ++i) {
        std::vector<Entity> objects{entity_of(Line{{-20, 1}, {20, 1}}),
                                    entity_of(Text{{0, 3}, 1, 0, "below"}), covers[i / 3]};
        for (Entity& entity : objects) entity.color = colors[i % 3];
        objects.back().dorder = 1;
        Drawing drawing;
        define(drawing.document, "B", std::move(objects));
        StyleContext styles = drawing.styles();
        styles.toggles.transparency = true;

        Drawn drawn;
        tess::show(entity_of(reference("B")), styles, 0.01, drawn);
        ASSERT_EQ(drawn.lines.size(), 3u);
        const unsigned dimmed = alpha_of(drawn.lines[1].color);
        EXPECT_EQ(dimmed, 153u);
        EXPECT_EQ(alpha_of(drawn.triangles.at(0).color), 102u);
        std::vector<TextLabel> labels;
        tess::collect_labels(entity_of(reference("B")), styles, 0xFFFFFFFF, labels);
        ASSERT_EQ(labels.size(), 1u);
        EXPECT_EQ(alpha_of(labels[0].color), dimmed);
    }
}

/// Of short lines that look alike one is drawn: not the one that a fill hides.
TEST(Blocks, ShortLinesShowAboveAFillThatHidesOthersLikeThem) {
    std::vector<Entity> objects{unit_line(), entity_of(Solid{{{-1, -1}, {2, -1}, {-1, 2}, {2, 2}}}),
                                unit_line()};
    for (int i = 0; i < 3; ++i) objects[i].dorder = i;
    Drawing drawing;
    define(drawing.document, "B", std::move(objects));
    Drawn drawn;
    drawn.coarse = true;
    tess::show(entity_of(reference("B")), drawing.styles(), 0.1, drawn);
    EXPECT_EQ(drawn.lines.size(), 1u);
}

/// A reference to a plan whose translucent fills show as such.
struct TranslucentPlan {
    explicit TranslucentPlan(std::vector<Entity> objects) {
        define(drawing.document, "Plan", std::move(objects));
        styles = drawing.styles();
        styles.toggles.transparency = true;
    }
    Drawing drawing;
    Entity shown = entity_of(reference("Plan"));
    StyleContext styles;
};

/// A translucent fill dims them, and so it does in a plan that is drawn in parts.
TEST(Blocks, FillsHideLinesOfLargePlans) {
    std::vector<Entity> objects;
    constexpr int count = 20'000;
    for (int i = 0; i < count; ++i) objects.push_back(entity_of(Line{{i + 0.5, 0}, {i + 0.5, 1}}));
    for (const double transparency : {0, 60}) {
        const double start = transparency > 0 ? 0.25 * count : 0, end = start + 0.25 * count;
        Hatch fill{.loops = {{{start, -1}, {end, -1}, {end, 2}, {start, 2}}}};
        fill.htype = HatchType::Solid;
        fill.transp = transparency;
        objects.push_back(entity_of(Shared<Hatch>(std::move(fill))));
        objects.back().dorder = 1;
    }
    const TranslucentPlan plan(std::move(objects));

    Drawn whole;
    tess::show(plan.shown, plan.styles, 0.01, whole);
    const Drawn in_parts = drawn_in_parts(plan.shown, plan.styles);
    EXPECT_EQ(in_parts.triangles.size(), 4u);
    for (const Drawn& drawn : {whole, in_parts}) {
        double clear = 0, dimmed = 0;
        for (const Drawn::Piece& line : drawn.lines) {
            (alpha_of(line.color) == 255 ? clear : dimmed) += distance(line.a, line.b);
        }
        EXPECT_NEAR(clear, count / 2, 1e-6);
        EXPECT_NEAR(dimmed, count / 4, 1e-6);
    }
}

/// Large references go on being drawn in parts, whichever lies above.
TEST(Blocks, LargePlansInAPlanHideWhatLiesBelowThem) {
    constexpr int count = 20'000;
    std::vector<Entity> terrain, house;
    for (int i = 0; i < count; ++i) {
        terrain.push_back(entity_of(Line{{i + 0.5, 0}, {i + 0.5, 1}}));
        house.push_back(entity_of(Line{{0, i + 10.0}, {1, i + 10.0}}));
    }
    terrain.push_back(entity_of(Text{{0.25 * count - 5, 0.2}, 1, 0, "half below"}));
    Hatch floor{.loops = {{{0, -1}, {0.5 * count, -1}, {0.5 * count, 4}, {0, 4}}}};
    floor.htype = HatchType::Solid;
    house.push_back(entity_of(Shared<Hatch>(std::move(floor))));

    Drawing drawing;
    define(drawing.document, "Terrain", std::move(terrain));
    define(drawing.document, "House", std::move(house));
    // Half as large and turned over, the floor lies on the first quarter.
    Entity above = entity_of(reference("House", {0, 1}, 0.5));
    std::get<Insert>(above.geom).sy *= -1;
    above.dorder = 1;
    define(drawing.document, "Site",
           {entity_of(reference("Terrain")), above, entity_of(Line{{-10, 0.5}, {count, 0.5}})});
    const Entity site = entity_of(reference("Site"));
    const StyleContext styles = drawing.styles();
    ASSERT_GT(tess::parts_of_reference(site, styles, 1).size(), 10u);

    const Drawn whole = drawing.draw(site), in_parts = drawn_in_parts(site, styles);
    for (const Drawn* drawn : {&whole, &in_parts}) {
        double upright = 0, level = 0, letters = 0;
        for (const Drawn::Piece& line : drawn->lines) {
            const P way = line.b - line.a;
            if (line.a.y >= 0) (way.x == 0 ? upright : level) += length(way);
        }
        for (const auto& triangle : drawn->triangles) {
            const auto& [a, b, c] = triangle.corners;
            const double area = std::abs(cross(b - a, c - a)) / 2;
            if (area < 1) letters += area;
        }
        EXPECT_NEAR(upright, 0.75 * count, 1e-6);
        EXPECT_NEAR(level, 10 + 0.75 * count, 1e-6);
        EXPECT_GT(letters, 1);
    }
}

/// Dimensions lie among the fills, because of their arrows. The triangles of a fill with many
/// corners are found once for all parts.
TEST(Blocks, TranslucentFillsDimDimensionsOfLargePlansOnce) {
    std::vector<Entity> objects(20'000, unit_line());
    objects.push_back(entity_of(Shared<Dim>(Dim{.a = {10, 10}, .b = {30, 10}, .loc = {20, 15}})));
    Hatch fill;
    fill.htype = HatchType::Solid;
    fill.transp = 60;
    hatch::Loop& circle = fill.loops.emplace_back();
    for (int i = 0; i < 600; ++i) circle.push_back(at_angle(i * pi / 300) * 100);
    objects.push_back(entity_of(Shared<Hatch>(std::move(fill))));
    objects.back().dorder = 1;
    const TranslucentPlan plan(std::move(objects));
    const Drawn drawn = drawn_in_parts(plan.shown, plan.styles);
    ASSERT_GT(drawn.lines.size(), 20'000u);
    for (const Drawn::Piece& line : drawn.lines) EXPECT_EQ(alpha_of(line.color), 153u);
}

/// The colours of a hatch, which depend on what the reference gives to it.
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
    dense.spacing = 0.001;
    for (Hatch hatch : {solid, gradient, own_colors, to_black, on_ground, dense}) {
        hatch.loops = {{{0, 0}, {9, 0}, {9, 9}, {0, 9}}};
        Drawing drawing;
        Entity alone = entity_of(Shared<Hatch>(hatch));
        drawing.put_block("Inner", {alone});
        drawing.put_block("Outer", {entity_of(reference("Inner"))});
        Entity shown = entity_of(reference("Outer"));
        alone.color = shown.color = Color::rgb(200, 30, 10);
        const auto colors_of = [&](const Entity& entity) {
            StyleContext styles = drawing.styles();
            styles.plotting = true;  // with what is transparent
            Drawn drawn;
            tess::show(entity, styles, 0.01, drawn);
            std::vector<ColorWord> colors;
            for (const auto& line : drawn.lines) colors.push_back(line.color);
            for (const auto& triangle : drawn.triangles) colors.push_back(triangle.color);
            return colors;
        };
        const std::vector<ColorWord> own = colors_of(alone), in_block = colors_of(shown);
        ASSERT_EQ(own.size(), in_block.size());
        for (std::size_t i = 0; i < own.size(); ++i) {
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
        // At a fifth of their distance lines can just be told apart.
        for (const double tolerance : {0.19, 0.21, 0.11, 0.19}) {
            const Drawn drawn =
                drawing.draw(entity_of(reference("B", {}, scale)), tolerance * scale);
            EXPECT_EQ(drawn.triangles.empty(), tolerance < 0.2) << tolerance;
        }
    }
}

}  // namespace
}  // namespace quv
