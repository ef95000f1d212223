/*
 * Checks that drawings survive the way from the native JSON text into a Document and back, and
 * that odd or damaged input ends in a default, a repair or an exact message. Text goes through
 * io_json::read_drawing, the Document is inspected or given to io_json::write_drawing, and the new
 * text is often compared with the old one byte for byte. Such texts must therefore already have
 * the writer's own order and number format. The tests share no state, only the helpers for reading
 * a whole drawing or a single record. The last test goes through outside::load, which also repairs
 * the drawing and collects notes for the user.
 */
#include "formats/native/native.h"

#include <gtest/gtest.h>

#include <limits>
#include <set>

#include "base/json.h"
#include "formats/outside.h"
#include "model/geom_kinds.h"

namespace quv {
namespace {

/// The first part of every file that was saved from a new drawing.
constexpr std::string_view usual_start =
    R"({"app":"quvCAD","blocks":{},"cur":{"color":"ByLayer","layer":"0","lt":"ByLayer","lw":"ByLayer"},)";

// Reads a text that must be valid. A failed read is recorded with its reason, but the test goes on
// with an empty Document, because the ASSERT macros can't be used in a function that returns a
// value. Further failures in the same test may just follow from the first one.
Document read(std::string_view text) {
    Result<Document> document = io_json::read_drawing(text);
    EXPECT_TRUE(document) << document.reason();
    return document ? std::move(*document) : Document();
}

/// Reads a record as an object of a drawing and writes this object again. Returns the new record.
std::string rewritten(std::string_view record) {
    const std::string text =
        io_json::write_drawing(read("{\"ents\":[" + std::string(record) + "]}"));
    // Skips the 8 characters of "ents":[ to get to the record. The first match is the right one
    // only because this drawing has no blocks or layouts, whose own lists of objects would come
    // earlier in the text.
    const std::size_t begin = text.find("\"ents\":[") + 8;
    // The list of objects is the last member of a drawing, so exactly two characters, ] and },
    // follow the record.
    return text.substr(begin, text.size() - begin - 2);
}

TEST(NativeObjects, OfEveryKindAreWrittenAsTheyWereRead) {
    const char* const kinds[] = {
        R"("type":"line","x1":1.0,"x2":2.5,"y1":-3.0,"y2":1e300)",
        R"("type":"circle","cx":1.0,"cy":2.0,"r":3.0)",
        R"("type":"arc","a1":0.5,"a2":1.5,"cx":1.0,"cy":2.0,"r":3.0)",
        R"("type":"pline","bulges":[0.0,1.0],"closed":true,"pts":[{"x":1.0,"y":2.0},{"x":3.0,"y":4.0}])",
        R"("type":"pline","closed":false,"pts":[])",
        R"("type":"ellipse","cx":1.0,"cy":2.0,"rot":0.5,"rx":3.0,"ry":4.0)",
        R"("type":"ellipse","a1":0.0,"a2":1.0,"cx":1.0,"cy":2.0,"rot":0.5,"rx":3.0,"ry":4.0)",
        R"("type":"text","align":"center","h":3.0,"rot":0.0,"str":"\"Ä\"\n","x":1.0,"y":2.0)",
        R"("type":"text","align":"left","h":3.0,"mw":50.0,"raw":"a b","rot":0.0,"str":"a\nb","x":1.0,"y":2.0)",
        R"("type":"point","x":1.0,"y":2.0)",
        R"("type":"spline","degree":2,"knots":[0.0,1.0],"pts":[{"x":1.0,"y":2.0}],"weights":[1.0])",
        R"("type":"insert","mx":true,"name":"A","rot":0.0,"s":1.0,"sx":2.0,"sy":-3.0,"x":1.0,"y":2.0)",
        R"("type":"insert","arr":{"cols":2,"dx":1.0,"dy":2.0,"k":"rect","later":[1,1.0],"rows":3},
           "mx":false,"name":"A","rot":0.0,"s":1.0,"sx":1.0,"sy":1.0,"x":1.0,"y":2.0)",
        R"("type":"insert","arr":{"bx":1.0,"by":2.0,"fill":90.0,"k":"polar","n":4,"ox":0.0,"oy":1.0,"rotItems":false},
           "mx":false,"name":"A","rot":0.0,"s":1.0,"sx":1.0,"sy":1.0,"x":1.0,"y":2.0)",
        R"("type":"insert","arr":{"align":false,"closed":true,"k":"path","method":"divide","n":4,"pathId":9,"pts":[{"x":0.0,"y":0.0}],"sp":2.0},
           "mx":false,"name":"A","rot":0.0,"s":1.0,"sx":1.0,"sy":1.0,"x":1.0,"y":2.0)",
        R"("type":"hatch","angle":0.5,"bg":3,"htype":"pattern","loops":[[{"x":0.0,"y":0.0}],[]],"origin":{"x":1.0,"y":2.0},"pattern":"ANSI31","scale":2.0,"transp":50.0)",
        R"("type":"hatch","angle":0.0,"double":true,"htype":"user","loops":[],"pattern":"_USER","scale":1.0,"spacing":4.0)",
        R"("type":"hatch","angle":0.0,"grad":{"angle":45.0,"c1":"#ff0000","c2":null,"centered":false,"name":"CURVED","one":true,"tint":0.5},
           "htype":"gradient","loops":[],"pattern":"CURVED","scale":1.0)",
        R"("type":"solid","pts":[{"x":1.0,"y":2.0}])",
        R"("type":"donut","cx":1.0,"cy":2.0,"ri":3.0,"ro":4.0)",
        R"("type":"wipeout","pts":[{"x":1.0,"y":2.0}])",
        R"("type":"leader","h":2.0,"pts":[{"x":1.0,"y":2.0}],"str":"note")",
        R"("type":"dim","annoFactor":2.0,"dimStyle":"","dx":5.0,"dy":6.0,"horiz":true,"kind":"linear","override":"<>","projectionRad":null,"th":3.0,"x1":1.0,"x2":2.0,"y1":3.0,"y2":4.0)",
        R"("type":"dim","annoFactor":1.0,"cx":1.0,"cy":2.0,"jog":true,"jx":3.0,"jy":4.0,"kind":"radius","r":5.0,"tx":6.0,"ty":7.0)",
        R"("type":"dim","a1":1.0,"a2":2.0,"annoFactor":1.0,"ar":3.0,"arclen":true,"cx":1.0,"cy":2.0,"kind":"angular","l1":4.0,"l2":5.0,"r":5.0)",
        R"("type":"dim","annoFactor":1.0,"axis":"Y","dx":5.0,"dy":6.0,"kind":"ordinate","x1":1.0,"x2":2.0,"y1":3.0,"y2":4.0)",
        R"("type":"table","cells":[["a",""],[]],"cols":[10.0],"rot":0.0,"rows":[5.0,6.0],"s":1.0,"th":2.0,"title":true,"x":1.0,"y":2.0)",
        // Members that this program doesn't know for points are kept, even if other object types
        // have them, such as "raw".
        R"("type":"point","x":1.0,"y":2.0,"":1,"Note":{"b":[1,-1,1.0,null]},"raw":"kept","transp":true,"zz":false)",
        R"("type":"Line","x1":1)",
        R"("pts":3)",
        R"("type":"point","x":1.0,"y":2.0,"color":"ByBlock","dorder":-2,"group":3,"hidden":true,"lt":"Dashed","lw":0.25)",
    };
    for (const std::string members : kinds) {
        // The writer writes these members even if they have their default values. A record without
        // them would come back longer than it was and fail the comparison.
        const std::string common =
            R"({"id":7,"layer":"0","color":"ByLayer","lt":"ByLayer","lw":"ByLayer",)";
        // Parsing and writing the record once brings its members into the order that the writer
        // uses and drops the line breaks of the raw strings. So the records above can start with
        // their type and still be compared as text.
        const std::string text = json_text(json_parse(common + members + "}"));
        EXPECT_EQ(rewritten(text), text);
    }
}

