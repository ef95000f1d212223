#include <gtest/gtest.h>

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

}  // namespace
}  // namespace quv
