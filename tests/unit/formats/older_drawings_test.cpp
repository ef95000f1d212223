/*
 * Checks that drawings in the native JSON format keep their appearance and meaning when
 * outside::load() reads them. The looks tests read the same text twice, once plainly with
 * io_json::read_drawing() and once through read(), and compare the strings that looks_of() makes
 * of both. Small builders produce the entities, with or without a named style. The last test
 * checks which blocks are marked as made for paper.
 */
#include "formats/older_drawings.h"

#include <gtest/gtest.h>

#include "base/json.h"
#include "base/numbers.h"
#include "base/text.h"
#include "display/tess/tess.h"
#include "formats/native/native.h"
#include "formats/outside.h"
#include "model/blocks/blocks.h"
#include "model/styles/style_records.h"
#include "model/working_drawing.h"

namespace quv {
namespace {

// A failed load is reported with its reason. The document is moved out of the result, which is not
// used again.
Document read(const std::string& text) {
    Result<outside::Loaded> loaded = outside::load(text, outside::Format::Native);
    EXPECT_TRUE(loaded) << loaded.reason();
    return std::move(loaded->document);
}

/// Returns the looks of a space as text: the fonts of all texts, leaders and dimensions, and the
/// text and text height of each dimension.
std::string looks_of(const Document& space) {
    const StyleContext styles = StyleContext::from_document(space, nullptr);
    std::string looks;
    space.entities.for_each([&](EntityIndex, const Entity& entity) {
        looks += styles.text_font(entity).str() + " ";
        const Dim* dim = entity.dim();
        if (!dim) return;
        const tess::DimGraphics drawn = tess::dimension_graphics(*dim, styles.dim_style(*dim));
        looks += message("{} {} ", *drawn.text, format_shortest(drawn.text_height));
    });
    return looks;
}

// An empty style puts the key "note" where the style key would be, so the entity names no style at
// all. That differs from naming a style that does not exist, such as "Gone".
std::string text_in(std::string_view style) {
    return message(R"({"type":"text","str":"Hall"{}{}"})",
                   style.empty() ? R"(,"note":")" : R"(,"textStyle":")", style);
}
std::string dimension_in(std::string_view style) {
    return message(
        R"({"type":"dim","kind":"linear","horiz":true,"x1":0,"y1":0,"x2":100,"y2":0,"dx":0,"dy":9{}{}"})",
        style.empty() ? R"(,"note":")" : R"(,"dimStyle":")", style);
}

// The entities name no style, an existing one or a missing one, and the settings range from empty
// to complete. Each combination must look the same after loading, and again after new styles are
// saved.
TEST(OlderDrawings, KeepTheirLooksWhenAStyleIsSaved) {
    const std::string entities =
        join(std::vector{text_in(""), text_in("Standard"), text_in("Gone"), dimension_in(""),
                         dimension_in("Gone"), dimension_in("ISO")},
             ",");
    for (
        const char* settings :
        {R"({})", R"({"dimTxt":4})", R"({"textStyles":{"Standard":{"font":"Inter"}}})",
         R"({"textStyle":"A","textStyles":{"A":{"font":"Inter"}},"dimStyle":"ISO","dimStyles":{"ISO":{"dimTxt":7}}})"}) {
        const std::string file = message(R"({"set":{},"ents":[{}]})", settings, entities);
        const auto before = io_json::read_drawing(file);
        ASSERT_TRUE(before) << before.reason();
        Document drawing = read(file);
        const std::string looks = looks_of(*before);
        EXPECT_EQ(looks_of(drawing), looks) << settings;
        UndoRecord step;
        EditContext edit(drawing, step);
        // No entity uses "New". Its font, and its text height of 9, must therefore not show up in
        // the looks, not even where an entity has no valid style to fall back on.
        styles::save_text_style(edit, "New", "Serif", 9);
        styles::save_dim_style(edit, "New", Json{{"dimTxt", 9}});
        EXPECT_EQ(looks_of(drawing), looks) << settings;
    }
}