// None of these records makes the read fail: a value of the wrong type or out of range is
// replaced, and the rest of the object is still read.
TEST(NativeObjects, TakeTheirDefaultsForWhatIsMissingOrStrange) {
    // Returns the JSON text of one member after the record was read and written, or "-" if the
    // writer left it out. Texts keep their quotes, so the number 256 and the text "256" can't be
    // confused.
    const auto value = [](std::string_view members, std::string_view key) {
        const Json written = json_parse(rewritten("{" + std::string(members) + "}"));
        const Json* found = json_member(&written, key);
        return found ? json_text(*found) : "-";
    };
    struct Case {
        const char *members, *key, *expected;
    };
    // Some results are computed. An insert with "s":2 and "sx":3 gets the product 6.0, and without
    // "sy" it gets 2 times the default 1. The draw order 4294967297 is 2^32 + 1, of which the low
    // 32 bits leave 1. In "knots" a null is dropped, but in "weights" it becomes 1.0, so that the
    // later weights stay with their points. Bulges that are all zero aren't written, so [0,"x"]
    // gives "-", while [1,"x"] gives [1.0,0.0].
    const Case cases[] = {
        {R"("type":"line","x1":null,"x2":"3")", "x1", "0.0"},
        {R"("type":"line","x1":1,"x1":2)", "x1", "2.0"},
        {R"("y2":4,"x1":1,"type":"line")", "y2", "4.0"},
        {R"("type":"line","color":300)", "color", "256"},
        {R"("type":"line","color":7.5)", "color", "7"},
        {R"("type":"line","color":true)", "color", "\"ByLayer\""},
        {R"("type":"line","lt":"DASHED")", "lt", "\"Dashed\""},
        {R"("type":"line","lt":"of my own")", "lt", "\"Continuous\""},
        {R"("type":"line","lt":"")", "lt", "\"ByLayer\""},
        {R"("type":"line","id":-3)", "id", "0"},
        {R"("type":"line","dorder":4294967297)", "dorder", "1"},
        {R"("type":"line","dorder":1.0)", "dorder", "-"},
        {R"("type":"line","bulges":[1],"mx":true,"note":1)", "bulges", "-"},
        {R"("type":"text")", "h", "2.5"},
        {R"("type":"text","mw":0,"raw":"a")", "raw", "-"},
        {R"("type":"text","mw":1000,"raw":"as entered")", "str", "\"as entered\""},
        {R"("type":"pline","bulges":[0,"x"])", "bulges", "-"},
        {R"("type":"pline","bulges":[1,"x"])", "bulges", "[1.0,0.0]"},
        {R"("type":"ellipse","a1":1)", "a1", "-"},
        {R"("type":"spline")", "degree", "3"},
        {R"("type":"spline","degree":-1.5)", "degree", "0"},
        {R"("type":"spline","knots":[1,null,2],"weights":[])", "knots", "[1.0,2.0]"},
        {R"("type":"spline","weights":[2,null])", "weights", "[2.0,1.0]"},
        {R"("type":"insert","s":2,"sx":3,"mx":true)", "sx", "6.0"},
        {R"("type":"insert","s":2,"sx":3)", "sy", "2.0"},
        {R"("type":"insert","arr":{"k":"grid"})", "arr", "-"},
        {R"("type":"insert","arr":{"k":"polar","n":2.9,"fill":"x"})", "arr",
         R"({"bx":0.0,"by":0.0,"fill":360.0,"k":"polar","n":2,"rotItems":true})"},
        {R"("type":"hatch")", "htype", "\"solid\""},
        {R"("type":"hatch","pattern":"spherical")", "pattern", "\"SPHERICAL\""},
        {R"("type":"hatch","pattern":"ANSI31","htype":"Solid")", "htype", "\"pattern\""},
        {R"("type":"gradient")", "htype", "\"gradient\""},
        {R"("type":"hatch","scale":-2)", "scale", "1.0"},
        {R"("type":"dim","kind":"radial")", "kind", "\"radius\""},
        {R"("type":"dim","kind":"aligned","horiz":true)", "kind", "\"aligned\""},
        {R"("type":"dim")", "horiz", "false"},
        {R"("type":"dim","override":"")", "override", "-"},
        {R"("type":"table","cells":[[3,true,null,[1, 2]],4],"rows":[7.5,"x"])", "cells",
         R"([["3","true","","[1,2]"],[]])"},
        {R"("type":"table","rows":[7.5,"x"])", "rows", "[7.5,1.0]"},
        {R"("type":"table")", "th", "2.5"},
    };
    for (const Case& c : cases) {
        EXPECT_EQ(value(c.members, c.key), c.expected) << c.members;
    }
}

