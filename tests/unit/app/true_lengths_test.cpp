/*
 * Puts the same three objects into each kind of place, shows them to a sink that measures instead
 * of drawing, and compares the measurements in millimetres. `drawing_in` builds a drawing,
 * `TrueLengths` opens it from a file and sends it through a unit change, the clipboard or another
 * file, and `print_of` measures what comes out. The program and its clipboard live on through the
 * loops of a test, so each round has to open its own drawing first.
 */
#include <cstdlib>

#include "app/sheets/insert_layouts.h"
#include "app/sheets/sheets.h"
#include "base/json.h"
#include "base/text.h"
#include "commands/drawing/drawing_unit.h"
#include "display/tess/tess.h"
#include "files_fixture.h"
#include "formats/native/native.h"
#include "model/blocks/blocks.h"
#include "platform/file_dialog.h"

// Checks that a drawing is printed equally large whatever its unit, and that its dimensions show
// the same lengths. This must hold for objects in the model, on layouts and in blocks. It must also
// hold after the unit was changed, and after the objects were pasted or inserted into another
// drawing.
namespace quv {
namespace {

enum class In { Loose, BlockForPaper, BlockOfModel };
// `on_sheet` tells where the objects lie, and `in` how they are wrapped. The two are independent:
// a title block in the model lies in the model but has paper sizes.
struct Place {
    std::string_view name;
    bool on_sheet;
    In in;
    // Loose objects follow the space they lie in. A block brings its own kind along, wherever it
    // is inserted.
    bool counts_as_paper() const { return in == In::Loose ? on_sheet : in == In::BlockForPaper; }
};
// One test takes the first two entries by index, as the model and a sheet, so these must stay in
// front.
constexpr Place places[]{
    {"the model", false, In::Loose},
    {"a sheet", true, In::Loose},
    {"a title block in the model", false, In::BlockForPaper},
    {"a title block", true, In::BlockForPaper},
    {"a door", false, In::BlockOfModel},
    {"a detail on a sheet", true, In::BlockOfModel},
};
constexpr std::string_view all_units[]{"mm", "m", "in", "ft"};
constexpr double scale = 0.05;  // 1:20

/// Returns objects whose sizes are in millimetres. Those for paper are as large as the ones of the
/// model at a scale of 1:20.
std::vector<Entity> objects(bool on_paper) {
    // The 6000 mm of the model become 6000 * 0.05 = 300 mm on paper.
    const double size = on_paper ? scale : 1;
    Entity dimension, fill, note;
    dimension.geom = Shared<Dim>(
        Dim{.b = {6000 * size, 0}, .loc = {0, 90 * size}, .style = SharedText("Standard")});
    const std::vector<P> outline{{0, 0}, {6000 * size, 0}, {6000 * size, 4000 * size}};
    // The spacing of the pattern shrinks along with the outline, so the hatch keeps its number of
    // lines.
    fill.geom = Shared<Hatch>(Hatch{{.scale = 20 * size}, {outline}, "ANSI31"});
    // The height is 2.5 in both cases, because the annotation scale set below makes up for the
    // difference. Only the position depends on `size`.
    note.geom = Text{.p = {0, 5000 * size}, .h = 2.5, .s = "Hall"};
    note.set_anno_scales(std::vector{on_paper ? 1 : scale});
    note.props.set_text("textStyle", "Standard");
    return {dimension, fill, note};
}

void convert(EditContext& edit, std::string_view unit) {
    // Six decimals are needed because `print_of` turns the printed numbers back into millimetres.
    // 6000 mm are 19.685039 ft, which gives 6000 again within 0.001. With two decimals, 19.69 ft
    // would give 6001.5.
    drawing_unit::set(edit, {.unit = std::string(unit), .precision = 6}, true);
}

Document drawing_in(std::string_view unit, const Place& place) {
    Document drawing;
    drawing.settings.set_number("annoScale", scale);
    drawing.settings.set_number("prec", 6);
    // Dimensions in the model are enlarged by 1 / 0.05 = 20, to look the same at 1:20 as those for
    // paper.
    drawing.settings.set_number("dimScale", place.counts_as_paper() ? 1 : 1 / scale);
    drawing.settings.set_flag("tolEnabled", true);
    // Both limits are equal, so the dimension shows the tolerance as one number. Together with the
    // length and the length in inches, this makes the three numbers that the tests count on.
    drawing.settings.set_number("tolUpper", 0.5);
    drawing.settings.set_number("tolLower", 0.5);
    drawing.settings.set_flag("altEnabled", true);
    drawing.settings.set_number("altFactor", 1 / 25.4);
    std::vector<Entity> content = objects(place.counts_as_paper());
    if (place.in != In::Loose) {
        Block block{.entities = std::move(content)};
        blocks::store_paper_flag(block, place.counts_as_paper());
        drawing.blocks.put("Part", Shared<Block>(std::move(block)));
        // The insert makes up for a block of the other kind. A door of 6000 on a sheet is inserted
        // at 0.05 and measures 300. A title block of 300 in the model is inserted at 20 and
        // measures 6000.
        const double size = place.counts_as_paper() == place.on_sheet ? 1
                            : place.on_sheet                          ? scale
                                                                      : 1 / scale;
        content = {Entity{.geom = Insert{.name = "Part", .sx = size, .sy = size}}};
    }
    // The sheet is added last, and `TrueLengths::show` finds it as the last layout.
    Layout& sheet = drawing.layouts.emplace_back(Layout{.name = "Sheet"});
    if (place.on_sheet) {
        sheet.entities = EntityStore::of(std::move(content));
    } else {
        for (Entity& entity : content) drawing.push_entity(std::move(entity));
    }
    UndoRecord step;
    EditContext edit(drawing, step);
    // Everything above is in millimetres, so the conversion must come last to reach the settings,
    // the block and the sheet together. The undo record is only there because an edit needs one.
    if (unit != "mm") convert(edit, unit);
    return drawing;
}

/// Measures what a space shows: its bounding box, its lines, the heights of its texts, and the
/// numbers of its dimensions. All lengths are in millimetres.
struct Print : DisplaySink {
    BBox box;
    double lines = 0;  // the total length of all lines, mostly of the hatch
    std::vector<double> letters, told;

