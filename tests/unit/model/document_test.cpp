/*
 * Checks the document together with the parts that work on it: layers and visibility, groups, the
 * map of blocks, and the selection. The helpers make minimal entities, either a line on a layer or
 * a reference to a block. Many tests then refer to entities by index, which is the order in which
 * they were pushed. Several cases use an index, layer or block name that doesn't exist, to fix
 * what happens then.
 */
#include "model/document.h"

#include <gtest/gtest.h>

#include "base/json.h"
#include "model/blocks/blocks.h"
#include "model/groups.h"
#include "model/selection.h"

namespace quv {
namespace {

// Group 0 means that the entity is in no group.
Entity on_layer(std::uint32_t layer, std::uint32_t group = 0) {
    Entity entity;
    entity.geom = Line{{0, 0}, {1, 0}};
    entity.layer = layer;
    entity.group = group;
    return entity;
}
Entity reference_to(std::string_view name) {
    Entity entity;
    entity.geom = Insert{.name = name};
    return entity;
}
// Makes a block that contains nothing but references. The names needn't exist in any map, which
// the tests use for dangling references.
Shared<Block> block_of(std::initializer_list<std::string_view> names) {
    Block block;
    for (const std::string_view name : names) block.entities.push_back(reference_to(name));
    return Shared<Block>(std::move(block));
}
using Indices = std::vector<EntityIndex>;

TEST(Document, StartsWithTwoLayersAndNineSettings) {
    const Document first;
    ASSERT_EQ(first.layers.size(), 2U);
    EXPECT_FALSE(first.layers[1].plot);
    EXPECT_EQ(first.settings.size(), 9U);
    EXPECT_TRUE(first.settings.find("prec")->is_number_float());
}

TEST(Document, Visibility) {
    Document doc;
    doc.layers.resize(3);
    doc.layers[1].frozen = true;
    doc.layers[2].name = "WALLS";
    // Names match without regard to case, and a name without a layer is ignored.
    doc.hidden_layers = layers_named(doc.layers, {"Walls", "nowhere"});
    EXPECT_TRUE(doc.is_visible(on_layer(0)));
    EXPECT_FALSE(doc.is_visible(on_layer(1)));
    EXPECT_FALSE(doc.is_visible(on_layer(2)));

    Entity entity = on_layer(0);
    // A number 1 doesn't hide the entity. The property must be a true flag.
    entity.props.set_number("dxfInvisible", 1);
    EXPECT_TRUE(doc.is_visible(entity));
    entity.props.set_flag("dxfInvisible", true);
    EXPECT_FALSE(doc.is_visible(entity));

    // There is no layer with the index 40. Then `is_visible` uses the first layer. `entity_shows`
    // has a parameter that makes such an entity visible.
    doc.layers[0].on = false;
    EXPECT_FALSE(doc.is_visible(on_layer(40)));
    EXPECT_TRUE(entity_shows(on_layer(40), doc.layers, {}, false, true));
    doc.layers[0].on = true;
    // The layer is on again, so it is `plot` alone that hides the entity here, when the fourth
    // argument is true.
    doc.layers[0].plot = false;
    EXPECT_FALSE(entity_shows(on_layer(0), doc.layers, {}, true, true));
}

TEST(Document, GroupsOnLockedLayers) {
    Document doc;
    doc.layers[1].locked = true;
    for (const auto& [layer, group] :
         {std::pair{0U, 5U}, {0U, 6U}, {0U, 0U}, {1U, 5U}, {40U, 6U}}) {
        doc.push_entity(on_layer(layer, group));
    }
    // Group 5 is left out because its other member, entity 3, is on the locked layer, even though
    // that entity isn't in the list. Entity 2 has no group, and index 99 has no entity. Layer 40
    // doesn't exist and doesn't count as locked, so group 6 stays.
    EXPECT_EQ(doc.group_ids_of({0, 1, 2, 99}), std::set<std::uint32_t>{6});
    // The order and the duplicates of the input are kept.
    EXPECT_EQ(doc.unlocked_only({4, 3, 99, 0, 0}), (Indices{4, 0, 0}));
}

TEST(Document, GivesNewGroupsNumbersThatNoOtherHasOrHad) {
    Document doc;
    for (const std::uint32_t group : {5U, 6U}) doc.push_entity(on_layer(0, group));
    // A name alone reserves its number. The highest number known is therefore 8, not 6, and the
    // next group gets 9.
    doc.settings.set("groupNames", {{"8", "of a group on another sheet"}});
    UndoRecord step;
    EditContext edit(doc, step);
    using Groups = std::vector<std::uint32_t>;
    EXPECT_EQ(new_groups(edit, 2), (Groups{9, 10}));
    EXPECT_EQ(new_groups(edit, 1), Groups{11});
    EXPECT_TRUE(step.empty()) << "UNDO would free them";
    // Now the highest possible number is taken and the counter can't go further. The search has to
    // fall back to free numbers from 1 on.
    doc.push_entity(on_layer(0, ~0U));
    doc.settings.set("nextGroup", ~0U);
    EXPECT_EQ(new_groups(edit, 2), (Groups{1, 2})) << "gaps are left";
}

TEST(Document, ReportsTheFirstFindingsOfAnAudit) {
    Document doc;
    doc.push_entity(on_layer(0));
    const std::vector<Document::AuditFinding> findings{
        {0, "is empty text"}, {9, "is lost"}, {0, "is left out"}};
    // The text names the id, not the index: index 0 has the id 1. Index 9 has no entity, so its id
    // is reported as 0. The limit of 2 cuts off the third finding.
    EXPECT_EQ(doc.audit_report_lines(findings, 2),
              (std::vector<std::string>{"  Object 1 is empty text.", "  Object 0 is lost."}));
    EXPECT_EQ(doc.audit_report_lines(findings, 20).size(), 3U);
}

TEST(Document, IdsNeverWrap) {
    Document doc;
    Entity entity = on_layer(0);
    // One more than this id would be 0, so `next_id` has to stay at the maximum.
    entity.id = ~std::uint64_t{0};
    doc.push_entity(entity);
    EXPECT_EQ(doc.next_id, ~std::uint64_t{0});
}

TEST(Document, CurrentPropertiesKeepWhatIsNotSet) {
    Document doc;
    // The stored color 300 is out of range. It stays in the JSON but is read as 256, the ACI
    // number for BYLAYER. The unknown "note" must survive as well.
    doc.kept.set("cur", json_parse(R"({"color": 300, "lt": "dashed", "note": 1})"));
    // Only the line weight is set. It is 25 in the struct and 0.25 in the JSON.
    doc.set_current_props({.lw = std::int16_t{25}});
    EXPECT_EQ(json_text(*doc.kept.find("cur")),
              R"({"color":300,"lt":"dashed","lw":0.25,"note":1})");
    EXPECT_EQ(doc.current_props().color, Color::aci(256));
    EXPECT_EQ(doc.current_props().lt, 3);
    EXPECT_EQ(doc.current_props().lw, 25);
}

TEST(BlockMap, KeepsTheOrderOfNames) {
    BlockMap blocks;
    for (const std::string_view name : {"B", "A", "C"}) blocks.put(name, block_of({}));
    const BlockMap copy = blocks;
    // A block that is erased and put again goes to the end, while B is replaced in its place. This
    // gives B, C, A.
    blocks.erase("A");
    blocks.put("B", block_of({"C"}));
    blocks.put("A", block_of({}));
    std::string names;
    for (const BlockMap::Entry& entry : blocks) names += entry.name;
    EXPECT_EQ(names, "BCA");
    EXPECT_EQ(blocks.find("B")->entities.size(), 1U);
    EXPECT_EQ(blocks.shared("C"), &blocks.entries()[1].block);
    // The copy was made before the changes and must not see them, although blocks are held through
    // `Shared`.
    EXPECT_EQ(copy.size(), 3U);
    EXPECT_TRUE(copy.find("B")->entities.empty());
}

TEST(BlockMap, SelfReferencesAreDropped) {
    Document doc;
    doc.blocks.put("Alone", block_of({"Alone", "Leaf", "Gone"}));
    doc.blocks.put("A", block_of({"B", "Leaf"}));
    doc.blocks.put("B", block_of({"C"}));
    doc.blocks.put("C", block_of({"A"}));
    doc.blocks.put("Leaf", block_of({}));
    doc.blocks.put("User", block_of({"A", "B"}));
    EXPECT_TRUE(block_reaches(doc.blocks, "User", "C"));
    // A, B and C form a ring. Dropping A's reference to B opens it, so B and C lose nothing and
    // only A is reported. "Alone" loses the reference to itself but keeps the one to the missing
    // block "Gone".
    EXPECT_EQ(doc.remove_self_references(), (std::vector<std::string>{"Alone", "A"}));
    EXPECT_EQ(doc.blocks.find("Alone")->entities.size(), 2U);
    EXPECT_EQ(doc.blocks.find("A")->entities.size(), 1U);
    EXPECT_EQ(doc.blocks.find("C")->entities.size(), 1U);
    EXPECT_EQ(doc.blocks.find("User")->entities.size(), 2U);
    EXPECT_TRUE(doc.remove_self_references().empty());
    EXPECT_FALSE(block_reaches(doc.blocks, "A", "B"));
}

TEST(BlockMap, IsListedFromInside) {
    BlockMap map;
    map.put("House", block_of({"Room", "Door"}));
    map.put("Room", block_of({"Door", "Gone"}));
    map.put("Door", block_of({}));
    map.put("Loop", block_of({"Loop"}));
    std::vector<std::string> names;
    for (const BlockMap::Entry* entry : blocks::innermost_first(map)) names.push_back(entry->name);
    // A block comes after the blocks that it uses. "Loop" contains itself, so it has no valid
    // place and is left out.
    EXPECT_EQ(names, (std::vector<std::string>{"Door", "Room", "House"}));
}

TEST(BlockMap, CopiesForAnotherDrawing) {
    Block block;
    for (const std::uint32_t layer : {0U, 3U, 9U}) block.entities.push_back(on_layer(layer));
    block.entities.push_back(reference_to("Door"));
    block.entities.push_back(reference_to("Window"));
    // The vector maps old layer indices to new ones: 0 becomes 7, and 3 becomes 8. Layer 9 is
    // beyond its end and gets the fallback 2. A block name that isn't in the last map stays the
    // same.
    const Block copy =
        copy_remapped(block, std::vector<std::uint32_t>{7, 7, 7, 8, 7}, 2, {{"Door", "Door_1"}});
    EXPECT_EQ(copy.entities[0].layer, 7U);
    EXPECT_EQ(copy.entities[1].layer, 8U);
    EXPECT_EQ(copy.entities[2].layer, 2U);
    EXPECT_EQ(copy.entities[3].as<Insert>()->name, std::string_view("Door_1"));
    EXPECT_EQ(copy.entities[4].as<Insert>()->name, std::string_view("Window"));
}

TEST(Selection, PicksFollowShiftAndAddMode) {
    struct Case {
        Selection::PickMode mode;
        Indices picked, expected;
        bool changes;
    };
    // Each case starts from {5, 2}. Without shift, picks are appended in add mode and otherwise
    // replace the selection. With shift, picks are toggled, but in add mode they are only removed.
    const std::vector<Case> cases{
        {{.shift = false, .add = true}, {2, 7}, {5, 2, 7}, true},
        {{.shift = false, .add = true}, {5}, {5, 2}, false},
        {{.shift = false, .add = false}, {7, 2}, {7, 2}, true},
        {{.shift = true, .add = false}, {2, 7}, {5, 7}, true},
        {{.shift = true, .add = true}, {2, 7}, {5}, true},
        {{.shift = true, .add = true}, {7}, {5, 2}, false},
    };
    for (const Case& c : cases) {
        Selection selection;
        selection.set({5, 2});
        const std::uint64_t version = selection.version();
        selection.pick(c.picked, c.mode);
        EXPECT_EQ(selection.indices(), c.expected);
        // The version must stay the same if a pick has no effect, such as removing 7 when it isn't
        // selected.
        EXPECT_EQ(selection.version() != version, c.changes);
        for (EntityIndex i = 0; i < 10; ++i) {
            const bool listed = std::count(c.expected.begin(), c.expected.end(), i) > 0;
            EXPECT_EQ(selection.contains(i), listed);
        }
    }
}

TEST(Selection, GrowsToVisibleGroupMembers) {
    Document doc;
    doc.layers[1].on = false;
    for (const std::uint32_t layer : {0U, 0U, 1U, 0U}) doc.push_entity(on_layer(layer, 4));
    Entity circle = on_layer(0, 4);
    circle.geom = Circle{{0, 0}, 1};
    doc.push_entity(circle);
    // A set bit excludes that kind from the growth. It doesn't remove a circle that was picked
    // itself.
    const KindFilter no_circles = 1U << kind_info(GeomKind::Circle).filter_bit;
    // Entity 2 is in the group too, but its layer is off.
    EXPECT_EQ(with_groups(doc, {3}, no_circles), (Indices{3, 0, 1}));
    EXPECT_EQ(with_groups(doc, {4}, no_circles), (Indices{4, 0, 1, 3}));
    // A text doesn't switch the growth off, whatever it says. Only the false flag below does.
    doc.settings.set_text("pickGroups", "no");
    EXPECT_EQ(with_groups(doc, {3}, 0).size(), 4U);
    doc.settings.set_flag("pickGroups", false);
    EXPECT_EQ(with_groups(doc, {3}, 0), Indices{3});
}

}  // namespace
}  // namespace quv
