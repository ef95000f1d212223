/*
 * Types commands into a drawing that has dimensions, changes what they measure, and reads from the
 * message log how many dimensions are reported as possibly out of date. A `Case` holds the
 * commands that draw and a function that makes the change. `expect` runs both on a fresh drawing,
 * compares the count and then undoes the change. Objects are picked by their index, so the order
 * in which a case draws them matters. Separate tests cover blocks, a value that is dragged, and
 * dimensions that belong to the selection of the command.
 */
#include <gtest/gtest.h>

#include "app/properties/properties.h"
#include "base/text.h"
#include "commands/drawing/drawing_unit.h"
#include "model/editable_text.h"
#include "typing.h"

// An edit may change objects that dimensions have measured. Checks that the user is told how many
// dimensions may then show an old size.
namespace quv {
namespace {

// Adds to `Typing` what these tests repeat: lines typed in a row, and a command that gets its
// objects by index.
struct Drawn : Typing {
    /// Types several lines. Blanks separate them, and "_" stands for an empty line.
    void type_all(std::string_view lines) {
        // A blank always ends a line, so no single line can contain one. "L 0,0 400,0 _" starts a
        // line, gives two points, and ends the command with the empty line.
        for (const std::string_view line : split(lines, ' ')) type({line == "_" ? "" : line});
    }
    // The picks answer the first question of the command, so they go in before the remaining
    // lines. Without `lines` the command gets its picks and nothing more, as with ERASE.
    void run(std::string_view command, Picks picks, std::string_view lines = {}) {
        type({command});
        app.feed(std::move(picks));
        if (!lines.empty()) type_all(lines);
    }
    /// Returns how many dimensions the last message about old sizes counts. Only reads the message
    /// log from the line `line` on. Returns 0 if there is no such message.
    std::size_t told_since(std::size_t line) const {
        std::size_t count = 0;
        for (; line < app.log.size(); ++line) {
            const std::string& text = app.log[line].text;
            // `std::stoul` reads the number at the start of the text and throws if there is none,
            // so the message has to begin with its count. A later message replaces the count of an
            // earlier one and is not added to it.
            if (text.find(" may show ") != text.npos) count = std::stoul(text);
        }
        return count;
    }
};

// `change` is a plain function pointer, so the lambdas in the tables cannot capture anything. What
// they need must come from the drawing or be written out in them.
struct Case {
    const char* name;
    std::string_view drawn;
    void (*change)(Drawn&);
};

// Takes the expected count as `left`. The trace adds the name of the case to each failure, since
// all cases share these checks.
void expect(const Case& c, std::size_t left) {
    SCOPED_TRACE(c.name);
    Drawn drawing;
    drawing.type_all(c.drawn);
    // A command that is still waiting for input would swallow the first line of the change.
    ASSERT_FALSE(drawing.app.active) << drawing.last_line();
    // Drawing may itself log such messages, as when a block is edited in `lower_board`. Reading
    // starts after them.
    const std::size_t before = drawing.app.log.size();
    // A reference, so that `steps.size()` below sees the steps which the change adds.
    const auto& steps = drawing.app.drawing().shown_steps().undo;
    const std::size_t made = steps.size();
    c.change(drawing);
    EXPECT_FALSE(drawing.app.active) << drawing.last_line();
    // Without this, a change that failed would pass each case that expects 0, because no message
    // also reads as 0.
    EXPECT_GT(steps.size(), made) << drawing.last_line();
    EXPECT_EQ(drawing.told_since(before), left);
    const std::size_t undone = drawing.app.log.size();
    // Undo brings back the sizes that the dimensions show, so it must not report anything.
    drawing.type({"U"});
    EXPECT_EQ(drawing.told_since(undone), 0u);
}

// Indices follow the order of drawing. In `board` the outline is 0 and its dimensions, 18 and 400,
// are 1 and 2. In `walls` the four lines are 0 to 3. In `room_with_cupboards` the walls are 0 and
// 1 and the cupboards 2 and 3. An object that B or ARRAY replaces keeps its index, so a block made
// of one rectangle is inserted as index 1.
constexpr std::string_view
    board = "REC 0,0 400,18 DLI 0,0 0,18 -20,9 DLI 0,0 400,0 200,-30",
    walls =
        "L 0,0 400,0 _ L 400,0 400,300 _ L 400,300 0,300 _ L 0,300 0,0 _ "
        "DLI 0,0 400,0 200,-30 DLI 400,0 400,300 430,150 DAL 0,300 400,300 200,330",
    room_with_cupboards =
        "L 0,0 1000,0 _ L 0,0 0,600 _ REC 0,0 60,40 REC 520,0 580,40 "
        "DLI 0,0 1000,0 500,-30 DLI 60,0 520,0 250,-60",
    angle = "L 0,0 100,0 _ L 0,0 0,100 _", quarter = "ARC C 0,0 30,0 0,30",
    cut_quarter = "ARC C 0,0 30,0 0,30 L 0,0 20,40 _";

/// In `lower_board`, `lower_boards` and `lower_plate`, the corners that a dimension has measured
/// were moved down afterwards.
constexpr std::string_view
    lower_board =
        "REC 0,0 800,400 B Board 0,0 ALL DLI 0,400 800,400 400,460 "
        "BE Board STRETCH -10,390 810,410 0,0 0,-20 BCLOSE Save",
    lower_boards = "REC 0,0 800,380 REC 800,0 1600,380 DLI 0,400 800,400 400,460",
    lower_plate = "L 0,0 200,0 _ L 0,0 0,70 _ L 200,0 200,70 _ DLI 0,80 200,80 100,100",
    beam = "L 0,0 4000,0 _ DLI 0,0 4000,0 2000,-300 ALIGN ALL 0,0 0,0 4000,0 4000,2000 No",
    rafter = "L 0,0 300,200 _ DIMANGULAR _ 0,0 300,0 300,200 100,30",
    forest =
        "C 0,50 1 ARRAY ALL R COU 100 101 S 4 4 _ B Wood 0,50 ALL "
        "ARRAY ALL R COU 100 101 S 4 4 _ REC 0,0 400,18 DLI 0,0 400,0 200,-30",
    hole = "C 90,20 5 DOR 90,20 90,0",
    bolts = "C 60,0 5 ARRAY ALL PO 0,0 I 4 _ DAL 60,0 0,60 60,60";

/// Turns all objects into one attached drawing.
void attach(Drawn& d) {
    // The definition is copied, marked with a path and put back under the same name, which turns
    // an ordinary block into an attached one. What is drawn afterwards starts at index 2 if the
    // plan was a single object.
    d.type_all("B Plan 0,0 ALL");
    d.app.edit("", [](EditContext& edit) {
        Block plan = *edit.document().blocks.find("Plan");
        plan.kept.set_text("xrefPath", "plan.dxf");
        edit.put_block("Plan", std::move(plan));
    });
}

void pick(Drawn& d, std::initializer_list<std::pair<EntityIndex, P>> objects) {
    for (const auto& [index, at] : objects) d.pick(index, at);
}
/// Adds dimensions of the length and the angle of an arc.
void measure_arc(Drawn& d) {
    // Expects an arc of radius 30 about the origin at index 0. The point picked is its middle at
    // 45 degrees, as 30 * sqrt(0.5) = 21.2132. The result is two dimensions, so a change of the
    // sweep makes both old.
    for (const auto& [command, place] : {std::pair{"DIMARC", "30,30"}, {"DIMANGULAR", "40,40"}}) {
        d.type({command});
        d.pick(0, {21.2132, 21.2132});
        d.type({place});
    }
}
void measure_angle(Drawn& d) {
    // Needs the two sides as objects 0 and 1. The place 30,30 lies between them, so the dimension
    // shows the 90 degrees of the corner.
    d.type({"DIMANGULAR"});
    pick(d, {{0, {50, 0}}, {1, {0, 50}}});
    d.type({"30,30"});
}

/// Gives the first dimension a text of its own, which replaces its number.
void write_text(Drawn& d, std::string_view text) {
    // Index 1 has to be the dimension, so this suits drawings with one measured object before it.
    d.app.edit("", [&](EditContext& edit) {
        edit.change_entities({1}, [&](Entity& dim) { geom::set_text(dim.geom, text); });
    });
}

TEST(OldSizes, AreToldAfterEachWayToChangeWhatIsMeasured) {
    // Some cases draw two dimensions, of which just one may be counted. When the second cupboard
    // moves from 520 to 420, the 460 between the cupboards is wrong, but the 1000 between the
    // walls is still right.
    const Case one[] = {
        {"a line lengthened", "L 0,0 400,0 _ DLI 0,0 400,0 200,-30",
         [](Drawn& d) {
             // The pick is near the right end, so that end moves from 400 to 420, away from the
             // point that was measured.
             d.type_all("LENGTHEN DE 20");
             d.pick(0, {390, 0});
             d.type({""});
         }},
        {"an end cut off", "L 0,0 400,0 _ L 300,-9 300,9 _ DLI 0,0 400,0 200,-30",
         [](Drawn& d) {
             // The pick lies to the right of the cutting line at 300, so the piece from 300 to 400
             // goes.
             d.type({"TRIM"});
             d.pick(0, {390, 0});
             d.type({""});
         }},
        {"a cupboard moved nearer to another one", room_with_cupboards,
         [](Drawn& d) { d.run("MOVE", {3}, "0,0 -100,0"); }},
        {"a hole moved by its own radius", "REC 0,0 100,100 C 30,40 8 DLI 0,0 30,40 20,-20",
         [](Drawn& d) { d.run("MOVE", {1}, "0,0 8,0"); }},
        {"a wider hole", "C 50,50 8",
         [](Drawn& d) {
             d.type({"DIMDIAMETER"});
             d.pick(0, {58, 50});
             d.type({"70,70"});
             d.run("SCALE", {0}, "50,50 2");
         }},
        {"a longer arc, round the same angle", "A 0,0 30,30 60,0",
         [](Drawn& d) {
             // The arc is a half circle of radius 30 about (30, 0). Scaled by 2 about that centre,
             // its length doubles while its angle remains 180 degrees. So the first dimension is
             // old and the second is not.
             for (const auto& [command, place] :
                  {std::pair{"DIMARC", "30,60"}, {"DIMANGULAR", "30,50"}}) {
                 d.type({command});
                 d.pick(0, {30, 30});
                 d.type({place});
             }
             d.run("SCALE", {0}, "30,0 2");
         }},
        {"a corner of a triangle", "PL 0,0 100,0 0,100 C DIMANGULAR _ 0,0 100,0 0,100 30,30",
         [](Drawn& d) {
             // The window holds just the corner (100, 0) and lifts it by 30. The angle at the
             // origin falls from 90 to about 73.3 degrees.
             d.type({"STRETCH"});
             d.type_all("90,-9 110,9 0,0 0,30");
         }},
        {"one side of an angle turned", angle,
         [](Drawn& d) {
             // One side turned by 20 degrees opens the angle from 90 to 110.
             measure_angle(d);
             d.run("ROTATE", {1}, "0,0 20");
         }},
        {"a text that stands for the number", "L 0,0 400,0 _ DLI 0,0 400,0 200,-30",
         [](Drawn& d) {
             // Both the line and its dimension are scaled, so a measured number would follow. A
             // written text does not, and goes on saying 40 cm for a length that has doubled.
             write_text(d, "40 cm");
             d.run("SCALE", {0, 1}, "0,0 2");
         }},
        {"a reference", "REC 0,0 400,18 B S 0,0 ALL DLI 0,0 400,0 200,-30",
         [](Drawn& d) { d.run("SCALE", {1}, "0,0 2"); }},
        {"on a sheet", "LAYOUT New Plan REC 0,0 40,18 DLI 0,0 40,0 20,-30",
         [](Drawn& d) {
             // The rectangle was drawn just before the dimension, so it is the last but one,
             // whatever else the new sheet already contains.
             const std::size_t board = d.doc().entities.size() - 2;
             d.run("SCALE", {static_cast<EntityIndex>(board)}, "0,0 2");
         }},
        {"in the block editor", "REC 0,0 400,18 B S 0,0 ALL BE S DLI 0,0 400,0 200,-30",
         [](Drawn& d) { d.run("SCALE", {0}, "0,0 2"); }},
        {"a board that got lower before", lower_board,
         [](Drawn& d) { d.type_all("BE Board STRETCH 790,-10 810,410 0,0 40,0 BCLOSE Save"); }},
        {"on the side where its block is inserted", lower_board,
         [](Drawn& d) { d.type_all("BE Board STRETCH -10,-10 10,410 0,0 40,0 BCLOSE Save"); }},
        {"a sofa in a block, after the floor below it was taken apart",
         "REC 0,0 100,60 DONUT 0 20 50,30 _ B Sofa 0,0 ALL E ALL "
         "REC 0,0 400,300 H P SOLID 5,5 _ B Floor 0,0 ALL I Sofa 100,100 "
         "B Room 0,0 ALL DLI 100,100 200,100 150,60",
         [](Drawn& d) {
             // The dimension in the model measures the width of the sofa, 100, through the block
             // that contains it. SCALE doubles the sofa about its insertion point 100,100, so its
             // left side stays and its right side moves away.
             d.type_all("BE Room");
             d.run("X", {0});
             d.run("SCALE", {4}, "100,100 2");
             d.type_all("BCLOSE Save");
         }},
        {"one of its sides alone", lower_plate, [](Drawn& d) { d.run("MOVE", {2}, "0,0 40,0"); }},
        {"a rafter that got steeper, without a level line", rafter,
         [](Drawn& d) { d.run("ROTATE", {0}, "0,0 10"); }},
        {"a board before more trees than anybody can go through", forest,
         [](Drawn& d) {
             // Each of the two arrays has 100 * 101 = 10100 items, and the second repeats the
             // block made from the first. That makes 10100 * 10100 = 102010000 circles, too many
             // to visit one by one, and still the board has to be found.
             d.run("SCALE", {static_cast<EntityIndex>(d.doc().entities.size() - 2)}, "0,0 2");
         }},
        {"the coordinate of a hole", hole, [](Drawn& d) { d.run("MOVE", {0}, "0,0 10,0"); }},
        {"one more bolt", bolts,
         [](Drawn& d) { d.type({"ARRAYEDIT"}), d.pick(1), d.type_all("I 5 _"); }},
        {"a cupboard whose corner was measured in an attached plan", "REC 0,0 1000,600",
         [](Drawn& d) {
             // The plan spans 0 to 1000, and the dimension runs from the right side of the first
             // cupboard at 200 to the second at 700. Index 2 is the first cupboard. After the move
             // its side is at 250.
             attach(d);
             d.type_all("REC 100,0 200,60 REC 700,0 800,60 DLI 200,0 700,0 450,-30");
             d.run("MOVE", {2}, "0,0 50,0");
         }},
    };
    for (const Case& c : one) expect(c, 1);
    // Here both dimensions of a drawing become old: a board scaled by 2 changes its 18 as well as
    // its 400.
    const Case two[] = {
        {"scaled", board, [](Drawn& d) { d.run("SCALE", {0}, "0,0 2"); }},
        {"an arc lengthened", quarter,
         [](Drawn& d) {
             // The pick is at 80 degrees on the arc, next to the end at (0, 30). The arc gets 20
             // longer, which is 20/30 radian or about 38 degrees, so the length and the angle both
             // change.
             measure_arc(d);
             d.type_all("LENGTHEN DE 20"), d.pick(0, {5.2094, 29.5442}), d.type({""});
         }},
        {"an arc cut off", cut_quarter,
         [](Drawn& d) {
             // The cutting line crosses the arc at about 63 degrees, and the pick at 80 degrees
             // removes what lies beyond it.
             measure_arc(d);
             d.type({"TRIM"}), d.pick(0, {5.2094, 29.5442}), d.type({""});
         }},
    };
    for (const Case& c : two) expect(c, 2);
}

/// Draws a cabinet: a block with a side and a shelf. The side is a block, too. There are dimensions
/// of both blocks in the model, and also of the side within the cabinet and on a layout.
TEST(OldSizes, AreToldOfABlockInTheSpaceThatShows) {
    Drawn drawing;
    drawing.type_all(
        "REC 0,0 18,400 B Side 0,0 ALL REC 18,100 300,118 DLI 0,0 18,0 9,-30 "
        "DLI 18,100 300,100 150,80 B Cabinet 0,0 ALL "
        "DLI 0,0 18,0 9,-30 DLI 0,0 0,400 -40,200 DLI 18,100 300,100 150,60 "
        "LAYOUT New Plan I Cabinet 0,0 1 0 DLI 0,0 18,0 9,-30 MODEL BE Side");
    // If the block editor had not opened, STRETCH below would work on the model and the count
    // would mean nothing.
    ASSERT_TRUE(drawing.app.drawing().block) << drawing.last_line();
    drawing.type_all("STRETCH 9,-9 30,500 0,0 2,0");
    // Taken after STRETCH, so that just the messages from saving the block count.
    const std::size_t before = drawing.app.log.size();
    drawing.type_all("BCLOSE Save");
    // Saving makes the side 20 wide instead of 18. In the model the dimension from 0 to 18 is now
    // old. The one along the height of 400 is still right, and so is the one along the shelf,
    // which still starts at 18.
    EXPECT_EQ(drawing.told_since(before), 1u) << "in the room, not in the cabinet or on the sheet";
}

TEST(OldSizes, AreToldOnceWhileANumberIsDragged) {
    Drawn drawing;
    drawing.type_all("C 50,50 8 DLI 42,50 58,50 50,70");
    drawing.app.space().selection.set({0});
    const Property& diameter = *properties::find(properties::geometry(), "d");
    const std::size_t before = drawing.app.log.size();
    // The same run is passed for each value, which marks the three changes as parts of one drag.
    const EditRun run;
    for (const double dragged : {17.0, 18.0, 19.0})
        properties::set(drawing.app, diameter, dragged, run);
    EXPECT_EQ(drawing.told_since(before), 1u);
    // `told_since` returns the last count alone and would not notice repeated messages, so the
    // number of new log lines is checked as well.
    EXPECT_EQ(drawing.app.log.size(), before + 1);
}

TEST(OldSizes, AreNotToldOfDimensionsOfWhichTheCommandHas) {
    // `off` and `locked` describe the layer of the dimension. `takes_all` says whether SCALE gets
    // everything or just the two lines. The expected count depends on `takes_all` alone.
    const struct {
        bool off, locked, takes_all;
        std::size_t left;
    } cases[] = {
        {false, false, false, 1}, {true, false, false, 1}, {false, true, false, 1},
        {false, false, true, 0},  {true, false, true, 0},  {false, true, true, 0},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(message("{} {} {}", int(c.off), int(c.locked), int(c.takes_all)));
        Drawn drawing;
        drawing.type_all("L 0,0 400,0 _ DLI 0,0 400,0 200,-30 L 100,5 300,5 _");
        drawing.app.edit("Layer", [&](EditContext& edit) {
            edit.layers_mut().push_back(Layer{.name = "Notes", .on = !c.off, .locked = c.locked});
            // Object 1 is the dimension and 2 the short line. The layer just added is expected at
            // index 2.
            edit.change_looks({1, 2}, [](Entity& entity) { entity.layer = 2; });
        });
        const std::size_t before = drawing.app.log.size();
        drawing.type({"SCALE"});
        // The picks 0 and 2 leave out the dimension, so it is reported. After ALL it is not, even
        // if its layer is off or locked. The cast gives both branches of the conditional the type
        // void.
        c.takes_all ? drawing.type({"ALL"}) : void(drawing.app.feed(Picks{0, 2}));
        drawing.type_all("0,0 2");
        EXPECT_EQ(drawing.told_since(before), c.left);
    }
}

TEST(OldSizes, AreNotToldOfWhatMayBeRight) {
    // Many of these cases mirror one that is counted above, and mark where the report must stop. A
    // board moved by its own length of 400 puts its left corner exactly on the measured point
    // (400, 0), and this must not look like a changed size.
    const Case cases[] = {
        {"moved", board, [](Drawn& d) { d.run("MOVE", {0}, "0,0 30,40"); }},
        {"moved by its own length", board, [](Drawn& d) { d.run("MOVE", {0}, "0,0 400,0"); }},
        {"turned", board, [](Drawn& d) { d.run("ROTATE", {0}, "0,0 30"); }},
        {"mirrored", board, [](Drawn& d) { d.run("MIRROR", {0}, "0,0 10,20 Yes"); }},
        {"erased", board, [](Drawn& d) { d.run("ERASE", {0}); }},
        {"with its dimensions", board,
         [](Drawn& d) {
             // The dimensions are scaled together with the board, so their measured numbers
             // follow. Compare the case above with a written text.
             d.run("SCALE", {0, 1, 2}, "0,0 2");
         }},
        {"a dimension alone", board, [](Drawn& d) { d.run("MOVE", {1}, "0,0 30,40"); }},
        {"rounded", walls,
         [](Drawn& d) {
             // Rounding shortens both walls by 20 at (400, 0), so no line ends at the measured
             // corner any more. The room is still 400 wide.
             d.type_all("FILLET R 20");
             pick(d, {{0, {350, 0}}, {1, {400, 50}}});
         }},
        {"chamfered", walls,
         [](Drawn& d) {
             d.type_all("CHAMFER D 20 30");
             pick(d, {{1, {400, 250}}, {2, {350, 300}}});
         }},
        {"all corners rounded", board,
         [](Drawn& d) {
             d.type_all("FILLET R 3 P");
             d.pick(0, {200, 0});
         }},
        {"joined", walls,
         [](Drawn& d) {
             d.run("JOIN", {0, 1, 2, 3});
         }},
        {"reversed", walls,
         [](Drawn& d) {
             d.run("REVERSE", {0, 1, 2, 3});
         }},
        {"an outline reversed", board, [](Drawn& d) { d.run("REVERSE", {0}); }},
        {"a long outline reversed", "L 0,0 0,9 _ DLI 0,100 300,100 150,150",
         [](Drawn& d) {
             // The outline gets 2 + 301 corners, and the dimension spans the first two. Reversing
             // gives corners another place in the order without moving any, so they must be
             // matched by position. The outline is object 2, after the line and the dimension.
             Pline outline{.closed = true};
             std::vector<P> corners{{300, 100}, {0, 100}};
             for (int i = 0; i <= 300; ++i) corners.push_back({double(i), double(i % 2)});
             outline.pts = Points(corners);
             d.app.edit("", [&](EditContext& edit) { edit.add_new_entity(outline); });
             d.run("REVERSE", {2});
         }},
        {"exploded", board, [](Drawn& d) { d.run("EXPLODE", {0}); }},
        {"a block exploded", "REC 0,0 400,18 B S 0,0 ALL DLI 0,0 400,0 200,-30",
         [](Drawn& d) { d.run("EXPLODE", {1}); }},
        {"made a block", board, [](Drawn& d) { d.type_all("B S 0,0"), d.app.feed(Picks{0}); }},
        {"trimmed for a door", walls,
         [](Drawn& d) {
             // The trim opens a gap between 100 and 190. The outer ends at 0 and 400 stay, and so
             // does the length of the wall.
             d.type_all("L 100,-9 100,9 _ L 190,-9 190,9 _ TRIM");
             d.pick(0, {150, 0});
             d.type({""});
         }},
        {"a cupboard moved away from a post", room_with_cupboards,
         [](Drawn& d) {
             // The post has a corner at (520, 0), where the dimension ends. When the cupboard
             // leaves, the number may still be right for the post.
             d.type_all("REC 520,-10 530,0");
             d.run("MOVE", {3}, "0,0 -100,0");
         }},
        {"a cupboard leaves a corner", room_with_cupboards,
         [](Drawn& d) { d.run("MOVE", {2}, "0,0 0,300"); }},
        {"an arc rounded into a wall", "ARC C 0,0 30,0 0,30 L 0,30 -50,80 _",
         [](Drawn& d) {
             measure_arc(d);
             d.type_all("FILLET R 5");
             pick(d, {{0, {15, 25.98}}, {1, {-40, 70}}});
         }},
        {"an arc trimmed for a door", "ARC C 0,0 30,0 0,30 L 0,0 20,40 _ L 0,0 40,20 _",
         [](Drawn& d) {
             // The lines cross the arc at about 27 and 63 degrees, and the piece between them
             // goes. The ends at (30, 0) and (0, 30) stay.
             measure_arc(d);
             d.type({"TRIM"}), d.pick(0, {21.2132, 21.2132}), d.type({""});
         }},
        {"an arc that ended at a wall", "ARC C 0,0 30,0 0,30 L 0,0 0,50 _",
         [](Drawn& d) {
             // The same change counts twice for `quarter`. Here the point (0, 30) still lies on
             // the wall, so the dimensions may be meant to reach the wall and not the end of the
             // arc.
             measure_arc(d);
             d.type_all("LENGTHEN DE 20"), d.pick(0, {5.2094, 29.5442}), d.type({""});
         }},
        {"an arc turned", quarter,
         [](Drawn& d) {
             measure_arc(d);
             d.run("ROTATE", {0}, "0,0 20");
         }},
        {"both sides of an angle turned", angle,
         [](Drawn& d) {
             // Both sides turn by the same 20 degrees, so the angle between them is still 90.
             measure_angle(d);
             d.run("ROTATE", {0, 1}, "0,0 20");
         }},
        {"by less than the number shows", "L 0,0 99.999,0 _ DLI 0,0 99.999,0 50,-30",
         [](Drawn& d) {
             // The length goes from 99.999 to 100, which is the same number once rounded for
             // display, although the digits differ.
             d.type_all("LENGTHEN DE 0.001"), d.pick(0, {90, 0}), d.type({""});
         }},
        {"by less than the number shows, with a text", "L 0,0 400,0 _ DLI 0,0 400,0 200,-30",
         [](Drawn& d) {
             write_text(d, "40 cm");
             d.run("SCALE", {0, 1}, "0,0 1.00001");
         }},
        {"an angle by less than the number shows", angle,
         [](Drawn& d) {
             measure_angle(d);
             d.run("ROTATE", {1}, "0,0 0.1");
         }},
        {"under a letter", "L 0,0 400,0 _ DLI 0,0 400,0 200,-30",
         [](Drawn& d) {
             // A letter states no size, so it cannot become wrong, unlike the text "40 cm".
             write_text(d, "A");
             d.run("SCALE", {0}, "0,0 2");
         }},
        {"in another unit", board,
         [](Drawn& d) {
             write_text(d, "40 cm");
             d.app.edit("", [](EditContext& edit) {
                 drawing_unit::set(edit, {.unit = "m", .precision = 6}, true);
             });
         }},
        {"a neighbour of what is measured", lower_boards,
         [](Drawn& d) { d.run("MOVE", {1}, "0,0 40,0"); }},
        {"a coordinate beside two edges", "L 90,20 90,60 _ L 90,60 90,20 _ DOR 90,15 90,0",
         [](Drawn& d) { d.run("MOVE", {0}, "0,0 10,0"); }},
        {"a wall measured up to a partition",
         "L 0,0 260,0 _ L 200,10 200,90 _ DLI 0,0 200,0 100,-30",
         [](Drawn& d) { d.type_all("STRETCH 250,-9 270,9 0,0 40,0"); }},
        {"a side that gets longer", lower_plate,
         [](Drawn& d) {
             // The side grows at its upper end, from 70 to 75. The distance across from the other
             // side is still 200, unlike in the case where this side moves by 40.
             d.type_all("LENGTHEN DE 5"), d.pick(2, {200, 60}), d.type({""});
         }},
        {"a beam that is moved", beam,
         [](Drawn& d) {
             d.run("MOVE", {0, 1}, "0,0 0,800");
         }},
        {"a dimension led to another point", beam,
         [](Drawn& d) {
             // The dimension itself is edited and measures anew between its points, while the beam
             // stays as it was.
             d.app.edit("", [](EditContext& edit) {
                 edit.change_entities(
                     {1}, [](Entity& dim) { std::get<Shared<Dim>>(dim.geom).edit().b.y += 800; });
             });
         }},
        {"a hole moved across the coordinate", hole,
         [](Drawn& d) { d.run("MOVE", {0}, "0,0 0,10"); }},
        {"one more column of bolts", "C 0,0 5 ARRAY ALL R COU 3 2 S 20 20 _ DLI 0,20 20,20 10,60",
         [](Drawn& d) { d.type({"ARRAYEDIT"}), d.pick(1), d.type_all("COU 4 2 S 20 20 _"); }},
        {"a cupboard along the wall of an attached plan", "REC 0,0 1000,600",
         [](Drawn& d) {
             // The cupboard touched the line x = 1000 too, but the corner of the plan is still
             // there after it moves to 950.
             attach(d);
             d.type_all("REC 900,10 1000,60 DLI 0,0 1000,0 500,-30");
             d.run("MOVE", {2}, "0,0 -50,0");
         }},
        {"another colour", board,
         [](Drawn& d) {
             // A change of colour adds an undo step, as `expect` demands, without moving any
             // point.
             d.app.edit("", [](EditContext& edit) {
                 edit.change_looks({0}, [](Entity& entity) { entity.color = Color::aci(1); });
             });
         }},
    };
    for (const Case& c : cases) expect(c, 0);
}

}  // namespace
}  // namespace quv