    void line(P a, P b, ColorWord) override {
        box.add(a);
        box.add(b);
        lines += distance(a, b);
    }
    // Filled shapes don't count. The box and the total length come from lines alone.
    void mask_triangle(P, P, P) override {}
    void triangle(P, P, P, ColorWord) override {}
    void shaded_triangle(const P (&)[3], const ColorWord (&)[3]) override {}
    void set_line_style(const LineStyle&) override {}
};

std::vector<double> numbers_in(const std::string& text) {
    std::vector<double> numbers;
    for (const char* at = text.c_str(); *at;) {
        char* end = nullptr;
        const double number = std::strtod(at, &end);
        if (end != at) numbers.push_back(number);
        at = end == at ? at + 1 : end;
    }
    return numbers;
}

Print print_of(const Document& space, bool counts_as_paper) {
    const double unit = space.unit_factor();
    Document drawing = space;
    // The flag is cleared on a copy to get the unit factor of the model. A detail on a sheet is
    // measured in the unit of the sheet, but its dimension tells the length in the unit of the
    // drawing. Dimensions for paper tell millimetres already, so their factor is 1.
    drawing.paper_space = false;
    const double told_unit = counts_as_paper ? 1 : drawing.unit_factor();
    TessCache cache;
    const StyleContext styles = StyleContext::from_document(space, &cache);
    Print print;
    std::vector<TextLabel> labels;
    space.entities.for_each([&](EntityIndex, const Entity& entity) {
        // Divided by `unit`, the value is the same length in millimetres for each drawing. In
        // metres, a plain 0.5 would be 500 mm.
        tess::show(entity, styles, 0.5 / unit, print);
        tess::collect_labels(entity, styles, 0, labels);
    });
    print.box = {print.box.min * unit, print.box.max * unit};
    print.lines *= unit;
    for (const TextLabel& label : labels) {
        print.letters.push_back(label.height * unit);
        for (const double number : numbers_in(label.text.str())) print.told.push_back(number);
    }
    // The first two numbers are a length and its tolerance, in the unit of the drawing. The third
    // number is the length in inches.
    for (std::size_t i = 0; i < std::min<std::size_t>(print.told.size(), 2); ++i)
        print.told[i] *= told_unit;
    return print;
}

void expect_same(const std::vector<double>& before, const std::vector<double>& now) {
    // The sizes must agree before the loop, which indexes both vectors.
    ASSERT_EQ(now.size(), before.size());
    for (std::size_t i = 0; i < now.size(); ++i) EXPECT_NEAR(now[i], before[i], 1e-2);
}
void expect_same(const Print& before, const Print& now) {
    EXPECT_NEAR(distance(before.box.min, now.box.min), 0, 1e-3);
    EXPECT_NEAR(distance(before.box.max, now.box.max), 0, 1e-3);
    // The total is compared as a ratio because the hatch makes it large. This needs a reference
    // with at least one line.
    EXPECT_NEAR(now.lines / before.lines, 1, 1e-6);
    expect_same(before.letters, now.letters);
    expect_same(before.told, now.told);
}

struct TrueLengths : FilesTest {
    Typing t;
    int files = 0;

