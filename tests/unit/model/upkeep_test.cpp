/*
 * Builds small drawings with known clutter or damage and checks what purging, auditing and
 * repairing make of them. The content is put directly into the document, so that only the work of
 * the tested function, run through Edited::edit, lands in the undo step. The layer test then takes
 * that step back to see that the renumbering is undone too.
 */
#include <gtest/gtest.h>

#include "model/layers/layer_use.h"
#include "model/upkeep/audit.h"
#include "model/upkeep/purge.h"

namespace quv::manage {
namespace {

// The layer number is not checked, which lets the audit test place an entity on a layer that
// doesn't exist.
Entity on_layer(std::uint32_t layer, Geom geom = Line{{0, 0}, {1, 0}}) {
    Entity entity;
    entity.geom = std::move(geom);
    entity.layer = layer;
    return entity;
}
Entity reference(std::string_view block) { return on_layer(0, Insert{.name = block}); }

/// A drawing and an undo step that contains all edits made with `edit`.
struct Edited {
    Document doc;
    UndoRecord step;

    // Bypasses the undo step, so undo() leaves these blocks in the drawing.
    void put_block(std::string_view name, std::vector<Entity> entities) {
        doc.blocks.put(name, Shared<Block>(Block{.entities = std::move(entities)}));
    }
    template <class Change>
    auto edit(const Change& change) {
        EditContext context(doc, step);
        auto result = change(context);
        context.take_changes();
        return result;
    }
    // The step must be closed before it is restored.
    void undo() {
        step.close(doc);
        restore(doc, step, Half::Before);
    }
};

TEST(Purge, TakesBlocksThatOnlyRemovedOnesShow) {
    Edited drawing;
    // The drawing shows "Used", which shows "Inside". Nothing shows "Unused", and "Deeper" is only
    // shown from there, so both go. "*A1" stays although nothing refers to it, and it keeps
    // "InArray".
    drawing.put_block("Used", {reference("Inside")});
    drawing.put_block("Inside", {on_layer(0)});
    drawing.put_block("Unused", {reference("Deeper"), reference("Inside")});
    drawing.put_block("Deeper", {on_layer(0)});
    drawing.put_block("*A1", {reference("InArray")});
    drawing.put_block("InArray", {on_layer(0)});
    drawing.doc.push_entity(reference("Used"));
    EXPECT_EQ(drawing.edit(purge_blocks), 2u);
    EXPECT_FALSE(drawing.doc.blocks.find("Unused") || drawing.doc.blocks.find("Deeper"));
    EXPECT_EQ(drawing.doc.blocks.size(), 4u);
}

TEST(DeleteLayers, RenumbersWhatLiesBehindThem) {
    Edited drawing;
    Document& doc = drawing.doc;  // has the layers "0" and "Defpoints"
    // The new layers get the numbers 2 to 5. When A goes, B moves from 3 to 2, C from 4 to 3 and D
    // from 5 to 4, and all references must follow.
    for (const char* name : {"A", "B", "C", "D"}) doc.layers.emplace_back().name = name;
    doc.current_layer = 5;
    const EntityIndex on_c = doc.push_entity(on_layer(4));
    drawing.put_block("Door", {on_layer(3)});
    // Viewports refer to layers by name, here in lower case. The name of the deleted layer must
    // leave the list.
    doc.layouts.emplace_back().viewports.emplace_back().frozen_layers = {"a", "c"};

    // B is used inside a block, C by an entity, and D is the current layer.
    EXPECT_EQ(drawing.edit(purge_layers), 1u) << "nothing lies on A";
    EXPECT_EQ(doc.layer_of(*doc.entity(on_c)).name, "C");
    EXPECT_EQ(doc.layers[doc.current_layer].name, "D");
    EXPECT_EQ(doc.layer_of(doc.blocks.find("Door")->entities[0]).name, "B");
    EXPECT_EQ(doc.layouts[0].viewports[0].frozen_layers, std::vector<std::string>{"c"});
    drawing.undo();
    EXPECT_EQ(doc.layers.size(), 6u);
    EXPECT_EQ(doc.entity(on_c)->layer, 4u);
    EXPECT_EQ(doc.blocks.find("Door")->entities[0].layer, 3u);
}

TEST(Audit, RepairsTheModelAndReportsTheRest) {
    Edited drawing;
    Document& doc = drawing.doc;
    const EntityIndex sound = doc.push_entity(on_layer(0));
    // Bad in two ways: there is no layer 9, and the radius is negative.
    const EntityIndex stray = doc.push_entity(on_layer(9, Circle{{0, 0}, -1}));
    doc.push_entity(on_layer(0, Text{.s = "  "}));
    Entity cell = on_layer(0, Text{});  // an empty cell of a title block
    cell.props.set_text("field", "scale");
    doc.push_entity(cell);
    Entity twin = *doc.entity(sound);
    const EntityIndex second = doc.push_entity(twin);
    // Writes the copy into the slot unchanged, so that two entities share one id.
    doc.put_slot(second, twin);
    // A line whose ends coincide. Faults inside blocks are reported as text in `elsewhere`.
    drawing.put_block("Door", {on_layer(0, Line{})});
    doc.current_layer = 7;

    const Audit found = audit(doc);
    EXPECT_EQ(found.errors(), 5u);
    ASSERT_EQ(found.elsewhere.size(), 1u);
    EXPECT_EQ(found.elsewhere[0], "Block Door, object 0 is a line of zero length.");
    const Repair done = drawing.edit([&](EditContext& edit) { return repair(edit, found); });
    EXPECT_EQ(done.fixed, 3u);
    EXPECT_EQ(done.removed, 1u);
    EXPECT_NE(doc.entity(second)->id, doc.entity(sound)->id);
    const Audit again = audit(doc);
    ASSERT_EQ(again.findings.size(), 1u) << "what lay on no layer was also bad in itself";
    EXPECT_EQ(again.findings[0].index, stray);
}

}  // namespace
}  // namespace quv::manage
