/*
 * Checks edits of layouts: free names, order, removal, copies and, above all, what becomes of the
 * viewports when the paper changes. A viewport that fills its sheet takes the new size. If
 * something is drawn over it, its plan must also keep its place on the paper, so that drawing and
 * plan still match. The fixture holds the document, the undo record and the edit context that ties
 * them together.
 */
#include "model/layouts/layout_edits.h"

#include <gtest/gtest.h>

#include <set>

#include "base/json.h"
#include "model/layouts/layout.h"
#include "model/layouts/plot_set.h"

namespace quv {
namespace {

struct LayoutEdits : testing::Test {
    Document doc;
    UndoRecord record;
    // Must stay below `doc` and `record`: members are built in the order of their declaration, and
    // this one takes both.
    EditContext edit{doc, record};

    LayoutNumber add(std::string_view name) {
        doc.layouts.push_back(layout::new_layout(name, doc, {}));
        return doc.layouts.back().number;
    }
    void set_paper(std::string_view paper, bool landscape, const BBox& model = {}) {
        const Layout& sheet = doc.layouts[0];
        // Whether something is drawn over the plan is found out before the edit, while the sheet
        // still has its old paper.
        const bool drawn_on = layout::is_drawn_on(sheet, [](const Entity&) { return BBox(); });
        layout::set_paper(edit, sheet.number, paper, landscape, model, drawn_on);
    }
};

TEST_F(LayoutEdits, FreeNamesDifferInMoreThanCapitals) {
    add("Layout1");
    add("plan");
    add("Plan 2");
    // A name counts as taken even if its capitals differ: "PLAN" clashes with "plan" and "PLAN 2"
    // with "Plan 2", so "PLAN 3" is the first free one. "Model" is taken although no layout has
    // this name.
    const std::pair<std::string, std::string> cases[]{{"", "Layout2"},
                                                      {"PLAN", "PLAN 3"},
                                                      {"layout1", "layout1 2"},
                                                      {"Model", "Model 2"},
                                                      {"Site", "Site"}};
    for (const auto& [wanted, free] : cases)
        EXPECT_EQ(layout::unique_layout_name(doc.layouts, wanted), free);
}

TEST_F(LayoutEdits, NamedViewsStayWithTheirSheet) {
    const LayoutNumber first = add("A"), second = add("B");
    add("C");
    const auto view = [](Json space) { return Json::array({0, 0, 1, 1, std::move(space)}); };
    doc.settings.set("namedViews", Json{{"a", view(0)},
                                        {"b", view(1)},
                                        {"c", view(2)},
                                        {"model", view(nullptr)},
                                        {"odd", "text"}});
    // The views hold the index of their layout. Moving B to the right gives A, C, B, and removing
    // A gives C, B. So b ends at 1 and c at 0, while the view of A goes with its sheet. Entries
    // without a layout index stay as they are.
    layout::move(edit, second, layout::Side::Right);
    EXPECT_TRUE(layout::remove(edit, first));
    EXPECT_EQ(*doc.settings.find("namedViews"),
              (Json{{"b", view(1)}, {"c", view(0)}, {"model", view(nullptr)}, {"odd", "text"}}));
}

/// A copied layout needs groups of its own. Otherwise, renaming a group on one layout would also
/// rename it on the other one.
TEST_F(LayoutEdits, CopiesHaveGroupsOfTheirOwn) {
    const LayoutNumber number = add("A");
    for (const std::uint32_t group : {0u, 3u, 3u}) {
        doc.layouts[0].entities.append({.geom = Line{{}, {1, 0}}, .group = group});
    }
    doc.settings.set("groupNames", Json{{"3", "Doors"}, {"5", "Walls"}});
    EXPECT_TRUE(layout::copy(edit, number));
    std::set<std::uint32_t> groups;
    doc.layouts[1].entities.for_each(
        [&](EntityIndex, const Entity& entity) { groups.insert(entity.group); });
    // Group 0 stays 0. Group 3 needs a number that nothing uses; 5 is taken by a name alone, so
    // the copy gets 6.
    EXPECT_EQ(groups, (std::set<std::uint32_t>{0, 6}));
}

TEST_F(LayoutEdits, ASizeOfItsOwnStaysUntilAnotherPaperIsChosen) {
    add("A");
    Layout& sheet = doc.layouts[0];
    sheet.paper = "Custom";
    sheet.custom_size = {200, 500};
    using Size = std::pair<double, double>;
    // Landscape puts the longer side across, so 200 × 500 becomes 500 × 200. Choosing A4 must then
    // drop the custom size, which would otherwise win over the paper.
    set_paper("Custom", true);
    EXPECT_EQ(sheet_size(doc.layouts[0]), Size(500, 200));
    set_paper("A4", false);
    EXPECT_EQ(sheet_size(doc.layouts[0]), Size(210, 297));
}

TEST_F(LayoutEdits, AViewportThatFillsItsSheetFillsTheNewPaperToo) {
    const BBox model{{0, 0}, {1000, 100}};
    doc.layouts.push_back(layout::new_layout("A", doc, model));
    std::vector<Viewport>& viewports = doc.layouts[0].viewports;
    // All three start as copies of the fitted viewport, so each differs from it in one respect: a
    // scale of its own, a smaller area or a clip.
    Viewport scaled = viewports[0], small = viewports[0], clipped = viewports[0];
    scaled.fit = false;
    scaled.scale = 0.01;
    small.x2 -= 30;
    clipped.clip = {{20, 50}, {60, 50}, {60, 90}};
    viewports.insert(viewports.end(), {scaled, small, clipped});
    set_paper("A3", true, model);

    const std::vector<Viewport>& now = doc.layouts[0].viewports;
    // A3 in landscape is 420 × 297, and the corner lies 12 inside it: 420 - 12 = 408 and 297 - 12
    // = 285.
    const std::pair<double, double> corner{408, 285};
    EXPECT_EQ(std::pair(now[0].x2, now[0].y2), corner);
    // The width decides: 408 - 12 = 396 of paper for 1000 units of the model, times 0.92 for a
    // margin, is about 0.364.
    EXPECT_DOUBLE_EQ(now[0].scale, 0.92 * (408 - 12) / 1000);
    EXPECT_EQ(std::pair(now[1].x2, now[1].y2), corner);
    // This viewport gets the new area but keeps the scale chosen for it.
    EXPECT_EQ(now[1].scale, 0.01);
    EXPECT_EQ(now[2].x2, small.x2);
    EXPECT_EQ(now[3].x2, clipped.x2);
}

TEST_F(LayoutEdits, OnlyWhatLiesOverAPlanKeepsItInItsPlace) {
    const struct {
        // Only a mark on the plan itself or a second viewport holds the plan in place. Text in the
        // title strip doesn't, nor does a frame 5 inside the edges of a 420 × 297 sheet, although
        // it encloses the plan.
        const char* what;
        std::vector<Entity> drawn;
        bool has_detail, stays;
    } cases[]{
        {"nothing", {}, false, false},
        {"an address in the title strip",
         {{.geom = Text{.p = {105, 32}, .s = "Hart"}}},
         false,
         false},
        {"a frame around an A3 sheet",
         {{.geom = Pline{{P{5, 5}, P{415, 5}, P{415, 292}, P{5, 292}}, {}, true}}},
         false,
         false},
        {"a mark", {{.geom = Circle{{200, 150}, 4}}}, false, true},
        {"a detail", {}, true, true},
    };
    const BBox model{{0, 0}, {18000, 9600}};
    for (const auto& [what, drawn, has_detail, stays] : cases) {
        Layout sheet = layout::new_layout("A", doc, model);
        doc.layouts = {sheet};
        set_paper("A3", true, model);
        Layout& plan = doc.layouts[0];
        plan.viewports[0].fit = false;
        for (const Entity& entity : drawn) plan.entities.append(entity);
        if (has_detail) plan.viewports.push_back({.x1 = 300, .y1 = 200, .x2 = 400, .y2 = 280});
        const double before = plan.viewports[0].cx;
        set_paper("A2", true, model);
        // The middle of the viewport moves when the sheet grows. To keep the plan in its place on
        // the paper, the viewport must then show another centre, so a changed cx means that the
        // plan stayed.
        EXPECT_EQ(doc.layouts[0].viewports[0].cx != before, stays) << what;
    }
}

/// The user has drawn a mark on a layout, over a corner of the house. When the paper is changed,
/// the mark must still lie over this corner.
TEST_F(LayoutEdits, APlanStaysBelowWhatIsDrawnOverIt) {
    const BBox model{{0, 0}, {1000, 100}};
    doc.layouts.push_back(layout::new_layout("A", doc, model));
    Layout& sheet = doc.layouts[0];
    Viewport locked = sheet.viewports[0], scaled = locked;
    locked.locked = true;
    scaled.fit = false;
    sheet.viewports.insert(sheet.viewports.end(), {locked, scaled});
    const auto corners = [&] {
        std::vector<P> on_paper;
        for (const Viewport& viewport : doc.layouts[0].viewports) {
            const P middle{(viewport.x1 + viewport.x2) / 2, (viewport.y1 + viewport.y2) / 2};
            // Finds where the origin of the model lies on the paper. The middle of the viewport
            // shows (cx, cy), so the origin is that vector, times the scale, away from it.
            on_paper.push_back(middle - P{viewport.cx, viewport.cy} * viewport.scale);
        }
        return on_paper;
    };
    set_paper("A4", true, model);
    const std::vector<P> blank = corners();
    EXPECT_GT(distance(blank[1], blank[0]), 1) << "only the first one is fitted anew";
    // The mark lies on the origin as the first viewport shows it. From here on the sheet counts as
    // drawn on, so all three viewports must keep their origin in place, also on the way back to
    // A4.
    doc.layouts[0].entities.append({.geom = Circle{blank[0], 4}});
    for (const std::string_view paper : {"A3", "A2", "A4"}) {
        // Only A2 is in landscape, so the sheet is turned as well as resized, and the last A4 is
        // upright, unlike the first.
        set_paper(paper, paper == "A2", model);
        const std::vector<P> drawn_on = corners();
        for (std::size_t i = 0; i < 3; ++i)
            EXPECT_NEAR(distance(drawn_on[i], blank[i]), 0, 1e-9) << paper << i;
    }
}

}  // namespace
}  // namespace quv
