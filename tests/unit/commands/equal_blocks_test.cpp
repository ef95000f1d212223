/*
 * Pastes a reference to the block "Lamp" from one drawing into another and tells by the name of
 * the pasted reference whether a block that was already there served again or a copy came in as
 * "Lamp$paste1". library() builds the source, bring_lamp() runs one paste with a record of its
 * own, and paste_lamp() reads the name back from the receiving drawing.
 */
#include "commands/clipboard/equal_blocks.h"

#include <gtest/gtest.h>

#include "base/json.h"

namespace quv::commands {
namespace {

Entity reference(std::string_view block) { return {.geom = Insert{.name = block}}; }

/// Returns a drawing with the block "Lamp", whose objects lie on a layer of their own. The lamp
/// contains the block "Bulb", and a point with huge coordinates, as from a survey.
Document library() {
    Document drawing;
    // A new drawing already has a layer, so this one gets index 1, to which the ring, the label
    // and the cases with `d.layers[1]` refer.
    Layer& lamps = drawing.layers.emplace_back();
    lamps.name = "Lamps";
    lamps.color = Color::aci(2);
    drawing.blocks.put("Bulb", Shared<Block>(Block{{{.geom = Circle{{}, 0.3}}}}));
    Entity ring{.geom = Circle{{}, 0.9}, .layer = 1};
    Entity label{.geom = Text{.h = 2.5, .s = "L"}, .layer = 1};
    label.set_anno_scales(std::vector{0.02});
    const Entity shade{.geom = Arc{{}, 0.6, pi, 1.5 * pi}};  // angles up to 2 pi, as in DXF files
    const Entity stone{.geom = Point{{4.5e9, 5.8e9}}};
    // The cases reach the ring by front(), the label by entities[1] and the stone by back(), so
    // the order of these matters.
    drawing.blocks.put("Lamp",
                       Shared<Block>(Block{{ring, label, reference("Bulb"), shade, stone}}));
    return drawing;
}

Brought bring_lamp(Document& here, const Document& from, std::string_view into = {}) {
    UndoRecord step;
    EditContext edit(here, step);
    const Origin origin{.layers = from.layers,
                        .blocks = from.blocks,
                        .settings = from.settings,
                        .edited_block = into};
    return bring_objects(edit, {reference("Lamp")}, origin, {});
}

std::string paste_lamp(Document& here, const Document& from, std::string_view into = {}) {
    const Brought brought = bring_lamp(here, from, into);
    return here.entity(brought.objects.front())->as<Insert>()->name.str();
}

// Each case pastes three times into a new drawing: before the change, after it and once more. The
// last paste must find what the second one left, so a changed lamp stays at "Lamp$paste1" and does
// not lead to yet another copy.
TEST(EqualBlocks, Serve) {
    const auto edit_block = [](Document& drawing, std::string_view name, const auto& change) {
        // Changes a copy and puts it back, since the drawing that took the first paste may hold
        // the same shared block.
        Block block = *drawing.blocks.find(name);
        change(block);
        drawing.blocks.put(name, Shared(std::move(block)));
    };
    const auto edit_ring = [&](Document& drawing, const auto& change) {
        edit_block(drawing, "Lamp", [&](Block& lamp) { change(lamp.entities.front()); });
    };
    struct Case {
        const char* what;
        std::function<void(Document&)> change;  // changes the library after the first paste
        const char* name;                       // name of the lamp after the next paste
    };
    const char *same = "Lamp", *other = "Lamp$paste1";
    const Case cases[]{
        {"nothing", [](Document&) {}, same},
        {"another linetype", [&](Document& d) { edit_ring(d, [](Entity& ring) { ring.lt = 2; }); },
         other},
        {"another layer", [&](Document& d) { edit_ring(d, [](Entity& ring) { ring.layer = 0; }); },
         other},
        {"a layer that looks otherwise", [](Document& d) { d.layers[1].color = Color::aci(3); },
         other},
        {"a layer that is off", [](Document& d) { d.layers[1].on = false; }, same},
        {"another scale of the plan",
         [&](Document& d) {
             edit_block(d, "Lamp", [](Block& lamp) {
                 lamp.entities[1].set_anno_scales(std::vector{0.02, 0.01});
             });
         },
         same},
        {"a text that no longer grows with the scale",
         [&](Document& d) {
             edit_block(d, "Lamp",
                        [](Block& lamp) { lamp.entities[1].set_anno_scales(std::nullopt); });
         },
         other},
        {"another base",
         [&](Document& d) { edit_block(d, "Lamp", [](Block& lamp) {
                                lamp.base = {1, 0};
                            }); },
         other},
        {"a stone on a map, three millimetres beside",
         [&](Document& d) {
             // A step of 3 in 4.5e9 is less than one part in a billion. A comparison of nine
             // digits would take both stones for equal, although doubles of this size lie only
             // about a millionth apart.
             edit_block(d, "Lamp", [](Block& lamp) {
                 lamp.entities.back().geom = Point{{4.5e9 + 3, 5.8e9}};
             });
         },
         other},
        {"another file that is attached",
         [&](Document& d) {
             edit_block(d, "Lamp", [](Block& lamp) { lamp.kept.set_text("xrefPath", "b.dxf"); });
         },
         other},
        {"another unit",
         [](Document& d) {
             d.settings.set("units", Json{{"insertion", "m"}});
         },
         other},
        {"a block inside",
         [&](Document& d) {
             // The lamp itself stays as it is, so the comparison has to follow the reference to
             // the bulb.
             edit_block(d, "Bulb",
                        [](Block& bulb) { bulb.entities.front().color = Color::aci(1); });
         },
         other},
    };
    for (const Case& c : cases) {
        Document here, from = library();
        EXPECT_EQ(paste_lamp(here, from), "Lamp") << c.what;
        c.change(from);
        EXPECT_EQ(paste_lamp(here, from), c.name) << c.what;
        EXPECT_EQ(paste_lamp(here, from), c.name) << c.what;
    }
}

// The lamp is converted to metres and back, which may alter the last digits of numbers such as
// 0.9. The comparison has to bear that, yet still notice the moved stone of the test above.
TEST(EqualBlocks, ServeAfterAWayThroughAnotherUnit) {
    Document from = library(), here;
    here.settings.set("units", Json{{"insertion", "m"}});
    EXPECT_EQ(paste_lamp(here, from), "Lamp");
    EXPECT_EQ(paste_lamp(from, here), "Lamp");
}

// A reference to "Lamp" within "Lamp" would make the block contain itself, and so would one within
// "Bulb", because the lamp shows the bulb. Hence an equal block must not serve here, and a copy
// gets a new name.
TEST(EqualBlocks, ServeInNoneThatTheyShow) {
    for (const char* edited : {"Lamp", "Bulb"}) {
        Document here, from = library();
        EXPECT_EQ(paste_lamp(here, from), "Lamp");
        EXPECT_EQ(paste_lamp(here, from, edited), "Lamp$paste1") << edited;
    }
}

TEST(EqualBlocks, ServeForAPlanBesideAnotherOneOfItsName) {
    const auto attached = [](double size, const char* file) {
        Document drawing;
        Block plan{{reference("Lamp|Bulb")}}, bulb{{{.geom = Circle{{}, size}}}};
        plan.kept.set_text("xrefPath", file);
        bulb.kept.set_text("xrefParent", "Lamp");
        drawing.blocks.put("Lamp", Shared(std::move(plan)));
        drawing.blocks.put("Lamp|Bulb", Shared(std::move(bulb)));
        return drawing;
    };
    Document here = attached(1, "a.dxf");
    const Document from = attached(2, "b.dxf");
    EXPECT_EQ(paste_lamp(here, from), "Lamp$paste1");
    // The first "Lamp" is still the other plan, so this paste has to look further and find the
    // copy of the paste before.
    EXPECT_EQ(paste_lamp(here, from), "Lamp$paste1");
}

TEST(EqualBlocks, AreNamedUnlessTheyCameWithinAnAttachedDrawing) {
    const struct {
        const char* drawing;  // name of the block that is an attached drawing
        std::vector<std::string> named;
    } cases[]{{"", {"Bulb$paste1", "Lamp$paste1"}}, {"Lamp", {"Lamp$paste1"}}};
    for (const auto& [drawing, named] : cases) {
        Document here, from = library();
        paste_lamp(here, from);
        for (const std::string_view name : {"Lamp", "Bulb"}) {
            Block block = *from.blocks.find(name);
            // The moved base makes both blocks differ from those of the first paste, so both have
            // to come in again under new names.
            block.base = {1, 0};
            // With an empty name nothing is set, and both copies are reported. Otherwise "Lamp"
            // gets a path and "Bulb" gets "Lamp" as its parent, which keeps the bulb out of the
            // report.
            if (*drawing) block.kept.set_text(name == drawing ? "xrefPath" : "xrefParent", drawing);
            from.blocks.put(name, Shared(std::move(block)));
        }
        EXPECT_EQ(bring_lamp(here, from).imported.new_blocks, named) << drawing;
    }
}

}  // namespace
}  // namespace quv::commands
