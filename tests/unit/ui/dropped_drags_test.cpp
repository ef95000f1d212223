/*
 * Drags a number field that stands for several layers or texts, presses Escape with the button
 * still down, and compares the drawing's numbers before and after. Each round finds the field by
 * its label among the visible widgets and drags from its center. The rounds share one program, so
 * each depends on the one before having restored everything.
 */
#include <gtest/gtest.h>

#include <algorithm>

#include "app/layers/layer_manager.h"
#include "app/sheets/sheets.h"
#include "platform/memory_window.h"
#include "ui/program.h"
#include "ui/toolkit/widget_notes.h"

namespace quv::ui {
namespace {

using namespace platform;

/// The user drags a number that applies to several layers or texts. They had different values
/// before. Escape must restore the old value of each.
TEST(DroppedDrag, GivesEachItsOwnNumberBack) {
    MemoryWindow window;
    Program program(window);
    App& app = program.app();
    const auto does = [&](std::vector<Event> events) {
        program.take(std::move(events));
        // Draws at least one frame even without events, so that does({}) makes a newly opened
        // panel or a new selection visible.
        do program.frame();
        while (program.frame_is_due());
    };
    app.edit("", [](EditContext& edit) {
        edit.add_new_entity(Text{.h = 2, .s = "a"});
        edit.add_new_entity(Text{.h = 5, .s = "b"});
        edit.layers_mut().emplace_back().kept.set_number("transparency", 51);
    });
    const auto numbers = [&] {
        std::vector<double> all;
        for (const EntityIndex text : {0, 1})
            all.push_back(app.drawing().model.doc.entity(text)->as<Text>()->h);
        for (const Layer& layer : app.space().doc.layers)
            all.push_back(layer.kept.number("transparency").value_or(0));
        return all;
    };
    const std::vector<double> before = numbers();
    const KeyPress escape{Key::Escape};
    const PointerButton down{Button::Left, true}, up{Button::Left, false};
    // Transparency comes twice, since the Height round ends by activating a sheet and the layers
    // must also get their numbers back from there.
    for (const std::string_view label : {"Transparency", "Height", "Transparency"}) {
        if (label == "Transparency") {
            app.start("LAYER");
            does({});
            app.layers->chosen = {0, app.space().doc.layers.size() - 1};
        } else {
            app.space().selection.set({0, 1});
        }
        does({});
        const auto widgets = visible_widgets();
        const auto field = std::ranges::find_if(widgets, [&](const Widget& widget) {
            return widget.kind == Widget::Field && widget.label == label;
        });
        ASSERT_NE(field, widgets.end()) << label;
        const ScreenPoint at = field->place.center();
        does({PointerMove{at.x, at.y}, down, PointerMove{at.x + 40, at.y}});
        EXPECT_NE(numbers(), before) << label;
        // The button is still down after Escape, so the further 20 pixels and the release must not
        // change the numbers again.
        does({escape, PointerMove{at.x + 60, at.y}, up});
        EXPECT_EQ(numbers(), before) << label;
        app.layers->open = false;
        if (label == "Height")
            sheets::activate_layout(app, app.drawing().model.doc.layouts[0].number);
    }
}

}  // namespace
}  // namespace quv::ui
