/*
 * Attaches drawings to other drawings in memory and checks that they keep their size, look and
 * texts. The helper `keep` stores a drawing as a block of the host, and the drawing's own blocks
 * and layers get names such as "plan|Door", under which the tests look them up. Sizes are compared
 * in millimetres, so that hosts in different units can share one expected value. Storing a drawing
 * again under the same name is a reload, which has to replace the earlier content without piling
 * up blocks, layers or styles.
 */
#include <gtest/gtest.h>

#include "base/json.h"
#include "commands/clipboard/bring_objects.h"
#include "commands/drawing/drawing_unit.h"
#include "commands/links/reference.h"
#include "commands/links/reference_loops.h"
#include "display/scene/scene.h"
#include "display/tess/tess.h"
#include "formats/older_drawings.h"
#include "model/styles/styles.h"

namespace quv::commands {
namespace {

Entity entity_of(Geom geom) {
    Entity entity;
    entity.geom = std::move(geom);
    return entity;
}
Entity reference(std::string_view block) { return entity_of(Insert{.name = block}); }

// A null unit leaves the document without a "units" setting. The size test expects such a host to
// count in millimetres.
Document in_unit(const char* unit) {
    Document document;
    if (unit) document.settings.set("units", Json{{"insertion", unit}});
    return document;
}

void keep(Document& host, const std::string& name, const Document& drawing,
          const std::string& file = "plan.quvcad") {
    UndoRecord step;
    EditContext edit(host, step);
    // Completing an older drawing changes it, so this works on a copy. Callers attach the same
    // drawing several times and compare against it afterwards.
    Document read = drawing;
    complete_older_drawing(read);
    store_attached_drawing(edit, name, {file, read, {}, {}});
}

TEST(Reference, KeepsItsSizeInAnyUnit) {
    struct Case {
        const char *host, *drawing;
        // Host units for one unit of the drawing: a drawing in metres grows by 1000 in a host in
        // millimetres.
        double factor;
        // The scale of a reference on a sheet, which counts in millimetres. Inches in a host in
        // feet are stored at 1/12, and 1/12 * 304.8 = 25.4 mm on the sheet. If either side is
        // unitless, both factors are 1.
        double on_sheet = 1;
    };
    const Case cases[] = {
        {"mm", "m", 1000},           {"m", "mm", 0.001, 1000},
        {nullptr, "Inches", 25.4},   {"FEET", "in", 1. / 12, 304.8},
        {"km", "mi", 1.609344, 1e6}, {"unitless", "m", 1},
        {"m", "unitless", 1},
    };
    for (const auto& [host_unit, unit, factor, on_sheet] : cases) {
        Document drawing = in_unit(unit);
        drawing.push_entity(entity_of(Circle{{2, 0}, 1}));
        for (const bool on_a_sheet : {false, true}) {
            Document host = in_unit(host_unit);
            // The stored block must be the same in both spaces. Only the scale of the reference
            // makes up for the sheet.
            host.paper_space = on_a_sheet;
            keep(host, "plan", drawing);
            const Circle* circle = host.blocks.find("plan")->entities.at(0).as<Circle>();
            EXPECT_DOUBLE_EQ(circle->r, factor) << unit;
            EXPECT_DOUBLE_EQ(circle->c.x, 2 * factor) << unit;
            EXPECT_DOUBLE_EQ(reference_scale(host, drawing), on_a_sheet ? on_sheet : 1) << unit;
        }
    }
}

/// An attached drawing also shows objects that are hidden in its own file, because the user
/// couldn't unhide them in this drawing.
TEST(Reference, ShowsWhatWasHiddenWhileOneDrew) {
    Document drawing = in_unit("mm");
    drawing.push_entity(entity_of(Circle{{2, 0}, 1}));
    drawing.push_entity(entity_of(Line{{0, 0}, {1, 0}}));
    UndoRecord step;
    EditContext(drawing, step).change_entities({1}, [](Entity& line) {
        line.hidden = Entity::Hidden;
    });
    Document host = in_unit("mm");
    keep(host, "plan", drawing);
    EXPECT_EQ(host.blocks.find("plan")->entities.at(1).hidden, Entity::Shown);
}

TEST(Reference, ShowsPatternsAsItsDrawingDoes) {
    Document drawing = in_unit("m");
    Hatch hatch{{.scale = 3}, {{{0, 0}, {1, 0}, {1, 1}}}, "ANSI31"};
    drawing.push_entity(entity_of(Shared<Hatch>(hatch)));
    // Objects inside a block of the drawing take another way into the host than its own objects,
    // so the same hatch is checked in both places.
    drawing.blocks.put("Field", Shared<Block>(Block{{entity_of(Shared<Hatch>(hatch))}}));
    Document host = in_unit("mm");
    keep(host, "plan", drawing);
    // A pattern is defined in inches, so its scale is the same in any drawing unit.
    for (const char* block : {"plan", "plan|Field"})
        EXPECT_DOUBLE_EQ(host.blocks.find(block)->entities.at(0).hatch()->scale, 3) << block;
}

/// What a drawing shows: its width in millimetres, and how many lines and triangles.
struct Picture {
    double width = 0;
    std::size_t primitives = 0;
};
Picture picture_of(const Document& drawing) {
    const double unit = drawing.unit_factor();
    Scene scene;
    // Dividing by the unit keeps the tolerance at 0.05 mm: in a drawing in metres it is 0.00005.
    // Otherwise the number of primitives would depend on the unit, and pictures couldn't be
    // compared.
    scene.rebuild(drawing, {.fixed_tolerance = 0.05 / unit});
    Picture picture{scene.extents().width() * unit};
    for (const SceneChunk& chunk : scene.chunks()) picture.primitives += chunk.primitives();
    return picture;
}

// Shows the same note and fill once through a reference in the model and once on a sheet, for five
// ways in which they can get there. Both pictures must have the same width in millimetres and
// nearly the same number of primitives.
TEST(Reference, LooksOnASheetAsInTheModel) {
    const std::vector<std::vector<P>> loops{{{0, 0}, {0.5, 0}, {0.5, 0.25}, {0, 0.25}}};
    Entity note = entity_of(Text{.h = 400, .s = "Hall"});
    note.set_anno_scales(std::vector<double>{1});
    const Entity fill = entity_of(Shared<Hatch>(Hatch{.loops = loops, .pattern = "ANSI31"}));
    for (const char* unit : {"m", "mm", "in"}) {
        for (const char* what : {"attached", "bound", "nested", "pasted", "exploded"}) {
            const auto is = [what](std::string_view which) { return what == which; };
            Document drawing = in_unit("m");
            drawing.blocks.put("Room", Shared<Block>(Block{{note, fill}}));
            // In the nested case, the objects are reached through one more reference. Otherwise
            // they lie directly in the drawing, and the block "Room" is not shown.
            if (is("nested")) {
                drawing.push_entity(reference("Room"));
            } else {
                drawing.push_entity(note);
                drawing.push_entity(fill);
            }
            Document host = in_unit(unit);
            keep(host, "plan", drawing);
            if (is("bound")) {
                UndoRecord step;
                EditContext edit(host, step);
                bind_reference(edit, "plan");
            }
            // Copied before the model gets its reference, so each of the two pictures holds the
            // attached drawing once.
            Document sheet = host;
            sheet.paper_space = true;
            const double scale = reference_scale(sheet, drawing);
            const Entity shown = entity_of(Insert{"plan", {}, scale, scale});
            host.push_entity(reference("plan"));
            if (is("pasted")) {
                // The target has another unit and none of the blocks, so `bring_objects` has to
                // fetch what the reference needs from the origin. The result then takes the place
                // of the sheet.
                Document other = in_unit("cm");
                other.paper_space = true;
                UndoRecord step;
                EditContext edit(other, step);
                const Origin origin{.layers = sheet.layers,
                                    .blocks = sheet.blocks,
                                    .settings = sheet.settings,
                                    .on_paper = true};
                bring_objects(edit, {shown}, origin, {});
                sheet = other;
            } else if (is("exploded")) {
                // The pieces are added without the reference itself, which would show everything
                // twice.
                const auto pieces = tess::explode_entity(shown, sheet);
                for (const Entity& piece : *pieces) sheet.push_entity(piece);
            } else {
                sheet.push_entity(shown);
            }
            const Picture model = picture_of(host), paper = picture_of(sheet);
            // Two empty pictures would also be equal, so the model must show a fair amount first.
            EXPECT_GT(model.primitives, 50u);
            EXPECT_NEAR(paper.primitives, model.primitives, 2) << unit << ' ' << what;
            EXPECT_NEAR(paper.width, model.width, 1e-6) << unit << ' ' << what;
        }
    }
}

/// Returns the displayed width of each object in millimetres.
std::vector<double> widths(const Document& drawing) {
    const StyleContext styles = StyleContext::from_document(drawing, nullptr);
    std::vector<double> all;
    drawing.entities.for_each([&](EntityIndex, const Entity& entity) {
        all.push_back(tess::bounds(entity, styles).width() * drawing.unit_factor());
    });
    return all;
}

TEST(Reference, AReloadChangesNothingAfterAConversion) {
    Document plan = in_unit("m");
    plan.blocks.put("Door", Shared<Block>(Block{{entity_of(Line{{}, {0.9, 0}})}}));
    plan.push_entity(reference("Door"));
    // The door is 0.9 m wide, which is 900 mm. It shows once through "plan" and once through a
    // direct reference to "plan|Door".
    const std::vector<double> wide{900, 900};

    Document host = in_unit("mm");
    keep(host, "plan", plan);
    host.push_entity(reference("plan"));
    host.push_entity(reference("plan|Door"));
    EXPECT_EQ(widths(host), wide);

    // Older files may store these blocks in the unit of the attached file. The references to the
    // blocks are then scaled to make up for it.
    Document stored = host;
    // The block stays 0.9 wide as in its own file, and 0.9 * 1000 = 900 gives the same width in
    // the host.
    const Insert larger{.name = "plan|Door", .sx = 1000, .sy = 1000};
    stored.blocks.put("plan|Door", *plan.blocks.shared("Door"));
    // The changed copy goes only into `stored`. `host` keeps its layout and serves as the other
    // case of the loop below.
    Block whole = *host.blocks.find("plan");
    whole.entities[0].geom = larger;
    stored.blocks.put("plan", Shared<Block>(whole));
    UndoRecord record;
    EditContext(stored, record).set_geom(1, larger);
    EXPECT_EQ(widths(stored), wide);

    for (const Document& drawing : {host, stored}) {
        for (const bool converted : {false, true}) {
            Document shown = drawing;
            UndoRecord step;
            EditContext edit(shown, step);
            if (converted) drawing_unit::set(edit, {.unit = "cm"}, true);
            // The first reload replaces the blocks and may have to correct the scale of
            // references. The second one must find nothing left to correct, or the width would
            // change again.
            for (int reloads = 0; reloads < 2; ++reloads) {
                keep(shown, "plan", plan);
                EXPECT_EQ(widths(shown), wide) << converted;
            }
        }
    }
}

TEST(Reference, ReplacesWhatItBroughtBeforeUnlessThatStillShows) {
    Document first = in_unit("mm");
    first.layers.push_back({.name = "Walls", .color = Color::aci(1)});
    for (const char* name : {"Door", "Window", "Lamp"}) {
        Block block{{entity_of(Line{{}, {1, 0}})}};
        // A new document already has two layers, so "Walls" has index 2.
        block.entities[0].layer = 2;
        block.kept.set_text("xrefPath", "inner.quvcad");
        first.blocks.put(name, Shared<Block>(std::move(block)));
        first.push_entity(reference(name));
    }
    Document host = in_unit("mm");
    keep(host, "plan", first);
    // The drawing itself and its three blocks.
    EXPECT_EQ(host.blocks.size(), 4u);
    EXPECT_FALSE(host.blocks.find("plan|Door")->kept.has("xrefPath"));
    const std::uint32_t walls = host.blocks.find("plan|Door")->entities[0].layer;
    EXPECT_EQ(host.layers.at(walls).name, "plan|Walls");
    // A change made in the host. The second drawing still has colour 1 for this layer, so finding
    // 5 after the reload shows that the host's choice was kept.
    host.layers[walls].color = Color::aci(5);
    host.push_entity(reference("plan|Window"));  // a piece of an exploded reference

    Document second = in_unit("mm");
    second.layers = first.layers;
    second.blocks.put("Door", *first.blocks.shared("Door"));
    second.push_entity(reference("Door"));
    // The second drawing has neither "Window" nor "Lamp". The window stays because the host still
    // refers to it directly, while nothing shows the lamp any more.
    keep(host, "plan", second);
    EXPECT_TRUE(host.blocks.find("plan|Door") && host.blocks.find("plan|Window"));
    EXPECT_FALSE(host.blocks.find("plan|Lamp"));
    // The two layers of the host and three from the drawing. The reload has to find those again
    // instead of adding them a second time.
    EXPECT_EQ(host.layers.size(), 5u);
    EXPECT_EQ(host.layers[walls].color, Color::aci(5));
}

/// Three drawings attach one another in a circle, and the first one also attaches itself twice.
TEST(Reference, StaysAsLargeWhereDrawingsAttachEachOther) {
    const std::string names[] = {"attic", "house", "site"};
    Document drawings[3];
    // Attaches a drawing or reloads it, and returns the message about references that were left
    // out. It works on a copy, so the source keeps its own references, even where a drawing
    // attaches itself and source and host are the same document.
    const auto attach = [&](std::size_t host, const std::string& as, std::size_t from) {
        Document content = drawings[from];
        const std::string file = names[from] + ".quvcad";
        const std::string left_out = leave_out_loops(content, file, names[host] + ".quvcad");
        keep(drawings[host], as, content, file);
        const auto shows_it = [&](const Entity& entity) {
            return entity.as<Insert>() && entity.as<Insert>()->name.view() == as;
        };
        // A reload must not add another reference, or the drawings would grow with each round for
        // a reason that has nothing to do with loops.
        if (drawings[host].entities.indices_where(shows_it).empty())
            drawings[host].push_entity(reference(as));
        return left_out;
    };
    for (Document& drawing : drawings) drawing.push_entity(entity_of(Line{{}, {1, 0}}));
    std::vector<std::size_t> sizes;
    for (int round = 0; round < 10; ++round) {
        // The attic attaches the house, the house the site, and the site the attic.
        for (std::size_t i = 0; i < 3; ++i) attach(i, names[(i + 1) % 3], (i + 1) % 3);
        attach(0, "attic", 0);
        EXPECT_EQ(attach(0, "attic_1", 0),
                  "References that lead back to attic.quvcad were left out.");
        std::size_t size = 0;
        for (const Document& drawing : drawings) {
            size += drawing.layers.size() + drawing.blocks.size();
        }
        sizes.push_back(size);
    }
    // It takes some rounds until content has passed around the circle. From the third round on,
    // the total of layers and blocks must stand still.
    EXPECT_EQ(sizes[2], sizes[9]);
    const BlockMap& blocks = drawings[0].blocks;
    EXPECT_TRUE(blocks.find("house|site") && blocks.find("attic"));
    // The site is shown within the house, but its reference to the attic would lead back to the
    // host.
    EXPECT_FALSE(blocks.find("house|site|attic"));
}

TEST(Reference, LooksLikeItsDrawing) {
    Document drawing = in_unit("mm");
    drawing.layers.push_back({.name = "Doors", .color = Color::aci(1)});
    drawing.blocks.put("Door", Shared<Block>(Block{{entity_of(Line{{}, {1, 0}})}}));
    Entity door = reference("Door");
    door.layer = 2;
    drawing.push_entity(door);
    drawing.push_entity(entity_of(Line{{}, {1, 0}}));
    // Its own file has no block "plan", so this reference shows nothing there. In `host`, it would
    // mean the attached drawing, which would then contain itself.
    drawing.push_entity(reference("plan"));

    Document host = in_unit("mm");
    keep(host, "plan", drawing);
    const auto layer_of = [&](const char* block, std::size_t i) {
        return host.layers.at(host.blocks.find(block)->entities.at(i).layer).name;
    };
    EXPECT_EQ(layer_of("plan", 0), "plan|Doors");
    // Layer "0" of the drawing gets a name of its own for objects that lie directly in the
    // drawing, so they don't take on the look of the host's layer "0".
    EXPECT_EQ(layer_of("plan", 1), "plan|0");
    EXPECT_EQ(layer_of("plan|Door", 0), "0");  // objects on "0" take the colour of the reference
    EXPECT_EQ(host.remove_self_references().size(), 0u);
}

// Attached dimensions must keep the precision and style of their own drawing, even though the host
// has a style with the same name, gets converted and reloads the drawing.
TEST(Reference, DimensionsSayWhatTheySayInTheirOwnFile) {
    Document plan = in_unit("mm");
    plan.settings.set("prec", Json(0));
    const Json exact{
        {"tolEnabled", true}, {"tolUpper", 0.5}, {"altEnabled", true}, {"altFactor", 0.1}};
    plan.settings.set("dimStyles", Json{{"Exact", exact}});
    // An empty name, one without a record and an unknown one all fall back on the settings of the
    // drawing and show "1510". "Exact" adds the tolerance and the second value, 1510 * 0.1 =
    // 151.00.
    for (const char* style : {"", "Standard", "Unknown", "Exact"}) {
        Dim dim{.b = {1510, 0}, .loc = {0, 200}};
        if (*style) dim.style = SharedText(style);
        plan.push_entity(entity_of(Shared<Dim>(dim)));
    }
    // Entity 1 is the dimension with the style "Standard", so the block must read "1510" as well.
    plan.blocks.put("Door", Shared<Block>(Block{{*plan.entity(1)}}));
    const auto texts = [](const Document& document, std::span<const Entity> entities) {
        const StyleContext styles = StyleContext::from_document(document, nullptr);
        std::vector<std::string> shown;
        for (const Entity& entity : entities) {
            const Dim* dim = entity.dim();
            if (dim) shown.push_back(*tess::dimension_graphics(*dim, styles.dim_style(*dim)).text);
        }
        return shown;
    };
    const std::vector<std::string> plain{"1510"},
        all{"1510", "1510", "1510", "1510 +0.5/−0\n[151.00]"};
    for (const char* unit : {"mm", "m", "in"}) {
        Document host = in_unit(unit);
        Dim own{.b = {3, 0}, .loc = {0, 1}, .style = SharedText("Standard")};
        host.push_entity(entity_of(Shared<Dim>(own)));
        const auto check = [&](const char* when) {
            SCOPED_TRACE(std::string(unit) + ", " + when);
            EXPECT_EQ(texts(host, host.blocks.find("plan")->entities), all);
            EXPECT_EQ(texts(host, host.blocks.find("plan|Door")->entities), plain);
            host.push_entity(reference("plan"));
            // Nothing is deleted from this host, so the last index is the reference that was just
            // added.
            const Entity& shown = *host.entity(host.entities.live_count() - 1);
            EXPECT_EQ(texts(host, *tess::explode_entity(shown, host)), all);
        };
        keep(host, "plan", plan);
        // The host's own "Standard" must still have two decimals and not the precision 0 of the
        // drawing.
        EXPECT_EQ(texts(host, std::span(host.entity(0), 1)), std::vector<std::string>{"3.00"});
        check("attached");
        UndoRecord step;
        EditContext edit(host, step);
        drawing_unit::set(edit, {.unit = "cm", .precision = 1}, true);
        check("converted");
        // Counted before the reload, which has to reuse the style records it brought earlier.
        const std::size_t styles = host.settings.find("dimStyles")->size();
        keep(host, "plan", plan);
        check("reloaded");
        EXPECT_EQ(host.settings.find("dimStyles")->size(), styles);
    }
}

TEST(Reference, LeavesDimensionsAsLargeAsTheyAre) {
    // The scale is in the settings in either case. `has_record` tells whether the style "Standard"
    // also has a record with it.
    const auto drawn_at = [](double scale, bool has_record) {
        Document document = in_unit("mm");
        document.settings.set_number("dimScale", scale);
        if (has_record) {
            document.settings.set("dimStyles", Json{{"Standard", {{"dimScale", scale}}}});
        }
        Dim dim;
        dim.style = SharedText("Standard");
        document.push_entity(entity_of(Shared<Dim>(dim)));
        return document;
    };
    const auto scale_of = [](const Document& document, const Entity& entity) {
        return StyleContext::from_document(document, nullptr).dim_style(*entity.dim()).scale;
    };
    // Both drawings use the name "Standard", with the scales 50 and 5. Neither may take over the
    // other's scale, whichever of them has a record.
    for (const bool here : {false, true}) {
        for (const bool there : {false, true}) {
            Document host = drawn_at(50, here);
            keep(host, "detail", drawn_at(5, there));
            EXPECT_EQ(scale_of(host, *host.entity(0)), 50) << here << there;
            EXPECT_EQ(scale_of(host, host.blocks.find("detail")->entities.at(0)), 5)
                << here << there;
        }
    }
}

}  // namespace
}  // namespace quv::commands