// Covers the members around the objects: blocks, layers, layouts, settings and members unknown to
// the program at several levels. A new member that is always written must be added to this text
// too.
TEST(NativeDrawing, RoundsTripByteForByte) {
    const std::string text =
        R"({"_quvImportWarnings":"Text.","app":"quvCAD","blocks":{"A":{"base":{"x":1.0,"y":2.0},"ents":[)"
        R"({"color":"ByLayer","id":0,"layer":"Walls","lt":"ByLayer","lw":"ByLayer","type":"point","x":1.0,"y":2.0}],"note":1},"B \"2\"":{"base":{"x":0.0,"y":0.0},"ents":[]}},)"
        R"("cur":{"color":1,"layer":"Walls","lt":"ByLayer","lw":"ByLayer","more":2},)"
        R"("layers":[{"color":7,"frz":false,"lock":false,"lt":"Continuous","lw":"Default","name":"0","on":true},)"
        R"({"color":"#0a0b0c","frz":true,"lock":true,"lt":"Dashed","lw":0.5,"name":"Walls","on":false,"plot":false,"transparency":20}],)"
        R"("layouts":[{"activeVp":1,"ents":[{"color":"ByLayer","id":4,"layer":"0","lt":"ByLayer","lw":"ByLayer","type":"point","x":1.0,"y":2.0}],"name":"Sheet","orient":"portrait","paper":"Custom","paperHeight":300.0,"paperWidth":200.5,"tab":3,)"
        R"("viewports":[{"clip":[{"x":0.0,"y":0.0},{"x":1.0,"y":0.0},{"x":0.0,"y":1.0}],"cx":1.0,"cy":2.0,"fit":true,"frozenLayers":["Walls"],"locked":true,"old":1,"scale":0.5,"x1":1.0,"x2":2.0,"y1":3.0,"y2":4.0}],)"
        R"("vp":{"clip":[{"x":0.0,"y":0.0},{"x":1.0,"y":0.0},{"x":0.0,"y":1.0}],"cx":1.0,"cy":2.0,"fit":true,"frozenLayers":["Walls"],"locked":true,"old":1,"scale":0.5,"x1":1.0,"x2":2.0,"y1":3.0,"y2":4.0}}],)"
        R"("name":"Plan","nextId":50,"set":{"prec":2,"units":{"format":"decimal"}},"space":"model","v":1,"ents":[)"
        R"({"color":"ByLayer","id":9,"layer":"Walls","lt":"ByLayer","lw":"ByLayer","type":"point","x":1.0,"y":2.0}]})";
    const Document document = read(text);
    EXPECT_EQ(io_json::write_drawing(document), text);
    // The second layer has two unusual members. "plot" has a field of its own, so "transparency"
    // is the only one that is kept as it stands.
    EXPECT_EQ(document.layers[1].kept.size(), 1u);
    // Objects refer to their layer by its index in the list, not by its name: "Walls" is the
    // second layer and has index 1.
    EXPECT_EQ(document.entity(0)->layer, 1u);
    EXPECT_EQ(document.layouts[0].custom_size->first, 200.5);
}

