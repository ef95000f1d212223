/*
 * Runs a table of commands on a small plan whose first text has been put into one of several
 * states, such as off, frozen or locked. Each state brings the sentence that the log should show,
 * and said_with() adapts it to the kind of command. An empty sentence means that the text, or its
 * copy on the clipboard, must have changed. Two more tests cover edits that put objects on hidden
 * layers, and what LIST says after a selection by window.
 */
#include <gtest/gtest.h>

#include "app/layers/layer_edits.h"
#include "app/pointer/pointer.h"
#include "model/settings.h"
#include "typing.h"

// Checks that commands never change hidden objects. If a command works on all objects, it must tell
// how many it has left out.
namespace quv {
namespace {

// Plan appends its layer to the two that a new document already has, so it gets the number 2.
constexpr std::uint32_t notes = 2;
// The sentences are in the singular because exactly one object of the plan is affected.
constexpr std::string_view hidden = "1 hidden object was skipped.",
                           locked = "1 object on locked layers was not changed.",
                           out_of_scale =
                               "1 object hidden by the annotation scale was not changed.";

void change_layer(App& app, const std::function<void(Layer&)>& change) {
    app.edit("", [&](EditContext& edit) { change(edit.layers_mut()[notes]); });
}
void change_text(App& app, const std::function<void(Entity&)>& change) {
    // Object 0 is the text on the layer "Notes", since Plan adds it first.
    app.edit("", [&](EditContext& edit) { edit.change_entities({0}, change); });
}

struct State {
    const char* name;
    void (*put)(App&);
    std::string_view said;  // the message about a skipped object; empty if it is changed
};
constexpr State states[]{
    {"shown", [](App&) {}, {}},
    {"off", [](App& app) { change_layer(app, [](Layer& layer) { layer.on = false; }); }, hidden},
    {"frozen", [](App& app) { change_layer(app, [](Layer& layer) { layer.frozen = true; }); },
     hidden},
    {"frozen in the viewport",
     [](App& app) {
         // This list is set directly in the document, while the other states go through an edit.
         Document& doc = app.space().doc;
         doc.hidden_layers = layers_named(doc.layers, {"Notes"});
     },
     hidden},
    {"hidden by itself",
     [](App& app) { change_text(app, [](Entity& text) { text.hidden = Entity::Hidden; }); },
     hidden},
    {"invisible in a DXF file",
     [](App& app) {
         change_text(app, [](Entity& text) { text.props.set_flag("dxfInvisible", true); });
     },
     hidden},
    {"locked", [](App& app) { change_layer(app, [](Layer& layer) { layer.locked = true; }); },
     locked},
    {"not printed",
     [](App& app) { change_layer(app, [](Layer& layer) { layer.plot = false; }); },
     {}},
    {"of another scale",
     [](App& app) {
         // The text gets only the scale 0.02, and annoAll is then turned off, so the text is left
         // out because of its scale and not because of its layer.
         change_text(app, [](Entity& text) { text.set_anno_scales(std::vector{0.02}); });
         app.edit("", [](EditContext& edit) { setting::set(edit, "annoAll", false); });
     },
     out_of_scale},
};

struct Case {
    const char* name;
    std::vector<std::string_view> lines;
    // Tells apart how commands treat an object that is locked or of another scale. In the other
    // states, the kind makes no difference.
    enum class Does : std::uint8_t {
        Changes,
        FindsByPlace,
        MakesVanish,
        Reads
    } does = Does::Changes;

