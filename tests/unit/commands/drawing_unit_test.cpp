#include "commands/drawing/drawing_unit.h"

#include <gtest/gtest.h>

#include "display/scene/scene.h"
#include "model/working_drawing.h"

namespace quv::drawing_unit {
namespace {

Entity entity_of(Geom geom, bool annotative = false) {
    Entity entity;
    entity.geom = std::move(geom);
    if (annotative) entity.set_anno_scales(std::vector{0.5});
    return entity;
}

Dim dimension() {
    Dim dim;
    dim.b = {800, 0};
    dim.loc = {0, 90};
    return dim;
}

/// What a drawing shows, in millimetres.
struct Picture {
    BBox box;
    std::size_t primitives = 0;
};
Picture picture_of(const Document& drawing) {
    const double unit = drawing.unit_factor();
    Scene scene;
    scene.rebuild(drawing, {.fixed_tolerance = 0.5 / unit});
    Picture picture{scene.extents()};
    picture.box = {picture.box.min * unit, picture.box.max * unit};
    for (const SceneChunk& chunk : scene.chunks()) picture.primitives += chunk.primitives();
    return picture;
}
void expect_same(const Picture& before, const Picture& after, const std::string& what) {
    EXPECT_GT(before.box.width(), 0) << what;
    EXPECT_NEAR(distance(before.box.min, after.box.min), 0, 1e-6) << what;
    EXPECT_NEAR(distance(before.box.max, after.box.max), 0, 1e-6) << what;
    // Curves may get a piece more; another pattern would have many times as many lines.
    EXPECT_NEAR(before.primitives, after.primitives, 1 + before.primitives / 10) << what;
}

void convert(Document& drawing, const char* unit) {
    UndoRecord step;
    EditContext edit(drawing, step);
    EXPECT_TRUE(set(edit, {.unit = unit}, true));
}

TEST(DrawingUnit, ConvertsEverythingThatTheModelShows) {
    const std::vector<std::vector<P>> loops{{{0, 0}, {90, 0}, {90, 60}, {0, 60}}};
    const std::pair<const char*, Entity> cases[] = {
        {"circle", entity_of(Circle{{100, 20}, 15})},
        {"text", entity_of(Text{.p = {3, 4}, .h = 5, .s = "Hall"})},
        {"annotative text", entity_of(Text{.p = {3, 4}, .h = 5, .s = "Hall"}, true)},
        {"dimension", entity_of(Shared<Dim>(dimension()))},
        {"annotative dimension", entity_of(Shared<Dim>(dimension()), true)},
        {"pattern in inches", entity_of(Shared<Hatch>(Hatch{{.scale = 2}, loops, "ANSI31"}))},
        {"annotative pattern",
         entity_of(Shared<Hatch>(Hatch{.loops = loops, .pattern = "ANSI31"}), true)},
        {"lines of a user",
         entity_of(Shared<Hatch>(Hatch{{.htype = HatchType::User, .spacing = 4}, loops}))},
    };
    for (const auto& [name, entity] : cases) {
        for (const char* place : {"", "block", "attached"}) {
            for (const char* unit : {"m", "in"}) {
                Document drawing;
                Block block{{entity}};
                if (place == std::string_view("attached")) block.kept.set_text("xrefPath", "a.dxf");
                drawing.blocks.put("Part", Shared<Block>(std::move(block)));
                drawing.push_entity(*place ? entity_of(Insert{.name = "Part", .p = {7, 8}})
                                           : entity);
                const Picture before = picture_of(drawing);
                convert(drawing, unit);
                expect_same(before, picture_of(drawing), std::string(name) + " " + place);
            }
        }
    }
}

TEST(DrawingUnit, LeavesPaperAsItIs) {
    Document drawing;
    const Hatch hatch{{.scale = 3}, {{{0, 0}, {90, 0}, {90, 60}}}, "ANSI31"};
    drawing.blocks.put("Logo", Shared<Block>(Block{{entity_of(Shared<Hatch>(hatch))}}));
    Block attached{{entity_of(Circle{{1, 2}, 3}), entity_of(Shared<Hatch>(hatch))}};
    attached.kept.set_text("xrefPath", "plan.dxf");
    drawing.blocks.put("plan", Shared<Block>(attached));
    attached.kept.erase("xrefPath");
    attached.kept.set_text("xrefParent", "plan");
    drawing.blocks.put("plan|Room", Shared<Block>(attached));
    Layout& layout = drawing.layouts.emplace_back();
    layout.entities = EntityStore::of({entity_of(Insert{.name = "Logo"}),
                                       entity_of(Insert{.name = "plan", .p = {50, 80}}),
                                       entity_of(Insert{.name = "plan|Room", .p = {150, 80}})});
    const auto sheet = [&] { return working_drawing::open_sheet(drawing, drawing.layouts[0]); };

    const Picture before = picture_of(sheet());
    convert(drawing, "m");
    expect_same(before, picture_of(sheet()), "sheet");
}

}  // namespace
}  // namespace quv::drawing_unit
