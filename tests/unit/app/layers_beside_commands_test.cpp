/*
 * Draws lines with L and changes layers before the command has ended, then checks that undo and
 * redo walk through both kinds of change in the order they were made. Beside sets up the drawing
 * in one of four places and turns its objects and layers into text, the edits table holds the
 * layer changes, and in_every_place pairs the two. The first test compares that text after each
 * undo and redo, and the second checks that a run of changes counts as one step.
 */
#include <gtest/gtest.h>

#include "app/drawings/block_editor.h"
#include "app/drawings/steps.h"
#include "app/layers/layer_edits.h"
#include "app/layers/layer_manager.h"
#include "app/sheets/sheets.h"
#include "app/sheets/viewport_editing.h"
#include "typing.h"

// Checks changes that the layer manager makes while a command is running.
namespace quv {
namespace {

struct Beside : Typing {
    explicit Beside(std::string_view place = "model") {
        app.edit("", [](EditContext& edit) {
            for (const char* name : {"Walls", "Doors"}) edit.layers_mut().push_back({.name = name});
            // Doors starts frozen so that the thawing edit has something to change. Walls is
            // referred to by name in the viewport and in the filter below, so a rename has
            // references that must follow.
            edit.layers_mut()[doors].frozen = true;
            edit.layouts_mut()[0].viewports[0].frozen_layers = {"Walls"};
            edit.put_block("Door", Block{.entities = {edit.new_entity(Line{{0, 0}, {1, 1}})}});
        });
        layer_manager::store(app, {{.name = "Some", .group = true, .layers = {"Walls"}}});
        const Drawing& on = app.drawing();
        if (place == "sheet" || place == "viewport")
            sheets::activate_layout(app, on.model.doc.layouts[0].number);
        if (place == "viewport") sheets::enter_active_viewport(app);
        if (place == "block") block_editor::open(app, "Door");
        // Forgets the steps of the set-up, so that the tests count and undo only their own. This
        // comes last to cover the opening of the place too.
        app.drawing().shown_steps() = {};
    }

    // These hold only while a new drawing starts with two layers, because the constructor appends
    // Walls and Doors.
    static constexpr std::size_t walls = 2, doors = 3;

    /// Returns all objects and layouts as text, to compare them.
    std::string objects() {
        std::string all;
        // Reads both documents, so a change shows up in whichever it lands. If they are the same
        // one, its text appears twice, which doesn't disturb a comparison.
        for (const Document* each : {&app.drawing().model.doc, &doc()}) {
            each->entities.for_each([&](EntityIndex index, const Entity& entity) {
                all += std::to_string(index) + " " + std::to_string(entity.layer) + " " +
                       record_text(entity.geom) + "\n";
            });
            for (const Layout& layout : each->layouts)
                all += layout.name + std::to_string(layout.entities.live_count()) + "\n";
        }
        return all;
    }
    /// Returns all layers as text, and also everything that refers to layers by name.
    std::string layers() {
        std::string all;
        for (const Document* each : {&app.drawing().model.doc, &doc()}) {
            for (const Layer& layer : each->layers) {
                all += layer.name;
                for (const layers::Toggle& toggle : layers::toggles)
                    all += toggle.is_set(layer) ? "+" : "-";
            }
            all += " current " + std::to_string(each->current_layer);
            for (const Layout& layout : each->layouts) {
                // Relies on every layout having at least one viewport.
                for (const std::string& name : layout.viewports[0].frozen_layers) all += " " + name;
            }
            for (const LayerFilter& filter : layer_filters::read(each->settings)) {
                for (const std::string& name : filter.layers) all += " " + name;
            }
            all += "\n";
        }
        return all;
    }
};

struct LayerEdit {
    const char* name;
    void (*make)(App&);
};
// The viewport edit must stay last, because in_every_place recognises it by its position. Each
// edit must also alter the text of objects() or layers(), since the first test rejects a state
// that it has seen before.
constexpr LayerEdit edits[]{
    {"off",
     [](App& app) { EXPECT_TRUE(layers::turn(app, Beside::walls, layers::toggles[layers::On])); }},
    {"thawed",
     [](App& app) {
         layers::set_for_all(app, {Beside::doors}, layers::toggles[layers::Freeze], false);
     }},
    {"current", [](App& app) { EXPECT_TRUE(layers::make_current(app, Beside::walls)); }},
    {"renamed", [](App& app) { EXPECT_TRUE(layers::rename(app, Beside::walls, "Bricks")); }},
    {"new", [](App& app) { layers::add(app, {.current = true}); }},
    {"new and frozen", [](App& app) { layers::add(app, {.frozen_in_viewports = true}); }},
    {"frozen in a viewport",
     [](App& app) { layers::freeze_in_viewport(app, {Beside::doors}, true); }},
};

template <class Check>
void in_every_place(const Check& check) {
    for (const char* place : {"model", "sheet", "viewport", "block"}) {
        for (const LayerEdit& edit : edits) {
            // The last edit needs a viewport, which only layouts have.
            const bool has_viewport = *place == 's' || *place == 'v';
            if (!has_viewport && edit.make == std::end(edits)[-1].make) continue;
            SCOPED_TRACE(std::string(edit.name) + " beside a " + place);
            check(place, edit);
        }
    }
}

TEST(LayersBesideACommand, AreUndoneInTheirTurn) {
    in_every_place([](std::string_view place, const LayerEdit& edit) {
        Beside t(place);
        std::vector<std::string> states;
        // If two states were equal, an undo that did nothing could still match the expected text.
        const auto note = [&] {
            states.push_back(t.objects() + t.layers());
            EXPECT_EQ(std::ranges::count(states, states.back()), 1);
        };
        note();
        t.type({"L", "0,0", "10,0"});
        note();
        edit.make(t.app);
        note();
        t.type({"20,0"});
        note();
        t.app.edit("", [](EditContext& own) { own.layers_mut()[Beside::walls].locked = true; });
        note();
        t.type({"20,10", ""});
        note();

        // Six states are noted, so this starts at 5. The letters lead it to 4, 5, 3, 5, 1, 4, 0
        // and back to 5, so it stays within the list.
        std::size_t done = states.size() - 1;
        for (const char way : std::string_view("URUURRUUUURRRUUUURRRRR")) {
            way == 'U' ? steps::undo(t.app) : steps::redo(t.app);
            done += way == 'U' ? -1 : 1;
            ASSERT_EQ(t.objects() + t.layers(), states[done]) << done;
        }
    });
}

TEST(LayersBesideACommand, AreOneStepWhileANumberIsDragged) {
    Beside t;
    t.type({"L", "0,0", "10,0"});
    // Sharing this run joins the eight changes, from 1 to 8, into one step. The line is the other
    // of the two steps expected below.
    const EditRun run;
    for (double percent = 1; percent < 9; ++percent) {
        layers::change(
            t.app, {Beside::walls},
            [=](Layer& layer) { layer.kept.set_number("transparency", percent); }, run);
    }
    t.type({""});
    EXPECT_EQ(t.app.drawing().steps.undo.size(), 2u);
    steps::undo(t.app);
    // One undo must remove the number altogether instead of going back to 7, and must keep the
    // line, which is the older step.
    EXPECT_FALSE(t.doc().layers[Beside::walls].kept.has("transparency"));
    EXPECT_TRUE(t.shape<Line>(0));
}

}  // namespace
}  // namespace quv
