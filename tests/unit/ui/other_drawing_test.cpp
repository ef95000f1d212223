/*
 * Starts a drag in drawing 1, switches to drawing 0 halfway, and then compares both documents. The
 * fixture gives each drawing one text and leaves the second one current. What was dragged before
 * the switch may stay in drawing 1, but later moves and the release must not reach drawing 0.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <string>

#include "app/drawings/tabs.h"
#include "app/layers/layer_manager.h"
#include "base/json.h"
#include "platform/memory_window.h"
#include "ui/program.h"
#include "ui/toolkit/widget_notes.h"

// While the user drags in a drawing, a key switches to another drawing. The drag must not change
// this other drawing.
namespace quv::ui {
namespace {

using namespace platform;

struct OtherDrawing : testing::Test {
    OtherDrawing() {
        add_text();
        program.frame();
        tabs::open_new(app);
        add_text();
        look();
    }
    void add_text() {
        app.edit("Text", [](EditContext& edit) { edit.add_new_entity(Text{.h = 2.5, .s = "a"}); });
    }
    void look() {
        do program.frame();
        while (program.frame_is_due());
    }
    void does(const Event& event) {
        program.take({event});
        look();
    }
    /// Drags to the right, and switches to the other drawing with Ctrl+Tab in the middle of the
    /// drag.
    void drag(ScreenPoint at, float right) {
        does(PointerMove{at.x, at.y});
        does(PointerButton{Button::Left, true, {}});
        does(PointerMove{at.x + right, at.y});
        does(KeyPress{Key::Tab, {.ctrl = true}});
        // Moves on after the switch. A drag that is still alive would now act on drawing 0.
        does(PointerMove{at.x + 2 * right, at.y + 40});
        does(PointerButton{Button::Left, false, {}});
        EXPECT_EQ(app.current, 0u);
    }
    static ScreenPoint field(std::string_view label) {
        for (const Widget& widget : visible_widgets()) {
            if (widget.kind == Widget::Field && widget.label == label) return widget.place.center();
        }
        ADD_FAILURE() << label;
        return {};
    }
    double height(std::size_t drawing) const {
        return app.drawings[drawing]->model.doc.entity(0)->as<Text>()->h;
    }
    double transparency(std::size_t drawing) const {
        const Layer& first = app.drawings[drawing]->model.doc.layers[0];
        return first.kept.number("transparency").value_or(0);
    }

    MemoryWindow window;
    Program program{window};
    App& app = program.app();
};

TEST_F(OtherDrawing, KeepsItsTexts) {
    // The text is selected in both drawings, so the Height field has something to change after the
    // switch too.
    for (const auto& drawing : app.drawings) drawing->model.selection.set({0});
    look();
    drag(field("Height"), 40);
    // The 40 pixels before the switch add 2 to 2.5. The later move must add nothing more.
    EXPECT_EQ(height(1), 4.5);
    EXPECT_EQ(height(0), 2.5);
}

TEST_F(OtherDrawing, KeepsItsLayers) {
    layer_manager::open(app);
    look();
    drag(field("Transparency"), 40);
    EXPECT_EQ(transparency(1), 20);
    EXPECT_EQ(transparency(0), 0);
}

TEST_F(OtherDrawing, KeepsItsSelection) {
    const ScreenPoint text = app.space().view.world_to_screen({0, 1});
    // Starts to the right of the text and above it, and ends to the left and below. A selection
    // box that survived the switch would reach across the text.
    drag({text.x + 40, text.y - 20}, -40);
    EXPECT_TRUE(app.space().selection.empty());
}

}  // namespace
}  // namespace quv::ui
