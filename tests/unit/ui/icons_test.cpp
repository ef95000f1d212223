/*
 * Compares icons with their expected SVG text, looks them up by key, and paints some of them into
 * pixels. An icon can be had in both forms: svg_for_key and svg give the text, while find and
 * paint lead to a square of colors whose highest byte is the opacity. An unknown key has no SVG
 * text, so tests that dereference a lookup rely on the key being there.
 */
#include "ui/icons/icons.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <set>

#include "ui/icons/parts.h"

namespace quv::icons {
namespace {

// An icon's key and the SVG elements expected for it, without the svg element that would surround
// them.
struct Body {
    std::string_view key, svg;
};
// The texts are compared character by character, so the order of attributes, the quotes and the
// way a number is written count too. Both .14 and 0.45 occur as an opacity, and neither may change
// to the other form.
constexpr Body bodies[]{
    {"line",
     "<line x1='5' y1='18' x2='19' y2='6' stroke='#d8dee6'/>"
     "<rect x='3.5' y='16.5' width='3' height='3' rx='.6' fill='#4fb0f0' stroke='none'/>"
     "<rect x='17.5' y='4.5' width='3' height='3' rx='.6' fill='#4fb0f0' stroke='none'/>"},
    {"trim",
     "<line x1='7' y1='4' x2='7' y2='20' stroke='#d8dee6'/>"
     "<line x1='3' y1='12' x2='7' y2='12' stroke='#4fb0f0'/>"
     "<line x1='9.5' y1='12' x2='21' y2='12' stroke='#ef5a50' stroke-dasharray='2 2'/>"},
    {"donut",
     "<circle cx='12' cy='12' r='6.2' stroke='#4fb0f0' stroke-width='4.2'/>"
     "<circle cx='12' cy='12' r='2.4' stroke='#d8dee6'/>"},
    {"gradient",
     "<defs><linearGradient id='quv-grad'><stop stop-color='#4fb0f0'/>"
     "<stop offset='1' stop-color='#4fb0f0' stop-opacity='.08'/></linearGradient></defs>"
     "<rect x='4' y='5' width='16' height='14' rx='1.5' fill='url(#quv-grad)' stroke='#4fb0f0'/>"
     "<line x1='8' y1='8' x2='8' y2='16' stroke='#d8dee6'/>"},
    {"insert",
     "<path d='M4 9 12 5 20 9 12 13Z' fill='#4fb0f0' fill-opacity='.14' stroke='#4fb0f0'/>"
     "<path d='M4 9V17L12 21 20 17V9M12 13V21' stroke='#d8dee6'/>"
     "<path d='M16 2V7M13.5 4.5H18.5' stroke='#4fb0f0'/>"},
    {"array",
     "<rect x='3' y='5' width='4' height='4' rx='.6' stroke='#d8dee6'/>"
     "<rect x='10' y='5' width='4' height='4' rx='.6' stroke='#4fb0f0'/>"
     "<rect x='17' y='5' width='4' height='4' rx='.6' stroke='#4fb0f0'/>"
     "<rect x='3' y='14' width='4' height='4' rx='.6' stroke='#4fb0f0'/>"
     "<rect x='10' y='14' width='4' height='4' rx='.6' stroke='#4fb0f0'/>"
     "<rect x='17' y='14' width='4' height='4' rx='.6' stroke='#4fb0f0'/>"},
    {"layulk",
     "<polyline points='3,13 12,17 21,13' stroke='#7b8794'/>"
     "<polyline points='3,17 12,21 21,17' stroke='#7b8794'/>"
     "<polygon points='12,4 21,8.5 12,13 3,8.5' stroke='#d8dee6'/>"
     "<path d='M15 6 V3 A3 3 0 0 1 21 3' stroke='#f2c14e'/>"
     "<rect x='13.5' y='6' width='9' height='6.5' fill='#f2c14e' stroke='none'/>"},
    {"dimcontinue",
     "<line x1='3' y1='19' x2='3' y2='9' stroke='#d8dee6'/>"
     "<line x1='12' y1='19' x2='12' y2='9' stroke='#d8dee6'/>"
     "<line x1='21' y1='19' x2='21' y2='9' stroke='#d8dee6'/>"
     "<line x1='4' y1='12' x2='11' y2='12' stroke='#4fb0f0'/>"
     "<line x1='13' y1='12' x2='20' y2='12' stroke='#4fb0f0'/>"
     "<polygon points='3,12 7,10.2 7,13.8' fill='#4fb0f0' stroke='none'/>"
     "<polygon points='21,12 17,13.8 17,10.2' fill='#4fb0f0' stroke='none'/>"},
    {"hatchtoback",
     "<clipPath id='h'><rect x='9' y='9' width='12' height='12'/></clipPath>"
     "<g clip-path='url(#h)'>"
     "<line x1='6' y1='21' x2='18' y2='9' stroke='#7b8794'/>"
     "<line x1='11' y1='23' x2='23' y2='11' stroke='#7b8794'/>"
     "<line x1='15' y1='25' x2='25' y2='15' stroke='#7b8794'/></g>"
     "<rect x='9' y='9' width='12' height='12' stroke='#7b8794'/>"
     "<rect x='3.5' y='3.5' width='12' height='12' stroke='#4fb0f0'/>"},
    {"matchprop",
     "<path d='M4 20 L11 13 M10 12 L14 16' stroke='#d8dee6'/>"
     "<rect x='12' y='3' width='9' height='9' rx='1.5' fill='#4fb0f0' stroke='#4fb0f0' "
     "transform='rotate(45 16.5 7.5)'/>"},
    {"sb_transp",
     "<rect x='3' y='3' width='12' height='12' stroke='#d8dee6'/>"
     "<rect x='9' y='9' width='12' height='12' fill='#4fb0f0' fill-opacity='0.45' "
     "stroke='#4fb0f0'/>"},
    {"ltype",
     "<line x1='3' y1='6' x2='21' y2='6' stroke='#d8dee6'/>"
     "<line x1='3' y1='12' x2='21' y2='12' stroke='#d8dee6' stroke-dasharray='2 2'/>"
     "<line x1='3' y1='18' x2='21' y2='18' stroke='#dce7f4' stroke-dasharray='5 2 1 2'/>"},
    {"lweight",
     "<line x1='3' y1='5' x2='21' y2='5' stroke='#d8dee6' stroke-width='1'/>"
     "<line x1='3' y1='11' x2='21' y2='11' stroke='#d8dee6' stroke-width='2.2'/>"
     "<line x1='3' y1='18' x2='21' y2='18' stroke='#d8dee6' stroke-width='3.6'/>"},
};

TEST(Icons, AreWrittenAsTheyAreDrawn) {
    // An unknown key gives an empty text here, so it shows up as a difference and the loop goes on
    // with the other icons.
    for (const Body& body : bodies) EXPECT_EQ(svg_for_key(body.key).value_or(""), body.svg);
    // Numbers have single precision, and are written with as few digits as possible.
    EXPECT_NE(svg_for_key("pasteblock")->find("width='7.2000003' height='7.2000003'"),
              std::string::npos);
    // The expected path fits a letter 16 high and 12 wide that starts at 2,3 and is scaled by
    // 0.55: the foot lies at 3 + 16 * 0.55 = 11.8, and the tip at 2 + 6 * 0.55 = 5.3.
    EXPECT_EQ(svg(svg_letter_a(2, 3, 0.55f)),
              "<path d='M2 11.8 L5.3 3 L8.6 11.8 M3.3200002 8.5 H7.28' stroke='#4fb0f0'/>");
    EXPECT_TRUE(
        svg_for_key("arraypolar")->starts_with("<circle cx='12' cy='5' r='2' stroke='#d8dee6'/>"));
}

TEST(Icons, HaveExactKeys) {
    const std::vector<std::string_view> all = keys();
    // A set drops duplicates, so it is smaller than the list if a key occurs twice.
    EXPECT_EQ(std::set(all.begin(), all.end()).size(), all.size());
    // Lookup must not forgive near misses such as capitals, blanks around the key, a hyphen for
    // the underscore or a plural.
    for (std::string_view none : {"", " ", "SB_GRID", " sb_grid", "sb_grid ", "sb-grid", "sb_grids",
                                  "Insert", "ins", "breakatpoints"})
        EXPECT_FALSE(svg_for_key(none)) << none;
    // The two keys of each pair share a drawing. The first entry names the type, which the braced
    // ones after it then take.
    for (const auto& [one, other] : {std::pair("dimdia", "dimrad"),
                                     {"ruler", "dist"},
                                     {"units", "dist"},
                                     {"copyclip", "copy"},
                                     {"unisolate", "eye"},
                                     {"setbylayer", "layerprops"},
                                     {"sb_ws", "sb_gear"}})
        EXPECT_EQ(svg_for_key(one), svg_for_key(other));
}

TEST(Icons, CoverWholePixelsAtEverySize) {
    for (int side = 13; side <= 64; ++side) {
        const Pixels grid = paint(*find("sb_grid"), side);
        // The division comes first and rounds down, which gives the start of the middle row. For a
        // side of 27, that is 13 * 27 = 351.
        const auto row = grid.colors.begin() + grid.side / 2 * grid.side;
        EXPECT_TRUE(std::all_of(row, row + grid.side, [](std::uint32_t color) {
            // A line that covered a pixel only in part would leave an opacity between 0 and 255
            // and look blurred.
            return color >> 24 == 0 || color >> 24 == 255;
        })) << side;
    }
}

TEST(Icons, AreWholeWhereTheyRiseAboveTheirSquare) {
    const Pixels lock = paint(*find("laylck"), 48);
    // Tells whether a row of the picture has a pixel with an opacity above 40 of 255. Fainter
    // traces don't count.
    const auto row = [&](int y) {
        return std::any_of(lock.colors.begin() + y * lock.side,
                           lock.colors.begin() + (y + 1) * lock.side,
                           [](std::uint32_t color) { return color >> 24 > 40; });
    };
    EXPECT_FALSE(row(0));           // the row above the icon's square is empty: nothing is cut off
    EXPECT_TRUE(row(lock.margin));  // the icon reaches the top of its square
}

}  // namespace
}  // namespace quv::icons
