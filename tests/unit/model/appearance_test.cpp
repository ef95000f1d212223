/*
 * Checks how colors, linetypes and lineweights are read from stored values, written back and shown
 * to users. Several tests walk through a table of inputs and expected results, and the tables
 * include malformed inputs, so they also fix which fallback each kind of bad value gets. The last
 * two tests turn to entities: which properties survive a filter, and whether the record text of a
 * shape tells it apart from similar ones.
 */
#include "model/appearance.h"

#include <gtest/gtest.h>

#include "base/json.h"
#include "model/entity.h"

namespace quv {
namespace {

// Only certain spellings of the two keywords count, so "byBlock" and a leading space both end at
// ByLayer. After "#", six bytes are needed, and a pair that isn't hexadecimal reads as 255:
// "#zz8000" gives 255, 128, 0. The three umlauts take two bytes each, so they pass the length
// check and give white. An index must fit into 16 bits.
TEST(Color, ReadsStoredTexts) {
    const std::vector<std::pair<std::string_view, Color>> cases{
        {"ByLayer", Color::by_layer()},
        {"BYBLOCK", Color::by_block()},
        {"byBlock", Color::by_layer()},
        {" ByBlock", Color::by_layer()},
        {"#FF8000", Color::rgb(255, 128, 0)},
        {"#zz8000", Color::rgb(255, 128, 0)},
        {"#\xC3\xA4\xC3\xA4\xC3\xA4", Color::rgb(255, 255, 255)},
        {"#ff800", Color::by_layer()},
        {"7", Color::aci(7)},
        {"+12", Color::aci(12)},
        {"65535", Color::aci(65535)},
        {"65536", Color::by_layer()},
        {"-1", Color::by_layer()},
        {"+", Color::by_layer()},
        {"", Color::by_layer()},
    };
    for (const auto& [text, color] : cases) EXPECT_EQ(Color::parse(text), color) << text;
}

TEST(Color, StoredFormsReadBack) {
    for (const Color color : {Color::by_layer(), Color::by_block(), Color::aci(0), Color::aci(200),
                              Color::rgb(10, 20, 30)}) {
        const Json stored = color.to_json();
        EXPECT_EQ(Color::from_json(&stored), color) << stored;
    }
    // These are JSON values, not texts, and follow other rules. A number that is too large is
    // limited to 256, while a fraction or a negative number gives 7. Only a value of another type
    // falls back to ByLayer.
    const std::vector<std::pair<std::string_view, Color>> cases{{"300", Color::aci(256)},
                                                                {"2.5", Color::aci(7)},
                                                                {"-1", Color::aci(7)},
                                                                {"true", Color::by_layer()}};
    for (const auto& [text, color] : cases) {
        const Json stored = json_parse(text);
        EXPECT_EQ(Color::from_json(&stored), color) << text;
    }
}

// From 10 to 249, the tens choose a hue in steps of 15 degrees, and the last digit chooses the
// shade, with odd digits at half saturation. For 249, the hue is 23 * 15 = 345 degrees and the
// value 0.3 * 255 = 76.5. Green is half of that, 38.25, and blue lies a quarter of the way back
// up, at 47.8. Fractions are cut off, which gives 76, 38, 47.
TEST(Color, PaletteFollowsHueAndValue) {
    const std::vector<std::pair<std::uint16_t, Rgb24>> cases{
        {1, rgb24(255, 0, 0)},      {9, rgb24(192, 192, 192)}, {11, rgb24(255, 127, 127)},
        {13, rgb24(204, 102, 102)}, {18, rgb24(76, 0, 0)},     {20, rgb24(255, 63, 0)},
        {90, rgb24(0, 255, 0)},     {170, rgb24(0, 0, 255)},   {249, rgb24(76, 38, 47)},
        {251, rgb24(91, 91, 91)},   {0, rgb24(255, 255, 255)}, {256, rgb24(255, 255, 255)}};
    for (const auto& [index, rgb] : cases) EXPECT_EQ(Color::aci_to_rgb(index), rgb) << index;
    EXPECT_EQ(Color::by_layer().resolve_rgb(Color::aci(1)), rgb24(255, 0, 0));
    // The color to fall back on may itself be without a fixed value. The result is then white.
    EXPECT_EQ(Color::by_block().resolve_rgb(Color::by_block()), rgb24(255, 255, 255));
}

TEST(Color, NamesForUsersAndReports) {
    EXPECT_EQ(Color::aci(9).display_name(), "Light gray");
    EXPECT_EQ(Color::aci(300).display_name(), "Color 300");
    EXPECT_EQ(Color::rgb(10, 20, 30).display_name(), "10,20,30");
    EXPECT_EQ(Color::aci(7).record_text(), "Aci(7)");
    EXPECT_EQ(Color::rgb(255, 128, 0).record_text(), "Rgb(255, 128, 0)");
}

// Unknown names such as "Dashdot" get index 2, like "continuous", but an empty name gets 0. In the
// other direction, an index past the end also reads as "Continuous".
TEST(Linetype, NamesIgnoreCase) {
    const std::vector<std::pair<std::string_view, int>> cases{
        {"DASHED", 3}, {"dot", 7}, {"", 0}, {"byblock", 1}, {"Dashdot", 2}, {"continuous", 2}};
    for (const auto& [name, index] : cases) EXPECT_EQ(linetype::index_from_name(name), index);
    EXPECT_EQ(linetype::name(7), "Dot");
    EXPECT_EQ(linetype::name(9), "Continuous");
}

// Weights are stored in millimetres and kept as whole hundredths, so 0.255 becomes 25.5 and is
// rounded to 26. Values too large for 16 bits stop at 32767. The second argument, 70, comes back
// for whatever can't be read.
TEST(Lineweight, ReadsMillimetres) {
    const std::vector<std::pair<std::string_view, int>> cases{
        {"2.11", 211},       {"\"0.35\"", 35},    {"\"0.255\"", 26}, {"1e9", 32767},
        {"\"BYLAYER\"", -1}, {"\"Default\"", -3}, {"[]", 70},        {"\"thick\"", 70}};
    for (const auto& [text, weight] : cases) {
        const Json stored = json_parse(text);
        EXPECT_EQ(lineweight::from_json(&stored, 70), weight) << text;
    }
    for (const std::int16_t weight : lineweight::choices) {
        const Json stored = lineweight::to_json(weight);
        EXPECT_EQ(lineweight::from_json(&stored, -1), weight);
    }
    EXPECT_EQ(lineweight::display(5), "0.05 mm");
    EXPECT_EQ(lineweight::display(-2), "ByBlock");
}

TEST(Entity, KeepsOnlyStyleProperties) {
    Entity entity;
    // Filtering an entity without properties must not create an empty set of them.
    entity.retain_style_props();
    EXPECT_FALSE(entity.props.present());
    entity.props.set_number("constantWidth", 2);
    entity.props.set_text("textStyle", "Notes");
    entity.retain_style_props();
    EXPECT_EQ(entity.props.entries().size(), 1U);
    EXPECT_EQ(entity.props.number("constantWidth"), 2);
}

// Some of these shapes differ only in details that a comparison of numbers or a careless text
// would miss: the sign of a zero, an empty list of bulges against a single bulge of 0, or the same
// cells split into other rows.
TEST(Geom, RecordTextsTellShapesApart) {
    const std::vector<Geom> shapes{
        Line{{0, 0}, {1, 0}},
        Line{{-0.0, 0}, {1, 0}},
        Pline{{P{0, 0}, P{1, 0}}, {}, false},
        Pline{{P{0, 0}, P{1, 0}}, {0.0}, false},
        Pline{{P{0, 0}, P{1, 0}}, {}, true},
        Text{.s = "a b"},
        Text{.s = "a"},
        Text{.s = "a b", .has_src = true},
        Shared<Table>(Table{.cells = {{"a", "b"}}}),
        Shared<Table>(Table{.cells = {{"a"}, {"b"}}}),
    };
    for (std::size_t i = 0; i < shapes.size(); ++i) {
        for (std::size_t j = 0; j < shapes.size(); ++j) {
            // Both directions are checked at once: different shapes must have different texts, and
            // a copy of a shape must have the same text as the shape itself.
            EXPECT_EQ(record_text(shapes[i]) == record_text(Geom(shapes[j])), i == j)
                << record_text(shapes[i]);
        }
    }
}

}  // namespace
}  // namespace quv
