#include "app/pointer/picking.h"

#include <gtest/gtest.h>

namespace quv {
namespace {

Entity object(Geom geom) {
    Entity entity;
    entity.geom = std::move(geom);
    return entity;
}

/// A drawing at one pixel for each unit.
struct Sheet : Space {
    BlockContents blocks;
    explicit Sheet(const std::vector<Entity>& entities) {
        for (const Entity& entity : entities) doc.push_entity(entity);
        show();
    }
    void show() {
        scene.rebuild(doc, {});
        view.scale = 1;
    }
    std::optional<EntityIndex> pick(P at, KindFilter filter = 0) {
        return picking::nearest({*this, filter, blocks, at});
    }
    std::size_t crossed(const BBox& window) {
        return picking::in_window(*this, 0, window, picking::Window::Crossing).size();
    }
};

TEST(Picking, CrossingWindowsTakeWhatTheyTouch) {
    Hatch hatch;
    hatch.loops = {{{0, 0}, {100, 0}, {100, 100}, {0, 100}},
                   {{40, 40}, {60, 40}, {60, 60}, {40, 60}}};
    hatch.pattern = "ANSI31";
    hatch.scale = 1000;
    Entity ray = object(Line{{0, 0}, {1, 1}});
    ray.props.set_flag("constructionRay", true);
    const auto slanted = [](P at) {
        return object(Text{.p = at, .h = 10, .rot = pi / 4, .s = "MMMMMMMMMMMMMMM"});
    };
    const BBox low{{10, 10}, {20, 20}}, middle{{45, 45}, {55, 55}}, high{{70, 75}, {80, 85}};
    const struct {
        std::string_view name;
        Entity entity;
        std::array<bool, 3> meets;  // low, middle, high
    } cases[] = {
        {"circle around", object(Circle{{50, 50}, 60}), {false, false, false}},
        {"circle through", object(Circle{{50, 50}, 50}), {true, false, false}},
        {"line beside, its box around", object(Line{{0, 30}, {100, 130}}), {false, false, false}},
        {"line", object(Line{{0, 0}, {100, 105}}), {true, true, true}},
        {"hatch between its lines, with a hole", object(Shared<Hatch>(hatch)), {true, false, true}},
        {"solid", object(Solid{{{0, 0}, {80, 0}, {0, 80}}}), {true, false, false}},
        {"ray", ray, {true, true, true}},
        {"slanted text", slanted({0, 0}), {true, true, true}},
        {"slanted text beside, its box around", slanted({0, -40}), {false, false, false}},
    };
    for (const auto& c : cases) {
        Sheet sheet({c.entity});
        EXPECT_EQ(sheet.crossed(low), c.meets[0]) << c.name;
        EXPECT_EQ(sheet.crossed(middle), c.meets[1]) << c.name;
        EXPECT_EQ(sheet.crossed(high), c.meets[2]) << c.name;
    }
}

TEST(Picking, TakesTheNearestThatMayBePicked) {
    Sheet sheet({object(Line{{0, 0}, {100, 0}}), object(Circle{{50, 12}, 10})});
    EXPECT_EQ(sheet.pick({50, 0.5}), 0);
    EXPECT_EQ(sheet.pick({50, 1.5}), 1);
    EXPECT_EQ(sheet.pick({50, 1.5}, 1u << kind_info(GeomKind::Circle).filter_bit), 0);
    EXPECT_FALSE(sheet.pick({80, 5.5}));
    sheet.doc.layers[0].frozen = true;
    EXPECT_FALSE(sheet.pick({50, 0.5}));
}

TEST(Picking, TakesWhatLiesOnAnAreaBeforeIt) {
    Hatch hatch;
    hatch.loops = {{{0, 0}, {100, 0}, {100, 100}, {0, 100}}};
    Sheet sheet({object(Shared<Hatch>(hatch)), object(Line{{0, 50}, {100, 50}})});
    EXPECT_EQ(sheet.pick({50, 54}), 1);
    EXPECT_EQ(sheet.pick({50, 60}), 0);
}

TEST(Picking, LooksIntoBlocks) {
    // Each block shows the one before it, the last one five levels above the line.
    Sheet sheet({});
    Block inner;
    inner.entities = {object(Line{{0, 0}, {10, 0}})};
    sheet.doc.blocks.put("0", Shared<Block>(inner));
    for (int level = 1; level <= 5; ++level) {
        Block outer;
        outer.entities = {object(Insert{.name = std::to_string(level - 1), .p = {0, 20}})};
        sheet.doc.blocks.put(std::to_string(level), Shared<Block>(outer));
    }
    Insert array{.name = "0", .p = {200, 0}, .sx = 2, .sy = 2, .rot = pi / 2};
    array.arr = Shared<ArrayDef>(ArrayDef{.k = array_kind::Rect{.cols = 100, .rows = 1, .dx = 30}});
    sheet.doc.push_entity(object(Insert{.name = "4", .p = {0, 0}}));
    sheet.doc.push_entity(object(Insert{.name = "5", .p = {50, 0}}));
    sheet.doc.push_entity(object(array));
    sheet.show();

    EXPECT_EQ(sheet.pick({5, 81}), 0);
    EXPECT_FALSE(sheet.pick({5, 40}));
    EXPECT_FALSE(sheet.pick({55, 100}));  // too deep
    EXPECT_EQ(sheet.pick({202, 99 * 60 + 10}), 2);
    EXPECT_FALSE(sheet.pick({202, 99 * 60 + 40}));

    // A changed definition is seen at once.
    inner.entities = {object(Line{{0, 5}, {10, 5}})};
    sheet.doc.blocks.put("0", Shared<Block>(inner));
    sheet.show();
    EXPECT_EQ(sheet.pick({5, 86}), 0);
}

}  // namespace
}  // namespace quv
