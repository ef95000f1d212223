#include "ui/canvas/sheet.h"

#include <gtest/gtest.h>

#include "app/app.h"
#include "app/plotting/plot.h"
#include "app/sheets/sheets.h"
#include "model/annotation.h"
#include "simulated_user.h"
#include "ui/frame/frame.h"

namespace quv::ui {
namespace {

/// Converts a point that is relative to the middle of the canvas to a point of the screen.
ScreenPoint on_screen(const ScreenRect& canvas, ScreenPoint from_middle) {
    const ScreenPoint middle = canvas.center();
    return {middle.x + from_middle.x, middle.y - from_middle.y};
}

/// A layout has a viewport with a plan and, above it, a smaller viewport with a detail. While the
/// user works in the plan, the detail must stay in its place on the screen.
TEST(Sheet, ADetailOverTheEditedViewportShowsInItsPlace) {
    const ScreenRect canvas{0, 50, 1000, 850}, plan{100, 150, 600, 450};
    const CanvasView edited{.scale = 2, .clip = ScreenRect{100, 100, 600, 400}},
        detail{.middle = {-50, 30},
               .scale = 5,
               .clip = ScreenRect{400, 200, 500, 300},
               .outline = {{-100, 200}, {0, 200}, {0, 100}}},
        beside{.scale = 2, .clip = ScreenRect{700, 100, 900, 400}};

    const auto seen = seen_in_edited({edited, detail, beside}, 0, canvas, plan);
    ASSERT_EQ(seen.size(), 1U);
    const auto same_place = [&](ScreenPoint before, ScreenPoint now) {
        const ScreenPoint a = on_screen(canvas, before), b = on_screen(plan, now);
        EXPECT_FLOAT_EQ(a.x, b.x);
        EXPECT_FLOAT_EQ(a.y, b.y);
    };
    same_place(detail.middle, seen[0].middle);
    same_place({-100, 200}, {static_cast<float>(seen[0].outline[0].x),
                             static_cast<float>(seen[0].outline[0].y)});
    EXPECT_EQ(seen[0].clip, (ScreenRect{300, 100, 400, 200}));
}

/// This viewport has a slanted outline. It must show nothing between its outline and its bounding
/// box, however far the user zooms in there.
TEST(Sheet, AViewportShowsNothingBesideItsOutline) {
    App app;
    app.edit_drawing("Viewport", [](EditContext& edit) {
        Viewport round{.x1 = 100, .y1 = 50, .x2 = 200, .y2 = 150};
        round.clip = std::vector<P>{{100, 100}, {150, 50}, {200, 100}, {150, 150}};
        edit.layouts_mut()[0].viewports = {round};
    });
    sheets::activate_layout(app, app.drawing().model.doc.layouts[0].number);
    SimulatedUser user([] {});
    InterfaceMemory ui;
    const Frame frame{app, ui, user.window(), user.toolkit()};
    View& view = app.space().view;
    const auto shows = [&](const BBox& on_paper) {
        view.zoom_box(on_paper);
        ViewportLooks kept;
        const SeenViewports seen = seen_viewports(frame, kept);
        return seen_through({.canvas = view.canvas}, seen.views.at(0)).valid();
    };
    EXPECT_TRUE(shows({{100, 50}, {200, 150}}));
    EXPECT_TRUE(shows({{149, 99}, {150, 100}}));
    EXPECT_FALSE(shows({{102, 52}, {103, 53}}));
}

/// Plotting a new drawing fits the viewports to its objects. This doesn't count as an edit, but
/// annotative texts must still get the new scale.
TEST(Sheet, AnnotativeTextsFollowAViewportThatIsFitted) {
    App app;
    Drawing& drawing = app.drawing();
    sheets::activate_layout(app, drawing.model.doc.layouts[0].number);
    app.edit_drawing("Draw", [](EditContext& edit) {
        edit.add_new_entity(Line{{0, 0}, {42000, 29700}});
        edit.add_new_entity(Text{.h = 2.5, .s = "Hall"});
        annotate::make_annotative(edit, {1}, true);
    });
    SimulatedUser user([] {});
    InterfaceMemory ui;
    const Frame frame{app, ui, user.window(), user.toolkit()};
    ViewportLooks kept;
    const auto shown_scale = [&] {
        return seen_viewports(frame, kept).scenes.at(0).scene->look().anno_scale;
    };
    EXPECT_EQ(shown_scale(), drawing.current_layout()->viewports[0].scale);
    plot::open_dialog(app, PlotFormat::Pdf);
    EXPECT_EQ(shown_scale(), drawing.current_layout()->viewports[0].scale);
}

}  // namespace
}  // namespace quv::ui