/// The text of a large block may need more memory than there is. So the file must be written in
/// pieces.
TEST(NativeDrawing, IsWrittenInSmallPiecesAlsoWithLargeBlocks) {
    Document drawing;
    Block block;
    for (int i = 0; i < 60'000; ++i) {
        // Each line has its own x, and all ids stay 0. The reader doesn't number them, so the text
        // can still be compared at the end.
        block.entities.emplace_back().geom = Line{{1.0 * i, 0}, {1.0 * i, 9}};
    }
    drawing.blocks.put("PLAN", Shared<Block>(block));
    drawing.blocks.put("ROOM", Shared<Block>(block));
    std::string text;
    std::size_t longest = 0;
    io_json::write_drawing(drawing, [&](std::string_view piece) {
        text += piece;
        longest = std::max(longest, piece.size());
    });
    // Makes sure that the next check means something. Both blocks have the same objects, so each
    // takes about half of more than 10 MiB. A writer that handed over a whole block at once would
    // exceed the limit of 4 MiB.
    EXPECT_GT(text.size(), std::size_t{10} << 20);
    EXPECT_LT(longest, std::size_t{4} << 20);
    // Also shows that the joined pieces are the same text that the other overload returns as one
    // string.
    EXPECT_EQ(io_json::write_drawing(read(text)), text);
}

