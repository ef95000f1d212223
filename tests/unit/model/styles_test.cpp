/*
 * Checks how the look of dimensions, texts, points and hatches is found from a drawing's JSON
 * settings, its named styles and the objects themselves. Settings are parsed into Props and
 * resolved through DimStyle, StyleContext or HatchSettings, with defaults for values that are
 * missing or unusable. Tests that change a drawing go through an EditContext, which notes the
 * changes in an UndoRecord, and then build a new StyleContext to see the result. The annotation
 * tests follow the height of a text or dimension through changes of the drawing's scale.
 */
#include "model/styles/styles.h"

#include <gtest/gtest.h>

#include "base/json.h"
#include "model/annotation.h"
#include "model/blocks/blocks.h"
#include "model/settings.h"
#include "model/styles/hatch_settings.h"
#include "model/styles/style_records.h"

namespace quv {
namespace {

// The text must be a JSON object, since it is converted to a map.
Props settings_of(std::string_view text) { return Props(json_parse(text).get<JsonMap>()); }

// Resolves the members of one style against the settings of a drawing. The parsed style is passed
// by pointer and lives until the call has returned.
DimStyle resolve(std::string_view settings, std::string_view style) {
    const Json own = json_parse(style);
    return DimStyle::resolve(settings_of(settings), &own);
}

TEST(DimStyle, ValuesOfTheStyleComeFirst) {
    // A null in the style counts as missing, so the 4 of the settings applies. A value of the
    // wrong type doesn't: the text "5" leads to the default of 2.5, not to the 4.
    EXPECT_EQ(resolve(R"({"dimTxt": 4})", R"({"dimTxt": null})").text_height, 4);
    EXPECT_EQ(resolve(R"({"dimTxt": 4})", R"({"dimTxt": "5"})").text_height, 2.5);
    EXPECT_EQ(resolve(R"({"dimTxt": 4})", R"({"dimTxt": 5})").text_height, 5);
    // The precision is limited to 8 decimals. An unusable dimPrec falls back to the drawing's
    // prec, unlike the unusable text height above.
    EXPECT_EQ(resolve(R"({"prec": 9.7})", "{}").precision, 8U);
    EXPECT_EQ(resolve(R"({"prec": 3})", R"({"dimPrec": "x", "angPrec": -1})").precision, 3U);
    EXPECT_EQ(resolve(R"({"prec": 3})", R"({"dimPrec": 1})").precision, 1U);
    // A scale must be positive, so negative values are raised to a tiny one.
    EXPECT_EQ(resolve("{}", R"({"dimScale": -2})").scale, 1e-9);
    // Only a real boolean switches tolerances on; the number 1 does not.
    EXPECT_FALSE(resolve("{}", R"({"tolEnabled": 1})").tolerance);
    const auto tolerance =
        resolve("{}", R"({"tolEnabled": true, "tolUpper": -0.02, "tolLower": -0.041})").tolerance;
    // The upper tolerance keeps its sign, whereas the lower one is stored without it: -0.041
    // becomes 0.041.
    EXPECT_EQ(tolerance->upper, -0.02);
    EXPECT_EQ(tolerance->lower, 0.041);
    // Without a factor of their own, alternate units use 25.4.
    EXPECT_EQ(resolve("{}", R"({"altEnabled": true})").alternate->factor, 25.4);
}

TEST(DimStyle, ARecordIsWhole) {
    // Builds the full record for the style "A", whatever the settings contain.
    const auto record = [](std::string_view settings) {
        return DimStyle::from_settings(settings_of(settings), "A");
    };
    const Json usual = record("{}");
    // Even empty settings give a record with a value for each known member, so a saved style
    // doesn't depend on later changes of the defaults or settings.
    EXPECT_EQ(usual.size(), dim_style_members.size());
    EXPECT_EQ(usual["dimGap"], 0.625);
    EXPECT_EQ(usual["altEnabled"], false);
    const Json mixed = record(R"({"dimTxt": "x", "dimArr": 3, "dimSuffix": 5, "prec": 4,
        "dimStyles": {"A": {"dimArr": null, "altPrec": 1, "later": true}, "a": {"altPrec": 7}}})");
    // Sources are tried one after another: the text in dimTxt is replaced by the default, and the
    // null in the style lets the 3 of the settings through. A suffix that is a number is kept as
    // it is.
    EXPECT_EQ(mixed["dimTxt"], 2.5);
    EXPECT_EQ(mixed["dimArr"], 3);
    EXPECT_EQ(mixed["dimSuffix"], 5);
    EXPECT_EQ(mixed["dimPrec"], 4);  // the drawing's precision, which dimensions use
    // Style names are case-sensitive, so the 7 of the style "a" is not used.
    EXPECT_EQ(mixed["altPrec"], 1);
    // Members that this code doesn't know are carried over, so that saving a style doesn't lose
    // them.
    EXPECT_EQ(mixed["later"], true);
    // A list in place of the styles, or a text in place of a style, counts as if nothing had been
    // there.
    EXPECT_EQ(record(R"({"dimStyles": []})"), usual);
    EXPECT_EQ(record(R"({"dimStyles": {"A": "x"}})"), usual);
}

TEST(Styles, WhatIsDrawnKeepsItsLookWhenAnotherStyleIsSaved) {
    Document doc;
    doc.settings.set_number("dimTxt", 4);
    UndoRecord record;
    EditContext edit(doc, record);
    // Names a style that the drawing has not stored yet, so its look comes from the settings
    // alone.
    const Dim drawn{.style = "Standard"};
    edit.add_new_entity(Text{});
    Json big = DimStyle::from_settings(doc.settings, "Big");
    big["dimTxt"] = 100;
    // Saving also writes the new height of 100 to the settings, from which "Standard" took its 4.
    // The old values must therefore be kept for "Standard", or dimensions already drawn would grow
    // from 4 to 100.
    styles::save_dim_style(edit, "Big", big);
    // Builds a new context on each call, so that the heights reflect the current state of the
    // document.
    const auto height = [&](const Dim& dim) {
        return StyleContext::from_document(doc, nullptr).dim_style(dim).text_height;
    };
    EXPECT_EQ(height(drawn), 4);
    EXPECT_EQ(height({.style = "Big"}), 100);
    EXPECT_EQ(doc.settings.number("dimTxt"), 100);

    // The same rule for texts: the one added above keeps the default font, while the current font
    // and height are those of the new style.
    styles::save_text_style(edit, "Title", "Serif", 7);
    const StyleContext context = StyleContext::from_document(doc, nullptr);
    EXPECT_EQ(context.text_font(*doc.entity(0)), std::string_view("DejaVu Sans"));
    EXPECT_EQ(context.current_font, std::string_view("Serif"));
    EXPECT_EQ(doc.settings.number("textH"), 7);
}

TEST(Styles, WhatShowsTextsKeepsTheFontThatItWasMadeWith) {
    Document doc;
    UndoRecord record;
    EditContext edit(doc, record);
    // One object of each kind that shows text. They are added twice, so the indexes 0 to 3 were
    // made before the change of style and 4 to 7 after it.
    const Geom kinds[]{Text{}, Leader{}, Shared(Dim{}), Shared(Table{})};
    for (const Geom& geom : kinds) edit.add_entity(edit.new_entity(geom));
    // The current text style changes without a command, as in a drawing that another program has
    // written.
    doc.settings.set("textStyles", Json{{"Title", {{"font", "Serif"}}}});
    doc.settings.set_text("textStyle", "Title");
    for (const Geom& geom : kinds) edit.add_entity(edit.new_entity(geom));
    const StyleContext styles = StyleContext::from_document(doc, nullptr);
    for (EntityIndex i = 0; i < 8; ++i) {
        // One context with one current style answers for both groups, so the difference must come
        // from what the objects themselves carry.
        EXPECT_EQ(styles.text_font(*doc.entity(i)),
                  std::string_view(i < 4 ? "DejaVu Sans" : "Serif"));
    }
    // A line shows no text and gets no properties about it.
    EXPECT_FALSE(edit.new_entity(Line{}).props.present());
}

TEST(StyleContext, FindsFontsAndDimensionStyles) {
    Document doc;
    doc.settings = settings_of(R"({"textStyle": "Title", "dimStyle": "Big", "psize": 100,
        "ptype": "Circle", "units": {"insertion": "m"},
        "textStyles": {"Title": {"font": "Serif"}, "Plain": {}},
        "dimStyles": {"Big": {"dimTxt": 7}, "Small": {"dimTxt": 1}, "Odd": 3}})");
    const StyleContext styles = StyleContext::from_document(doc, nullptr);
    // The size of 100 is limited to 60, and the unusable point type becomes a cross. One metre is
    // 1000 millimetres, hence the factor below.
    EXPECT_EQ(styles.point_size, 60);
    EXPECT_EQ(styles.point_style, PointStyle::Cross);
    EXPECT_EQ(styles.unit_factor, 1000);