// The dimension spans 100 units of the sheet, which are millimetres. In architectural inches that
// is 100 / 25.4 = 3.937, written as 3 15/16". With the factor 39.3701 per metre, the second value
// is 0.1 × 39.3701 = 3.94.
TEST(OlderDrawings, SayOnSheetsWhatTheySaid) {
    const struct {
        std::string_view units, style, text;
    } cases[]{
        {R"({"insertion":"m"})", R"("tolEnabled":true,"tolUpper":0.5,"tolLower":0.5)",
         "100.00 ±0.50"},
        {R"({"insertion":"in"})", R"("altEnabled":true,"altFactor":0.1)", "100.00\n[10.00]"},
        // This factor converts metres to inches. The user has chosen it for real lengths. On paper
        // it must stay the same.
        {R"({"insertion":"m"})", R"("altEnabled":true,"altFactor":39.3701)", "100.00\n[3.94]"},
        {R"({"insertion":"in","format":"architectural"})",
         R"("tolEnabled":true,"tolUpper":0.125,"tolLower":0.125)", "3 15/16\" ±1/8\""},
    };
    for (const auto& c : cases) {
        // The model may use the same dimension style as the layout. The dimensions in the model
        // must also look the same as before.
        for (const char* in_model : {"Own", "Sheets"}) {
            // Here {{}} gives a pair of braces around the inserted style, because message()
            // replaces just the inner {}. Both styles get the same content, so a difference can
            // come only from where they are used.
            const std::string file = message(
                R"({"set":{"units":{},"dimStyles":{"Sheets":{{}},"Own":{{}}}},"ents":[{}],)",
                c.units, c.style, c.style, dimension_in(in_model));
            const std::string sheets =
                message(R"("layouts":[{"name":"A","ents":[{}]}]})", dimension_in("Sheets"));
            const auto before = io_json::read_drawing(file + sheets);
            ASSERT_TRUE(before) << before.reason();
            Document drawing = read(file + sheets);
            // The second pass works on the drawing as it was written and read again. A conversion
            // that ran once more on its own result would change the texts there.
            for (int times = 0; times < 2; ++times) {
                const Document sheet = working_drawing::open_sheet(drawing, drawing.layouts.at(0));
                EXPECT_NE(looks_of(sheet).find(c.text), std::string::npos) << looks_of(sheet);
                EXPECT_EQ(looks_of(drawing), looks_of(*before));
                drawing = read(io_json::write_drawing(drawing));
            }
        }
    }
}

// Title stands only on the sheet, and Logo only within Title, so both are for paper. Door also
// stands in the model. Detail is scaled to 0.02 on the sheet, which makes it model content,
// together with the Lamp inside it. Idle is used nowhere, and plan comes from another file and
// stores no flag.
TEST(OlderDrawings, TellForWhatTheirBlocksWereMade) {
    const Document drawing = read(
        R"({"blocks":{"Logo":{"ents":[]},"Title":{"ents":[{"type":"insert","name":"Logo"}]},)"
        R"("Door":{"ents":[]},"Detail":{"ents":[{"type":"insert","name":"Lamp"}]},)"
        R"("Lamp":{"ents":[]},"Idle":{"ents":[]},"plan":{"ents":[],"xrefPath":"plan.dxf"}},)"
        R"("ents":[{"type":"insert","name":"Door"}],"layouts":[{"name":"A","ents":[)"
        R"({"type":"insert","name":"Title"},{"type":"insert","name":"Door"},)"
        R"({"type":"insert","name":"Detail","sx":0.02,"sy":0.02},{"type":"insert","name":"plan"}]}]})");
    std::string for_paper, silent;
    for (const BlockMap::Entry& entry : drawing.blocks) {
        if (blocks::is_for_paper(*entry.block)) for_paper += entry.name + " ";
        if (!blocks::stores_paper_flag(*entry.block)) silent += entry.name;
    }
    EXPECT_EQ(for_paper, "Logo Title ");
    EXPECT_EQ(silent, "plan");
}

}  // namespace
}  // namespace quv