TEST(NativeDrawing, ReadsAnyObject) {
    const Document empty = read(" {} ");
    EXPECT_EQ(empty.name, "Drawing1");
    EXPECT_EQ(empty.layers, Document().layers);
    EXPECT_TRUE(empty.settings == Document().settings);
    EXPECT_TRUE(io_json::write_drawing(empty).starts_with(usual_start));

    // The next id must be above every id in use, whatever the file says: with "nextId":5 and an
    // object 9 it becomes 10. A higher number from the file is kept, and a negative or broken one
    // counts as missing. After the largest 64-bit id there is no higher one, so the result stays
    // at the maximum instead of wrapping around to 0.
    const std::pair<const char*, std::uint64_t> next_ids[] = {
        {R"("nextId":5,"ents":[{"id":3},{"id":9}])", 10},
        {R"("nextId":50,"ents":[{"id":3}])", 50},
        {R"("nextId":-4)", 1},
        {R"("nextId":7.5)", 1},
        {R"("ents":[{"id":18446744073709551615}])", std::numeric_limits<std::uint64_t>::max()},
    };
    for (const auto& [members, expected] : next_ids) {
        EXPECT_EQ(read("{" + std::string(members) + "}").next_id, expected) << members;
    }
    // A drawing has at least one layer, so that index 0 is valid for the current layer and for
    // objects.
    EXPECT_EQ(read(R"({"layers":[]})").layers.size(), 1u);
    EXPECT_EQ(read(R"({"cur":{"layer":"gone"}})").current_layer, 0u);
    // In the list of a block, entries that aren't objects are skipped, here 3 and [{}]. In the
    // list of the drawing itself they are an error, see SaysWhatIsWrongWithAFile.
    EXPECT_EQ(read(R"({"blocks":{"A":3,"B":{"ents":[3,{"type":"point"},[{}]]}}})")
                  .blocks.find("B")
                  ->entities.size(),
              1u);
    // Repeated lists of objects are joined, 1 + 0 + 2 = 3. For a repeated member of a single
    // object the last value counts instead.
    EXPECT_EQ(read(R"({"ents":[{}],"ents":[],"ents":[{},{}]})").entities.live_count(), 3u);
}

TEST(NativeDrawing, ReadsOldAndStrangeLayers) {
    const Document document = read(
        R"({"layers":[{"name":"A"},{"frz":true,"frozen":false},{"frozen":true},{"frz":"x","frozen":true},)"
        R"({"color":"ByLayer"},{"color":300},{"color":-2},"text",{"lw":0.25,"plot":true,"own":1}]})");
    const std::vector<Layer>& layers = document.layers;
    // Every entry becomes a layer, even the text, so the indexes below are the places in the list.
    ASSERT_EQ(layers.size(), 9u);
    Layer plain;
    plain.name = "A";
    EXPECT_EQ(layers[0], plain);
    // "frz" goes before the older "frozen", and "frozen" counts only if "frz" is missing. So the
    // fourth layer isn't frozen: its "frz" is there, although it isn't a boolean.
    EXPECT_TRUE(layers[1].frozen && layers[2].frozen && !layers[3].frozen);
    // A layer can't take its color from a layer, so "ByLayer" becomes 7, as does the negative
    // number. The number 300 is lowered to 256.
    EXPECT_TRUE(layers[4].color.is_aci(7) && layers[5].color.is_aci(256) &&
                layers[6].color.is_aci(7));
    EXPECT_EQ(layers[7].name, "0");
    // Line weights are stored as whole hundredths: 0.25 in the file is 25 here.
    EXPECT_EQ(layers[8].lineweight, 25);
    EXPECT_EQ(layers[8].kept.size(), 1u);
}

