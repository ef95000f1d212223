/*
 * Starts a command, locks the layer of its object while the command waits, and then gives the
 * remaining answers. Commands that would change the object must leave it as it was and say so,
 * whereas COPY still works, since it only adds an object. Waiting supplies the drawing, the lock
 * and the text that is compared before and after.
 */
#include <gtest/gtest.h>

#include "typing.h"

// Checks commands whose objects get locked while the command is running. The user can do this with
// the ribbon.
namespace quv {
namespace {

using Answers = std::vector<CommandInput>;

struct Waiting : Typing {
    // Indexes of the objects, in the order in which the constructor adds them.
    static constexpr EntityIndex wall = 0, other = 1, outline = 2, note = 3;

    Waiting() {
        app.edit("", [](EditContext& edit) {
            edit.layers_mut().push_back({.name = "Walls"});
            for (const Geom& geom : {Geom(Line{{0, 0}, {100, 0}}), Geom(Line{{120, 20}, {120, 90}}),
                                     Geom(Pline{{{0, 200}, {50, 200}, {50, 250}}}),
                                     Geom(Text{.p = {0, 300}, .s = "A"})}) {
                Entity entity = edit.new_entity(geom);
                // The first line finds no object at index 0 yet and goes on layer 2. The second
                // line finds the first one there and goes on layer 0, so it stays unlocked. The
                // outline and the note are no lines and go on layer 2.
                entity.layer = entity.as<Line>() && edit.document().entity(wall) ? 0 : 2;
                edit.add_entity(entity);
            }
        });
    }
    void lock() {
        app.edit("", [](EditContext& edit) { edit.layers_mut()[2].locked = true; });
    }
    std::string shapes() {
        std::string all;
        // The other line is left out because its layer is never locked. The draw order is
        // included, since DRAWORDER leaves the geometry alone.
        for (const EntityIndex index : {wall, outline, note}) {
            const Entity* entity = doc().entity(index);
            all += entity ? record_text(entity->geom) + std::to_string(entity->dorder) : "gone";
        }
        return all;
    }
    bool said(std::string_view line) const {
        return std::ranges::count(app.log, line, &LogLine::text) > 0;
    }
};

TEST(LockedMeanwhile, StaysAsItIs) {
    // Commands that work on a set of objects skip the locked ones and count them. Those that work
    // on one picked object refuse it.
    const std::string left_out = "1 object on locked layers was not changed.";
    const std::string refused = "That object is on a locked layer.";
    const PickedObject wall{Waiting::wall, {90, 0}}, outline{Waiting::outline, {25, 200}};
    const Answers chosen{Picks{Waiting::wall}, P{0, 0}};
    // The layer is locked between the two lists of answers. In the STRETCH case, the corners
    // enclose the wall's end at 100,0, and the last answer would otherwise pull that end to 120,0.
    const struct {
        std::string_view command;
        Answers before, after;
        std::string said;
    } cases[] = {
        {"MOVE", chosen, {P{10, 0}}, left_out},
        {"ROTATE", chosen, {90.0}, left_out},
        {"SCALE", chosen, {2.0}, left_out},
        {"MIRROR", {Picks{Waiting::wall}, P{0, 0}, P{0, 10}}, {Option{"Yes"}}, left_out},
        {"ALIGN", {Picks{Waiting::wall}, P{0, 0}, P{9, 9}}, {Enter{}}, left_out},
        {"STRETCH", {P{90, -5}, P{110, 5}, P{100, 0}}, {P{120, 0}}, left_out},
        {"DRAWORDER", {Picks{Waiting::wall}}, {Option{"Front"}}, left_out},
        {"LAYMCH", {Picks{Waiting::wall}}, {PickedObject{Waiting::other, {}}}, left_out},
        {"ARRAYPOLAR", {Picks{Waiting::wall}}, {P{0, 50}}, left_out},
        {"FILLET", {wall}, {PickedObject{Waiting::other, {120, 80}}}, refused},
        {"BREAK", {wall}, {P{50, 0}}, refused},
        {"LENGTHEN", {Option{"Dynamic"}, wall}, {P{150, 0}}, refused},
        {"PEDIT", {outline}, {Option{"Close"}}, refused},
        {"PEDIT", {outline, Option{"Width"}}, {5.0}, refused},
        {"TEXTEDIT", {PickedObject{Waiting::note, {}}}, {std::string("B")}, refused},
    };
    for (const auto& c : cases) {
        Waiting t;
        t.app.start(c.command, c.before);
        // A command that had already ended would make the case meaningless, as the lock would come
        // too late.
        ASSERT_TRUE(t.app.active) << c.command;
        const std::string shapes = t.shapes();
        t.lock();
        for (const CommandInput& answer : c.after) t.app.feed(answer);
        EXPECT_EQ(t.shapes(), shapes) << c.command;
        EXPECT_TRUE(t.said(c.said)) << c.command << ": " << t.last_line();
    }
}

TEST(LockedMeanwhile, IsCopiedAllTheSame) {
    Waiting t;
    t.app.start("COPY", {Picks{Waiting::wall}, P{0, 0}});
    t.lock();
    t.app.feed(P{0, 50});
    // The set-up uses indexes 0 to 3, so the copy gets 4.
    ASSERT_TRUE(t.shape<Line>(4));
    EXPECT_EQ(t.shape<Line>(4)->a, (P{0, 50}));
}

}  // namespace
}  // namespace quv