    Entity text;
    EXPECT_EQ(styles.text_font(text), std::string_view("Serif"));
    // The style "Plain" exists but has no font, so the font of the current style "Title" is used.
    text.props.set_text("textStyle", "Plain");
    EXPECT_EQ(styles.text_font(text), std::string_view("Serif"));

    EXPECT_EQ(styles.dim_style(Dim{.style = "Small"}).text_height, 1);
    // A style that is a number instead of an object is passed over in favour of the current style
    // "Big".
    EXPECT_EQ(styles.dim_style(Dim{.style = "Odd"}).text_height, 7);
    // The dimension's own k goes into the scale.
    EXPECT_EQ(styles.dim_style(Dim{.k = 2}).scale, 2);
    EXPECT_EQ(StyleContext::from_document(Document(), nullptr).current_font,
              std::string_view("DejaVu Sans"));
}

TEST(StyleContext, DimensionsOnPaperAreInMillimetres) {
    const struct {
        const char* unit;
        // Paper is measured in millimetres, while the settings are in drawing units. With metres,
        // a tolerance of 0.01 is 10 mm, and 39.3701 per metre becomes 0.0393701 per millimetre.
        // With inches, 0.01 is 0.254 mm, and 25.4 per inch becomes 1.
        double factor, tolerance_on_paper, factor_on_paper;
    } cases[]{{"mm", 25.4, 0.01, 25.4}, {"m", 39.3701, 10, 0.0393701}, {"in", 25.4, 0.254, 1}};
    for (const auto& c : cases) {
        Document sheet;
        sheet.paper_space = true;
        sheet.settings.set("units", Json{{"insertion", c.unit}});
        for (const char* flag : {"tolEnabled", "altEnabled"}) sheet.settings.set_flag(flag, true);
        sheet.settings.set_number("tolUpper", 0.01);
        sheet.settings.set_number("altFactor", c.factor);
        const DimStyle style = StyleContext::from_document(sheet, nullptr).dim_style(Dim());
        EXPECT_NEAR(style.tolerance->upper, c.tolerance_on_paper, 1e-9) << c.unit;
        EXPECT_NEAR(style.alternate->factor, c.factor_on_paper, 1e-9) << c.unit;
        // The measured length itself needs no conversion, since it is already in millimetres.
        EXPECT_EQ(style.measure, 1);
    }
}