TEST(NativeDrawing, ReadsStrangeLayouts) {
    const Document document = read(
        R"({"layouts":[{},7,{"orient":"Portrait","paper":"Custom","paperWidth":9},{"orient":7,"paper":"custom","paperWidth":9,"paperHeight":9},)"
        R"({"activeVp":-1,"viewports":[{"x1":50,"x2":10,"scale":-2,"clip":[{},{}]},3,{}]}]})");
    const std::vector<Layout>& layouts = document.layouts;
    // The list has five entries. The number 7 is dropped, so the later layouts move up by one.
    ASSERT_EQ(layouts.size(), 4u);
    EXPECT_EQ(layouts[0].name, "Layout1");
    EXPECT_EQ(layouts[0].paper, "Letter");
    EXPECT_TRUE(layouts[0].landscape && !layouts[1].landscape && layouts[2].landscape);
    // A custom size needs the exact paper name "Custom" and both lengths. The second layout has no
    // height, and the third has its paper name in lower case.
    EXPECT_FALSE(layouts[1].custom_size || layouts[2].custom_size);
    // As the width and height of the third layout weren't used for a size, they are kept as
    // unknown members and aren't lost on saving.
    EXPECT_EQ(layouts[2].kept.size(), 2u);
    ASSERT_EQ(layouts[3].viewports.size(), 2u);
    Viewport first, second;
    // The corners are put in order, so 50 and 10 become 10 and 50, and a missing "y2" is read as
    // 100. The negative scale and the clip of only two points are replaced by the defaults, which
    // is why they aren't set here.
    first.x1 = 10, first.x2 = 50, first.y2 = 100;
    second.x2 = second.y2 = 100;
    EXPECT_EQ(layouts[3].viewports[0], first);
    EXPECT_EQ(layouts[3].viewports[1], second);
}

TEST(NativeDrawing, AddsMissingLayersInTheOrderOfTheirFirstObject) {
    // The reader divides the 10,000 objects into several pieces and reads them at the same time.
    // Each piece names layers that are missing in the drawing.
    std::string text =
        R"({"blocks":{"b":{"ents":[{"layer":"in b"},{}]},"a":{"ents":[{"layer":"in a"},{"layer":"L1"}]}},)"
        R"("layers":[{"name":"first"}],"ents":[{"layer":"first"})";
    for (int i = 0; i < 10000; ++i) text += ",{\"layer\":\"L" + std::to_string(i / 1000) + "\"}";
    const Document document = read(text + ",{}]}");
    std::vector<std::string> names;
    for (const Layer& layer : document.layers) names.push_back(layer.name);
    // Layers from the file come first, then those of the drawing's objects, then those of the
    // blocks, although the blocks stand first in the text. The blocks are taken by name, so "in a"
    // comes before "in b".
    EXPECT_EQ(names, (std::vector<std::string>{"first", "L0", "L1", "L2", "L3", "L4", "L5", "L6",
                                               "L7", "L8", "L9", "0", "in a", "in b"}));
    for (std::uint32_t i = 0; i < 10000; ++i) {
        // Object 0 lies on "first", so object i + 1 belongs to number i of the loop. For example,
        // i = 2500 is on "L2", which has index 3 because "first" has index 0.
        ASSERT_EQ(document.entity(i + 1)->layer, i / 1000 + 1);
    }
    // An object of the drawing without a layer asks for the layer "0". It is missing here and gets
    // added after "first" and the ten others, at index 11.
    EXPECT_EQ(document.entity(10001)->layer, 11u);
    const std::vector<Entity>& in_b = document.blocks.find("b")->entities;
    EXPECT_EQ(in_b[0].layer, 13u);
    EXPECT_EQ(in_b[1].layer, 0u);  // an object without a layer gets the first one
    EXPECT_EQ(document.blocks.find("a")->entities[1].layer, 2u);
}

