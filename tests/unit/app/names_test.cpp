/*
 * Gives several things in a drawing the same name and then looks them up through commands, dialogs
 * and layer functions with the name typed differently. Named builds such a drawing, and each entry
 * of roads types the name in one way and reports whether the right thing was found. Further tests
 * cover names that differ only in letter case and the name reserved for the model's tab.
 */
#include <gtest/gtest.h>

#include "app/dialogs/dialogs.h"
#include "app/drawings/quick_select.h"
#include "app/layers/layer_edits.h"
#include "app/layers/layer_manager.h"
#include "model/layouts/layout.h"
#include "typing.h"

namespace quv {
namespace {

/// A drawing in which a layer, a block, a layout and a view have the same name. A reference to this
/// block lies on this layer.
struct Named : Typing {
    explicit Named(const std::string& name) {
        app.edit("Names", [&](EditContext& edit) {
            edit.layers_mut().emplace_back().name = name;
            edit.layouts_mut()[0].name = name;
            edit.put_block(name, Block{.entities = {edit.new_entity(Line{{}, {1, 0}})}});
            // The reference becomes object 0 on the new layer 2, and the line after it becomes
            // object 1 on another layer. The roads rely on these numbers, and on 2 being the next
            // free index.
            Entity reference = edit.new_entity(Insert{name, {}});
            reference.layer = 2;
            edit.add_entity(reference);
            edit.add_new_entity(Line{{5, 0}, {6, 0}});
        });
        type({"VIEW", "S", name});
    }
    // Must only be called while a command is running.
    const std::string& prompt() { return app.active->command.prompt().text; }
    std::size_t selected() { return app.space().selection.indices().size(); }
    std::size_t select_by(std::string_view property, const std::string& value) {
        QuickSelect filter;
        for (const quick_select::Property& row : quick_select::properties()) {
            if (row.name == property) filter.choose(row);
        }
        filter.value = value;
        quick_select::apply(app, filter);
        return selected();
    }
};

struct Road {
    std::string_view what;
    // Returns whether the typed name led to the thing that has this name in the drawing. It may
    // change the drawing.
    bool (*finds)(Named& drawing, const std::string& typed);
};

constexpr Road roads[]{
    {"LAYMCH",
     [](Named& d, const std::string& typed) {
         // The line starts on another layer, so it reaches layer 2 only if the typed name is
         // found.
         d.type({"LAYMCH", "ALL", "N", typed});
         return d.doc().entity(1)->layer == 2;
     }},
    {"-QSELECT by layer",
     [](Named& d, const std::string& typed) {
         d.type({"-QSELECT", "Layer", typed});
         return d.selected() == 1;
     }},
    {"-QSELECT by block",
     [](Named& d, const std::string& typed) {
         d.type({"-QSELECT", "Block", typed});
         return d.selected() == 1;
     }},
    {"QSELECT by layer",
     [](Named& d, const std::string& typed) { return d.select_by("Layer", typed) == 1; }},
    {"QSELECT by block",
     [](Named& d, const std::string& typed) { return d.select_by("Block", typed) == 1; }},
    {"the search for layers",
     [](Named& d, const std::string& typed) {
         layer_manager::open(d.app);
         d.app.layers->search = typed;
         return layer_manager::rows(d.app).size() == 1;
     }},
    {"a new name of a layer",
     [](Named& d, const std::string& typed) {
         // Layer 1 must be refused the name because layer 2 has it in another spelling. Layer 2
         // itself may take the new spelling, as it doesn't clash with its own name.
         return !layers::rename(d.app, 1, typed) && layers::rename(d.app, 2, typed);
     }},
    {"what a viewport hides",
     [](Named& d, const std::string& typed) {
         return layers_named(d.doc().layers, {typed}).contains(2);
     }},
    {"INSERT",
     [](Named& d, const std::string& typed) {
         d.type({"INSERT", typed, "9,9"});
         return d.shape<Insert>(2) != nullptr;
     }},
    {"MEASURE",
     [](Named& d, const std::string& typed) {
         d.type({"DIVIDE"});
         d.pick(1);
         d.type({"B", typed, "Y", "2"});
         return d.shape<Insert>(2) != nullptr;
     }},
    {"BLOCK",
     [](Named& d, const std::string& typed) {
         // The question about the existing block shows that the name was found.
         d.type({"BLOCK", typed});
         return d.prompt().find("already exists") != std::string::npos;
     }},
    {"VIEW",
     [](Named& d, const std::string& typed) {
         d.type({"VIEW", "D", typed});
         return !d.app.active;
     }},
    {"LAYOUT Set",
     [](Named& d, const std::string& typed) {
         d.type({"LAYOUT", "S", typed});
         return d.app.drawing().on_paper();
     }},
    {"LAYOUT Rename",
     [](Named& d, const std::string& typed) {
         // Here the name counts as found if the rename is refused, because the first layout
         // already has it.
         d.type({"LAYOUT", "R", "Layout2=" + typed});
         return d.doc().layouts[1].name == "Layout2";
     }},
};

TEST(Names, AreFoundInAnyLetterCase) {
    // The Greek name ends in a small sigma that is used only at the end of words. Its capital is
    // that of the ordinary sigma, so changing single letters to lower case would not make the two
    // spellings equal.
    const std::pair<std::string, std::string> names[]{
        {"TÜREN", "türen"},
        {"TÜREN", "tu\u0308ren"},  // "ü" as "u" and an accent, as in some file names
        {"Τοίχος", "ΤΟΊΧΟΣ"},
        {"двери", "Двери"}};
    for (const auto& [name, typed] : names) {
        for (const Road& road : roads) {
            // Each road gets a new drawing, because some of them rename, delete or add things.
            Named drawing(name);
            EXPECT_TRUE(road.finds(drawing, typed)) << road.what << ": " << typed;
        }
    }
}

/// After pasting, the names of two layers may differ only in upper and lower case. A name then
/// means the layer that is spelled exactly so.
TEST(Names, ThatAreSpelledSoComeFirst) {
    Named drawing("Türen");
    // Layer 3 now differs from layer 2 only in case. The line moves to it while the reference
    // stays on layer 2, so a selection by layer can tell them apart.
    drawing.app.edit("Another", [](EditContext& edit) {
        edit.layers_mut().emplace_back().name = "TÜREN";
        edit.change_entities({1}, [](Entity& entity) { entity.layer = 3; });
    });
    const std::vector<Layer>& layers = drawing.doc().layers;
    EXPECT_FALSE(layers_named(layers, {"TÜREN"}).contains(2));
    // No layer is spelled like this, so letter case is ignored and layer 2 is found.
    EXPECT_TRUE(layers_named(layers, {"türen"}).contains(2));
    EXPECT_EQ(drawing.select_by("Layer", "TÜREN"), 1u);

    drawing.type({"LAYOUT", "S", "Layout2"});
    // Reads the viewport anew at each call, so that it shows the latest edit.
    const auto hidden = [&] { return drawing.app.drawing().model.doc.layouts[1].viewports[0]; };
    layers::freeze_in_viewport(drawing.app, {2, 3}, true);
    // Thawing layer 2 must remove only its own spelling from the list. Ignoring letter case here
    // would thaw layer 3 as well.
    layers::freeze_in_viewport(drawing.app, {2}, false);
    EXPECT_EQ(hidden().frozen_layers, std::vector<std::string>{"TÜREN"});
    EXPECT_TRUE(layers::rename(drawing.app, 3, "Tore"));
    EXPECT_EQ(hidden().frozen_layers, std::vector<std::string>{"Tore"});
}

TEST(Names, OfTheModelsTabBelongToIt) {
    Typing t;
    t.type({"LAYOUT", "R", "Layout1=MODEL"});
    EXPECT_EQ(t.doc().layouts[0].name, "Layout1");
    // The command still waits for a rename after the refusal, so no new LAYOUT is typed. A layout
    // may change the letter case of its own name.
    t.type({"Layout1=layout1"});
    EXPECT_EQ(t.doc().layouts[0].name, "layout1");
}

}  // namespace
}  // namespace quv
