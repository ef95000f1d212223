/*
 * Tests how a drawing is laid out on a sheet of paper: its scale and position, the clip rectangle,
 * the draw order, and the limits for hatches and memory. A test builds a small document, gets a
 * page from plot_page_for_settings() or, for layouts with viewports, from layout_plot_content(),
 * and examines the groups of that page. A group keeps its points in one list, to which its items
 * refer by range, and strokes() turns these ranges into separate lists. Positions and widths on
 * the page are in millimetres.
 */
#include "formats/output/sheet.h"

#include <gtest/gtest.h>

#include "base/json.h"
#include "display/tess/tess.h"
#include "formats/output/ink.h"
#include "formats/output/output.h"
#include "model/geometry/geom.h"

namespace quv::output {
namespace {

Entity line(P a, P b) {
    Entity entity;
    entity.geom = Line{a, b};
    return entity;
}

/// Returns the points of each stroke in a group.
std::vector<std::vector<P>> strokes(const PlotGroup& group) {
    std::vector<std::vector<P>> all;
    for (const PlotItem& item : group.items) {
        if (const auto* stroke = std::get_if<PlotStroke>(&item)) {
            const P* first = &group.points[stroke->points.first];
            // Copies the points, so the result stays valid without the page. The lists are in the
            // order of the items, on which the tests of the draw order rely.
            all.emplace_back(first, first + stroke->points.count);
        }
    }
    return all;
}

// Prints the point that was found, as the macro alone would show only the distance.
void expect_near(P a, P b) { EXPECT_LT(distance(a, b), 1e-9) << a.x << ' ' << a.y; }

TEST(Sheet, PutsTheDrawingOnPaper) {
    // Without a scale, the drawing is fitted to the paper. A4 less 10 mm on each side leaves 190
    // by 277 mm, so a box of 100 by 50 grows by 1.9. It is then 95 mm high and centred at 148.5,
    // so it starts at y = 101, and the line ends at x = 10 + 19.
    struct Case {
        const char* what;
        std::string unit;
        std::optional<double> scale;
        BBox box;
        P start, end;  // ends of the line from (0, 0) to (10, 0), on paper
    };
    // With a scale, the centre of the box goes to the centre of the paper: 10 inches are 254 mm,
    // and half an inch left of 105 is 92.3. The stroke keeps its full length, even beyond the edge
    // of the paper. An empty box puts the origin in the centre at full size.
    const BBox wide{{0, 0}, {100, 50}};
    for (const Case& c :
         {Case{"fits", "mm", {}, wide, {10, 101}, {29, 101}},
          Case{"1:1 in inches", "in", 1, {{0, 0}, {1, 0}}, {92.3, 148.5}, {346.3, 148.5}},
          Case{"1:100 in metres", "m", 0.01, {{0, 0}, {10, 0}}, {55, 148.5}, {155, 148.5}},
          Case{"without extents", "mm", {}, {}, {105, 148.5}, {115, 148.5}}}) {
        Document document;
        document.settings.set("units", Json{{"insertion", c.unit}});
        document.push_entity(line({0, 0}, {10, 0}));
        PlotSet settings;
        settings.paper = "A4";
        settings.landscape = false;
        settings.scale = c.scale;
        const Result<PlotPage> page = plot_page_for_settings(document, settings, c.box, nullptr);
        ASSERT_TRUE(page);
        EXPECT_EQ(page->width, 210);
        const BBox printable{{10, 10}, {200, 287}};
        // Checked only for a fixed scale, where the clip rectangle is the printable area whatever
        // the size of the drawing. If the drawing is fitted, the rectangle follows the drawing
        // instead.
        if (c.scale) EXPECT_EQ(page->groups.at(0).clip, printable);
        const auto found = strokes(page->groups[0]);
        ASSERT_EQ(found.size(), 1u) << c.what;
        SCOPED_TRACE(c.what);
        expect_near(found[0].front(), c.start);
        expect_near(found[0].back(), c.end);
    }
}

/// Accents, descenders and wide lines reach out of the bounding box of a drawing. If the whole
/// drawing is plotted, they must not be cut off.
TEST(Sheet, KeepsLettersAndLinesOfAWholeDrawingWhole) {
    for (const double rotation : {0.0, 0.7, 1.5708, 3.0}) {
        Entity word, wall = line({-40, -30}, {60, -30});
        word.geom = Text{.p = {0, 0}, .h = 10, .rot = rotation, .s = "ÄÖÜgj"};
        // Line weights are in hundredths of a millimetre. With the factor 3 below, the wall is
        // 6.33 mm wide and reaches more than 3 mm beyond its own points.
        wall.lw = 211;
        PlotSet settings;
        settings.lw_mul = 3;
        // With the wall, a wide line is at the lower edge. Without it, the letters themselves are
        // at every edge, so their accents and descenders decide about the clip rectangle.
        for (const auto& entities : {std::vector{word, wall}, std::vector{word}}) {
            Document document;
            BBox box;
            TessCache cache;
            for (const Entity& entity : entities) {
                document.push_entity(entity);
                // The box is made as for plotting the extents: the bounds of the objects, without
                // the parts that reach out of them. Making room for these parts is left to the
                // code under test.
                box.add(tess::bounds(entity, StyleContext::from_document(document, &cache)));
            }
            const auto page = plot_page_for_settings(document, settings, box, nullptr);
            ASSERT_TRUE(page);
            const PlotGroup& group = page->groups.at(0);
            const BBox paper{{0, 0}, {page->width, page->height}};
            // Leaves at least 5 mm of the paper free on every side, with 0.01 mm for rounding.
            EXPECT_TRUE(paper.grown(-4.99).contains(*group.clip));
            // Everything that is printed is inside the clip rectangle, and the drawing is not
            // smaller than necessary.
            EXPECT_TRUE(group.clip->grown(1e-6).contains(ink_of(group, *group.clip)));
            // One direction must fill 90 percent of the paper. Without this, a very small plot
            // would pass the checks above.
            EXPECT_GE(
                std::max(group.clip->width() / page->width, group.clip->height() / page->height),
                0.9);
        }
    }
}

/// The marker of a point and a thin line lie at the edge of the plotted drawing. The marker must
/// not be cut in half, and the line must not be lost in viewers.
TEST(Sheet, KeepsPointsAndThinLinesAtTheEdgeOfAWholeDrawing) {
    Document document;
    // The line and the point are on opposite edges of the box that is plotted below, so neither
    // has any room of its own.
    Entity point, border = line({0, 0}, {0, 50});
    point.geom = Point{{100, 50}};
    border.lw = 0;
    document.push_entity(point);
    document.push_entity(border);
    const auto page = plot_page_for_settings(document, {}, {{0, 0}, {100, 50}}, nullptr);
    ASSERT_TRUE(page);
    const PlotGroup& group = page->groups.at(0);
    const auto found = strokes(group);
    // The marker of the point consists of two strokes, and the line is the third.
    ASSERT_EQ(found.size(), 3u);
    for (const auto& points : found) {
        // A negative growth shrinks the rectangle. So every point must be at least 0.4 mm inside
        // of the edge, which leaves room for the width of the strokes too.
        for (const P p : points) EXPECT_TRUE(group.clip->grown(-0.4).contains(p));
    }
}

/// A frame lies on the edge of the plotted window. It must be printed in its whole width, but
/// objects beside the frame must be cut off.
TEST(Sheet, CutsAroundTheWholeWidthOfLinesOnTheEdge) {
    const auto frame = [](double left) {
        Entity entity;
        entity.geom = Pline{.pts = {{left, 0}, {left + 200, 0}, {left + 200, 100}, {left, 100}},
                            .closed = true};
        return entity;
    };
    // The neighbour shares the edge at x = 200 with the frame, and the road crosses the whole
    // window. A clip rectangle that grows to take them in would be too large for the checks below.
    Entity thick = frame(0), wide = frame(0), thin = frame(0), neighbour = frame(200),
           road = line({-50, 50}, {300, 60});
    // A line weight is a width on paper and keeps its 1 mm at every scale. The constant width of a
    // polyline is in drawing units and grows with the drawing.
    thick.lw = 100;
    wide.props.set_number("constantWidth", 2);
    thin.lw = 0;
    road.geom = Pline{.pts = {{-50, 50}, {300, 60}}};
    road.props.set_number("constantWidth", 8);
    // `half` is the part of the line that lies outside of the window, in millimetres at full size.
    // The value 1 also marks the only case whose width grows with the drawing.
    struct Case {
        const char* what;
        Entity frame;
        double half;
    };
    const BBox window{{0, 0}, {200, 100}};
    for (const Case& c : {Case{"thick", thick, 0.5}, Case{"wide", wide, 1},
                          Case{"thin, for which viewers want room", thin, 0.25}}) {
        Document document;
        for (const Entity& entity : {c.frame, neighbour, road}) document.push_entity(entity);
        PlotSet settings;
        settings.area = PlotArea::Window;
        settings.window = window;
        for (const auto scale : {std::optional<double>(), std::optional(1.0)}) {
            settings.scale = scale;
            const auto page = plot_page_for_settings(document, settings, window, nullptr);
            ASSERT_TRUE(page);
            // Without a scale, the window of 200 units fills the width of the paper less 10 mm on
            // each side.
            const double factor = scale ? 1 : (page->width - 20) / 200;
            const double half = c.half * (c.half == 1 ? factor : 1);
            // This is half of the expected clip rectangle, as it is compared with the way from its
            // centre to its corner. For the thick frame at full size it is (100.5, 50.5).
            const P size = P{200, 100} * (factor / 2) + P{half, half};
            const BBox clip = *page->groups.at(0).clip;
            EXPECT_LT(distance(clip.center(), P{page->width, page->height} * 0.5), 1e-9) << c.what;
            EXPECT_LT(distance(clip.max - clip.center(), size), 1e-9) << c.what;
        }
    }
}

/// The marker of a point must never be dashed, or parts of it would be missing.
TEST(Sheet, PrintsPointsWholeAndInTheirSizeAtEveryScale) {
    Document document;
    Entity point;
    point.geom = Point{{5, 5}};
    point.lt = linetype::index_from_name("Dashed");
    document.push_entity(point);
    for (const double scale : {0.001, 1.0, 50.0}) {
        PlotSet settings;
        settings.scale = scale;
        const auto page = plot_page_for_settings(document, settings, {{0, 0}, {10, 10}}, nullptr);
        ASSERT_TRUE(page);
        const auto found = strokes(page->groups[0]);
        ASSERT_EQ(found.size(), 2u);
        TessCache cache;
        const double size = StyleContext::from_document(document, &cache).point_size;
        // The scales differ by a factor of 50,000, but the expected length does not contain the
        // scale. A marker that grew with the drawing would fail at once.
        EXPECT_NEAR(distance(found[0].front(), found[0].back()), size * 0.25, 1e-9) << scale;
        // std::get throws for any other kind of item, so this also checks that the marker consists
        // of strokes only.
        for (const PlotItem& item : page->groups[0].items)
            EXPECT_EQ(std::get<PlotStroke>(item).dash, 0);
    }
}

TEST(Sheet, ShowsWhatReachesIntoTheWindowInDrawOrder) {
    Document document;
    // A new document already has two layers, so this one gets the index 2, which `unplotted` uses
    // below.
    document.layers.push_back({.name = "Notes", .plot = false});
    Entity behind = line({0, 1}, {10, 1}), unplotted = line({0, 2}, {10, 2}),
           invisible = line({0, 3}, {10, 3}), endless = line({0, -1e5}, {0, 1e5});
    behind.dorder = -1;
    unplotted.layer = 2;
    invisible.props.set_flag("dxfInvisible", true);
    endless.props.set_flag("constructionRay", false);
    // Three of the six objects must be missing: the one on the layer that is not plotted, the
    // invisible one, and the one at x = 5000, which is far outside of the paper at full size.
    for (const Entity& entity : {line({0, 0}, {10, 0}), behind, unplotted, invisible, endless,
                                 line({5000, 0}, {6000, 0})}) {
        document.push_entity(entity);
    }
    PlotSet settings;
    settings.scale = 1;
    // The box is a single point. With a fixed scale it only gives the centre, so the origin is in
    // the middle of the paper.
    const auto page = plot_page_for_settings(document, settings, {{0, 0}, {0, 0}}, nullptr);
    const auto found = strokes(page->groups.at(0));
    ASSERT_EQ(found.size(), 3u);
    // The line at y = 1 comes first although it was added second, because its draw order is -1.
    // The endless line comes last, as it was added after both.
    EXPECT_NEAR(found[0][0].y - found[1][0].y, 1, 1e-9);
    // The line is 200,000 units long, but only the part near the paper may be on the page.
    EXPECT_LT(distance(found[2][0], found[2][1]), 2000) << "cut to what shows";
}

/// If a text and a solid have the same draw order, the text lies on top on the screen. So the solid
/// must not hide the text on paper either, even if the solid is newer.
TEST(Sheet, LaysObjectsOfOneDrawOrderAsTheScreenDoes) {
    Document document;
    Entity note, dashed = line({0, 0}, {9, 0}), solid;
    note.geom = Text{.p = {0, 0}, .h = 1, .s = "A"};
    dashed.lt = linetype::continuous + 1;
    solid.geom = Solid{{{0, 0}, {9, 0}, {9, 9}}};
    Entity above = solid;
    above.dorder = 1;
    // The objects are added almost in the reverse of the expected order. So a page that just kept
    // the order of the drawing would fail.
    for (const Entity& entity : {above, note, line({0, 1}, {9, 1}), dashed, solid}) {
        document.push_entity(entity);
    }
    const auto page = plot_page_for_settings(document, {}, {{0, 0}, {9, 9}}, nullptr);
    std::string kinds;
    for (const PlotItem& item : page->groups.at(0).items) {
        const auto* stroke = std::get_if<PlotStroke>(&item);
        kinds += std::holds_alternative<PlotFill>(item) ? "solid "
                 : !stroke                              ? "note "
                 : stroke->dash                         ? "dashed "
                                                        : "line ";
    }
    // Within one draw order, the kind of the object decides: solids are at the bottom, then lines,
    // then texts. Only the last solid is above the note, because its draw order is 1.
    EXPECT_EQ(kinds, "solid dashed line note solid ");
}

TEST(Sheet, ShowsEachViewportInItsOwnWay) {
    Document document;
    document.settings.set("units", Json{{"insertion", "m"}});
    document.layers.push_back({.name = "Walls"});
    Entity wall = line({100, 200}, {101, 200});
    wall.layer = 2;
    document.push_entity(wall);
    Entity note;
    note.geom = Text{.p = {100, 200}, .h = 2.5, .s = "A"};
    // The two scales are 1:50 and 1:100, which are those of the two viewports. So the text shows
    // in both of them.
    note.set_anno_scales(std::vector<double>{0.02, 0.01});
    document.push_entity(note);

    Layout sheet;
    sheet.paper = "A3";
    sheet.entities.append(line({0, 0}, {420, 297}));
    document.settings.set("annoScale", 0.02);
    // The same text is now put on the sheet itself, where the scale is 1. The scales must be
    // changed after the text has been added to the drawing, and before it is added to the sheet.
    note.set_anno_scales(std::vector<double>{1});
    sheet.entities.append(note);
    Viewport viewport;
    viewport.x2 = 100;
    viewport.y2 = 60;
    viewport.cx = 100;
    viewport.cy = 200;
    // A viewport counts in millimetres of paper for each drawing unit. One metre is 1000 mm, and
    // 1000 / 50 = 20.
    viewport.scale = 20;  // 1:50, for a drawing in metres
    sheet.viewports.push_back(viewport);
    // The second viewport starts from the values of the first. It keeps the centre and the height
    // and changes only what is set here.
    viewport.scale = 10;
    viewport.x1 = 200;
    viewport.x2 = 300;
    // The layer is called "Walls". The different spelling checks that upper and lower case do not
    // matter.
    viewport.frozen_layers = {"WALLS"};
    viewport.clip = {{200, 0}, {300, 0}, {250, 60}};
    sheet.viewports.push_back(viewport);

    const Result<PlotPage> page = layout_plot_content(document, sheet, {});
    ASSERT_TRUE(page);
    EXPECT_EQ(page->width, 420);
    ASSERT_EQ(page->groups.size(), 3u);
    const auto walls = strokes(page->groups[0]);
    ASSERT_EQ(walls.size(), 1u);
    // The centre (100, 200) of the view is in the middle of a viewport of 100 by 60 mm, so the
    // wall starts at (50, 30). It is 1 m long, which makes 20 mm.
    expect_near(walls[0][0], {50, 30});
    expect_near(walls[0][1], {70, 30});
    EXPECT_TRUE(strokes(page->groups[1]).empty());
    EXPECT_EQ(page->groups[1].clip_polygon.size(), 3u);
    for (const std::size_t i : {0, 1, 2}) {
        const PlotGroup& group = page->groups[i];
        // The text must be the last item of each group, after the lines, or std::get would throw.
        EXPECT_NEAR(std::get<PlotText>(group.items.back()).height, 2.5, 1e-9)
            << "an annotative text has one height on paper";
    }
    EXPECT_EQ(strokes(page->groups[2]).size(), 1u) << "the sheet's own objects come last";
}

TEST(Sheet, ShowsAttachedDrawingsAsViewportsDo) {
    Document document;
    document.settings.set("units", Json{{"insertion", "m"}});
    Hatch hatch{.loops = {{{0, 0}, {0.1, 0}, {0.1, 0.1}, {0, 0.1}}}, .pattern = "ANSI31"};
    Block plan;
    plan.entities.emplace_back().geom = Shared<Hatch>(hatch);
    // The path makes the block an attached drawing instead of an ordinary block.
    plan.kept.set_text("xrefPath", "plan.quvcad");
    document.blocks.put("plan", Shared<Block>(plan));
    Entity reference;
    reference.geom = Insert{.name = "plan"};
    document.push_entity(reference);

    Layout sheet;
    Viewport viewport;
    viewport.x2 = viewport.y2 = 100;
    viewport.cx = viewport.cy = 0.05;
    // The model is in metres, so 1000 mm for each unit is full size. The hatch of 0.1 m is 100 mm
    // wide and fills the viewport exactly.
    viewport.scale = 1000;
    sheet.viewports.push_back(viewport);
    // The sheet is in millimetres, so the reference is enlarged by 1000. It then has the same size
    // on paper as in the viewport, and the pattern must give the same number of strokes.
    reference.geom = Insert{"plan", {}, 1000, 1000};
    sheet.entities.append(reference);
    const Result<PlotPage> page = layout_plot_content(document, sheet, {});
    ASSERT_TRUE(page);
    const auto model = strokes(page->groups.at(0)), paper = strokes(page->groups.at(1));
    // Without this check, two empty groups would count as equal.
    EXPECT_GT(model.size(), 20u);
    EXPECT_EQ(model.size(), paper.size());
}

/// If areas of a block are translucent, they are plotted as separate fills, so that overlaps are
/// darker, as with areas outside of blocks. If they are opaque, they are plotted as a single fill,
/// which makes the file smaller.
TEST(Sheet, ShowsWhereTranslucentAreasOfABlockOverlap) {
    for (const double transparency : {0, 50}) {
        Document document;
        Block plan;
        // The squares are 9 wide and start at 0 and 5, so they overlap between 5 and 9.
        for (const double x : {0, 5}) {
            Hatch zone{.loops = {{{x, 0}, {x + 9, 0}, {x + 9, 9}, {x, 9}}}};
            zone.htype = HatchType::Solid;
            zone.transp = transparency;
            plan.entities.emplace_back().geom = Shared<Hatch>(zone);
        }
        document.blocks.put("Plan", Shared<Block>(plan));
        Entity reference;
        reference.geom = Insert{.name = "Plan"};
        document.push_entity(reference);
        const auto page = plot_page_for_settings(document, {}, {{0, 0}, {14, 9}}, nullptr);
        EXPECT_EQ(page->groups.at(0).items.size(), transparency > 0 ? 2u : 1u);
    }
}

/// The gradient is in a block. The reference rotates, mirrors and stretches this block.
TEST(Sheet, PrintsGradientsAsTheScreenShowsThem) {
    for (const hatch::Gradient& gradient : hatch::gradients()) {
        Hatch hatch;
        hatch.loops = {{{0, 0}, {60, 0}, {60, 40}, {0, 40}}};
        hatch.htype = HatchType::Gradient;
        hatch.grad.name = gradient.name;
        hatch.grad.angle = 25;
        hatch.grad.centered = false;
        Entity bed;
        bed.geom = Shared<Hatch>(hatch);
        // The hatch takes its colour from the reference, so the gradient must be made from the red
        // of the reference below.
        bed.color = Color::by_block();
        Document document;
        Block block;
        block.entities = {bed};
        document.blocks.put("BED", Shared<Block>(block));
        Entity reference;
        reference.geom = Insert{.name = "BED", .p = {80, 50}, .sx = -1.5, .sy = 1, .rot = 0.4};
        reference.color = Color::rgb(200, 0, 40);
        document.push_entity(reference);
        PlotSet settings;
        settings.scale = 1;
        const auto page = plot_page_for_settings(document, settings, {{0, 0}, {160, 100}}, nullptr);
        ASSERT_TRUE(page);
        const double pixels = 5;  // pixels per millimetre of paper
        // At 5 pixels per millimetre, this covers 279.4 by 216 mm. The size is that of the default
        // paper, and both numbers must change with it, or the pixels below would be taken from
        // wrong places.
        const int width = 1397, height = 1080;
        const Result<Picture> picture = paint(*page, {}, width, height);
        ASSERT_TRUE(picture);
        // This colour has red in the lowest byte, so 200 is red and 40 << 16 is blue. The painted
        // picture has red in the third byte.
        const hatch::GradientField screen(hatch, 0xFF000000 | 40 << 16 | 200);
        // The reference is not an array, so it has exactly one transformation.
        const Affine placement =
            geom::instance_transforms(*reference.as<Insert>(), block.base).front();
        for (const P p : {P{2, 2}, P{58, 2}, P{30, 20}, P{2, 38}, P{45, 30}}) {
            // The plotted box is centred at (80, 50), and at full size this point is in the middle
            // of the paper.
            const P at = placement(p) - P{80, 50} + P{page->width / 2, page->height / 2};
            const int x = static_cast<int>(at.x * pixels),
                      y = static_cast<int>((page->height - at.y) * pixels);
            const std::uint32_t found = picture->pixels.at(y * width + x);
            for (const int channel : {0, 8, 16}) {
                // The shifts run in opposite directions because of the different order of the
                // bytes: red is at 16 in the picture and at 0 in the expected colour. The
                // tolerance of 3 in 255 allows for rounding.
                EXPECT_NEAR(found >> (16 - channel) & 255, screen.color_at(p) >> channel & 255, 3)
                    << gradient.name << ' ' << p.x << ' ' << p.y;
            }
        }
    }
}

/// If a viewport cuts off objects, the plotted file must not contain them, as the recipient could
/// read them. This also holds for objects of an attached drawing.
TEST(Sheet, ShowsNoMoreOfAnAttachedPlanThanOfLooseObjects) {
    std::vector<Entity> town;
    const auto add = [&](Geom geom) { town.emplace_back().geom = std::move(geom); };
    for (int i = 0; i < 400; ++i) {
        // Makes a grid of 20 by 20 houses, 10 apart. The division i / 20 is one of whole numbers
        // and gives the row: house 210 is at (100, 100).
        const P at{i % 20 * 10.0, i / 20 * 10.0};
        const std::vector<P> walls{at, at + P{8, 0}, at + P{8, 8}, at + P{0, 8}};
        add(Pline{walls, {}, true});
        add(Shared<Hatch>(Hatch{.loops = {walls}, .pattern = "ANSI31"}));
        add(Text{.p = at + P{1, 1}, .h = 1, .s = std::to_string(i)});
        add(Insert{.name = "chair", .p = at + P{4, 4}});
    }
    Block chair, plan, site, slanted;
    for (int i = 0; i < 9; ++i) chair.entities.push_back(line({i * 0.1, 0}, {i * 0.1, 1}));
    plan.entities = town;
    // The references to these two blocks undo what is inside of them: -300 cancels 300, and -0.7
    // cancels 0.7. So the plan lies in the same place each time, but the clipping has to pass
    // through two levels.
    site.entities.emplace_back().geom = Insert{.name = "plan", .p = {300, 0}};
    slanted.entities.emplace_back().geom = Insert{.name = "plan", .rot = 0.7};

    struct Ink {
        std::size_t strokes = 0, points = 0, texts = 0;
        bool operator==(const Ink&) const = default;
    };
    const auto plot = [&](const std::vector<Entity>& entities, const Affine& turn) {
        Document document;
        document.blocks.put("chair", Shared<Block>(chair));
        document.blocks.put("plan", Shared<Block>(plan));
        document.blocks.put("site", Shared<Block>(site));
        document.blocks.put("slanted", Shared<Block>(slanted));
        // Each object is copied because it is turned in place, while the caller uses the same list
        // for the next turn.
        for (Entity entity : entities) {
            geom::transform_entity(entity, turn);
            document.push_entity(entity);
        }
        Layout sheet;
        Viewport viewport;
        viewport.x2 = viewport.y2 = 100;
        // 100 mm at a scale of 20 show 5 units, from 101.5 to 106.5 around this centre. House 210
        // reaches from 100 to 108, so its walls are outside and only a part of its hatch is
        // visible. The centre turns with the drawing, so the same part shows in both runs.
        viewport.cx = turn(P{104, 104}).x;
        viewport.cy = turn(P{104, 104}).y;
        viewport.scale = 20;  // the viewport shows only a part of one house
        sheet.viewports.push_back(viewport);
        const auto page = layout_plot_content(document, sheet, {});
        const PlotGroup& group = page->groups.at(0);
        // Counts the points as well as the strokes. A stroke that is kept but not cut off could
        // leave the number of strokes unchanged and still give more points.
        Ink ink{strokes(group).size(), group.points.size()};
        for (const PlotItem& item : group.items)
            ink.texts += std::holds_alternative<PlotText>(item);
        return ink;
    };
    std::vector<Entity> reference(1), nested(1), straightened(1);
    reference[0].geom = Insert{.name = "plan"};
    nested[0].geom = Insert{.name = "site", .p = {-300, 0}};
    straightened[0].geom = Insert{.name = "slanted", .rot = -0.7};
    for (const Affine& turn : {Affine{}, Affine::rotate({}, 0.7)}) {
        const Ink loose = plot(town, turn);
        // These limits make sure that the comparison means something: the label of the house
        // shows, but those of the other 399 houses are not simply all on the page.
        EXPECT_GT(loose.texts, 0u);
        EXPECT_LT(loose.texts, 20u);
        for (const auto& plan : {reference, nested, straightened}) {
            const Ink attached = plot(plan, turn);
            if (turn == Affine{}) EXPECT_EQ(attached, loose);
            // Without the attached drawing, each object is rotated by itself and has its own
            // bounding box. These boxes are larger, so more objects may reach into the viewport.
            EXPECT_LE(attached.strokes, loose.strokes);
            EXPECT_LE(attached.points, loose.points);
            EXPECT_EQ(attached.texts, loose.texts);
        }
    }
}

/// If the lines of a pattern are closer than half a millimetre, they would print as a black area.
/// So they are replaced by an even fill.
TEST(Sheet, ShowsDensePatternsAsAnEvenTone) {
    // 0.45 and 0.55 are just below and just above the limit.
    for (const double gap : {0.3, 0.45, 0.55, 2.0}) {
        for (const bool in_block : {false, true}) {
            SCOPED_TRACE(gap);
            Hatch hatch{.loops = {{{0, 0}, {1000, 0}, {1000, 1000}, {0, 1000}}}};
            hatch.htype = HatchType::User;
            // The viewport below has the scale 1:50, so a spacing of 50 * 0.3 = 15 units becomes
            // 0.3 mm on paper.
            hatch.spacing = 50 * gap;
            Document document;
            Entity floor;
            floor.geom = Shared<Hatch>(hatch);
            if (in_block) {
                Block block;
                block.entities = {floor};
                document.blocks.put("Floor", Shared<Block>(block));
                floor.geom = Insert{.name = "Floor"};
            }
            document.push_entity(floor);
            Layout sheet;
            Viewport viewport;
            viewport.x2 = viewport.y2 = 100;
            viewport.cx = viewport.cy = 500;
            viewport.scale = 1.0 / 50;
            sheet.viewports.push_back(viewport);
            const Result<PlotPage> page = layout_plot_content(document, sheet, {});
            ASSERT_TRUE(page);
            EXPECT_EQ(strokes(page->groups.at(0)).empty(), gap < 0.5);
            // The even fill must really be there. A hatch that was just left out would also have
            // no strokes.
            EXPECT_FALSE(page->groups[0].items.empty());
            // The even fill is a matter of appearance. It does not count as a hatch that was
            // simplified because of the limit for strokes, which the next test is about.
            EXPECT_FALSE(page->has_simple_hatches());
        }
    }
}

/// Tests the limit for the strokes of all hatches together. The hatches are fields of sand with
/// some hundred thousand strokes each, and one of them is in a block.
TEST(Sheet, GivesAllHatchesOfAnOutputOneLimit) {
    const auto sand = [](double x, double size) {
        Hatch hatch;
        hatch.htype = HatchType::Pattern;
        hatch.pattern = "AR-SAND";
        hatch.loops = {{{x, 0}, {x + size, 0}, {x + size, size}, {x, size}}};
        Entity entity;
        entity.geom = Shared<Hatch>(hatch);
        return entity;
    };
    Document document;
    Block field;
    field.entities = {sand(0, 5000)};
    document.blocks.put("FIELD", Shared<Block>(field));
    // The small field has a hundredth of the area of the one in the block. It ends at x = 500 and
    // the reference starts at 1000, so they do not overlap.
    document.push_entity(sand(0, 500));
    Entity reference;
    reference.geom = Insert{.name = "FIELD", .p = {1000, 0}};
    document.push_entity(reference);
    PlotSet settings;
    settings.paper = "A0";
    const BBox all{{0, 0}, {6000, 5000}};
    const auto one = plot_page_for_settings(document, settings, all, nullptr);
    ASSERT_TRUE(one);
    EXPECT_FALSE(one->has_simple_hatches());
    const std::size_t drawn = one->groups[0].points.size();
    // Shows that the large field was drawn in full, so that the second plot has something to lose.
    EXPECT_GT(drawn, 100'000u);

    // There are now five references to the large field. Each would fit by itself, as the first
    // plot has shown, so only a limit for all of them together can be exceeded.
    for (int i = 0; i < 4; ++i) document.push_entity(reference);
    const auto many = plot_page_for_settings(document, settings, all, nullptr);
    ASSERT_TRUE(many);
    EXPECT_TRUE(many->has_simple_hatches());
    // The first reference is simplified too, although it was drawn in full when it was alone. If
    // it had kept its strokes, there would be more than 100,000 points again.
    EXPECT_LT(many->groups[0].points.size(), 10'000u) << "only the small field is sand";
}

TEST(Sheet, RefusesWhatNoMemoryHolds) {
    Document document;
    Block block;
    block.entities.push_back(line({0, 0}, {1, 0}));
    document.blocks.put("A", Shared<Block>(block));
    ArrayDef array;
    // Each array has 100 * 200 = 20,000 copies. Block "B" contains five arrays of "A", which is
    // 100,000 lines, and the array of "B" makes 2,000,000,000 lines of them.
    array.k = ArrayDef::Rect{100, 200, 1, 1};
    Entity many;
    many.geom = Insert{.name = "A", .arr = Shared<ArrayDef>(array)};
    block.entities.assign(5, many);
    document.blocks.put("B", Shared<Block>(block));
    many.geom = Insert{.name = "B", .arr = Shared<ArrayDef>(array)};
    document.push_entity(many);
    const auto page = plot_page_for_settings(document, {}, {{0, 0}, {100, 100}}, nullptr);
    // The plot must end with a reason that can be shown to the user. It must not try to make all
    // of these lines first.
    ASSERT_FALSE(page);
    EXPECT_EQ(page.reason(), "There is not enough memory for this plot.");
}

}  // namespace
}  // namespace quv::output