TEST(NativeDrawing, TellsBracketsFromTextsWhereverTheyStand) {
    // The reader searches the text for brackets in steps of 64 bytes. The blanks shift the objects,
    // so that every character comes to lie at the end of such a step.
    for (std::size_t shift = 0; shift < 130; ++shift) {
        // A quote ends a text only after an even number of backslashes. The first text has three
        // before its inner quote, so the brackets after it still belong to the text. The second
        // has two, so its quote does end it. A wrong count would change the number of objects or
        // the texts below.
        const std::string text = "{\"ents\":[" + std::string(shift, ' ') +
                                 R"({"a":"\\\"},{"},{"b":"}\\","c":[{}]},{"\"]}":"\\\\\\\""}]})";
        const Document document = read(text);
        ASSERT_EQ(document.entities.live_count(), 3u) << shift;
        EXPECT_EQ(document.entity(0)->props.text("a"), "\\\"},{");
        EXPECT_EQ(document.entity(2)->props.text("\"]}"), "\\\\\\\"");
    }
}

TEST(NativeDrawing, SaysWhatIsWrongWithAFile) {
    struct Case {
        std::string text, reason;
    };
    // Lines and columns count from 1, and the place is where the wrong part starts, or one past
    // the end for a file that is cut off. The nesting limit is 128 levels: after the 5 characters
    // of {"a": the map and 127 lists fit, and the 128th list, at column 5 + 128 = 133, is refused.
    // The 200,000 brackets would exhaust the stack if the reader followed them all.
    const Case cases[] = {
        {"", "the file is cut off at line 1 column 1"},
        {"[]", "expected a quvCAD drawing at line 1 column 1"},
        {"\xEF\xBB\xBF{}", "expected a quvCAD drawing at line 1 column 1"},
        {"{}x", "unexpected characters after the end at line 1 column 3"},
        {"{\n\"ents\":{}}", "expected a list of objects at line 2 column 8"},
        {R"({"ents":[{},3]})", "expected a map at line 1 column 13"},
        {R"({"ents":[3]})", "expected a map at line 1 column 10"},
        {R"({"ents":[{}{}]})", "expected ',' or ']' at line 1 column 12"},
        {R"({"ents":[{},]})", "expected a map at line 1 column 13"},
        {R"({"ents":[{"a":1,}]})", "expected a key at line 1 column 17"},
        {R"({"ents":[{"x1":1e999}]})", "number out of range at line 1 column 16"},
        {"{\"ents\":[{\"str\":\"caf\xE9\"}]}", "invalid UTF-8 at line 1 column 21"},
        {R"({"ents":[{"a":"}]},{)", "the file is cut off at line 1 column 21"},
        {R"({"ents":[{"type":"line")", "the file is cut off at line 1 column 24"},
        {"{\"a\":" + std::string(200000, '[') + "}", "nested too deeply at line 1 column 133"},
        {"{\"ents\":[" + std::string(200000, '{'), "expected a key at line 1 column 11"},
    };
    for (const Case& c : cases) {
        // Calls the reader directly, as the helper read() would record each expected error as a
        // failure.
        const Result<Document> read = io_json::read_drawing(c.text);
        ASSERT_FALSE(read) << c.text;
        // Shows only the start of the text, because some cases are 200,000 characters long.
        EXPECT_EQ(read.reason(), "This is not a quvCAD file: " + c.reason) << c.text.substr(0, 100);
    }
}

TEST(NativeDrawing, IsWrittenInDrawOrderWithoutEmptySlots) {
    Document document;
    for (const int order : {0, -1, 5, 0}) {
        Entity point;
        // The x is the slot that the point is about to get, which later tells the points apart.
        // The y isn't a number; JSON has no form for that, so it must be written as null.
        point.geom = Point{{static_cast<double>(document.entities.size()), std::nan("")}};
        point.dorder = order;
        document.entities.append(point);
    }
    document.entities.append(Entity());
    // Empties the slot of the entity that was just added. The writer must skip it, or the reader
    // would find a fifth object.
    document.entities.put(4, std::nullopt);
    // There is no such layer. The writer must cope with an index beyond the list.
    document.current_layer = 99;
    document.name = "bad \xFF name";
    // A kept member with the name of a real one must not be written. The reader would refuse the
    // text, since "ents" has to be a list.
    document.kept.set_text("ents", "not twice");
    document.kept.set_text("_quvNativeRecoveryPath", "/home");

    const std::string text = io_json::write_drawing(document);
    EXPECT_EQ(text.find("_quvNativeRecoveryPath"), text.npos);
    EXPECT_NE(text.find("\"y\":null"), text.npos);
    const Document again = read(text);
    EXPECT_EQ(again.name, "bad \uFFFD name");
    std::vector<double> places;
    again.entities.for_each(
        [&](EntityIndex, const Entity& e) { places.push_back(e.as<Point>()->p.x); });
    // The draw orders of the points 0 to 3 are 0, -1, 5 and 0. Sorted, point 1 comes first and
    // point 2 last, while 0 and 3 are equal and keep their order.
    EXPECT_EQ(places, (std::vector<double>{1, 0, 3, 2}));
}

