#include "app/properties/properties.h"

#include <gtest/gtest.h>

#include <numeric>

#include "app/app.h"
#include "app/drawings/steps.h"
#include "app/drawings/tabs.h"
#include "app/properties/vertices.h"
#include "app/sheets/sheets.h"
#include "model/geometry/geom.h"
#include "model/geometry/spline.h"

namespace quv {
namespace {

const Property& height_of_texts() {
    const auto rows = properties::geometry();
    return *std::ranges::find_if(
        rows, [](const Property& property) { return property.label == "Height"; });
}

struct TwoTexts : testing::Test {
    TwoTexts() {
        app.edit("Texts", [](EditContext& edit) {
            for (const double height : {2.5, 3.5}) edit.add_new_entity(Text{.h = height, .s = "a"});
        });
        app.space().selection.set({0, 1});
    }
    std::vector<double> heights() const {
        const Document& doc = app.space().doc;
        return {doc.entity(0)->as<Text>()->h, doc.entity(1)->as<Text>()->h};
    }
    App app;
    const Property& height = height_of_texts();
};

TEST_F(TwoTexts, AreAsBeforeWhenADragIsDropped) {
    const auto steps = app.drawing().shown_steps().undo.size();
    const EditRun run;
    for (const double dragged : {4.0, 5.0, 6.0}) properties::set(app, height, dragged, run);
    EXPECT_EQ(heights(), (std::vector<double>{6, 6}));
    EXPECT_TRUE(app.take_back(run));
    EXPECT_EQ(heights(), (std::vector<double>{2.5, 3.5}));
    EXPECT_EQ(app.drawing().shown_steps().undo.size(), steps);
    EXPECT_FALSE(app.take_back(run));
}

TEST_F(TwoTexts, HearOnceInARunThatTheyAreLocked) {
    app.edit("Lock", [](EditContext& edit) { edit.layers_mut()[0].locked = true; });
    const std::size_t said = app.log.size();
    const EditRun run;
    for (const double dragged : {4.0, 5.0, 6.0}) properties::set(app, height, dragged, run);
    EXPECT_EQ(app.log.size(), said + 1);
    EXPECT_EQ(heights(), (std::vector<double>{2.5, 3.5}));
}

/// Older files store a paragraph as lines that were wrapped already. If the user mistypes a text
/// height and corrects it, the lines must be the same again.
TEST(Paragraph, HasItsLinesAgainAfterAMistypedHeight) {
    App app;
    app.edit("Text", [](EditContext& edit) {
        edit.add_new_entity(Text{.s = "ground floor\nwith all rooms", .mw = 60});
    });
    app.space().selection.set({0});
    const auto lines = [&] { return std::string(app.space().doc.entity(0)->as<Text>()->s.view()); };
    properties::set(app, height_of_texts(), 250.0);
    EXPECT_EQ(lines(), "ground\nfloor\nwith\nall\nrooms");
    properties::set(app, height_of_texts(), 2.5);
    EXPECT_EQ(lines(), "ground floor\nwith all rooms");
}

/// A closed spline has control points that coincide: the first and the last one or, if the spline
/// has no ends, the first three and the last three. They must be moved together.
TEST(ClosedSpline, StaysClosedWhenAPointIsMoved) {
    const std::vector<P> corners{{0, 0}, {40, 0}, {40, 30}, {0, 30}, {-9, 9}};
    std::vector<P> endless = corners;
    endless.insert(endless.end(), corners.begin(), corners.begin() + 3);
    std::vector<double> knots(endless.size() + 4);
    std::iota(knots.begin(), knots.end(), 0);
    for (const Spline& spline :
         {geom::spline_through(corners, true), Spline{endless, 3, knots, {}}}) {
        App app;
        app.edit("Bed", [&](EditContext& edit) { edit.add_new_entity(spline); });
        app.space().selection.set({0});
        for (std::size_t i = 0; i < spline.pts.size(); ++i) {
            vertices::set(app, vertices::Part::X, 7.0 + static_cast<double>(i), {});
            vertices::set(app, vertices::Part::Y, -5, {});
            const Spline& moved = *app.space().doc.entity(0)->as<Spline>();
            EXPECT_EQ(moved.pts[i], (P{7.0 + static_cast<double>(i), -5}));
            EXPECT_TRUE(geom::is_closed(moved)) << i;
            vertices::go(app, 1);
        }
    }
}

/// The user drags a number and, without letting go, switches to another layout or drawing with a
/// key. The drag must not give the text of one object to another.
TEST(PropertiesInARun, LeaveEachObjectItsOwnWords) {
    App app;
    const std::vector<Layout> sheets = app.drawing().model.doc.layouts;
    const std::function<void()> ways[]{
        [] {},  // does nothing, so the model stays open
        [&] { sheets::activate_layout(app, sheets[0].number); },
        [&] { sheets::activate_layout(app, sheets[1].number); },
        [&] { tabs::open_new(app); },
    };
    const EditRun run;
    for (std::size_t i = 0; i < std::size(ways); ++i) {
        ways[i]();
        const std::string words = "text " + std::to_string(i);
        app.edit("Text",
                 [&](EditContext& edit) { edit.add_new_entity(Text{.h = 2.5, .s = words}); });
        app.space().selection.set({0});
        const auto now = [&] { return *app.space().doc.entity(0)->as<Text>(); };

        EXPECT_FALSE(app.take_back(run)) << words;
        for (const double dragged : {4.0, 5.0})
            properties::set(app, height_of_texts(), dragged, run);
        EXPECT_EQ(now().h, 5);
        EXPECT_EQ(now().s.view(), words);
        steps::undo(app);
        EXPECT_EQ(now().h, 2.5);
        steps::redo(app);
    }
}

/// While the user drags a number of an object, another edit changes the object's text. The next
/// move of the drag must keep this text.
TEST_F(TwoTexts, GoOnFromWhatTheyHaveBecome) {
    app.space().selection.set({0});
    const EditRun run;
    properties::set(app, height, 4.0, run);
    const std::uint64_t changes = app.drawing().changes;
    app.edit("Words", [](EditContext& edit) { edit.set_geom(0, Text{.h = 4, .s = "b"}); });
    app.drawing().changes = changes;  // like an edit that doesn't count as a change
    properties::set(app, height, 5.0, run);
    EXPECT_EQ(app.space().doc.entity(0)->as<Text>()->s.view(), "b");
}

/// Changes two properties and restores their old values, which must leave no unsaved change. The
/// first one is the calculated length of a line. The second one is a text height that comes from
/// the style.
TEST(PropertiesInARun, LeaveNothingBehindWhenTheyComeBack) {
    App app;
    app.edit("Objects", [](EditContext& edit) {
        edit.add_new_entity(Line{{77.5, 37.5}, {17.5, 40}});
        edit.add_new_entity(Shared<Dim>(Dim{.b = {9, 0}, .loc = {0, 5}}));
    });
    const std::uint64_t before = app.drawing().changes;
    for (const auto& [object, key] : {std::pair(0, "len"), std::pair(1, "dth")}) {
        app.space().selection.set({static_cast<EntityIndex>(object)});
        const Property& property = *properties::find(properties::geometry(), key);
        const double value = std::get<double>(properties::common(app, property).value);
        const EditRun run;
        properties::set(app, property, value + 1, run);
        EXPECT_NE(app.drawing().changes, before) << key;
        properties::set(app, property, value, run);
        EXPECT_EQ(app.drawing().changes, before) << key;
    }
}

/// A map with equal rooms and with lines of equal length. Their coordinates are so large that the
/// calculated lengths differ by rounding errors. The palette must still show a common value.
TEST(CommonValues, AreTheSameForEqualObjects) {
    App app;
    const std::vector<P> room{{0, 0}, {10, 0}, {10, 7}, {0, 7}};
    app.edit("Rooms", [&](EditContext& edit) {
        for (int i = 0; i < 20; ++i) {
            const Affine there = Affine::move({32'450'000 + i * 0.7, 5'400'000 + i / 3.0}) *
                                 Affine::rotate({i * 1.3, 5}, 0.5);
            for (Geom shape : {Geom(Line{room[0], room[2]}), Geom(Pline{room, {}, true})}) {
                geom::transform_geom(shape, there);
                edit.add_new_entity(std::move(shape));
            }
        }
    });
    const auto state = [&](std::string_view key) {
        return properties::common(app, *properties::find(properties::geometry(), key)).state;
    };
    const auto choose = [&](EntityIndex first) {
        Picks picks;
        for (EntityIndex i = first; i < 40; i += 2) picks.push_back(i);
        app.space().selection.set(picks);
    };
    choose(0);
    EXPECT_EQ(state("len"), CommonValue::Same);
    EXPECT_EQ(state("ang"), CommonValue::Same);
    EXPECT_EQ(state("ax"), CommonValue::Varies);
    choose(1);
    EXPECT_EQ(state("plen"), CommonValue::Same);
    EXPECT_EQ(state("parea"), CommonValue::Same);
}

}  // namespace
}  // namespace quv
