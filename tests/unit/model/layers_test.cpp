/*
 * Checks how layers are sorted, matched by name, renamed, deleted, saved as states and counted as
 * used. Entities refer to a layer by its index, whereas viewports, filters and some settings hold
 * its name, so an edit of the layer list has to keep both kinds of reference right. Edits run
 * through an EditContext bound to a document and an UndoRecord; the last test also passes the
 * changes on to a Usage, whose answers must then match the document.
 */
#include <gtest/gtest.h>

#include <numeric>

#include "base/json.h"
#include "base/text.h"
#include "model/layers/layer_filters.h"
#include "model/layers/layer_names.h"
#include "model/layers/layer_states.h"
#include "model/layers/layer_use.h"
#include "model/upkeep/usage.h"

namespace quv {
namespace {

std::vector<Layer> layers_named(std::initializer_list<std::string> names) {
    std::vector<Layer> layers;
    for (const std::string& name : names) layers.emplace_back().name = name;
    return layers;
}
Entity on_layer(std::uint32_t layer, Geom geom = Line{{0, 0}, {1, 0}}) {
    Entity entity;
    entity.geom = std::move(geom);
    entity.layer = layer;
    return entity;
}

TEST(Layers, AreOrderedAsPeopleOrderNames) {
    struct Case {
        std::vector<Layer> layers;
        std::string sorted;
    };
    // Digits are compared as numbers, so Layer2 comes before Layer10. Capitals decide only between
    // names that are otherwise equal: layer1 stands before Layer2, but WALLS before walls.
    const Case cases[]{
        {layers_named({"Layer10", "Layer2", "layer1", "0"}), "0 layer1 Layer2 Layer10"},
        {layers_named({"WALLS", "walls", "Doors"}), "Doors WALLS walls"},
        {layers_named({"A1b", "A01", "A1", "A0", "A"}), "A0 A A01 A1 A1b"},
        {layers_named({"B", "A10", "10", "9"}), "9 10 A10 B"},
        {layers_named({"x1", "x" + std::string(25, '9'), "x" + std::string(24, '0') + "7"}),
         "x" + std::string(25, '9') + " x1 x" + std::string(24, '0') + "7"},
    };
    for (const Case& c : cases) {
        // Sorts row numbers, not layers: the sort reads the names through the rows and leaves the
        // list of layers as it is.
        const auto sorted = [&](bool descending) {
            std::vector<std::size_t> rows(c.layers.size());
            std::iota(rows.begin(), rows.end(), std::size_t{0});
            layer_names::sort(rows, c.layers, descending);
            std::vector<std::string> names;
            for (const std::size_t row : rows) names.push_back(c.layers[row].name);
            return names;
        };
        EXPECT_EQ(join(sorted(false), " "), c.sorted);
        // Only the first case has layer 0 at the end of its input. Sorted downwards, it must come
        // last.
        if (c.layers.back().name == "0") {
            EXPECT_EQ(sorted(true).back(), "0");
        }
    }
}

TEST(Layers, NamePatterns) {
    struct Case {
        std::string_view pattern, name;
        bool fits;
    };
    // The name contains no b, so the match must fail. A matcher that tried each way of sharing out
    // 5000 letters among the stars would practically never finish.
    const std::string many_stars = "*a*a*a*a*a*a*a*a*a*a*a*a*b", many_letters(5000, 'a');
    // A pattern without wildcards may fit anywhere in the name, as "wall" does in "A-Wall-2". With
    // a wildcard it must cover the whole name, so "*-wall" doesn't fit there. Capitals make no
    // difference, not even for Ä, and "?" stands for one character, not one byte: é takes two
    // bytes in UTF-8.
    const Case cases[]{
        {"", "A", true},
        {"wall", "A-Wall-2", true},
        {"*-WALL", "x-wall", true},
        {"*-wall", "A-Wall-2", false},
        {"?", "é", true},
        {"?", "ab", false},
        {"a*b*c", "aXbYc", true},
        {"a*b*c", "aXbYcZ", false},
        {"*", "", true},
        {"*ab", "aab", true},
        {"a*?", "a", false},
        {"Ä*", "äx", true},
        {many_stars, many_letters, false},
    };
    for (const Case& c : cases)
        EXPECT_EQ(layer_filters::name_fits(c.pattern, c.name), c.fits)
            << c.pattern << " " << c.name;
}

TEST(Layers, FiltersReadWhateverIsStored) {
    struct Case {
        std::string_view stored, written;
    };
    // The rest of a written filter when nothing usable is stored for these fields. The keys are in
    // alphabetical order, so "color" comes first and the cases need to spell out only the
    // beginning.
    constexpr std::string_view open =
        R"("frozen":null,"group":false,"layers":[],"lock":null,"lt":null,"name":"Filter","on":null,"pattern":"","plot":null}])";
    // Odd input gives defaults instead of an error. A value that is no list yields no filters, but
    // an entry that is no object still yields one. The colour 300 is read as 256, -3 as 7 and true
    // as ByLayer; the unknown key is dropped, and 2 for "on" counts as not set.
    const Case cases[]{
        {"7", "[]"},
        {"[7]", R"([{"color":null,)"},
        {R"([{"color":300}])", R"([{"color":256,)"},
        {R"([{"color":-3}])", R"([{"color":7,)"},
        {R"([{"color":true,"other":1,"on":2}])", R"([{"color":"ByLayer",)"},
    };
    for (const Case& c : cases) {
        Props settings;
        settings.set(layer_filters::key, json_parse(c.stored));
        const std::string written =
            json_text(layer_filters::to_json(layer_filters::read(settings)));
        EXPECT_EQ(written, std::string(c.written) + std::string(c.written == "[]" ? "" : open));
    }
}

/// Viewports, filters and LAYISO store the names of layers. If a layer is renamed, only the entries
/// for this layer must change.
TEST(Layers, ARenamedLayerStaysFrozenAndListed) {
    Document doc;
    doc.layers = layers_named({"0", "Walls", "Old", "OLD"});
    doc.layouts.resize(1);
    doc.layouts[0].viewports.resize(1);
    // Read again after both renames, so the edits must change this viewport's list in place.
    std::vector<std::string>& frozen = doc.layouts[0].viewports[0].frozen_layers;
    frozen = {"WALLS", "Old", "OLD"};
    doc.settings.set("layiso", json_parse(R"({"Walls":false,"0":true})"));
    doc.settings.set(layer_filters::key,
                     layer_filters::to_json({{.group = true, .layers = {"walls", "Gone"}}}));
    UndoRecord record;
    EditContext edit(doc, record);
    // No layer is spelled "WALLS", so this entry belongs to "Walls" and is renamed too. The new
    // name goes to the end: {WALLS, Old, OLD} becomes {Old, OLD, Bricks}.
    layer_names::rename(edit, 1, "Bricks");
    EXPECT_EQ(frozen, (std::vector<std::string>{"Old", "OLD", "Bricks"}));
    layer_names::rename(edit, 2, "New");  // the layer "OLD" must keep its entry
    EXPECT_EQ(frozen, (std::vector<std::string>{"OLD", "Bricks", "New"}));
    EXPECT_EQ(json_text(*doc.settings.find("layiso")), R"({"0":true,"Bricks":false})");
    // "Gone" names no layer of the document, yet the filter keeps it.
    EXPECT_EQ(layer_filters::read(doc.settings)[0].layers,
              (std::vector<std::string>{"Gone", "Bricks"}));
}

/// Returns the reasons why layers were not deleted.
std::string refusals(const std::vector<Result<std::string>>& told) {
    std::vector<std::string> reasons;
    for (const Result<std::string>& line : told) {
        if (!line) reasons.push_back(line.reason());
    }
    return join(reasons, "|");
}

TEST(Layers, OnlyWhatNobodyUsesIsDeleted) {
    Document doc;
    doc.layers = layers_named({"0", "DefPoints", "Free", "Used", "free"});
    doc.push_entity(on_layer(3));
    doc.layouts.resize(1);
    doc.layouts[0].viewports.resize(1);
    doc.layouts[0].viewports[0].frozen_layers = {"Free", "free", "used"};
    UndoRecord record;
    EditContext edit(doc, record);
    // The list holds 2 twice and 9, which is past the five layers. The duplicate is counted once
    // and the 9 isn't mentioned in the answer.
    const auto said = manage::delete_chosen_layers(edit, {2, 2, 3, 1, 0, 9});
    EXPECT_EQ(*said.at(0), "Deleted 1 layer.");
    EXPECT_EQ(refusals(said),
              "Not deleted: Used, DefPoints, 0. Layer 0, Defpoints, the current layer and layers "
              "with objects on them stay.|Used is used in model space.");
    // Deleting layer 2 moves "Used" from index 3 to 2, so the index in the entity must move with
    // it.
    EXPECT_EQ(doc.layers[doc.entity(0)->layer].name, "Used");
    EXPECT_EQ(doc.layouts[0].viewports[0].frozen_layers,
              (std::vector<std::string>{"free", "used"}));
    // Index 3 is now "free", which was 4 before the first deletion. Its entry had to survive until
    // here, because "Free" and "free" are two layers.
    manage::delete_chosen_layers(edit, {3});
    EXPECT_EQ(doc.layouts[0].viewports[0].frozen_layers, std::vector<std::string>{"used"});
}

TEST(Layers, OneLearnsWhatKeepsThem) {
    Document doc;
    doc.layers = layers_named({"0", "Off", "Plans", "Doors", "Both"});
    doc.layers[1].on = false;
    // Layer 4 is used in the model and on the layout, layer 2 on the layout and in the block. Only
    // one place is reported for each: the model goes before a layout, and a layout before a block.
    for (const std::uint32_t layer : {1, 1, 4}) doc.push_entity(on_layer(layer));
    doc.layouts.resize(1);
    doc.layouts[0].name = "Plan";
    doc.layouts[0].entities = EntityStore::of({on_layer(2), on_layer(4)});
    doc.blocks.put("Door", Shared(Block{.entities = {on_layer(3), on_layer(2)}}));
    UndoRecord record;
    EditContext edit(doc, record);
    auto said = manage::delete_chosen_layers(edit, {1, 2, 3, 4});
    // The first line sums up the whole request. Without it, there is one reason per layer.
    said.erase(said.begin());
    EXPECT_EQ(refusals(said),
              "Off is used by 2 objects that are hidden.|Plans is used on layout Plan.|Doors is "
              "used in block Door.|Both is used in model space.");
}

TEST(Layers, AStateBringsBackWhatItKnows) {
    Document doc;
    doc.layers = layers_named({"0", "Walls", "Doors"});
    doc.layers[1].frozen = true;
    doc.layers[1].lineweight = 50;
    const LayerState state{"Plan", layer_states::capture(doc.layers)};
    Props settings;
    settings.set(layer_states::key, layer_states::to_json({state}));
    const std::vector<LayerState> read = layer_states::read(settings);
    ASSERT_EQ(read.size(), 1U);
    doc.layers = layers_named({"0", "Walls", "doors"});
    // The state knows "Doors" as switched on, but this layer is now spelled "doors". States go by
    // the exact spelling, so it must stay off.
    doc.layers[2].on = false;
    UndoRecord record;
    EditContext edit(doc, record);
    layer_states::restore(edit, read[0]);
    EXPECT_TRUE(doc.layers[1].frozen);
    EXPECT_EQ(doc.layers[1].lineweight, 50);
    EXPECT_FALSE(doc.layers[2].on);
    // The state has Walls frozen, but the current layer must not be frozen, so the second restore
    // thaws it.
    doc.current_layer = 1;
    layer_states::restore(edit, read[0]);
    EXPECT_FALSE(doc.layers[1].frozen);
}

/// A layer counts as used by a block only if there is a reference to the block. After an edit, the
/// program only searches the changed pages of entities again.
TEST(Layers, UseFollowsEdits) {
    Document doc;
    doc.layers = layers_named({"0", "Inside", "Nowhere", "Sheet", "Drawn"});
    const auto block = [](std::vector<Entity> entities) {
        return Shared<Block>(Block{.entities = std::move(entities)});
    };
    // Outer and Inner insert each other, so following the references must stop at a block already
    // seen. Nothing inserts Spare, so its layer "Nowhere" must not show up.
    doc.blocks.put("Outer", block({on_layer(0, Insert{.name = "Inner"})}));
    doc.blocks.put("Inner", block({on_layer(1), on_layer(0, Insert{.name = "Outer"})}));
    doc.blocks.put("Spare", block({on_layer(2)}));
    doc.layouts.resize(1);
    // No layer has the index 99; such an entity must not count for anything.
    doc.layouts[0].entities = EntityStore::of({on_layer(3), on_layer(99)});
    Usage usage;
    const auto used = [&] {
        std::string all;
        const std::vector<bool> flags = usage.layers(doc);
        for (std::size_t i = 0; i < flags.size(); ++i) {
            if (flags[i]) all += doc.layers[i].name + " ";
        }
        return all;
    };
    const auto edit = [&](const std::function<void(EditContext&)>& change) {
        UndoRecord record;
        EditContext context(doc, record);
        change(context);
        // Usage learns of an edit only through these changes, so they must be passed on before it
        // is asked again.
        usage.follow(context.take_changes());
    };
    EXPECT_EQ(used(), "Sheet ");
    // One insert of Outer is enough to reach Inner as well: layer 0 comes from the inserts,
    // "Inside" from the first entity of Inner.
    edit([](EditContext& e) { e.add_entity(on_layer(0, Insert{.name = "Outer"})); });
    EXPECT_EQ(used(), "0 Inside Sheet ");
    edit([](EditContext& e) {
        // Without the insert, layers 0 and "Inside" are free again. The hidden entity still counts
        // as a use of "Drawn".
        e.erase_entity(0);
        Entity hidden = on_layer(4);
        hidden.hidden = Entity::Hidden;
        e.add_entity(hidden);
    });
    EXPECT_EQ(used(), "Sheet Drawn ");
    EXPECT_EQ(usage.hidden_objects(doc), 1U);
}

}  // namespace
}  // namespace quv