    void show(const Place& place) {
        if (place.on_sheet)
            sheets::activate_layout(t.app, t.app.drawing().model.doc.layouts.back().number);
    }
    void open(const fs::path& file) {
        files::open(t.app, file);
        finish_jobs(t.app);
    }
    void open(const Document& drawing, const Place& place) {
        // The counter gives each drawing a file name of its own within the test.
        const fs::path file = root / message("{}.quvcad", ++files);
        write(file, io_json::write_drawing(drawing));
        open(file);
        show(place);
    }
    Print drawn_in(std::string_view unit, const Place& place) {
        open(drawing_in(unit, place), place);
        return print_of(t.doc(), place.counts_as_paper());
    }
    /// Opens an empty drawing whose dimension style has another size.
    void open_other(std::string_view unit, const Place& place) {
        Document other = drawing_in(unit, {"", false, In::Loose});
        // Only the empty sheet remains of the drawing that was built. The reset also removes the
        // unit, so it is set again below.
        other.settings = Document().settings;
        other.settings.set("units", Json{{"insertion", unit}});
        other.settings.set_number("annoScale", scale);
        // The value 3 differs from both 1 and 20, so pasted dimensions keep their size only if
        // they don't take it from this drawing.
        other.settings.set_number("dimScale", 3);
        other.entities = {};
        open(other, place);
    }

    void go(std::string_view way, std::string_view unit, const Place& place) {
        // `open_other` makes another drawing the current one. So the copy for the template and the
        // clipboard must both be filled before it.
        const Document before = t.app.drawing().model.doc;
        if (way == "UNITS") {
            t.app.edit_drawing("Units", [unit](EditContext& edit) { convert(edit, unit); });
            return;
        }
        if (way.starts_with("pasted")) {
            t.type({"SELECTALL", "COPYCLIP"});
            ClipboardContent& clipboard = t.app.memory.clipboard;
            if (way.ends_with("text")) clipboard = *clipboard::read(clipboard::write(clipboard));
        }
        open_other(unit, place);
        if (way == "template") {
            insert_layouts::insert(t.app, {before, {{"Sheet"}}});
            // The inserted sheet is now the last layout. Without this call, the empty sheet of the
            // other drawing would be measured.
            show(place);
        } else {
            // The objects must land on their old coordinates, since `expect_same` compares the
            // corners of the box and not just its size.
            t.type({"PASTEORIG"});
        }
    }
};

TEST_F(TrueLengths, StayTheSameInEveryUnit) {
    for (const Place& place : places) {
        const Print drawn = drawn_in("mm", place);
        // Makes sure that the hatch was really drawn. Two prints without it could agree as well.
        EXPECT_GT(drawn.lines, 10 * drawn.box.width());
        EXPECT_EQ(drawn.told.size(), 3u);
        // Starting with the last unit closes the ring: ft to mm, mm to m, m to in, in to ft. So
        // each unit is converted from once and to once.
        std::string_view unit = "ft";
        for (const std::string_view next : all_units) {
            for (const std::string_view way : {"UNITS", "pasted", "pasted as text", "template"}) {
                // A template passes on layouts, so objects in the model have no part in it.
                if (way == "template" && !place.on_sheet) continue;
                SCOPED_TRACE(message("{}, {} from {} to {}", place.name, way, unit, next));
                expect_same(drawn, drawn_in(unit, place));
                go(way, next, place);
                expect_same(drawn, print_of(t.doc(), place.counts_as_paper()));
            }
            unit = next;
        }
    }
}

TEST_F(TrueLengths, AreToldByADetailThatIsPastedOntoASheet) {
    for (const std::string_view unit : all_units) {
        const Print drawn = drawn_in(unit, places[0]);
        t.type({"SELECTALL", "COPYCLIP"});
        show(places[1]);
        t.type({"PASTEBLOCK", "50,50"});
        const Print detail = print_of(t.doc(), false);
        // The block is pasted without scaling. In metres, the 6000 mm are 6 units and lie on the
        // sheet as 6 mm, and the factor 1000 leads back to 6000. The dimension must still tell the
        // full length.
        EXPECT_NEAR(detail.box.width() * t.app.drawing().model.doc.unit_factor(), drawn.box.width(),
                    1e-3);
        expect_same(drawn.told, detail.told);
    }
}

TEST_F(TrueLengths, GoIntoFilesOfTheirOwn) {
    fs::path file;
    // The answer refers to `file` and is asked for at each dialog, so the name set inside the loop
    // is the one that is used.
    const platform::AutomaticAnswers answers([&](const auto&) { return file; });
    for (const Place& place : places) {
        const bool for_paper = place.counts_as_paper();
        // Objects from a block lie loose in the new file, so the reference is loose too. It only
        // has to be of the same kind, paper or model.
        const Place loose{"", for_paper, In::Loose};
        const Print drawn = drawn_in("mm", loose);
        for (const std::string_view unit : all_units) {
            SCOPED_TRACE(message("{} in {}", place.name, unit));
            // Called only to open the drawing. The print isn't needed.
            drawn_in(unit, place);
            file = root / message("{}.quvcad", ++files);
            if (place.in == In::Loose) {
                t.type({"WBLOCK", "Objects", "0,0", "ALL", ""});
            } else {
                t.type({"WBLOCK", "Block", "Part"});
            }
            // The file must be written completely before it is opened.
            finish_jobs(t.app);
            open(file);
            expect_same(drawn, print_of(t.doc(), for_paper));
        }
    }
}

}  // namespace
}  // namespace quv