// An object of the drawing lies in 2 levels, the map and its list, but in a block or a layout it
// lies in 4. The reader therefore allows objects of the drawing 2 levels less than the general
// limit of 128. With 123 lists the object takes 124 levels, so it reaches 126 in the drawing and
// exactly 128 in a block. One more list is refused at once, at column 24 + 124 = 148, rather than
// after a later save.
TEST(NativeDrawing, StaysReadableWhenItsDeepestObjectMovesIntoABlock) {
    const auto with_levels = [](std::size_t levels) {
        return io_json::read_drawing("{\"ents\":[{\"id\":1,\"deep\":" + std::string(levels, '[') +
                                     std::string(levels, ']') + "}]}");
    };
    EXPECT_EQ(with_levels(124).reason(),
              "This is not a quvCAD file: nested too deeply at line 1 column 148");
    Document document = read(io_json::write_drawing(*with_levels(123)));
    const Entity deepest = *document.entities.at(0);
    // Puts the same object into a block and into a layout, the two places that add levels around
    // it.
    document.blocks.put("A", Shared<Block>(Block{{deepest}, {}, {}}));
    document.layouts.emplace_back().entities.append(deepest);
    const std::string text = io_json::write_drawing(document);
    EXPECT_EQ(io_json::write_drawing(read(text)), text);
}

TEST(OutsideDrawings, AreRepairedAndTold) {
    // The blocks A and B insert each other, which would never end when they are drawn. The
    // warnings stored in the file must come first in the notes, followed by what was repaired.
    Result<outside::Loaded> loaded = outside::load(
        R"({"_quvNativeRecoveryPath":"/home/me/thesis","_quvImportWarnings":"Two solids were left out.",)"
        R"("blocks":{"A":{"ents":[{"type":"insert","name":"B"},{"type":"point"}]},"B":{"ents":[{"type":"insert","name":"A"}]}}})",
        outside::Format::Native);
    ASSERT_TRUE(loaded) << loaded.reason();
    EXPECT_FALSE(loaded->document.kept.has("_quvNativeRecoveryPath"));
    EXPECT_TRUE(
        loaded->notes.starts_with("Two solids were left out. Removed references that made block"))
        << loaded->notes;
    // Running the repair again finds nothing left to remove, so the circle is really broken.
    EXPECT_TRUE(loaded->document.remove_self_references().empty());

    loaded = outside::load(R"({"ents":[{},{"id":7},{}]})", outside::Format::Native);
    ASSERT_TRUE(loaded) << loaded.reason();
    // Starts with 0 and the next free id, and adds the ids of the three objects. Five different
    // values mean that each object got an id of its own, that none is 0 and that the next id isn't
    // taken yet. The id 7 from the file must stay.
    std::set<std::uint64_t> ids{0, loaded->document.next_id};
    loaded->document.entities.for_each([&](EntityIndex, const Entity& e) { ids.insert(e.id); });
    EXPECT_EQ(ids.size(), 5u);
    EXPECT_TRUE(ids.contains(7));

    EXPECT_EQ(outside::format_of("PLAN.DXF"), outside::Format::Dxf);
    // Only a last ending "dxf" after a real name counts, in upper or lower case. Everything else
    // is taken as the native format, also a bare ".dxf" and an empty name.
    for (const char* name : {"plan.dxf.json", "dxf", ".dxf", "plan.quvcad", ""}) {
        EXPECT_EQ(outside::format_of(name), outside::Format::Native) << name;
    }
}

}  // namespace
}  // namespace quv