/// A dimension on a layout shows the length on paper. If the dimension is in a block that was made
/// in the model, it shows the length in the model, even if the block is placed on a layout.
TEST(StyleContext, DimensionsInADetailTellTrueLengths) {
    Document drawing;
    // The architectural format matters here: with inches alone, as in the test above, a dimension
    // on paper keeps the factor 1.
    drawing.settings.set("units", Json{{"insertion", "in"}, {"format", "architectural"}});
    Document sheet = drawing;
    // Set after the copy, so the two documents differ only in being model or paper.
    sheet.paper_space = true;
    const StyleContext on_sheet = StyleContext::from_document(sheet, nullptr);
    for (const Document* place : {&drawing, &sheet}) {
        const BlockStyles styles(blocks::made_in(*place), on_sheet);
        // Both blocks are shown on the sheet, and just the place where they were made differs. A
        // length on paper is divided by 25.4 to give inches; one from the model is taken as it is.
        EXPECT_DOUBLE_EQ((*styles).dim_style(Dim()).measure, place == &sheet ? 1 / 25.4 : 1);
    }
}

/// Returns the text height with which the drawing's text is shown; 0 if the text is invisible.
double shown_height(const Document& doc) {
    const StyleContext styles = StyleContext::from_document(doc, nullptr);
    StyleContext::Variant variant;
    // Leaves the entity empty if the object must not be shown at the current scale.
    styles.annotative_variant(*doc.entity(0), variant);
    return variant.entity ? variant.entity->as<Text>()->h : 0;
}

