#include "app/properties/properties.h"

#include <gtest/gtest.h>

#include "app/app.h"

namespace quv {
namespace {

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
    const Property& height = *[] {
        for (const Property& property : properties::geometry()) {
            if (property.label == "Height") return &property;
        }
        return static_cast<const Property*>(nullptr);
    }();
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

}  // namespace
}  // namespace quv
