/*
 * Checks that a search and a change over the whole document reach entities in the model, on
 * layouts and in blocks, and that undo brings back the old state. The document is turned into one
 * line of text with the layer numbers per place, so a single comparison covers all places.
 */
#include "model/every_entity.h"

#include <gtest/gtest.h>

#include "base/text.h"

namespace quv {
namespace {

Entity line_on(std::uint32_t layer) {
    Entity entity;
    entity.geom = Line{{0, 0}, {1, 0}};
    entity.layer = layer;
    return entity;
}
Shared<Block> block_on(std::uint32_t layer) {
    Block block;
    block.entities = {line_on(0), line_on(layer)};
    return Shared<Block>(std::move(block));
}

/// Returns the layer numbers of all entities as text. For example, "model 0 2, Plan 2" means two
/// entities in the model and one on the layout "Plan".
std::string layers_of(const Document& document) {
    using Found = std::vector<std::string>;
    // The name goes in together with the first entity, so it stands once at the head of the list.
    // The layout "Detail", which has no entities, must not appear in the text at all.
    const auto look = [](const Entity& entity, const EntitySpan& span, Found& found) {
        if (found.empty()) found.emplace_back(span.name.empty() ? "model" : span.name);
        found.push_back(std::to_string(entity.layer));
    };
    std::vector<std::string> spans;
    for (const Found& found : look_through<Found>(document, look))
        spans.push_back(join(found, " "));
    return join(spans, ", ");
}

TEST(EveryEntity, IsFoundAndChangedWhereverItStands) {
    Document doc;
    for (std::uint32_t layer = 0; layer < 3; ++layer) doc.push_entity(line_on(layer));
    // Leaves an empty slot between the entities on layers 0 and 2, which the search must skip.
    doc.put_slot(1, std::nullopt);
    doc.layouts.resize(2);
    doc.layouts[0].name = "Plan";
    doc.layouts[0].entities.append(line_on(2));
    doc.layouts[1].name = "Detail";
    doc.blocks.put("Door", block_on(2));
    doc.blocks.put("Window", block_on(1));
    const Document before = doc;
    ASSERT_EQ(layers_of(doc), "model 0 2, Plan 2, Door 0 2, Window 0 1");

    UndoRecord record;
    EditContext edit(doc, record);
    change_everywhere(
        edit, [](const Entity& entity) { return entity.layer == 2; },
        [](Entity& entity) { entity.layer = 1; });
    EXPECT_EQ(layers_of(doc), "model 0 1, Plan 1, Door 0 1, Window 0 1");
    // Window has nothing on layer 2, so it must still share its block with the copy made before
    // the edit.
    EXPECT_TRUE(doc.blocks.shared("Window")->same(*before.blocks.shared("Window")));

    record.close(doc);
    restore(doc, record, Half::Before);
    EXPECT_EQ(layers_of(doc), layers_of(before));
}

}  // namespace
}  // namespace quv
