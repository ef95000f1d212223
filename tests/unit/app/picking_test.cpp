/*
 * Checks which object a click or a crossing window takes, with distances that are known in pixels.
 * Each test puts objects into a Sheet, whose scene is built from its document, and asks for the
 * index of the object taken. Many checks are repeated after put_in_block has replaced an object by
 * a block reference, which must not change the answer. Changed objects or blocks reach the scene
 * through a rebuild or through apply, so one of them has to run before the next pick. The last
 * test compares letters in references with a transform that it composes itself.
 */
#include "app/pointer/picking.h"

#include <gtest/gtest.h>

#include <random>

#include "display/tess/parts.h"
#include "model/geometry/geom.h"

namespace quv {
namespace {

Entity object(Geom geom) {
    Entity entity;
    entity.geom = std::move(geom);
    return entity;
}

/// A drawing that is shown at one pixel per unit.
struct Sheet : Space {
    BlockContents blocks;
    explicit Sheet(const std::vector<Entity>& entities) {
        for (const Entity& entity : entities) doc.push_entity(entity);
        show();
    }
    // Must run after objects or blocks were changed directly in the document. It also resets the
    // scale to 1, so a test that needs another scale sets it afterwards.
    void show() {
        scene.rebuild(doc, {});
        view.scale = 1;
    }
    // A filter of 0 leaves no kind out. A set bit excludes the kind that it belongs to.
    std::optional<EntityIndex> pick(P at, KindFilter filter = 0) {
        return picking::nearest({*this, filter, blocks, at});
    }
    std::size_t crossed(const BBox& window) {
        return picking::in_window(*this, 0, window, picking::Window::Crossing).size();
    }
};

/// Replaces an object of the drawing by a reference to a block that contains it.
Sheet& put_in_block(Sheet& sheet, EntityIndex index) {
    Block block;
    block.entities = {*sheet.doc.entity(index)};
    // The number of blocks makes the name new on each call, so an object can be wrapped repeatedly
    // without a block that refers to itself.
    const std::string name = "block" + std::to_string(sheet.doc.blocks.size());
    sheet.doc.blocks.put(name, Shared<Block>(block));
    Entity reference = object(Insert{.name = name});
    // Order and id both decide which of two objects is the upper one. The reference takes them
    // over, so it keeps the rank of the object that it replaces.
    reference.dorder = block.entities[0].dorder;
    reference.id = block.entities[0].id;
    sheet.doc.put_slot(index, reference);
    sheet.show();
    return sheet;
}

TEST(Picking, CrossingWindowsTakeWhatTheyTouch) {
    Hatch hatch;
    hatch.loops = {{{0, 0}, {100, 0}, {100, 100}, {0, 100}},
                   {{40, 40}, {60, 40}, {60, 60}, {40, 60}}};
    hatch.pattern = "ANSI31";
    // The large scale spreads the pattern lines so far that the windows fall between them. The
    // hatch must be taken for its area, except in the hole from 40 to 60, which contains the
    // middle window.
    hatch.scale = 1000;
    Entity ray = object(Line{{0, 0}, {1, 1}});
    ray.props.set_flag("constructionRay", true);
    const auto slanted = [](P at) {
        return object(Text{.p = at, .h = 10, .rot = pi / 4, .s = "MMMMMMMMMMMMMMM"});
    };
    // The circle with radius 50 crosses `low`, because the window's corners (10, 10) and (20, 20)
    // are 56.6 and 42.4 away from the centre. With radius 60 both are inside, and an outline that
    // merely surrounds a window doesn't touch it.
    const BBox low{{10, 10}, {20, 20}}, middle{{45, 45}, {55, 55}}, high{{70, 75}, {80, 85}};
    const struct {
        std::string_view name;
        Entity entity;
        std::array<bool, 3> meets;  // whether the windows `low`, `middle`, `high` touch it
    } cases[] = {
        {"circle around", object(Circle{{50, 50}, 60}), {false, false, false}},
        {"circle through", object(Circle{{50, 50}, 50}), {true, false, false}},
        {"line beside, its box around", object(Line{{0, 30}, {100, 130}}), {false, false, false}},
        {"line", object(Line{{0, 0}, {100, 105}}), {true, true, true}},
        {"hatch between its lines, with a hole", object(Shared<Hatch>(hatch)), {true, false, true}},
        {"solid", object(Solid{{{0, 0}, {80, 0}, {0, 80}}}), {true, false, false}},
        {"ray", ray, {true, true, true}},
        {"slanted text", slanted({0, 0}), {true, true, true}},
        {"slanted text beside, its box around", slanted({0, -40}), {false, false, false}},
    };
    for (const auto& c : cases) {
        Sheet sheet({c.entity});
        for (const char* where : {"loose", "in a block", "in a block of a block"}) {
            SCOPED_TRACE(std::string(c.name) + " " + where);
            EXPECT_EQ(sheet.crossed(low), c.meets[0]);
            EXPECT_EQ(sheet.crossed(middle), c.meets[1]);
            EXPECT_EQ(sheet.crossed(high), c.meets[2]);
            // An endless line in a block is only a finite piece. So this row isn't repeated in a
            // block.
            if (c.entity.is_construction_line()) break;
            put_in_block(sheet, 0);
        }
    }
}

TEST(Picking, TakesTheNearestThatMayBePicked) {
    Sheet sheet({object(Line{{0, 0}, {100, 0}}), object(Circle{{50, 12}, 10})});
    // The line is 0.5 pixels away, and the lowest point of the circle, (50, 2), is 1.5 pixels
    // away. At y = 1.5 it is the other way round.
    EXPECT_EQ(sheet.pick({50, 0.5}), 0);
    EXPECT_EQ(sheet.pick({50, 1.5}), 1);
    EXPECT_EQ(sheet.pick({50, 1.5}, 1u << kind_info(GeomKind::Circle).filter_bit), 0);
    EXPECT_FALSE(sheet.pick({80, 5.5}));
    sheet.doc.layers[0].frozen = true;
    EXPECT_FALSE(sheet.pick({50, 0.5}));
}

// --- what a click means among two objects at one place ------------------------

/// An object that fills an area and is named by its type. All areas are 100 units wide, with the
/// centre (50, 50). Only the table is larger.
struct Filling {
    std::string_view name;
    Entity entity;
};
std::vector<Filling> everything_that_fills() {
    const std::vector<P> square{{0, 0}, {100, 0}, {100, 100}, {0, 100}};
    Hatch pattern;
    pattern.loops = {square};
    pattern.pattern = "ANSI31";
    pattern.scale = 1000;
    Hatch fill = pattern;
    fill.htype = HatchType::Solid;
    Entity wide_polyline = object(Pline{{{0, 50}, {100, 50}}});
    wide_polyline.props.set_number("constantWidth", 100);
    return {{"pattern", object(Shared<Hatch>(pattern))},
            {"solid hatch", object(Shared<Hatch>(fill))},
            {"wide polyline", wide_polyline},
            {"solid", object(Solid{{{0, 0}, {100, 0}, {0, 100}, {100, 100}}})},
            {"donut", object(Donut{{50, 50}, 0, 50})},
            {"wipeout", object(Wipeout{square})},
            {"table", object(Shared<Table>(Table{.p = {-50, 150}, .rows = {200}, .cols = {200}}))}};
}
Entity with_order(Entity entity, std::int32_t order) {
    entity.dorder = order;
    return entity;
}
TEST(Picking, TakesWhatStandsOnAnAreaBeforeIt) {
    const Entity small[] = {object(Line{{50, 0}, {50, 100}}), object(Circle{{50, 50}, 3}),
                            object(Text{.p = {45, 45}, .h = 10, .s = "MM"}),
                            object(Point{{50, 50}})};
    for (const auto& [name, area] : everything_that_fills()) {
        for (const Entity& on_it : small) {
            SCOPED_TRACE(std::string(name) + " below " + std::string(on_it.display_name()));
            // At equal order the small object wins, whether it was added before or after the area.
            for (const bool area_first : {true, false}) {
                Sheet sheet(area_first ? std::vector{area, on_it} : std::vector{on_it, area});
                const EntityIndex thing = area_first ? 1 : 0;
                // At (52, 50) the line and the point are 2 pixels away and the circle is 1 pixel
                // away, so the small object is taken. At (70, 62) none of them is near, and the
                // area remains.
                EXPECT_EQ(sheet.pick({52, 50}), thing);
                EXPECT_EQ(sheet.pick({70, 62}), 1 - thing);
                EXPECT_EQ(put_in_block(sheet, 1 - thing).pick({52, 50}), thing);
                EXPECT_EQ(sheet.pick({70, 62}), 1 - thing);
                EXPECT_EQ(put_in_block(sheet, thing).pick({52, 50}), thing);
            }
        }
    }
}

TEST(Picking, TakesTheUpperOfTwoAreas) {
    const std::vector<Filling> all = everything_that_fills();
    for (const auto& [name, area] : all) {
        for (const auto& [other_name, other] : all) {
            SCOPED_TRACE(std::string(name) + " and " + std::string(other_name));
            // A table doesn't hide the objects below it. A click on a table cell picks the area
            // below.
            const bool table_first = area.table() && !other.table();
            const bool table_last = other.table() && !area.table();
            const auto taken = [&area = area, &other = other](std::int32_t order,
                                                              std::int32_t other_order) {
                return Sheet({with_order(area, order), with_order(other, other_order)})
                    .pick({70, 62});
            };
            // With equal orders the object added later is the upper one. With orders 1 and 0 it is
            // the first one. A table gives way in either case, unless both are tables.
            EXPECT_EQ(taken(0, 0), table_last ? 0 : 1);
            EXPECT_EQ(taken(1, 0), table_first ? 1 : 0);
            EXPECT_EQ(taken(-1, 0), table_last ? 0 : 1);
        }
    }
}

TEST(Picking, TakesAnAreaThatIsThinAsALine) {
    for (const auto& [name, area] : everything_that_fills()) {
        if (area.hatch() || area.as<Wipeout>()) continue;
        SCOPED_TRACE(name);
        Sheet sheet({object(Line{{0, 160}, {100, 160}}), area});
        sheet.view.scale = 0.04;  // the area is 4 pixels wide, and the line 2 pixels away
        // Except for the table, the click is 25 units or 1 pixel from the edge of the area, and 85
        // units or 3.4 pixels from the line. A line within reach would win over a wide area, but
        // an area this thin competes by distance like a line.
        EXPECT_EQ(sheet.pick({50, 75}), 1);
        sheet.view.scale = 1;
        EXPECT_EQ(sheet.pick({50, 157}), 0);
    }
}

TEST(Picking, TakesTheUpperOfTwoLinesWhateverRoundingSays) {
    const Entity wall = object(Line{{0, 0}, {100, 0}}),
                 trace = object(Line{{100, 0.05}, {0, -0.05}});
    // The lines cross at x = 50 and are 0.04 units apart at the other two places, so the distances
    // are 2 and about 1.96 or 2.04 pixels. Such a difference counts as none, and the upper line is
    // taken.
    for (const double x : {10, 50, 90}) {
        EXPECT_EQ(Sheet({wall, trace}).pick({x, 2}), 1);
        EXPECT_EQ(Sheet({trace, wall}).pick({x, 2}), 1);
        EXPECT_EQ(Sheet({with_order(wall, 1), trace}).pick({x, 2}), 0);
    }
    // A difference of 0.3 pixels does count: the wall is nearer, 2 against 2.3, and wins although
    // it was added first.
    EXPECT_EQ(Sheet({wall, object(Line{{0, -0.3}, {100, -0.3}})}).pick({50, 2}), 0);
}

TEST(Picking, TakesNothingThatAnAreaHides) {
    const Entity line = object(Line{{0, 50}, {100, 50}}), edge = object(Line{{0, 0}, {100, 0}});
    for (const auto& [name, area] : everything_that_fills()) {
        SCOPED_TRACE(name);
        const bool see_through = name == "pattern" || name == "table";
        // Order 1 puts the area above both lines. Unlike at equal order, an opaque area now hides
        // the line through its middle, while a pattern or a table lets it show.
        Sheet sheet({line, edge, with_order(area, 1)});
        EXPECT_EQ(sheet.pick({50, 50}), see_through ? 0 : 2);
        EXPECT_EQ(sheet.pick({50, 2}), 1);
        EXPECT_EQ(put_in_block(sheet, 2).pick({50, 50}), see_through ? 0 : 2);
    }
}

TEST(Picking, TakesTheKindThatIsAskedFor) {
    const std::vector<PickRule> rules{pick::unlocked, pick::a<Circle>("Pick a circle.")};
    const Entity circle = object(Circle{{50, 50}, 20}), axis = object(Line{{0, 50}, {100, 50}});
    const auto asked = [&](Sheet& sheet, P at) {
        return picking::nearest({sheet, 0, sheet.blocks, at, rules});
    };
    Sheet sheet({circle, axis});
    // Both outlines pass through (70, 50). The axis is the upper one and wins, unless the rules
    // ask for a circle.
    EXPECT_EQ(sheet.pick({70, 50}), 1);
    EXPECT_EQ(asked(sheet, {70, 50}), 0);
    // Only the line is at this point. It is returned although a circle is wanted, so that the
    // command can refuse it with a reason.
    EXPECT_EQ(asked(sheet, {20, 50}), 1);
    sheet.doc.layers[0].locked = true;
    EXPECT_EQ(asked(sheet, {70, 50}), 0);

    const std::vector<P> cover{{60, 40}, {80, 40}, {80, 60}, {60, 60}};
    Sheet covered({circle, with_order(object(Wipeout{cover}), 1), with_order(axis, 2)});
    // The wipeout hides the circle here, so the click takes the axis although a circle is asked
    // for. At (50, 70) the circle is uncovered.
    EXPECT_EQ(asked(covered, {70, 50}), 2);
    EXPECT_EQ(asked(covered, {50, 70}), 0);
    // The list contains hidden objects too. The circle fits the rules and so comes before the
    // wipeout that covers it.
    EXPECT_EQ(picking::all_at({covered, 0, covered.blocks, {70, 50}, rules}),
              (std::vector<EntityIndex>{2, 0, 1}));
}

TEST(Picking, FindsTheNearestInACrowd) {
    // The pointer is inside the bounding boxes of thousands of contour lines and slanting lines.
    std::vector<Entity> contours, slanting;
    for (int i = 1; i <= 6000; ++i) {
        std::vector<P> course(40);
        // Contour i is a closed polygon with a corner at (20 * i, 0) and has index i - 1. Slanting
        // line i rises at 45° and crosses y = 0 at x = 200,000 + 20 * i.
        for (int k = 0; k < 40; ++k) course[k] = at_angle(k * pi / 20) * (20 * i);
        contours.push_back(object(Pline{course, {}, true}));
        slanting.push_back(object(Line{{i * 20.0, -200'000}, {i * 20.0 + 400'000, 200'000}}));
    }
    Sheet hill(contours), field(slanting), plan({});
    for (int i = 0; i < 3; ++i) {  // repeats the search after an edit
        EXPECT_EQ(hill.pick({20.0 * (5000 + i) + 1, 0}), 4999 + i);
        contours[i].id = 10'000;  // a higher id than that of the line in the same place
        hill.doc.put_slot(5000 + i, contours[i]);
        // Tells the scene which slot has changed instead of rebuilding it. The search must then
        // forget the old place of the object and know the new one.
        hill.scene.apply(hill.doc, {.slots = {static_cast<EntityIndex>(5000 + i)}});
        // Slot 5000 + i now holds a copy of the contour in slot i, so both are equally near. The
        // higher id makes the copy the upper one.
        EXPECT_EQ(hill.pick({20.0 * (i + 1), 0}), 5000 + i);
        hill.doc.put_slot(5000 + i, contours[5000 + i]);
        hill.scene.apply(hill.doc, {.slots = {static_cast<EntityIndex>(5000 + i)}});
    }
    EXPECT_EQ(field.pick({200'000 + 20 * 4000 + 1, 0}), 3999);
    Block block;
    block.entities = contours;
    plan.doc.blocks.put("plan", Shared<Block>(block));
    plan.doc.push_entity(object(Insert{.name = "plan"}));
    plan.show();
    EXPECT_EQ(plan.pick({20 * 5000 + 1, 0}), 0);
    EXPECT_FALSE(plan.pick({20 * 5000 + 8, 0}));

    // The reference is stretched in one direction, but its texts are not. So a long note may reach
    // far out of the stretched bounding box of the block.
    std::string lines = "Note";
    for (int i = 0; i < 40; ++i) lines += "\nline";
    Block section;
    section.entities = {object(Text{.p = {-300, 0}, .h = 5, .rot = 0.4, .s = lines})};
    for (int i = 0; i < 10'000; ++i) {
        const P at{i % 100 * 1.0, std::floor(i / 100.0)};
        section.entities.push_back(object(Line{at, at + P{0.5, 0.5}}));
    }
    Sheet road({});
    road.doc.blocks.put("section", Shared<Block>(section));
    road.doc.push_entity(object(Insert{.name = "section", .sy = 5}));
    road.show();
    road.view.scale = 100;
    // This is the middle of the segment from (50, 50) to (50.5, 50.5), with y stretched by 5. The
    // next click lies between two segments, about 49 pixels from each.
    EXPECT_EQ(road.pick({50.25, 5 * 50.25}), 0);
    EXPECT_FALSE(road.pick({50.75, 5 * 50.25}));
}

TEST(Picking, LooksIntoBlocks) {
    // The blocks are nested: block 1 shows block 0, block 2 shows block 1, and so on. Block 0
    // contains a line.
    Sheet sheet({});
    Block inner;
    inner.entities = {object(Line{{0, 0}, {10, 0}})};
    sheet.doc.blocks.put("0", Shared<Block>(inner));
    for (int level = 1; level <= 5; ++level) {
        Block outer;
        // Each level moves its content up by 20, so the line of block 0 appears at y = 80 in block
        // 4.
        outer.entities = {object(Insert{.name = std::to_string(level - 1), .p = {0, 20}})};
        sheet.doc.blocks.put(std::to_string(level), Shared<Block>(outer));
    }
    // Scale and quarter turn apply to the array as well: its columns follow each other along the y
    // axis, 30 * 2 = 60 apart, and each line is 20 long. The last column therefore reaches from 99
    // * 60 = 5940 to 5960 at x = 200.
    Insert array{.name = "0", .p = {200, 0}, .sx = 2, .sy = 2, .rot = pi / 2};
    array.arr = Shared<ArrayDef>(ArrayDef{.k = array_kind::Rect{.cols = 100, .rows = 1, .dx = 30}});
    sheet.doc.push_entity(object(Insert{.name = "4", .p = {0, 0}}));
    sheet.doc.push_entity(object(Insert{.name = "5", .p = {50, 0}}));
    sheet.doc.push_entity(object(array));
    sheet.show();

    EXPECT_EQ(sheet.pick({5, 81}), 0);
    EXPECT_FALSE(sheet.pick({5, 40}));
    EXPECT_FALSE(sheet.pick({55, 100}));  // five levels are too deep to be shown
    EXPECT_EQ(sheet.pick({202, 99 * 60 + 10}), 2);
    EXPECT_FALSE(sheet.pick({202, 99 * 60 + 40}));

    // If the definition of a block changes, clicks find the new objects at once.
    inner.entities = {object(Line{{0, 5}, {10, 5}})};
    sheet.doc.blocks.put("0", Shared<Block>(inner));
    sheet.show();
    EXPECT_EQ(sheet.pick({5, 86}), 0);
}

// --- letters in references that are scaled unevenly ----------------------------

Block block_of(std::vector<Entity> entities) {
    Block block;
    block.entities = std::move(entities);
    return block;
}

std::vector<TextLabel> labels_of(const Entity& entity, const StyleContext& styles) {
    std::vector<TextLabel> labels;
    tess::collect_labels(entity, styles, 0, labels);
    return labels;
}

/// Explodes a reference and all references inside it. Returns the pieces. Dimensions and leaders
/// are not exploded.
std::vector<Entity> exploded(const Entity& reference, const Document& document) {
    std::vector<Entity> all;
    const auto pieces = tess::explode_entity(reference, document);
    for (const Entity& piece : *pieces) {
        std::vector<Entity> inner;
        if (piece.as<Insert>()) inner = exploded(piece, document);
        all.insert(all.end(), inner.begin(), inner.end());
        if (!piece.as<Insert>()) all.push_back(piece);
    }
    return all;
}

/// A text in a block turns with the reference, but is scaled evenly. If the reference has different
/// scales along the baseline and across it, the text takes the smaller one.
TEST(Picking, FindsLettersWhereReferencesShowThem) {
    std::mt19937 random(81);
    const auto any = [&](double low, double high) {
        return std::uniform_real_distribution<double>(low, high)(random);
    };
    const auto any_of = [&](auto... choices) {
        const std::array list{choices...};
        return list[random() % list.size()];
    };
    const auto place = [&](std::string_view name) {
        Insert insert{.name = name, .p = {any(-50, 50), any(-50, 50)}};
        insert.sx = any_of(1.0, -1.0, 0.5, 3.0) * any_of(1.0, any(0.3, 3));
        insert.sy = any_of(insert.sx, 1.0, 5.0, -2.0);
        insert.rot = any_of(0.0, 0.0, pi / 2, any(-pi, pi));
        return insert;
    };
    for (int i = 0; i < 600; ++i) {
        const double turned = any_of(0.0, pi / 2, any(-pi, pi));
        const P at{any(-20, 20), any(-20, 20)}, along = at_angle(turned);
        Dim dim{.kind = DimKind::Aligned,
                .a = at,
                .b = at + along * 30,
                .loc = at + left_of(along) * 9};
        const Geom objects[]{
            Text{.p = at,
                 .h = 2,
                 .rot = turned,
                 .s = any_of("Gravel", "12", "A\nlong note", "I"),
                 .align = any_of(TextAlign::Left, TextAlign::Center, TextAlign::Right)},
            Leader{.pts = {at, at + along * 10}, .s = "Note", .h = 2}, Shared<Dim>(dim)};
        Sheet sheet({});
        sheet.doc.blocks.put("Inner", Shared<Block>(block_of({object(objects[i % 3])})));
        // Odd rounds nest the references, with Inner inside Outer. Even rounds show Inner
        // directly.
        Insert inner = place("Inner"), outer = place(i % 2 ? "Outer" : "Inner");
        if (any_of(false, true))
            inner.arr = Shared<ArrayDef>(ArrayDef{.k = array_kind::Rect{.cols = 1, .rows = 1}});
        sheet.doc.blocks.put("Outer", Shared<Block>(block_of({object(inner)})));
        sheet.doc.push_entity(object(outer));
        sheet.show();
        sheet.view.scale = 10;
        const StyleContext& styles = sheet.scene.styles(sheet.doc);
        const TextLabel own = labels_of(object(objects[i % 3]), styles).at(0);
        const TextLabel shown = labels_of(*sheet.doc.entity(0), styles).at(0);

        // Composes the expected transform, which applies the inner reference first and then the
        // outer one. Each reference has a single instance, so the front one is enough.
        Affine way = geom::instance_transforms(outer, {}).front();
        if (i % 2) way = way * geom::instance_transforms(inner, {}).front();
        const P line = way.turn(at_angle(own.rotation));
        // The determinant is the factor for areas. Divided by the stretch along the baseline, it
        // gives the stretch across it. For a level text and scales of 3 and 5 without a turn, that
        // is 15 / 3 = 5, and a height of 2 becomes 2 * min(3, 5) = 6.
        const double across = std::abs(way.determinant()) / length(line);
        const double height = own.height * std::min(length(line), across);
        SCOPED_TRACE(i);
        EXPECT_NEAR(shown.height, height, 1e-9 * height);
        // The cross product is also zero for opposite directions, so a text may be turned by 180°
        // against the transformed baseline.
        EXPECT_NEAR(cross(at_angle(shown.rotation), line) / length(line), 0, 1e-9);

        const BBox box = tess::label_box(shown);
        EXPECT_TRUE(sheet.scene.bounds(0).grown(1e-9).contains(box));
        EXPECT_TRUE(sheet.scene.extents().grown(1e-9).contains(box));
        // Clicks near each corner of the turned text, a tenth of the way towards its centre, so
        // that rounding can't move the point outside.
        for (const P corner : text::rotated_box(shown.font, shown.p, shown.height, shown.rotation,
                                                shown.text, shown.align))
            EXPECT_EQ(sheet.pick(box.center() + (corner - box.center()) * 0.9), 0);

        std::vector<Entity> pieces = exploded(*sheet.doc.entity(0), sheet.doc);
        // Drops the pieces without letters, such as the lines of a dimension. One labelled piece
        // must remain, with letters as high as those shown in the reference.
        std::erase_if(pieces,
                      [&](const Entity& piece) { return labels_of(piece, styles).empty(); });
        ASSERT_EQ(pieces.size(), 1u);
        const TextLabel piece = labels_of(pieces[0], styles).at(0);
        EXPECT_NEAR(piece.height, height, 1e-9 * height);
        if (!pieces[0].as<Text>()) continue;  // dimensions and leaders place their texts themselves
        EXPECT_NEAR(distance(tess::label_box(piece).min, box.min), 0, 1e-9);
        EXPECT_NEAR(distance(tess::label_box(piece).max, box.max), 0, 1e-9);
    }
}

}  // namespace
}  // namespace quv