    // A locked object can still be copied to the clipboard, so COPYCLIP says nothing about it. For
    // a text of another scale, ERASE and CUTCLIP give the sentence about the scale, STRETCH gives
    // the one about hidden objects because it looks for objects in a window, and MOVE changes the
    // text without a word.
    std::string_view said_with(const State& state) const {
        if (state.said == locked && does == Does::Reads) return {};
        if (state.said != out_of_scale || does == Does::MakesVanish) return state.said;
        return does == Does::FindsByPlace ? hidden : std::string_view();
    }
};
// The lines are typed one after another, and an empty line ends a command that would go on asking,
// such as COPY.
const Case commands[]{
    {"MOVE", {"M", "ALL", "0,0", "0,10"}},
    {"COPY", {"CO", "ALL", "0,0", "0,10", ""}},
    {"ROTATE", {"RO", "ALL", "0,0", "90"}},
    {"SCALE", {"SC", "ALL", "0,0", "2"}},
    {"MIRROR", {"MI", "ALL", "0,0", "0,1", "Yes"}},
    {"ALIGN", {"AL", "ALL", "0,0", "0,10", ""}},
    {"STRETCH", {"S", "-90,-90", "90,90", "0,0", "0,10"}, Case::Does::FindsByPlace},
    {"FIND", {"FIND", "Hall", "Room"}},
    {"LAYMCH", {"LAYMCH", "ALL", "Name", "0"}},
    {"DRAWORDER", {"DR", "ALL", "Front"}},
    {"ERASE", {"E", "ALL"}, Case::Does::MakesVanish},
    {"CUTCLIP", {"CUTCLIP", "ALL"}, Case::Does::MakesVanish},
    {"COPYCLIP", {"COPYCLIP", "ALL"}, Case::Does::Reads},
};

struct Plan : Typing {
    Plan() {
        app.edit("", [](EditContext& edit) {
            edit.layers_mut().push_back({.name = "Notes"});
            Entity text = edit.new_entity(Text{.p = {5, 5}, .h = 2, .s = "Hall"});
            text.layer = notes;
            edit.add_entity(text);
            edit.add_new_entity(Line{{0, 0}, {20, 0}});
            // This second text stays on layer 0 and visible, so FIND and the other commands have
            // something to work on even when the first text is left out. Its height at y = 20
            // matters for the test with windows.
            edit.add_new_entity(Text{.p = {5, 20}, .h = 2, .s = "Hall"});
        });
    }
    /// Returns all objects on the layer "Notes" as text, including those on the clipboard.
    std::string note() {
        std::string all;
        const auto add = [&](const Entity& entity) {
            // A text that LAYMCH moves to another layer drops out of the result, which counts as a
            // change.
            if (entity.layer != notes) return;
            // The drawing order is part of the record because DRAWORDER changes nothing else.
            all += record_text(entity.geom) + std::to_string(entity.dorder) + "\n";
        };
        doc().entities.for_each([&](EntityIndex, const Entity& entity) { add(entity); });
        // Separates the drawing from the clipboard. Without this line, a text that was cut could
        // give the same result as one left in place.
        all += "on the clipboard\n";
        if (!app.memory.clipboard.empty())
            std::ranges::for_each(app.memory.clipboard.objects(), add);
        return all;
    }
    /// Returns the messages about objects that a command has skipped.
    std::vector<std::string> told() {
        std::vector<std::string> lines;
        for (const LogLine& line : app.log) {
            const auto is_about = [&](std::string_view words) {
                return line.text.find(words) != std::string::npos;
            };
            // Each of the sentences above contains one of these two words, so other messages of
            // the commands do not disturb the comparison.
            if (is_about("hidden") || is_about("locked")) lines.push_back(line.text);
        }
        return lines;
    }
};

TEST(HiddenObjects, AreLeftOutWithASentence) {
    for (const State& state : states) {
        for (const Case& command : commands) {
            SCOPED_TRACE(std::string(command.name) + " with an object that is " + state.name);
            Plan t;
            state.put(t.app);
            // Taken after the state is set, since some states change the text itself. The log is
            // cleared for the same reason: only the command's own messages count.
            const std::string before = t.note();
            t.app.log.clear();
            for (const std::string_view line : command.lines) t.type({line});
            // The command must have ended, or its changes might not be complete yet.
            EXPECT_FALSE(t.app.active);

            const std::string_view said = command.said_with(state);
            // The text stays the same exactly when a message is expected. A silent skip fails
            // here, and so does a change with a message.
            EXPECT_EQ(t.note() == before, !said.empty());
            EXPECT_EQ(t.told(),
                      said.empty() ? std::vector<std::string>() : std::vector{std::string(said)});
        }
    }
}

/// An edit draws objects on a hidden layer, or moves objects there. The message must name this
/// layer.
TEST(HiddenLayers, AreNamedWhenAllLiesThere) {
    constexpr std::uint32_t shown = 0, off = 3, frozen = 4;
    const std::string is_off = "Layer Off is off, so the objects on it are hidden.",
                      is_frozen = "Layer Frozen is frozen, so the objects on it are hidden.";
    // Two objects on one hidden layer give one sentence. If they lie on two hidden layers, the
    // layer of the first object is named. As soon as one object is visible, nothing is said.
    const struct {
        std::vector<std::uint32_t> layers;
        std::vector<std::string> told;
    } cases[] = {
        {{off, off}, {is_off}}, {{frozen, off}, {is_frozen}}, {{off, shown}, {}}, {{shown}, {}}};
    for (const auto& c : cases) {
        Plan t;
        t.app.edit("", [](EditContext& edit) {
            edit.layers_mut().push_back({.name = "Off", .on = false});
            edit.layers_mut().push_back({.name = "Frozen", .frozen = true});
        });
        // The circles get the numbers from here on, and the moves below find them by these
        // numbers.
        const std::size_t first = t.doc().entities.size();
        t.app.edit("Draw", [&](EditContext& edit) {
            for (const std::uint32_t layer : c.layers) {
                Entity entity = edit.new_entity(Circle{{}, 1});
                entity.layer = layer;
                edit.add_entity(entity);
            }
        });
        EXPECT_EQ(t.told(), c.told);

        const auto move = [&](EditContext& edit, const std::vector<std::uint32_t>& layers) {
            for (std::size_t i = 0; i < layers.size(); ++i)
                edit.change_entities({static_cast<EntityIndex>(first + i)},
                                     [&](Entity& entity) { entity.layer = layers[i]; });
        };
        // Brings the circles to the visible layer "Notes" first, so that the next edit really
        // moves them to the layers of the case. The parentheses make a list with one entry for
        // each circle.
        t.app.edit("", [&](EditContext& edit) { move(edit, std::vector(c.layers.size(), notes)); });
        t.app.log.clear();
        t.app.edit("Move", [&](EditContext& edit) { move(edit, c.layers); });
        EXPECT_EQ(t.told(), c.told);

        t.app.log.clear();
        // Empties the layer "Notes" before it is erased. Circles on hidden layers are skipped and
        // stay, and the message about them is cleared from the log.
        t.type({"E", "ALL"});
        t.app.log.clear();
        // Layer Off goes from 3 to 2 and Frozen from 4 to 3. The circles get new layer numbers
        // without being moved, so no message may appear.
        layers::erase(t.app, {notes});  // changes the numbers of all layers after it
        // Of the five layers, two from the new document and three added here, only "Notes" is
        // gone.
        EXPECT_EQ(t.doc().layers.size(), 4U);
        EXPECT_EQ(t.told(), std::vector<std::string>());
    }
}

/// Selects objects for LIST with a window around everything that is visible. LIST must mention the
/// hidden objects in the window.
TEST(HiddenObjects, AreMissedByAWindowAroundAllThatShows) {
    for (const State& state : states) {
        SCOPED_TRACE(state.name);
        Plan t;
        state.put(t.app);
        // Locked objects are not in this group, since they are visible and LIST can read them.
        const bool is_left_out = state.said == hidden || state.said == out_of_scale;
        // The first window encloses the whole plan. The second ends at y = 15 and misses the
        // visible text at y = 20, so it is not around everything that shows, and LIST says nothing
        // although the hidden text at 5,5 lies inside.
        for (const P corner : {P{90, 90}, P{90, 15}}) {
            const bool is_everything = corner.y > 20;
            t.app.space().selection.clear();
            pointer::select_in_window(t.app, {-90, -90}, corner, false);
            t.app.log.clear();
            t.type({"LIST"});
            // The sentence is the general one about hidden objects, even for a text that is left
            // out because of its scale.
            EXPECT_EQ(t.told(), is_left_out && is_everything ? std::vector{std::string(hidden)}
                                                             : std::vector<std::string>());
        }
    }
}

}  // namespace
}  // namespace quv
