#include <gtest/gtest.h>

#include <algorithm>

#include "base/numbers.h"
#include "base/text.h"
#include "drawn.h"

namespace quv {
namespace {

using Pieces = std::optional<std::vector<Entity>>;

TEST(Explode, RefusesWhatHasNoParts) {
    Drawing drawing;
    for (const Geom& geom :
         {Geom(Line{}), Geom(Circle{}), Geom(Text{}), Geom(Solid{}), Geom(reference("none"))}) {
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
    EXPECT_EQ(p[0].as<Line>()->b, (P{102, 0}));
    EXPECT_TRUE(p[0].layer == 5 && p[0].color == Color::aci(3));
    EXPECT_TRUE(p[1].layer == 1 && p[1].color == Color::by_layer());
    EXPECT_TRUE(p[2].layer == 1 && p[2].color == Color::aci(3) && p[2].lt == 4 && p[2].lw == 30);
}

TEST(Explode, GivesEachCopyGroupsOfItsOwn) {
    Drawing drawing;
    Entity single = entity_of(Line{{0, 0}, {1, 0}}), grouped = single, inside = single;
    grouped.group = 7;
    inside.group = 1;
    drawing.put_block("Inner", {inside});
    // Turned and placed with an uneven scale it has to be taken apart, too.
    Insert turned = reference("Inner");
    turned.rot = 1;
    drawing.put_block("B", {grouped, single, grouped, entity_of(turned)});
    Insert row = reference("B", {}, 2);
    row.sy = 1;
    row.arr = Shared<ArrayDef>(ArrayDef{ArrayDef::Rect{2, 1, 5, 0}});
    const Pieces pieces = tess::explode_entity(entity_of(row), drawing.document);
    std::vector<std::uint32_t> groups;
    for (const Entity& piece : *pieces) groups.push_back(piece.group);
    EXPECT_EQ(groups, (std::vector<std::uint32_t>{1, 0, 1, 2, 3, 0, 3, 4}));
}

TEST(Explode, KeepsArcsRoundUnderUnevenScales) {
    Drawing drawing;
    drawing.put_block("B", {entity_of(Pline{{{0, 0}, {2, 0}, {2, 5}}, {1}, false})});
    Insert insert = reference("B", {}, 2);
    EXPECT_EQ(tess::explode_entity(entity_of(insert), drawing.document)->at(0).kind(),
              GeomKind::Pline);
    insert.sy = 1;
    const Pieces pieces = tess::explode_entity(entity_of(insert), drawing.document);
    ASSERT_EQ(pieces->size(), 2u);
    EXPECT_EQ(pieces->at(0).kind(), GeomKind::Ellipse);
    EXPECT_EQ(pieces->at(1).as<Line>()->b, (P{4, 5}));
}

TEST(Explode, TurnsTextsAndDimensionsIntoWhatTheyShow) {
    Drawing drawing;
    Text text{{0, 10}, 2, 0, "first\n \nthird"};
    text.mw = 50;
    const Pieces lines = tess::explode_entity(entity_of(text), drawing.document);
    ASSERT_EQ(lines->size(), 2u);
    EXPECT_TRUE(near(lines->at(1).as<Text>()->p, {0, 10 - 2 * 1.6 * 2}));
    EXPECT_FALSE(lines->at(1).as<Text>()->multiline());

    Dim dim;
    dim.b = {10, 0};
    dim.loc = {0, 5};
    const Pieces parts = tess::explode_entity(entity_of(Shared<Dim>(dim)), drawing.document);
    std::array<int, geom_kind_count> kinds{};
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
    EXPECT_EQ(lines->size(), 34u);
}

/// Their height is that on paper, their place that in the model.
TEST(Explode, LeavesAnnotativeLinesWhereTheyShow) {
    Drawing drawing;
    drawing.document.settings.set_number("annoScale", 0.01);
    Text text{{0, 10}, 2, 0, "first\nsecond"};
    text.mw = 50;
    Entity paragraph = entity_of(text);
    paragraph.set_anno_scales(std::vector{0.01});
    const Pieces lines = tess::explode_entity(paragraph, drawing.document);
    ASSERT_EQ(lines->size(), 2u);
    EXPECT_TRUE(near(lines->at(1).as<Text>()->p, {0, 10 - 1.6 * 200}));
    EXPECT_EQ(lines->at(1).as<Text>()->h, 2);

    drawing.put_block("B", {paragraph});
    Insert mirrored = reference("B");
    mirrored.sy = -1;  // the block stands on its head
    const Pieces whole = tess::explode_entity(entity_of(mirrored), drawing.document);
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
    EXPECT_TRUE(near(placed->at(0).hatch()->origin.value_or(P{}), {-0.5, 19.5}));
    const Pieces pieces = tess::explode_entity(placed->at(0), drawing.document);
    EXPECT_EQ(pieces->at(0).hatch()->htype, HatchType::Solid);
    EXPECT_EQ(pieces->at(0).color, Color::aci(3));
    EXPECT_TRUE(pieces->at(1).as<Line>());
}

/// What an entity draws, in an order of its own.
std::vector<std::string> picture(Drawing& drawing, const std::vector<Entity>& entities) {
    std::vector<std::string> strokes;
    const auto of_point = [](P p) {
        return format_fixed_decimals(p.x + 0.0, 6) + "," + format_fixed_decimals(p.y + 0.0, 6);
    };
    for (const Entity& entity : entities) {
        for (const auto& [a, b, color, style] : drawing.draw(entity).lines) {
            strokes.push_back(message("line {} {} color {} scale {} weight {} pattern {} width {}",
                                      of_point(a), of_point(b), color,
                                      format_shortest(style.lt_scale), style.lw, style.pattern,
                                      style.width));
        }
        std::vector<TextLabel> labels;
        tess::collect_labels(entity, drawing.styles(), 0, labels);
        for (const TextLabel& label : labels) {
            strokes.push_back(message(
                "\"{}\" at {} height {} turned {} aligned {}", label.text.view(), of_point(label.p),
                format_fixed_decimals(label.height, 6),
                format_fixed_decimals(std::cos(label.rotation), 6), static_cast<int>(label.align)));
        }
    }
    std::ranges::sort(strokes);
    return strokes;
}

TEST(Explode, LeavesThePictureOfAReferenceAsItWas) {
    Drawing drawing;
    Document& document = drawing.document;
    document.layers.push_back({.name = "Walls", .linetype = "Dashed", .color = Color::aci(1)});
    document.layers.push_back({.name = "Axes", .linetype = "Center", .color = Color::aci(3)});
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
    drawing.put_block("Leaf", {looking(Line{{0, 0}, {1, 0}}, 0, false)});
    Insert leaf = reference("Leaf", {4, 1}, 2);
    leaf.rot = 0.5;  // an uneven scale shears it
    Text text{{1, 2}, 1.5, 0.3, "first\nsecond"};
    Text right = text;
    right.align = TextAlign::Right;
    std::vector<Entity> objects{entity_of(leaf), entity_of(text), entity_of(right)};
    for (const std::uint32_t layer : {0, 2, 3}) {
        for (const bool by_block : {false, true}) {
            const double x = layer * 2 + by_block;
            objects.push_back(looking(Line{{x, 0}, {x, 5}}, layer, by_block));
        }
    }
    drawing.put_block("B", objects, {1, 1});

    for (const P scale : {P{1, 1}, P{-2, 2}, P{2, -2}, P{3, 1}, P{-1, 0.5}}) {
        for (const bool own_looks : {false, true}) {
            Insert insert = reference("B", {10, 20});
            insert.sx = scale.x;
            insert.sy = scale.y;
            insert.rot = 0.7;
            Entity shown = looking(insert, 2, false);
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
    const Entity line = entity_of(Line{{-5, 1}, {5, 1}});
    drawing.put_block("B", {line, entity_of(Wipeout{{{0, 0}, {2, 0}, {2, 2}, {0, 2}}}), line});
    Entity shown = entity_of(reference("B"));
    shown.dorder = 7;
    const Pieces pieces = tess::explode_entity(shown, drawing.document);
    EXPECT_LT(pieces->at(0).dorder, pieces->at(1).dorder);
    EXPECT_LT(pieces->at(1).dorder, pieces->at(2).dorder);
    EXPECT_GE(pieces->at(0).dorder, 7);
}

}  // namespace
}  // namespace quv
