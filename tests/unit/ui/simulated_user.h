/*
 * Drives widgets without a real window: a test passes the function that lays them out, and each
 * simulated event is followed by a few frames of it. The test then checks its own variables or the
 * list of visible widgets. Frames run in the constructor already, so whatever the layout reads
 * must be initialized before the user is made.
 */
#pragma once

#include <gtest/gtest.h>

#include <algorithm>
#include <functional>
#include <string>

#include "platform/memory_window.h"
#include "ui/toolkit/fields.h"
#include "ui/toolkit/toolkit.h"
#include "ui/toolkit/widget_notes.h"
#include "ui/toolkit/widgets.h"

namespace quv::ui {

inline const ScreenRect whole{0, 0, 1440, 900};

/// Simulates a user of some widgets: lays them out again and again, and clicks and types.
class SimulatedUser {
  public:
    explicit SimulatedUser(std::function<void()> layout) : layout_(std::move(layout)) { look(); }

    // Runs three frames, so that changes made in one frame can show in the next. The keys reach
    // only the first of them, so one Enter can't also press a button that appears later. The last
    // frame decides at_rest_.
    void look(const WidgetKeys& keys = {}) {
        for (int i = 0; i < 3; ++i) {
            toolkit_.begin_frame();
            begin_widgets(i == 0 ? keys : WidgetKeys());
            layout_();
            at_rest_ = end_widgets() > 0;
            toolkit_.end_frame();
        }
    }
    void does(const platform::Event& event) {
        note_user_input(event);
        toolkit_.hear(event);
        look();
    }
    void types(std::string text) { does(platform::Typed{std::move(text)}); }
    void holds(ScreenPoint at, platform::Modifiers mods = {}) {
        does(platform::PointerMove{at.x, at.y});
        does(platform::PointerButton{platform::Button::Left, true, mods});
    }
    void lets_go(platform::Modifiers mods = {}) {
        does(platform::PointerButton{platform::Button::Left, false, mods});
    }
    /// Clicks at a point. If widgets overlap there, the uppermost one gets the click.
    void click(ScreenPoint at, platform::Modifiers mods = {}) {
        // Otherwise two clicks of a test in quick succession could count as a double click.
        toolkit_.forget_clicks();
        holds(at, mods);
        lets_go(mods);
    }
    // Takes the first widget with this label. If there is none, the assertion leaves this method
    // only, and the test goes on.
    void press(std::string_view label, platform::Modifiers mods = {}) {
        const auto widgets = visible_widgets();
        const auto found = std::ranges::find(widgets, label, &Widget::label);
        ASSERT_NE(found, widgets.end()) << label;
        click(found->place.center(), mods);
    }
    static std::string sees() {
        std::string all;
        for (const Widget& widget : visible_widgets()) all += describe(widget) + "\n";
        return all;
    }
    Toolkit& toolkit() { return toolkit_; }
    platform::Window& window() { return window_; }
    /// Whether no widget needs another frame now.
    bool at_rest() const { return at_rest_; }

  private:
    platform::MemoryWindow window_;
    // Built from window_, which must therefore stay declared above it.
    Toolkit toolkit_{window_, [this] { return *window_.clipboard(); }};
    std::function<void()> layout_;
    bool at_rest_ = false;
};

}  // namespace quv::ui
