#include "app/properties/hatch_looks.h"

#include <gtest/gtest.h>

#include "app/app.h"

namespace quv {
namespace {

TEST(HatchLooks, AreThereWhereTheCurrentLayerIsMissing) {
    App app;
    Document& damaged = app.space().doc;
    damaged.layers[0].color = Color::aci(3);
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
            looks.angle = pattern[0] == 'A' ? 45 : 0;
            edit.add_new_entity(Shared<Hatch>(looks.to_hatch({square})));
        }
    });
    app.space().selection.set({0, 1});
    const HatchSettings before = properties::hatch_looks(app)->settings;
    HatchSettings after = before;
    after.scale = 3;
    properties::change_hatches(app, before, after);
    const Hatch &first = *app.space().doc.entity(0)->hatch(),
                &second = *app.space().doc.entity(1)->hatch();
    EXPECT_EQ(first.scale, 3);
    EXPECT_EQ(second.scale, 3);
    EXPECT_EQ(second.pattern.view(), "BRICK");
    EXPECT_EQ(second.angle, 0);
}

}  // namespace
}  // namespace quv