TEST(Annotation, TextsFollowTheScale) {
    Document doc;
    // The scale is 1:50, so a text that is 125 high in the model is 125 * 0.02 = 2.5 high on
    // paper.
    doc.settings.set_number("annoScale", 0.02);
    Entity text;
    text.geom = Text{.h = 125, .s = "Hall"};
    doc.push_entity(text);
    doc.push_entity(Entity{.geom = Line{}});
    UndoRecord record;
    EditContext edit(doc, record);

    // The line at index 1 is left out because it has no text to scale.
    const std::vector<EntityIndex> found = annotate::candidates(doc, {0, 1}, true);
    ASSERT_EQ(found, std::vector<EntityIndex>{0});
    EXPECT_EQ(*annotate::make_annotative(edit, found, true).messages.at(0),
              "1 object made annotative.");
    // The stored height is now the one on paper. What is shown is 2.5 / 0.02 = 125, so the text
    // looks the same as before.
    EXPECT_DOUBLE_EQ(doc.entity(0)->as<Text>()->h, 2.5);
    EXPECT_DOUBLE_EQ(shown_height(doc), 125);

    // Hides annotative objects that don't have the current scale. The text has just 0.02, so it
    // disappears at 0.01.
    setting::set(edit, "annoAll", false);
    annotate::set_scale(edit, 0.01);
    EXPECT_EQ(shown_height(doc), 0);
    setting::set(edit, "annoAll", true);
    EXPECT_DOUBLE_EQ(shown_height(doc), 125);  // the height at 0.02, the text's only scale

    // From now on, setting a scale also gives it to the annotative objects. This happens even
    // though 0.01 was already current, and the height becomes 2.5 / 0.01 = 250.
    setting::set(edit, "annoAutoScale", true);
    annotate::set_scale(edit, 0.01);
    EXPECT_EQ(doc.entity(0)->anno_scales(), (std::vector{0.02, 0.01}));
    EXPECT_DOUBLE_EQ(shown_height(doc), 250);

    // The text is on this layer, so the command must leave it alone. It reports the locked object
    // first and then that nothing was changed.
    doc.layers[0].locked = true;
    const auto told = annotate::make_annotative(edit, {0}, false).messages;
    ASSERT_EQ(told.size(), 2U);
    EXPECT_EQ(told[0].reason(), "1 object on locked layers was not changed.");
    EXPECT_EQ(*told[1], "0 objects no longer annotative.");
}

/// Returns the text height with which the drawing's dimension is shown.
double shown_dim_height(const Document& doc) {
    // The visible height is the product of the dimension's own text height and the scale of its
    // style. It needs a dimension that has a text height and is visible at the current scale.
    const StyleContext styles = StyleContext::from_document(doc, nullptr);
    StyleContext::Variant variant;
    styles.annotative_variant(*doc.entity(0), variant);
    const Dim& dim = *variant.entity->dim();
    return *dim.text_h * styles.dim_style(dim).scale;
}

