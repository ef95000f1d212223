/*
 * Feeds small DXF files, built in memory, to `read_dxf` and checks the document or the message
 * that comes back. The files are mostly written as "code value" pairs separated by " / ", which
 * `groups`, `section` and `entities_file` turn into file text. `entities_file` also writes the end
 * mark of the file, while a file made with `section` alone still needs `groups("0 EOF")`. Tests of
 * messages go through `outcome`, and the others look into the document after asserting that it was
 * read. No state is shared between tests, so they can run in any order.
 */
#include <gtest/gtest.h>

#include "base/numbers.h"
#include "display/hatch/hatch.h"
#include "dxf_text.h"
#include "model/units.h"

namespace quv::io_dxf {
namespace {

// The length must be given, because the text ends with a zero byte that a plain string constructor
// would drop: 18 letters and spaces, then CR, LF, 1A and 00 make 22 bytes.
constexpr std::string_view sentinel("AutoCAD Binary DXF\r\n\x1a\0", 22);

/// Returns what the user is told about a file: why it can't be read, or else the import note, which
/// may be empty.
std::string outcome(std::string_view file) {
    // A failure and a note come back as the same kind of string, so an expected "" means both that
    // the file was read and that there was nothing to report.
    const Result<Document> drawing = read_dxf(file);
    return drawing ? warnings_of(*drawing) : drawing.reason();
}

// The reader refuses the whole file when one object isn't flat, wherever the height stands: at the
// end of a line, in the elevation of a polyline, in a vertex or in the base point of a block.
TEST(DxfReader, RefusesWhatIsNoDrawingOrNotFlat) {
    struct Case {
        std::string file;
        const char* reason;
    };
    const std::string tilted = "This DXF has objects on tilted 3D planes.";
    const std::string raised = "This DXF contains nonzero Z coordinates or elevation.";
    // The array cases sit around the limit of 20000 items. 101 × 200 gives 20200 and is refused,
    // while 100 × 200 gives exactly 20000 and passes below. The message names 101 although a
    // second group 70 with the value 1 follows, so the first value counts. With 1e19 in both
    // directions, the product would overflow a 64-bit integer, and the file must still be refused.
    const std::pair<std::string, std::string> cases[] = {
        {"", "This is not a DXF file."},
        {"\xEF\xBB\xBF" + entities_file("0 LINE"), "This is not a DXF file."},
        {std::string(sentinel), "This is not a DXF file."},
        {std::string(sentinel) + std::string("\0SECTION", 8), "This binary DXF file is damaged."},
        {entities_file("0 LINE / 30 5 / 0 LINE / 210 0 / 220 1 / 230 0"), tilted},
        {entities_file("0 LINE / 31 0.001"), raised},
        {entities_file("0 LWPOLYLINE / 38 3"), raised},
        {entities_file("0 POLYLINE / 0 VERTEX / 30 3 / 0 SEQEND"), raised},
        {section("BLOCKS", "0 BLOCK / 2 A / 30 10 / 0 ENDBLK"), raised},
        {entities_file("0 INSERT / 2 A / 70 101 / 71 200 / 70 1"),
         "The DXF contains a 101 × 200 block array. Split arrays larger than 20000 items"},
        {entities_file("0 INSERT / 2 A / 70 1e19 / 71 1e19"), "The DXF contains a"},
    };
    for (const auto& [file, reason] : cases) {
        // Only the beginning is compared, so a case may give a shortened reason. The message for
        // 1e19 is checked just up to the place where the numbers start.
        EXPECT_EQ(outcome(file).substr(0, reason.size()), reason) << file;
    }
    // These objects count as flat: their normal is (0, 0, 0) or points down. For a VIEWPORT, group
    // 210 may have any value.
    EXPECT_EQ(
        outcome(entities_file("0 LINE / 30 1e-11 / 210 0 / 220 0 / 230 0 / 0 CIRCLE / 230 -1 / "
                              "0 INSERT / 2 A / 70 100 / 71 200")),
        "");
    EXPECT_EQ(outcome(entities_file("0 VIEWPORT / 36 1 / 210 5")),
              "DXF import omitted unsupported objects: VIEWPORT. Keep the original source file.");
}

TEST(DxfReader, NotesWhatItLeavesOut) {
    // Each omitted type is named once and in alphabetical order, whatever the order in the file:
    // IMAGE, XLINE, XLINE, ACAD_TABLE becomes "ACAD_TABLE, IMAGE, XLINE". Losses that are no
    // object types, such as widths or paper settings, are part of the same list.
    const std::pair<const char*, const char*> cases[] = {
        {"0 LINE / 0 IMAGE / 0 XLINE / 0 XLINE / 0 ACAD_TABLE", "ACAD_TABLE, IMAGE, XLINE"},
        {"0 INSERT / 2 A / 66 1 / 0 ATTRIB / 1 Title / 0 SEQEND", "ATTRIB"},
        {"0 LWPOLYLINE / 43 0.5 / 0 DIMENSION / 2 *D1",
         "DIMENSION (missing definition points, using block graphics if available)"},
        {"0 POLYLINE / 0 VERTEX / 40 0.5 / 0 SEQEND",
         "per-vertex and tapered polyline widths (constant header widths retained)"},
        {"0 LINE / 67 1 / 0 XLINE",
         "XLINE, original paper settings (sheet geometry loaded on default Letter pages)"},
    };
    for (const auto& [groups, omitted] : cases) {
        // The whole note is compared, so an additional warning makes the case fail too.
        EXPECT_EQ(
            outcome(entities_file(groups)),
            message("DXF import omitted unsupported objects: {}. Keep the original source file.",
                    std::string_view(omitted)));
    }
}

TEST(DxfReader, TellsOfDrawingsThatLieInFilesOfTheirOwn) {
    // Only "sewers" and "Trees" count as missing. The first is reported by the file name at the
    // end of its path, the second by its block name, because it has no path. "Trees" is reached
    // only through the block "empty", which inserts it in other letter case. "unused" is never
    // inserted, and "bound" has an object of its own, so neither is reported.
    const std::string blocks =
        section("BLOCKS",
                "0 BLOCK / 2 sewers / 70 4 / 1 P:\\site\\sewers.dxf / "
                "0 ENDBLK / 0 BLOCK / 2 Trees / 70 12 / 0 ENDBLK / "
                "0 BLOCK / 2 unused / 70 4 / 1 unused.dxf / 0 ENDBLK / "
                "0 BLOCK / 2 bound / 70 4 / 1 bound.dxf / 0 LINE / 0 ENDBLK / "
                "0 BLOCK / 2 empty / 0 INSERT / 2 TREES / 0 ENDBLK");
    const std::string entities = section("ENTITIES",
                                         "0 INSERT / 2 sewers / 0 INSERT / 2 sewers / "
                                         "0 INSERT / 2 bound / 0 INSERT / 2 empty / 0 XLINE");
    // "sewers" is inserted twice but named once. "Trees" comes first because capital letters sort
    // before small ones.
    const std::string missing =
        "Attached drawings are missing from this file: Trees, sewers.dxf. Ask the sender to bind "
        "them to it.";
    const std::string cut = "Clipped references are shown in full.";
    const std::string omitted =
        "DXF import omitted unsupported objects: XLINE. Keep the original source file.";
    const std::string end = groups("0 EOF");
    EXPECT_EQ(outcome(blocks + entities + end), missing + " " + omitted);
    // A filter in the OBJECTS section is enough for the note on clipping. The order of the
    // sentences is fixed: missing drawings, clipping, omitted objects.
    EXPECT_EQ(outcome(blocks + entities + section("OBJECTS", "0 SPATIAL_FILTER") + end),
              missing + " " + cut + " " + omitted);
    // The blocks that lack their drawings are still in this file, but nothing in it inserts them,
    // so there is nothing to report.
    EXPECT_EQ(outcome(blocks + entities_file("0 INSERT / 2 bound")), "");
}

/// A table in the file can move an object to the place of another one in the draw order. For
/// example, "331 A / 5 11" sorts the object A as if its handle were 11, so it comes after the
/// object 10. Objects that are not in the table are sorted by their own handles. Handles are
/// hexadecimal.
TEST(DxfReader, PutsObjectsInTheOrderInWhichTheyWereDrawn) {
    // The x coordinate tells the points apart after sorting: the handles A, B and 10 (10, 11 and
    // 16 in decimal) belong to 1, 2 and 3. Read as decimal numbers, the handles would not give
    // this order.
    const std::string three = "0 POINT / 5 A / 10 1 / 0 POINT / 5 B / 10 2 / 0 POINT / 5 10 / 10 3";
    const auto digit = [](const Entity& entity) {
        return format_shortest(entity.as<Point>()->p.x);
    };
    // Besides collecting the order, this checks that ids rise in the new order. So ids must be
    // given after sorting, or be sorted along with the objects. The start value 0 also demands
    // that no id is 0.
    const auto order_in = [&](const EntityStore& objects) {
        std::string order;
        std::uint64_t last_id = 0;
        objects.for_each([&](EntityIndex, const Entity& entity) {
            order += digit(entity);
            EXPECT_GT(entity.id, std::exchange(last_id, entity.id));
        });
        return order;
    };
    // The leading "5 99" is the handle of the table itself and must not be paired with an object.
    // In the first case, A sorts as B and B as A, which gives 2, 1, 3. In the third, the object 10
    // sorts as 1 and comes first. An entry for the unknown handle 77 changes nothing.
    const struct {
        const char *table, *order;
    } cases[] = {
        {"5 99 / 331 A / 5 B / 331 B / 5 A", "213"},
        {"5 99 / 330 1F / 331 A / 5 11", "231"},
        {"5 99 / 331 10 / 5 1", "312"},
        {"5 99", "123"},
        {"5 99 / 331 77 / 5 1", "123"},
    };
    for (const auto& c : cases) {
        // The same three points stand in a block and in the drawing, so one table has to reorder
        // both.
        const auto drawing = read_dxf(
            section("BLOCKS", "0 BLOCK / 2 Tree / " + three + " / 0 ENDBLK") +
            section("ENTITIES", three) +
            section("OBJECTS", "0 SORTENTSTABLE / " + std::string(c.table)) + groups("0 EOF"));
        ASSERT_TRUE(drawing) << drawing.reason();
        EXPECT_EQ(order_in(drawing->entities), c.order) << c.table;
        std::string in_block;
        for (const Entity& entity : drawing->blocks.find("Tree")->entities) {
            in_block += digit(entity);
        }
        EXPECT_EQ(in_block, c.order) << c.table;
    }
    // If the table doesn't mention the objects of a layout, they keep the order of the file.
    const auto drawing =
        read_dxf(section("ENTITIES", three + " / 0 POINT / 8 Sheet / 5 21 / 10 4 / 67 1 / "
                                             "0 POINT / 8 Sheet / 5 20 / 10 5 / 67 1") +
                 section("OBJECTS", "0 SORTENTSTABLE / 331 A / 5 11") + groups("0 EOF"));
    ASSERT_TRUE(drawing) << drawing.reason();
    EXPECT_EQ(order_in(drawing->entities), "231");
    // The handles are 21 and then 20, so sorting by handle would give "54".
    EXPECT_EQ(order_in(drawing->layouts.at(0).entities), "45");
    EXPECT_EQ(drawing->layer_of(*drawing->layouts.at(0).entities.at(1)).name, "Sheet");
}

TEST(DxfReader, SaysNothingOfWidthsThatStay) {
    // The first vertex has no widths and takes those of the header, and the second repeats them.
    // The polyline thus has the constant width 0.5, and nothing is lost.
    EXPECT_EQ(outcome(entities_file(
                  "0 POLYLINE / 40 0.5 / 41 0.5 / 0 VERTEX / 0 VERTEX / 40 0.5 / 41 0.5 / "
                  "0 SEQEND / 0 LWPOLYLINE / 43 0.5 / 10 0 / 20 0 / 40 0.5 / 41 0.5")),
              "");
    EXPECT_NE(outcome(entities_file("0 POLYLINE / 40 0.5 / 41 1 / 0 VERTEX / 0 SEQEND")), "");
    // A width of 0 at a vertex is a value of its own. If it were taken for a missing one, the
    // header's width 1 would apply and the taper would go unreported.
    EXPECT_NE(outcome(entities_file("0 POLYLINE / 40 1 / 41 1 / 0 VERTEX / 41 0 / 0 SEQEND")), "");
}

// Known patterns are found in any letter case. Replaced ones are listed in capitals, sorted and
// without repetition, so "Pebbles" and "PEBBLES" give one entry. The hatch `_USER`, which brings
// one line of its own, isn't listed.
TEST(DxfReader, NamesThePatternsThatItReplaces) {
    EXPECT_EQ(
        outcome(entities_file("0 HATCH / 2 SOLID / 0 HATCH / 2 ansi31 / 0 HATCH / 2 Pebbles / "
                              "0 HATCH / 2 PEBBLES / 0 HATCH / 2 lawn / 0 HATCH / 2 _USER / "
                              "78 1 / 53 0 / 79 0")),
        "Hatch patterns shown as ANSI31: LAWN, PEBBLES.");
}

TEST(DxfReader, ShowsLinetypesAsThoseThatTheyAreOrResemble) {
    // Group 49 gives a dash if positive, a gap if negative and a dot if 0. ISO04 has one dot
    // between its dashes and resembles Center, while DIVIDE has two and resembles Phantom. TRACKS
    // has no gap at all, so it is shown as Continuous.
    const std::string tables =
        section("TABLES",
                "0 LTYPE / 2 Hidden Line / 49 5 / 49 -2 / 0 LTYPE / 2 DOTS / 49 0 / 49 -1 / "
                "0 LTYPE / 2 ISO04 / 49 24 / 49 -3 / 49 0 / 49 -3 / "
                "0 LTYPE / 2 DIVIDE / 49 12 / 49 -6 / 49 0 / 49 -6 / 49 0 / 49 -6 / "
                "0 LTYPE / 2 TRACKS / 49 1 / 49 1 / 0 LTYPE / 2 FULL / 73 0 / "
                "0 LTYPE / 2 CENTERX2 / 49 1 / 49 -1 / 0 LTYPE / 2 UNUSED / 49 1 / 49 -1 / "
                "0 LAYER / 2 A / 6 plan|HIDDENX2 / 0 LAYER / 2 B / 6 DIVIDE / "
                "0 LAYER / 2 C / 6 CONTINUOUS");
    // The name is tried before the pattern: a prefix up to "|" or "$" and a suffix "2" or "X2"
    // don't count, so CENTERX2 is Center although its dashes would make it Dashed. "X2" alone
    // leaves no name to look up and becomes Continuous.
    const std::pair<const char*, const char*> cases[] = {
        {"HIDDEN2", "Hidden"},        {"plan$0$DASHED2", "Dashed"}, {"a|b$0$phantomx2", "Phantom"},
        {"CENTERX2", "Center"},       {"HIDDEN LINE", "Dashed"},    {"Dots", "Dot"},
        {"ISO04", "Center"},          {"DIVIDE", "Phantom"},        {"TRACKS", "Continuous"},
        {"FULL", "Continuous"},       {"missing", "Continuous"},    {"X2", "Continuous"},
        {"Continuous", "Continuous"}, {"BYLAYER", "ByLayer"},       {"BYBLOCK", "ByBlock"},
    };
    std::string lines;
    // Each piece ends with a separator, so the text needs one more object at the end. This is the
    // POINT below.
    for (const auto& [name, shown] : cases) lines += "0 LINE / 6 " + std::string(name) + " / ";
    const Result<Document> drawing = read_dxf(tables + entities_file(lines + "0 POINT"));
    ASSERT_TRUE(drawing) << drawing.reason();
    EntityIndex next = 0;
    for (const auto& [name, shown] : cases) {
        EXPECT_EQ(linetype::name(drawing->entities.at(next++)->lt), shown) << name;
    }
    // The layers of the file start at index 2, because "0" and "Defpoints" come first in the
    // document.
    EXPECT_EQ(drawing->layers[2].linetype, "Hidden");
    EXPECT_EQ(drawing->layers[3].linetype, "Phantom");
    EXPECT_EQ(drawing->layers[4].linetype, "Continuous");
    // Linetypes are reported only if they are used and drawn differently from their definition. So
    // UNUSED isn't named, nor is FULL, which has no dashes, nor "missing", which has no
    // definition. DIVIDE is used by a line and a layer but named once.
    EXPECT_EQ(warnings_of(*drawing),
              "Linetypes shown as Continuous: TRACKS. Linetypes shown as Dashed: HIDDEN LINE. "
              "Linetypes shown as Center: ISO04. Linetypes shown as Phantom: DIVIDE. "
              "Linetypes shown as Dot: DOTS.");
}

TEST(DxfReader, KeepsWhatStandsBeforeTheDamage) {
    // The file breaks off after the beginning of its third line. This line is left out, because a
    // part of its data may be missing.
    const std::string two_lines =
        groups("0 SECTION / 2 ENTITIES / 0 LINE / 8 A / 0 LINE / 8 B / 0 LINE / 10 7");
    const std::string ends_early =
        "The file is incomplete, so part of the drawing is missing. Ask the sender for a new copy.";
    // A file that can't be read counts as 0 objects, which none of the checks below expects.
    const auto count = [](const std::string& file) {
        const Result<Document> drawing = read_dxf(file);
        return drawing ? drawing->entities.live_count() : 0;
    };
    EXPECT_EQ(count(two_lines + "10"), 2u);
    EXPECT_EQ(outcome(two_lines + "10"), ends_early);
    // Blank lines at the end are treated as a file that breaks off, not as damage at a certain
    // line.
    EXPECT_EQ(outcome(two_lines + "\n \n"), ends_early);
    // Position 0 means that the sentence on the incomplete file comes before the note on omitted
    // objects.
    EXPECT_EQ(outcome(section("ENTITIES", "0 LINE / 0 XLINE")).find(ends_early), 0u);
    // The blank line stands where a group code belongs. The reader stops there and doesn't look
    // for the next sound pair, so the LINE after it isn't counted.
    EXPECT_EQ(count(two_lines + "\n0\nLINE\n"), 2u);
    EXPECT_NE(outcome(two_lines + "oops\n0\nLINE\n").find("from line 17 on"), std::string::npos);
    EXPECT_EQ(outcome(two_lines + groups("0 EOF") + "trash\ntrash\n"), "");
    // A polyline that breaks off is left out, because its first vertices would enclose another
    // area.
    const std::string corners = groups("0 POLYLINE / 70 1 / 0 VERTEX / 0 VERTEX / 10 5 / 0 VERTEX");
    // The third line counts here, because the POLYLINE after it shows that its data is complete.
    EXPECT_EQ(count(two_lines + corners + "10\n"), 3u);
    // SEQEND completes the polyline, so it is kept although the file has no end mark.
    EXPECT_EQ(count(two_lines + corners + groups("0 SEQEND / 8 0")), 4u);
    // The reader reads all sections with objects, but nothing after the end mark of the file.
    EXPECT_EQ(
        count(section("ENTITIES", "0 LINE") + entities_file("0 LINE") + entities_file("0 LINE")),
        2u);
}

TEST(DxfReader, ReadsBinaryFilesLikeTextFiles) {
    const auto text = [](std::string_view value) { return std::string(value) + '\0'; };
    // Group codes take two bytes, the lower one first. The value of group 62 has the same form, so
    // this function writes it too.
    const auto code = [](int code) { return std::string{char(code & 255), char(code >> 8)}; };
    // The bytes are those of the double 0x4004000000000000, the lowest first. The length 8 is
    // needed because the text begins with zeros.
    const std::string x = std::string("\0\0\0\0\0\0\x04\x40", 8);  // 2.5 in binary form
    // The byte after EOF belongs to no group, and the reader must ignore it.
    const std::string file =
        std::string(sentinel) + code(0) + text("SECTION") + code(2) + text("HEADER") + code(9) +
        text("$DWGCODEPAGE") + code(3) + text("ANSI_1251") + code(0) + text("ENDSEC") + code(0) +
        text("SECTION") + code(2) + text("ENTITIES") + code(0) + text("LINE") + code(8) +
        text("\xCF\xEB\xE0\xED") + code(62) + code(3) + code(10) + x + code(0) + text("EOF") + "\1";
    const Result<Document> drawing = read_dxf(file);
    ASSERT_TRUE(drawing) << drawing.reason();
    const Entity* entity = drawing->entities.at(0);
    ASSERT_TRUE(entity && entity->as<Line>());
    EXPECT_EQ(drawing->layer_of(*entity).name, "План");
    EXPECT_EQ(entity->color, Color::aci(3));
    EXPECT_EQ(entity->as<Line>()->a, (P{2.5, 0}));
}

TEST(DxfReader, ReadsOldTextsInTheCodePageOfTheHeader) {
    struct Case {
        const char *code_page, *name, *expected;
    };
    // The first name is split into two literals because a hex escape takes in all hex digits after
    // it, so "\x96" and "3" would merge. The last two cases show the fallbacks: an unknown code
    // page is read like ANSI_1252, and a name that is valid UTF-8 stays as it is, whatever the
    // header says.
    const Case cases[] = {
        {"ANSI_1252",
         "H\xF6he 3,00\x96"
         "3,50 m \x84Nord\x93 5 \x80",
         "Höhe 3,00–3,50 m „Nord“ 5 €"},
        {"ANSI_1251", "\xCF\xEB\xE0\xED", "План"},
        {"ansi_932", "\x95\x5C", "表"},  // its second byte is a backslash
        {"dos850", "T\x81r", "Tür"},
        {"ISO8859-2", "\xB1", "ą"},
        {"nobody's", "T\xFCr", "Tür"},
        {"ANSI_1251", "Tür", "Tür"},
    };
    for (const Case& c : cases) {
        const std::string name = c.name;
        // The same bytes serve as block name, layer name and text, so all three must be decoded
        // alike.
        const std::string file =
            section("HEADER", "9 $DWGCODEPAGE / 3 " + std::string(c.code_page)) +
            section("BLOCKS", "0 BLOCK / 2 " + name + " / 0 ENDBLK") +
            entities_file("0 TEXT / 8 " + name + " / 1 " + name);
        const Result<Document> drawing = read_dxf(file);
        ASSERT_TRUE(drawing) << drawing.reason();
        const Entity& text = *drawing->entities.at(0);
        EXPECT_EQ(text.as<Text>()->s.str(), c.expected);
        EXPECT_EQ(drawing->layer_of(text).name, c.expected);
        EXPECT_TRUE(drawing->blocks.find(c.expected)) << c.expected;
    }
}

/// Some programs write names in UTF-8, but texts in the code page that the header of the file
/// names.
TEST(DxfReader, ReadsNamesInUtf8) {
    // The bytes D8 BD are also valid UTF-8 for a single letter, but as a text in this file they
    // must give "Ø½". The layer "T\xFCr" is the opposite case: it isn't valid UTF-8, so this name
    // is read in the code page.
    const std::string file =
        section("HEADER", "9 $ACADVER / 1 AC1018 / 9 $DWGCODEPAGE / 3 ANSI_1252") +
        section("TABLES",
                "0 LAYER / 2 Straße / 0 LTYPE / 2 Zäune / 49 1 / 49 -1 / 0 DIMSTYLE / 2 Maße") +
        entities_file(
            "0 TEXT / 8 Straße / 1 H\xF6he / 0 TEXT / 8 T\xFCr / 1 \xD8\xBD / "
            "0 LINE / 6 Zäune / 0 MTEXT / 3 \xD8\xBD / 1 \xD8 / "
            "0 DIMENSION / 3 Maße / 10 0 / 20 0 / 13 0 / 23 0 / 14 1 / 24 0");
    const Result<Document> drawing = read_dxf(file);
    ASSERT_TRUE(drawing) << drawing.reason();
    const Entity &first = *drawing->entities.at(0), &second = *drawing->entities.at(1);
    EXPECT_EQ(drawing->layer_of(first).name, "Straße");
    EXPECT_EQ(first.as<Text>()->s.str(), "Höhe");
    EXPECT_EQ(drawing->layer_of(second).name, "Tür");
    EXPECT_EQ(second.as<Text>()->s.str(), "Ø½");
    // The linetype is known only by its dashes in the table. Dashed therefore shows that the name
    // of the line and the name in the table were decoded to the same string.
    EXPECT_EQ(drawing->entities.at(2)->lt, linetype::index_from_name("Dashed"));
    // The text of an MTEXT comes in pieces, group 3 before group 1, which are joined.
    EXPECT_EQ(drawing->entities.at(3)->as<Text>()->s.str(), "Ø½Ø");
    EXPECT_EQ(drawing->entities.at(4)->dim()->style->str(), "Maße");
}

TEST(DxfReader, KeepsTheTextsBesideADamagedOne) {
    // The second text ends in the middle of a two-byte character, and the third is in the code
    // page. Neither may change how the first one is read, which is UTF-8.
    const std::string file =
        section("HEADER", "9 $ACADVER / 1 AC1027 / 9 $DWGCODEPAGE / 3 ANSI_1252") +
        entities_file("0 TEXT / 8 Türen / 1 Höhe / 0 TEXT / 1 cut\xC3 / 0 TEXT / 1 T\xFCr");
    const Result<Document> drawing = read_dxf(file);
    ASSERT_TRUE(drawing) << drawing.reason();
    const Entity& first = *drawing->entities.at(0);
    EXPECT_EQ(drawing->layer_of(first).name, "Türen");
    EXPECT_EQ(first.as<Text>()->s.str(), "Höhe");
    EXPECT_EQ(drawing->entities.at(2)->as<Text>()->s.str(), "Tür");
}

TEST(DxfReader, ReadsLayersUnitsBlocksAndSheets) {
    // A negative colour switches a layer off, so "62 -3" is colour 3 and off. "70 5" is 1 + 4,
    // frozen and locked. The colour 16711680 is 0xFF0000, pure red. The LAYER without a name is
    // skipped.
    const std::string file =
        section("HEADER", "9 $ACADVER / 1 AC1032 / 9 $INSUNITS / 70 6") +
        section("TABLES",
                "0 TABLE / 2 LAYER / 0 LAYER / 2 Walls / 62 -3 / 70 5 / 370 25 / 290 0 / 6 Dot / "
                "0 LAYER / 2 0 / 420 16711680 / 0 LAYER / 62 1 / "
                "0 LAYER / 2 Defpoints / 62 -7 / 420 16777215 / 0 ENDTAB") +
        section("BLOCKS",
                "0 BLOCK / 2 *Model_Space / 0 ENDBLK / 0 BLOCK / 2 $PAPER_SPACE / 0 ENDBLK / "
                "0 BLOCK / 2 A / 10 5 / 20 7 / 0 LINE / 8 New / "
                "0 ENDBLK / 0 BLOCK / 2 A / 0 POINT / 0 POINT / 0 ENDBLK") +
        entities_file(
            "0 LINE / 8 Walls / 0 LINE / 410 Plan / 0 LINE / 67 1 / 410 PLAN / 0 LINE / 410 MODEL");
    const Result<Document> drawing = read_dxf(file);
    ASSERT_TRUE(drawing) << drawing.reason();

    EXPECT_EQ(UnitFormat::from_settings(drawing->settings).unit, "m");
    ASSERT_EQ(drawing->layers.size(), 4u);  // "0", "Defpoints", "Walls" and "New"
    EXPECT_EQ(drawing->layers[0].color, Color::rgb(255, 0, 0));
    // This layer has both "62 -7" and the true colour white, 0xFFFFFF, and must end with colour 7.
    EXPECT_EQ(drawing->layers[1].color, Color::aci(7));
    const Layer& walls = drawing->layers[2];
    EXPECT_EQ(walls.name, "Walls");
    EXPECT_EQ(walls.color, Color::aci(3));
    EXPECT_TRUE(!walls.on && walls.frozen && walls.locked && !walls.plot);
    EXPECT_EQ(walls.lineweight, 25);
    EXPECT_EQ(walls.linetype, "Dot");

    // The blocks for model and paper space are not kept. Of the two blocks named A, the later one
    // wins, with its two points. The layer "New" stays, although only the line in the first A uses
    // it.
    ASSERT_EQ(drawing->blocks.size(), 1u);
    EXPECT_EQ(drawing->blocks.find("A")->entities.size(), 2u);

    EXPECT_EQ(drawing->entities.live_count(), 2u);
    // Ids are given in file order across the model and the sheets. The two lines on the sheet take
    // 2 and 3, so the second line in the model gets 4.
    EXPECT_EQ(drawing->entities.at(1)->id, 4u);
    EXPECT_EQ(drawing->next_id, 5u);
    ASSERT_EQ(drawing->layouts.size(), 1u);
    // "Plan" and "PLAN" are one sheet, which keeps the first spelling. Group 410 is enough to put
    // a line there, even without "67 1", while "MODEL" means the model in any letter case.
    EXPECT_EQ(drawing->layouts[0].name, "Plan");
    EXPECT_EQ(drawing->layouts[0].entities.size(), 2u);
}

TEST(DxfReader, FindsNamesInAnyCaseWhereNoneIsEqual) {
    // "Walls" and "WALLS" are both kept. An equal name wins, and otherwise the first that differs
    // only in case: "WALLS" finds the second layer, "walls" the first. This also holds for letters
    // outside ASCII, as in "TÜREN".
    const std::string tables =
        "0 TABLE / 2 LAYER / 0 LAYER / 2 Walls / 0 LAYER / 2 WALLS / 0 LAYER / 2 Türen / "
        "0 LAYER / 2 DEFPOINTS / 62 3 / 0 ENDTAB";
    const std::string blocks =
        "0 BLOCK / 2 Door / 0 INSERT / 2 KNOB / 0 ENDBLK / 0 BLOCK / 2 DOOR / 0 ENDBLK / "
        "0 BLOCK / 2 Knob / 0 ENDBLK";
    const Result<Document> drawing =
        read_dxf(section("TABLES", tables) + section("BLOCKS", blocks) +
                 entities_file("0 INSERT / 8 WALLS / 2 DOOR / 0 INSERT / 8 walls / 2 door / "
                               "0 INSERT / 8 TÜREN / 2 DOoR / 0 INSERT / 8 defpoints / 2 gone / "
                               "0 INSERT / 8 New / 2 Door / 0 INSERT / 8 NEW / 2 knob"));
    ASSERT_TRUE(drawing) << drawing.reason();
    std::vector<std::string> found;
    drawing->entities.for_each([&](EntityIndex, const Entity& entity) {
        found.push_back(drawing->layer_of(entity).name + " " + entity.as<Insert>()->name.str());
    });
    // The name "gone" stays as written because no such block exists. "NEW" finds the layer that
    // the object before it created.
    EXPECT_EQ(found, (std::vector<std::string>{"WALLS DOOR", "Walls Door", "Türen Door",
                                               "Defpoints gone", "New Door", "New Knob"}));
    EXPECT_EQ(drawing->layers.size(), 6u);
    // DEFPOINTS from the file is merged into the built-in layer: it brings its colour, but the
    // layer keeps its spelling and isn't plotted.
    EXPECT_EQ(drawing->layers[1].color, Color::aci(3));
    EXPECT_FALSE(drawing->layers[1].plot);
    EXPECT_TRUE(drawing->layers[2].plot);
    // The block "Knob" is defined after the block that inserts it, so such names can be settled
    // only when all blocks are known.
    EXPECT_EQ(drawing->blocks.find("Door")->entities[0].as<Insert>()->name.str(), "Knob");
}

/// In the file, the sizes of the pattern ANSI31 are in drawing units, here metres. In this program,
/// they are in millimetres. So the scale becomes 1000 times as large, and the pattern keeps its
/// size.
TEST(DxfReader, KeepsTheSizeOfHatchPatterns) {
    const std::string hatches = " / 41 0.5 / 92 2 / 93 3 / 10 0 / 20 0 / 10 1 / 20 0 / 10 1 / 20 1";
    const Result<Document> drawing = read_dxf(
        section("HEADER", "9 $MEASUREMENT / 70 1 / 9 $INSUNITS / 70 6") +
        entities_file("0 HATCH / 2 ansi31" + hatches + " / 0 HATCH / 2 ACAD_ISO02W100" + hatches));
    ASSERT_TRUE(drawing) << drawing.reason();
    // The scale 0.5 times 1000 mm per metre gives 500. The ISO pattern in the same file keeps 0.5
    // and loses only the prefix of its name.
    EXPECT_EQ(drawing->entities.at(0)->hatch()->scale, 500);
    EXPECT_EQ(drawing->entities.at(1)->hatch()->scale, 0.5);
    EXPECT_EQ(drawing->entities.at(1)->hatch()->pattern.str(), "ISO02W100");
}

/// The scale of a hatch in a file may refer to inches or to millimetres. So the reader compares the
/// lines that the file stores for the pattern. Here they are 2 units apart, at 135 degrees.
TEST(DxfReader, LaysHatchPatternsLikeTheLinesOfTheFile) {
    // The offset of (√2, √2) has the length 2 and is perpendicular to lines at 135 degrees. The
    // scale 3 and the angle 0 in the file contradict these lines and must not be used.
    const std::string rest =
        " / 41 3 / 52 0 / 78 1 / 53 135 / 43 0 / 44 0 / 45 1.4142135623731 / 46 1.4142135623731 / "
        "79 0 / 92 2 / 93 3 / 10 0 / 20 0 / 10 9 / 20 0 / 10 9 / 20 9";
    for (const char* name : {"ANSI31", "of our own"}) {
        const Result<Document> drawing =
            read_dxf(section("HEADER", "9 $MEASUREMENT / 70 1 / 9 $INSUNITS / 70 4") +
                     entities_file(std::string("0 HATCH / 2 ") + name + rest));
        ASSERT_TRUE(drawing) << drawing.reason();
        const Hatch& hatch = *drawing->entities.at(0)->hatch();
        // At scale 1, the lines of ANSI31 are 1/8 inch or 3.175 mm apart and run at 45 degrees. So
        // the scale must be 2 / 3.175, about 0.63, and the pattern is turned by 135 - 45 = 90
        // degrees. The unknown name gives the same result, because it is shown as ANSI31.
        EXPECT_NEAR(hatch.scale * 3.175, 2, 1e-9) << name;
        EXPECT_NEAR(hatch.angle, pi / 2, 1e-9) << name;
    }
}

/// Returns the scale that a hatch gets when it is read. In the file, the hatch has the scale 1, and
/// its pattern has lines at 90 degrees with the distance `apart`.
double scale_of_hatch(const char* pattern, double apart) {
    // Group 78 announces nine lines, but only one follows, and the reader must still use it. If
    // reading fails, the result is 0, which no caller expects.
    const Result<Document> drawing =
        read_dxf(section("HEADER", "9 $MEASUREMENT / 70 1 / 9 $INSUNITS / 70 4") +
                 entities_file(message("0 HATCH / 2 {} / 41 1 / 52 0 / 78 9 / 53 90 / 45 {} / 46 0 "
                                       "/ 92 2 / 93 3 / 10 0 / 20 0 / 10 9 / 20 0 / 10 9 / 20 9",
                                       std::string_view(pattern), std::to_string(apart))));
    return drawing ? drawing->entities.at(0)->hatch()->scale : 0;
}

TEST(DxfReader, KeepsTheDistanceOfLinesAtTheSameAngle) {
    // The pattern ANSI37 has no lines at 90 degrees, so the reader can't compare them. It keeps the
    // scale of the file.
    EXPECT_EQ(scale_of_hatch("ANSI37", 2), 1);
    // The second line of NET must be the one at 90 degrees, or the comparison has no partner. Its
    // offset is in inches, so 25.4 turns it into the millimetres of the file.
    const double apart = std::abs(hatch::find_pattern("NET")->lines[1].offset.y) * 25.4;
    for (const double factor : {0.7, 1.0, 1.5, 40.0}) {
        // `std::to_string` writes six decimals, so the distance in the file is rounded and the
        // scale can't be expected to match exactly.
        EXPECT_NEAR(scale_of_hatch("NET", factor * apart), factor, 1e-3 * factor);
    }
}

TEST(DxfReader, LeavesTheHolesOfTextsInHatchesEmpty) {
    const auto square = [](int flags, int from, int to) {
        return message(
            " / 92 {} / 93 4 / 10 {} / 20 {} / 10 {} / 20 {} / 10 {} / 20 {} / 10 {} / 20 {}",
            flags, from, from, to, from, to, to, from, to);
    };
    // The flags 10 are 2 + 8, where 8 marks the box of a text. One box comes before the outer
    // square from 0 to 9 and one after it, so the order of the loops must not matter.
    const Result<Document> drawing =
        read_dxf(entities_file("0 HATCH / 2 SOLID" + square(10, 4, 5) + square(3, 0, 9) +
                               square(2, 3, 6) + square(10, 1, 2)));
    ASSERT_TRUE(drawing) << drawing.reason();
    const auto& loops = drawing->entities.at(0)->hatch()->loops;
    // The point 4.5 lies in three squares: 0 to 9, 3 to 6 and the text box 4 to 5. Counting loops
    // alone would fill it, since three is odd, but a text box must stay empty.
    const std::pair<double, bool> filled[]{{0.5, true}, {1.5, false}, {3.5, false}, {4.5, false}};
    for (const auto& [at, is_filled] : filled) {
        EXPECT_EQ(hatch::point_in_loops(loops, {at, at}), is_filled) << at;
    }
}

/// The reader divides a large file into pieces and reads them at the same time. No object may get
/// lost or change where two pieces meet.
TEST(DxfReader, ReadsLargeFilesInOrder) {
    // Each object takes about 27 bytes, which makes a file of about 800 kB. With a much smaller
    // count, the file might no longer be divided, and the test would lose its purpose.
    constexpr int count = 30000;
    std::string objects;
    for (int i = 0; i < count; ++i) {
        // The x coordinate is the number of the object, so a lost, doubled or moved one shows at
        // once. The line ends with CR and the space before the 8 must not disturb the reader.
        objects += "0\r\nLINE\r\n 8\r\n" + std::to_string(i % 7) + "\r\n10\r\n" +
                   std::to_string(i) + "\r\n";
    }
    const Result<Document> drawing =
        read_dxf(groups("0 SECTION / 2 ENTITIES") + objects + groups("0 EOF"));
    ASSERT_TRUE(drawing) << drawing.reason();
    ASSERT_EQ(drawing->entities.live_count(), std::size_t{count});
    for (int i = 0; i < count; ++i) {
        const Entity& entity = *drawing->entities.at(static_cast<std::size_t>(i));
        // The assertions end the test at the first wrong object, since one lost object would shift
        // all that follow.
        ASSERT_EQ(entity.as<Line>()->a.x, i);
        ASSERT_EQ(entity.id, static_cast<std::uint64_t>(i) + 1);
        ASSERT_EQ(drawing->layer_of(entity).name, std::to_string(i % 7));
    }
}

}  // namespace
}  // namespace quv::io_dxf
