#include <gtest/gtest.h>

#include <numeric>

#include "ui/canvas/canvas.h"

namespace quv::ui {
namespace {

// The lists of both commands are equally long, so that they may well stand at one
// and the same address.
TEST(Preview, ShowsWhatThisCommandMovesAndNotTheLastOne) {
    constexpr EntityIndex count = 150;
    App app;
    app.edit("Objects", [](EditContext& edit) {
        for (EntityIndex i = 0; i < 2 * count; ++i) {
            const P at{10.0 * i, 0};
            edit.add_new_entity(i < count ? Geom(Circle{at, 4}) : Geom(Line{at, at + P{0, 8}}));
        }
    });
    CachedShapes<MovingObjects> kept;
    const auto lines_shown_while_moving = [&](EntityIndex first) {
        Picks picks(count);
        std::iota(picks.begin(), picks.end(), first);
        app.space().selection.set(picks);
        app.start("MOVE");
        app.feed(P{0, 0});
        const auto shown =
            moving_shapes(app.space(), app.active->command.prompt().moving, 0.1, kept);
        app.cancel();
        return shown->shapes.lines.size() / 2;
    };
    EXPECT_GT(lines_shown_while_moving(0), 5 * count);
    EXPECT_EQ(lines_shown_while_moving(count), count);
}

}  // namespace
}  // namespace quv::ui
