#include <gtest/gtest.h>

#include "app/pointer/drafting_aids.h"
#include "app/pointer/pointer.h"
#include "base/text.h"
#include "typing.h"

namespace quv {
namespace {

Conversation ask_on(Prompt& question) {
    for (;;) co_await question;
}

struct Aid {
    std::string_view name;
    void (*use)(App&);
    P pointer, corrected;
};

void snap_to(App& app, SnapKind kind) {
    app.aids->object_snap = true;
    app.aids->snap_modes = mode_bit(kind);
}

void track(App& app, P point) {
    app.aids->object_snap = app.aids->tracking = true;
    app.cursor->tracking.rest_on(point, 1);
    app.cursor->tracking.rest_on(point, 2);
}

void lock(App& app, std::string_view typed) {
    app.command_line->input = typed;
    command_line::lock_length(app);
}

/// Beside a line from 0,100 to 100,100 and a circle around 200,0.
const Aid aids[] = {
    {"endpoint", [](App& app) { snap_to(app, SnapKind::Endpoint); }, {99, 98}, {100, 100}},
    {"tangent", [](App& app) { snap_to(app, SnapKind::Tangent); }, {151, 86}, {150, 86.60254}},
    {"grid", [](App& app) { app.aids->snap = true; }, {42, 28}, {40, 30}},
    {"tracking",
     [](App& app) {
         track(app, {100, 100});
     },
     {98, 40},
     {100, 40}},
    {"ortho", [](App& app) { app.aids->ortho = true; }, {50, 30}, {50, 0}},
    {"polar", [](App& app) { app.aids->polar = true; }, {50, 3}, {50, 0}},
    {"length", [](App& app) { lock(app, "25"); }, {30, 40}, {15, 20}},
    {"width", [](App& app) { lock(app, "25"); }, {30, 40}, {25, 40}},
};

TEST(FollowPointer, CorrectsItAsTheGoalAllows) {
    const std::pair<Goal, std::string_view> goals[] = {
        {Goal::Line, " endpoint tangent grid tracking ortho polar length"},
        {Goal::Axis, " endpoint grid tracking ortho polar length"},
        {Goal::Curve, " endpoint grid tracking length"},
        {Goal::Corner, " endpoint tangent grid tracking width"},
        {Goal::Choice, ""},
        {Goal::Window, ""},
    };
    for (const auto& [goal, expected] : goals) {
        std::string correcting;
        for (const Aid& aid : aids) {
            Typing t;
            t.type({"LINE", "0,100", "100,100", "", "CIRCLE", "200,0", "100"});
            DraftingAids& used = *t.app.aids;
            used.object_snap = used.tracking = used.polar = false;
            Prompt question = ask::point("Next point").from({0, 0}).to(goal);
            t.app.start("ASK", ask_on(question));
            aid.use(t.app);
            t.app.cursor->pointer = t.app.space().view.world_to_screen(aid.pointer);
            const P found = pointer::leads_to(t.app).value();
            if (distance(found, aid.corrected) < 1e-4) correcting += message(" {}", aid.name);
        }
        EXPECT_EQ(correcting, expected) << static_cast<int>(goal);
    }
}

}  // namespace
}  // namespace quv
