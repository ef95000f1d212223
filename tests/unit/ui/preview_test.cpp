#include <gtest/gtest.h>

#include <numeric>

#include "app/layers/layer_edits.h"
#include "model/styles/hatch_settings.h"
#include "ui/canvas/canvas.h"

namespace quv::ui {
namespace {

// Two successive commands move the same number of objects. The list of the second command may get
// the memory address of the first one. The preview must still notice that it is another list.
TEST(Preview, ShowsWhatThisCommandMovesAndNotTheLastOne) {
    constexpr EntityIndex count = 150;
    App app;
    app.edit("Objects", [](EditContext& edit) {
        for (EntityIndex i = 0; i < 2 * count; ++i) {
            const P at{10.0 * i, 0};
            edit.add_new_entity(i < count ? Geom(Circle{at, 4}) : Geom(Line{at, at + P{0, 8}}));
        }
    });
    const Scene::SeenArea all{{{-1e4, -1e4}, {1e4, 1e4}}, 0.1};
    MovingObjects kept;
    const auto lines_shown_while_moving = [&](EntityIndex first) {
        Picks picks(count);
        std::iota(picks.begin(), picks.end(), first);
        app.space().selection.set(picks);
        app.start("MOVE");
        app.feed(P{0, 0});
        const auto shown =
            moving_shapes(app.space(), app.active->command.prompt().moving, all, kept);
        app.cancel();
        return shown->shapes.lines.size() / 2;
    };
    EXPECT_GT(lines_shown_while_moving(0), 5 * count);
    EXPECT_EQ(lines_shown_while_moving(count), count);
}

TEST(Preview, ShowsTheOffsetCopyOnTheSideOfThePointer) {
    App app;
    app.edit("Outline", [](EditContext& edit) {
        edit.add_new_entity(Pline{{{0, 0}, {40, 0}, {40, 30}, {0, 30}}, {}, true});
    });
    app.start("OFFSET");
    app.feed(5.0);
    app.feed(PickedObject{0, {20, 0}});
    const auto width_at = [&](P pointer) {
        BBox box;
        for (const Geom& copy : app.active->command.preview(pointer)) {
            for (const P p : std::get<Pline>(copy).pts) box.add(p);
        }
        return box.width();
    };
    EXPECT_DOUBLE_EQ(width_at({20, -9}), 50);
    EXPECT_DOUBLE_EQ(width_at({20, 9}), 30);
    EXPECT_DOUBLE_EQ(width_at({-9, 9}), 50);
}

// If many objects are moved while the whole drawing is in view, the preview shows them coarsely.
// When the user zooms in to place them, the preview must show them exactly.
TEST(Preview, ShowsManyMovedObjectsAsFineAsTheyAreSeen) {
    constexpr EntityIndex count = 6000;
    App app;
    app.edit("Circles", [](EditContext& edit) {
        for (EntityIndex i = 0; i < count; ++i) edit.add_new_entity(Circle{{10.0 * i, 0}, 4});
    });
    Picks picks(count);
    std::iota(picks.begin(), picks.end(), 0);
    const SharedList<EntityIndex> objects(picks);
    MovingObjects kept;
    const auto shown = [&](double from, double to, double tolerance) {
        return moving_shapes(app.space(), objects, {{{from, -5}, {to, 5}}, tolerance}, kept);
    };
    EXPECT_LT(shown(-5, 10 * count, 1)->shapes.lines.size() / 2, 10 * count);
    const auto closely = shown(5, 15, 0.001);
    EXPECT_GT(closely->shapes.lines.size() / 2, 100);
    EXPECT_LT(closely->shapes.lines.size() / 2, 1000);  // only a few circles are in view
    EXPECT_EQ(shown(6, 16, 0.001), closely);            // the pointer has moved only a little
    EXPECT_NE(shown(55, 65, 0.001), closely);
}

// The preview draws all moved objects again at each move of the pointer. Where objects are crowded,
// it draws a few lines in place of them, which takes less time.
TEST(Preview, ShowsMovedObjectsAsSpecksWhereTheyAreCrowded) {
    constexpr EntityIndex side = 250, count = side * side;
    App app;
    app.edit("Circles", [](EditContext& edit) {
        for (EntityIndex i = 0; i < count; ++i) {
            edit.add_new_entity(Circle{{3.0 * (i % side), 3.0 * (i / side)}, 1});
        }
    });
    Picks picks(count);
    std::iota(picks.begin(), picks.end(), 0);
    MovingObjects kept;
    const Scene::SeenArea all{{{0, 0}, {3 * side, 3 * side}}, 0.2};  // one pixel per unit
    const auto shown = moving_shapes(app.space(), SharedList<EntityIndex>(picks), all, kept);
    EXPECT_GT(shown->shapes.lines.size() / 2, 100);
    EXPECT_LT(shown->shapes.lines.size() / 2, count);
}

// This block has two texts, and a wipeout between them. The preview of a new reference must contain
// each text only once.
TEST(Preview, ShowsEachTextOfANewBlockOnce) {
    App app;
    app.edit("Label", [](EditContext& edit) {
        Block label;
        for (const Geom& geom :
             {Geom(Text{{1, 1}, 2.5, 0, "Old"}), Geom(Wipeout{{{0, 0}, {20, 0}, {20, 9}, {0, 9}}}),
              Geom(Text{{2, 2}, 2.5, 0, "New"})})
            label.entities.push_back(edit.new_entity(geom));
        edit.put_block("Label", std::move(label));
    });
    app.start("INSERT", {"Label"});
    NewObjects coming;
    const Space* shown = coming.of(app);
    ASSERT_TRUE(shown);
    std::vector<std::string> texts;
    for (const SceneChunk& chunk : shown->scene.chunks()) {
        for (const TextLabel& label : shown->scene.labels(chunk, shown->doc, {}))
            texts.emplace_back(label.text.view());
    }
    std::ranges::sort(texts);
    EXPECT_EQ(texts, (std::vector<std::string>{"New", "Old"}));
}

// The preview of a hatch lies below other objects and has the pattern of the hatch. It is only made
// again when the hatch changes.
TEST(Preview, ShowsTheHatchThatEnterWouldMake) {
    App app;
    app.edit("Room", [](EditContext& edit) {
        edit.add_new_entity(Pline{{{0, 0}, {40, 0}, {40, 30}, {0, 30}}, {}, true});
    });
    NewObjects coming;
    app.start("HATCH");
    EXPECT_FALSE(coming.of(app));
    app.feed(P{20, 10});
    const Space* shown = coming.of(app);
    ASSERT_TRUE(shown);
    const Entity& hatch = *shown->doc.entity(0);
    EXPECT_EQ(hatch.hatch()->loops.size(), 1u);
    EXPECT_EQ(hatch.hatch()->pattern.view(), "ANSI31");
    EXPECT_LT(hatch.dorder, 0);
    const std::uint64_t generation = shown->scene.generation();
    EXPECT_EQ(coming.of(app)->scene.generation(), generation);

    app.active->command.hatch_options()->pattern = "NET";
    EXPECT_EQ(coming.of(app)->doc.entity(0)->hatch()->pattern.view(), "NET");
    layers::add(app);
    ASSERT_TRUE(layers::draw_on(app, 1));
    EXPECT_EQ(coming.of(app)->doc.entity(0)->layer, 1u);
    app.feed(Enter{});
    EXPECT_FALSE(coming.of(app));
    EXPECT_EQ(app.space().doc.entity(1)->hatch()->pattern.view(), "NET");
}

}  // namespace
}  // namespace quv::ui
