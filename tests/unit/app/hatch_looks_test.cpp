/*
 * Tests how the settings of hatches are read, changed and carried over to new hatches. Most tests
 * add objects through app.edit, then select them or answer the HATCH command, and compare the
 * settings shown to the user with the values stored in the objects. The two scales can differ,
 * because a stored scale depends on the drawing unit and on the pattern.
 */
#include "app/properties/hatch_looks.h"

#include <gtest/gtest.h>

#include "app/app.h"
#include "app/properties/properties.h"
#include "base/json.h"

namespace quv {
namespace {

TEST(HatchLooks, AreThereWhereTheCurrentLayerIsMissing) {
    App app;
    Document& damaged = app.space().doc;
    damaged.layers[0].color = Color::aci(3);
    // This number is far beyond the list of layers. The colour then comes from layer 0, which is
    // why that layer got colour 3 above.
    damaged.current_layer = 1'000'000;
    app.start("HATCH");
    const auto looks = properties::hatch_looks(app);
    ASSERT_TRUE(looks);
    EXPECT_EQ(looks->shown, Color::aci(3));
}

TEST(HatchLooks, ChangeOnlyWhatWasChosen) {
    App app;
    const std::vector<P> square{{0, 0}, {9, 0}, {9, 9}, {0, 9}};
    app.edit("Hatches", [&](EditContext& edit) {
        for (const char* pattern : {"ANSI37", "BRICK"}) {
            HatchSettings looks;
            looks.pattern = pattern;
            // The hatches differ in pattern and angle, so copying all settings of one to the other
            // would show up below.
            looks.angle = pattern[0] == 'A' ? 45 : 0;
            edit.add_new_entity(Shared<Hatch>(looks.to_hatch({square})));
        }
    });
    app.space().selection.set({0, 1});
    // The function gets the settings of each hatch in turn and sets only the scale. BRICK and the
    // angle 0 of the second hatch have to survive.
    properties::change_hatches(app, [](HatchSettings& own) { own.scale = 3; });
    const Hatch &first = *app.space().doc.entity(0)->hatch(),
                &second = *app.space().doc.entity(1)->hatch();
    EXPECT_EQ(first.scale, 3);
    EXPECT_EQ(second.scale, 3);
    EXPECT_EQ(second.pattern.view(), "BRICK");
    EXPECT_EQ(second.angle, 0);

    // The first hatch already has the pattern ANSI37, so only the second one changes.
    const auto steps = app.drawing().changes;
    const auto take_first = [](HatchSettings& own) { own.pattern = "ANSI37"; };
    properties::change_hatches(app, take_first);
    EXPECT_EQ(app.space().doc.entity(1)->hatch()->pattern.view(), "ANSI37");
    EXPECT_EQ(app.drawing().changes, steps + 1);
    // Both hatches have the pattern by now, so the call must not count as another change.
    properties::change_hatches(app, take_first);
    EXPECT_EQ(app.drawing().changes, steps + 1);
}

// The Properties palette and the ribbon show the same scale for a hatch. This scale stays when the
// pattern changes.
TEST(HatchLooks, AnnotativeOnesHaveTheirScaleOnPaper) {
    App app;
    app.edit("Hatch", [](EditContext& edit) {
        edit.set_setting("units", {{"insertion", "m"}});
        HatchSettings looks;
        looks.scale = 1000;  // shown as 1, since the plan is in metres
        Entity hatch = edit.new_entity(Shared<Hatch>(looks.to_hatch({{{0, 0}, {9, 0}, {9, 9}}})));
        // A scale of its own makes the hatch annotative.
        hatch.set_anno_scales(std::vector{0.02});
        edit.add_entity(std::move(hatch));
    });
    app.space().selection.set({0});
    // Reads the stored number, while in_palette below gives the number that the user sees. For
    // ANSI patterns in this drawing, the stored number is 1000 times the other.
    const auto stored = [&] { return app.space().doc.entity(0)->hatch()->scale; };
    const auto property = [](std::string_view key) -> const Property& {
        return *properties::find(properties::contents(), key);
    };
    const auto in_palette = [&] {
        return std::get<double>(properties::common(app, property("scale")).value);
    };
    EXPECT_EQ(properties::hatch_looks(app)->settings.scale, 1);
    EXPECT_EQ(in_palette(), 1);
    // The shown scale stays 1, but this pattern is stored without the factor 1000, so 1000 becomes
    // 1.
    properties::change_hatches(app, [](HatchSettings& own) { own.pattern = "ISO02W100"; });
    EXPECT_EQ(stored(), 1) << "millimetres";
    properties::set(app, property("scale"), 2.0);
    // Back on an ANSI pattern, the factor applies again: the shown scale 2 is stored as 2 × 1000 =
    // 2000.
    properties::set(app, property("pattern"), std::string("ANSI37"));
    EXPECT_EQ(stored(), 2000);
    EXPECT_EQ(in_palette(), 2);
}

TEST(HatchLooks, AreMatchedWithTheScaleOnPaper) {
    App app;
    app.edit("Floors", [](EditContext& edit) {
        edit.set_setting("units", {{"insertion", "m"}});
        HatchSettings looks;
        looks.scale = 1000;
        Entity hatch = edit.new_entity(Shared<Hatch>(looks.to_hatch({{{0, 0}, {9, 0}, {9, 9}}})));
        hatch.set_anno_scales(std::vector{1.0});
        edit.add_entity(std::move(hatch));
        // The circle becomes object 1 and serves as the boundary of the new hatch.
        edit.add_new_entity(Circle{{50, 50}, 9});
    });
    app.start("HATCH");
    // Takes the looks from hatch 0, then picks the circle and finishes, which creates object 2.
    const CommandInput answers[] = {Option{"Match"}, PickedObject{0, {}}, Option{"Select"},
                                    Picks{1}, Enter{}};
    for (const CommandInput& answer : answers) app.feed(answer);
    const Entity& next = *app.space().doc.entity(2);
    EXPECT_TRUE(next.anno_scales());
    // The stored scale is taken over as it is. Copying the shown 1, or applying the factor twice,
    // would fail here.
    EXPECT_EQ(next.hatch()->scale, 1000);
}

TEST(HatchLooks, APatternComesBackWhenItsTypeDoes) {
    struct Case {
        const char *stored, *then;
    };
    // BRICK is a pattern that can come back. The other three names do not count as patterns here,
    // so ANSI31 takes their place.
    for (const Case& c : {Case{"BRICK", "BRICK"}, Case{"SOLID", "ANSI31"}, Case{"LINEAR", "ANSI31"},
                          Case{"USER", "ANSI31"}}) {
        Hatch hatch;
        hatch.htype = HatchType::Gradient;
        hatch.pattern = c.stored;
        // Choosing the type User must keep the stored name, or BRICK would be lost before the way
        // back. The hatch starts as a gradient, so both calls really change the type.
        properties::choose_type(hatch, HatchType::User);
        EXPECT_EQ(hatch.pattern.view(), c.stored);
        properties::choose_type(hatch, HatchType::Pattern);
        EXPECT_EQ(hatch.pattern.view(), c.then);
    }
}

}  // namespace
}  // namespace quv