TEST(Annotation, CountsOnceForTheTextOfADimension) {
    Document doc;
    Entity entity;
    entity.geom = Shared<Dim>(Dim{.text_h = 3});
    doc.push_entity(entity);
    UndoRecord record;
    EditContext edit(doc, record);
    setting::set(edit, "annoAutoScale", true);

    annotate::make_annotative(edit, {0}, true);  // the annotation scale is 1:1
    EXPECT_DOUBLE_EQ(shown_dim_height(doc), 3);
    // The height of 3 on paper needs 3 / 0.02 = 150 in the model.
    annotate::set_scale(edit, 0.02);
    EXPECT_DOUBLE_EQ(shown_dim_height(doc), 150);
    const StyleContext styles = StyleContext::from_document(doc, nullptr);
    // The stored height already contains a factor for the scale. The style must contribute just
    // the rest: if both contained the full factor of 50, the text would be 7500 high instead of
    // 150.
    EXPECT_DOUBLE_EQ(*doc.entity(0)->dim()->text_h,
                     3 * styles.stored_height_factor(*doc.entity(0)));

    annotate::make_annotative(edit, {0}, false);  // keeps the visible size
    EXPECT_DOUBLE_EQ(shown_dim_height(doc), 150);
    // The visible 150 becomes 150 * 0.02 = 3 on paper again, which is why halving the scale below
    // doubles the visible height to 300.
    annotate::make_annotative(edit, {0}, true);
    EXPECT_DOUBLE_EQ(shown_dim_height(doc), 150);
    annotate::set_scale(edit, 0.01);
    EXPECT_DOUBLE_EQ(shown_dim_height(doc), 300);
}

TEST(HatchSettings, TheDrawingRemembersThem) {
    // Stands in for the list of patterns. A name that it doesn't know is replaced by ANSI31.
    const auto known = [](std::string_view name) { return name == "ansi37" || name == "ANSI31"; };
    const auto read = [&](std::string_view text) {
        return HatchSettings::from_drawing_settings(settings_of(text), known);
    };
    EXPECT_EQ(read("{}"), HatchSettings{});
    EXPECT_EQ(read(R"({"hatch": 3})"), HatchSettings{});
    EXPECT_EQ(read(R"({"hatch": {"pattern": "ansi37"}})").pattern, "ansi37");
    EXPECT_EQ(read(R"({"hatch": {"pattern": "none"}})").pattern, "ANSI31");
    EXPECT_EQ(read(R"({"hatch": {"scale": -1}})").scale, 1e-9);
    // The text "ByLayer" means no colour of its own for the hatch, but the layer's colour in a
    // gradient. The two must not be mixed up, because the hatch can also have the layer's colour
    // explicitly, as in the next line.
    EXPECT_EQ(read(R"({"hatch": {"color": "ByLayer"}})").color, std::nullopt);
    EXPECT_EQ(read(R"({"hatch": {"color": true}})").color, Color::by_layer());
    EXPECT_EQ(read(R"({"hatch": {"grad": {"c1": "ByLayer"}}})").grad.c1, Color::by_layer());

    Document doc;
    // A member that HatchSettings doesn't know; saving must merge into the old object instead of
    // replacing it.
    doc.settings.set("hatch", json_parse(R"({"later": 1})"));
    HatchSettings settings;
    settings.htype = HatchType::User;
    settings.angle = 90;
    settings.bg = Color::rgb(1, 2, 3);
    settings.grad.c2 = Color::aci(5);
    UndoRecord record;
    EditContext edit(doc, record);
    settings.save_to_drawing(edit);
    EXPECT_TRUE(record.settings);
    EXPECT_EQ(HatchSettings::from_drawing_settings(doc.settings, known), settings);
    EXPECT_TRUE(json_member(doc.settings.find("hatch"), "later"));

    // Saving equal settings again must not leave an undo step that changes nothing.
    UndoRecord second;
    EditContext again(doc, second);
    settings.save_to_drawing(again);
    EXPECT_TRUE(second.empty());

    // Settings hold the angle in degrees and a hatch holds it in radians, so 90 becomes pi / 2.
    // The way back must give equal settings.
    const Hatch hatch = settings.to_hatch({{{0, 0}, {1, 0}, {0, 1}}});
    EXPECT_DOUBLE_EQ(hatch.angle, pi / 2);
    EXPECT_EQ(HatchSettings::from_hatch(hatch), settings);
}

}  // namespace
}  // namespace quv
