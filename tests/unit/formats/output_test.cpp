/*
 * Tests how plotted pages become PDF, SVG, PNG and pixels, and how the plot sink turns drawing
 * calls into page items. The writer tests build a small PlotPage by hand, and compare the part of
 * the output that belongs to its group, or read the PDF back with qpdf. The sink tests send lines
 * and triangles to a Sunk, then look at the items and points it collected. Items refer to ranges
 * of a shared list of points, so both must be kept together.
 */
#include "formats/output/output.h"

#include <gtest/gtest.h>

// Must come before the qpdf headers. At this level, qpdf hands out std::shared_ptr instead of its
// own PointerHolder.
#define POINTERHOLDER_TRANSITION 4
#include <qpdf/Buffer.hh>
#include <qpdf/QPDF.hh>
#include <qpdf/QPDFPageDocumentHelper.hh>

#include "base/text.h"
#include "formats/output/marks.h"
#include "formats/output/sink.h"

namespace quv::output {
namespace {

// Colour words hold alpha, blue, green and red, from the highest byte to the lowest. This one is
// therefore opaque #ff8000.
constexpr ColorWord orange = 0xFF0080FF;

/// Returns the content streams of a PDF file, one for each page.
std::vector<std::string> contents(const std::string& file) {
    QPDF pdf;
    // qpdf does not copy the buffer, so the file must outlive the QPDF object. A damaged file may
    // still open after repairs, but then leaves a warning, which the next check reports.
    pdf.processMemoryFile("test", file.data(), file.size());
    EXPECT_TRUE(pdf.getWarnings().empty());
    std::vector<std::string> pages;
    for (QPDFPageObjectHelper& page : QPDFPageDocumentHelper(pdf).getAllPages()) {
        const auto data = page.getObjectHandle().getKey("/Contents").getStreamData();
        pages.emplace_back(reinterpret_cast<const char*>(data->getBuffer()), data->getSize());
    }
    return pages;
}

/// Returns a page with a single group. The group contains this item and its points.
PlotPage page_with(const PlotItem& item, std::vector<P> points = {}) {
    // The page has Letter size in millimetres. The inner braces create the one group that is
    // filled below.
    PlotPage page{{{}}, 215.9, 279.4};
    page.groups[0].points = std::move(points);
    page.groups[0].items.push_back(item);
    return page;
}

/// Returns the part of a PDF file that draws the items of the page's only group.
std::string pdf_of(const PlotPage& page, const PlotOptions& options = {}) {
    const std::string text = contents(write_pdf({&page, 1}, options)).at(0);
    // Cuts from the first "q", which saves the graphics state for the group, to the last "Q",
    // which restores it. What is left are the operators of the items.
    const std::size_t start = text.find("q\n") + 2;
    return text.substr(start, text.rfind("Q\n") - start);
}
std::string svg_of(const PlotPage& page, const PlotOptions& options = {}) {
    const std::string text = write_svg(page, options);
    const std::size_t start = text.find("<g>\n") + 4;
    return text.substr(start, text.find("</g>", start) - start);
}

// With the height 1.474, the font size is written as 2.048. The advance of an "H" is then 1.54,
// and lines of text are 1.6 × 1.474 = 2.3584 apart. The expected outputs rely on these numbers.
PlotText text_item(std::string_view text, TextAlign align = TextAlign::Left) {
    return {{10, 20}, text, "DejaVu Sans", 1.474, 0, 0xFF000000, align};
}

// Trailing zeros are dropped. A tiny negative number rounds to zero and must lose its minus sign
// as well.
TEST(Output, WritesNumbersWithUpToSixDecimals) {
    const std::pair<double, const char*> cases[] = {
        {215.9, "215.9"}, {10, "10"},  {0.35 * 12, "4.2"},    {-0.0000001, "0"},
        {0, "0"},         {-0.0, "0"}, {1.0 / 3, "0.333333"}, {-2.5, "-2.5"}};
    for (const auto& [value, text] : cases) EXPECT_EQ(fmt_num(value), text);
}

TEST(Output, WritesEachKindOfItem) {
    struct Case {
        const char* what;
        PlotPage page;
        const char* pdf;
        const char* svg;
    };
    // The items share these points. A range {0, 2} uses the first two of them, {0, 3} all three.
    const std::vector<P> corner{{10, 10}, {20, 10}, {20, 20}};
    // Byte values become fractions: 0x80 / 255 = 0.501961 and 0x33 / 255 = 0.2. In PDF, the
    // opacity is chosen by a graphics state named after the alpha byte, such as /A128. Dashes
    // scaled down to almost nothing are written as a solid line. CR LF counts as one line break,
    // so "A" lies one step lower, at 20 - 2.3584 = 17.6416. Right alignment moves the "H" to 10 -
    // 1.54 = 8.46. SVG texts carry a matrix with -1, which undoes the flip of the page.
    const Case cases[] = {
        {"a line", page_with(PlotStroke{{0, 3}, 1, 0.25, orange, 0}, corner),
         "/A255 gs 1 0.501961 0 RG 0.25 w [] 0 d\n10 10 m 20 10 l 20 20 l S\n",
         "<path d=\"M10 10L20 10L20 20\" stroke=\"#ff8000\" stroke-opacity=\"1\" "
         "stroke-width=\"0.25\"/>\n"},
        {"a translucent dashed one", page_with(PlotStroke{{0, 2}, 2, 0.5, 0x80000000, 1}, corner),
         "/A128 gs 0 0 0 RG 0.5 w [8.4 4.2] 0 d\n10 10 m 20 10 l S\n",
         "<path d=\"M10 10L20 10\" stroke=\"#000000\" stroke-opacity=\"0.501961\" "
         "stroke-width=\"0.5\" stroke-dasharray=\"8.4 4.2\"/>\n"},
        {"dashes that nobody could see", page_with(PlotStroke{{0, 2}, 1e-6, 0.5, 0, 1}, corner),
         "/A0 gs 0 0 0 RG 0.5 w [] 0 d\n10 10 m 20 10 l S\n",
         "<path d=\"M10 10L20 10\" stroke=\"#000000\" stroke-opacity=\"0\" "
         "stroke-width=\"0.5\"/>\n"},
        {"a triangle", page_with(PlotFill{{0, 3}, orange}, corner),
         "/A255 gs 1 0.501961 0 rg 10 10 m 20 10 l 20 20 l h f\n",
         "<path d=\"M10 10L20 10L20 20Z\" fill=\"#ff8000\" fill-opacity=\"1\"/>\n"},
        // "H" is the glyph 43 (002B) of the font, and "A" is the glyph 36 (0024).
        {"a text", page_with(text_item("H\r\nA")),
         "/A255 gs 0 0 0 rg\nBT /F1 2.048 Tf 1 0 0 1 10 20 Tm <002B> Tj ET\n"
         "BT /F1 2.048 Tf 1 0 0 1 10 17.6416 Tm <0024> Tj ET\n",
         "<text transform=\"matrix(1 0 0 -1 10 20)\" font-family=\"DejaVu Sans\" "
         "font-size=\"2.048\" fill=\"#000000\" stroke=\"none\">H</text>\n"
         "<text transform=\"matrix(1 0 0 -1 10 17.6416)\" font-family=\"DejaVu Sans\" "
         "font-size=\"2.048\" fill=\"#000000\" stroke=\"none\">A</text>\n"},
        {"its right end", page_with(text_item("H", TextAlign::Right)),
         "/A255 gs 0 0 0 rg\nBT /F1 2.048 Tf 1 0 0 1 8.46 20 Tm <002B> Tj ET\n",
         "<text transform=\"matrix(1 0 0 -1 8.46 20)\" font-family=\"DejaVu Sans\" "
         "font-size=\"2.048\" fill=\"#000000\" stroke=\"none\">H</text>\n"},
        {"a pale stamp", page_with(PlotText{{10, 20}, "H", "DejaVu Sans", 1.474, 0, 0x33000000}),
         "/A51 gs 0 0 0 rg\nBT /F1 2.048 Tf 1 0 0 1 10 20 Tm <002B> Tj ET\n",
         "<text transform=\"matrix(1 0 0 -1 10 20)\" font-family=\"DejaVu Sans\" "
         "font-size=\"2.048\" fill=\"#000000\" stroke=\"none\" fill-opacity=\"0.2\">H</text>\n"},
    };
    for (const Case& c : cases) {
        EXPECT_EQ(pdf_of(c.page), c.pdf) << c.what;
        EXPECT_EQ(svg_of(c.page), c.svg) << c.what;
    }
}

/// SVG viewers may draw the letters of a text closer together, unless the file states the length of
/// the text.
TEST(Output, TellsSvgViewersHowLongWordsAre) {
    const auto length = [](const char* text) {
        const std::string svg = svg_of(page_with(text_item(text)));
        // The 12 skips textLength=" up to the number. If the attribute is missing, the result is 0
        // and the comparison fails.
        const std::size_t at = svg.find("textLength=\"");
        return at == svg.npos ? 0 : std::stod(svg.substr(at + 12));
    };
    EXPECT_NEAR(length("AVAV"), fonts::line_width("DejaVu Sans", "AVAV", 1.474), 1e-5);
}

// Markup characters are escaped, and two spaces in a row need xml:space, since viewers would
// otherwise merge them. The character 1 is not allowed in XML 1.0, so it must not reach the file.
// In its literal, the escape ends before "z", which is not a hexadecimal digit.
TEST(Output, KeepsSvgTextsReadable) {
    const std::pair<const char*, const char*> cases[] = {
        {"A&B <\"x\">", ">A&amp;B &lt;&quot;x&quot;&gt;</text>"},
        {"a  b", " xml:space=\"preserve\">a  b</text>"}};
    for (const auto& [text, written] : cases) {
        const std::string svg = svg_of(page_with(text_item(text)));
        EXPECT_NE(svg.find(written), svg.npos) << svg;
    }
    EXPECT_EQ(svg_of(page_with(text_item("a\x01z"))).find('\x01'), std::string::npos);
}

/// Returns the texts that a viewer can find on a PDF page, from left to right. For this purpose,
/// the file contains a table that maps glyphs to characters.
std::string read_texts(const PlotPage& page) {
    const std::string file = write_pdf({&page, 1}, {});
    QPDF pdf;
    pdf.processMemoryFile("test", file.data(), file.size());
    QPDFPageObjectHelper first = QPDFPageDocumentHelper(pdf).getAllPages().at(0);
    QPDFObjectHandle fonts = first.getObjectHandle().getKey("/Resources").getKey("/Font");
    const std::string content = contents(file).at(0);
    std::string found;
    // Each text starts with an operator such as "BT /F1". The name from at + 3 up to the space is
    // the key of the font in the page's resources, and each font has a map of its own.
    for (std::size_t at = 0; (at = content.find("BT /F", at)) != content.npos; ++at) {
        const std::string font = content.substr(at + 3, content.find(' ', at + 3) - at - 3);
        const auto data = fonts.getKey(font).getKey("/ToUnicode").getStreamData();
        const std::string map(reinterpret_cast<const char*>(data->getBuffer()), data->getSize());
        const std::size_t signs = content.find('<', at) + 1, end = content.find('>', at);
        // A glyph takes four hexadecimal digits between the angle brackets, so the loop advances
        // by four.
        for (std::size_t sign = signs; sign < end; sign += 4) {
            const std::string entry = "\n<" + content.substr(sign, 4) + "> <";
            std::size_t letter = map.find(entry);
            if (letter == map.npos) continue;
            // One glyph can stand for several letters, as a ligature does, so the digits are read
            // in fours until the bracket closes. A glyph without an entry adds nothing to the
            // result.
            for (letter += entry.size(); map[letter] != '>'; letter += 4)
                append_utf8(found,
                            static_cast<char32_t>(std::stoul(map.substr(letter, 4), {}, 16)));
        }
    }
    return found;
}

// PDF glyphs are placed from left to right, so the letters of Hebrew and Arabic words are expected
// in reverse. SVG keeps the original order of the characters and leaves the arrangement to the
// viewer.
TEST(Output, WritesTextsForWhoeverReadsThemAgain) {
    const std::pair<const char*, const char*> cases[]{
        {"plan חדר", "plan רדח"}, {"سلام", "مالس"}, {"Ⓐ", "Ⓐ"}, {"plan ກ້ອງ", "plan ກ້ອງ"}};
    for (const auto& [text, from_left] : cases) {
        const PlotPage page = page_with(text_item(text));
        EXPECT_EQ(read_texts(page), from_left);
        EXPECT_NE(svg_of(page).find(text), std::string::npos);
    }
}

/// If no font has a character, a box is drawn in its place.
TEST(Output, ShowsABoxForALetterWithoutFont) {
    const PlotPage page =
        page_with(text_item("H\U0010FFFD\u0301H\nH"));  // the missing character has an accent
    // The missing character becomes glyph 0 between the two glyphs 002B. Its accent adds no glyph,
    // so there is a single box to count.
    EXPECT_NE(pdf_of(page).find("<002B0000002B>"), std::string::npos) << pdf_of(page);
    EXPECT_EQ(count_boxes(page), 1u);
}

TEST(Output, ClipsGroupsAndPutsEachPageOnItsOwn) {
    PlotPage page{{{}, {}}, 100, 50};
    // This group is clipped to a rectangle, the next one to a polygon. The box from (10, 10) to
    // (90, 40) is written with its size, as 10 10 80 30.
    page.groups[0].clip = BBox{{10, 10}, {90, 40}};
    page.groups[1].clip_polygon = {{0, 0}, {5, 0}, {0, 5}};
    const std::vector<PlotPage> pages{page, page_with(text_item("H"))};
    // The factor 72 / 25.4 = 2.834646 converts millimetres to PDF points. PDF has its origin at
    // the bottom like the page, while SVG needs a flip by the page height of 50.
    const std::string head = "2.834646 0 0 2.834646 0 0 cm 1 J 1 j\n";
    const std::vector<std::string> texts = contents(write_pdf(pages, {}));
    ASSERT_EQ(texts.size(), 2u);
    EXPECT_EQ(texts[0], head + "q\n10 10 80 30 re W n\nQ\nq\n0 0 m\n5 0 l\n0 5 l\nh W n\nQ\n");
    EXPECT_EQ(write_svg(page, {}, 0xFFFFFF),
              "<svg xmlns=\"http://www.w3.org/2000/svg\" width=\"100mm\" height=\"50mm\" "
              "viewBox=\"0 0 100 50\">\n<rect width=\"100%\" height=\"100%\" fill=\"#ffffff\"/>\n"
              "<g transform=\"matrix(1 0 0 -1 0 50)\" stroke-linecap=\"round\" "
              "stroke-linejoin=\"round\" fill=\"none\">\n"
              "<clipPath id=\"c0\"><rect x=\"10\" y=\"10\" width=\"80\" height=\"30\"/></clipPath>"
              "<g clip-path=\"url(#c0)\">\n</g>\n"
              "<g>\n<clipPath id=\"p1\"><path d=\"M0 0L5 0L0 5Z\"/></clipPath>"
              "<g clip-path=\"url(#p1)\">\n</g>\n</g>\n</g>\n</svg>\n");
}

TEST(Output, PaintsThePageOnWhiteFromItsTop) {
    // The triangle covers the upper left corner, because y grows upwards on the page. Row 0 of the
    // picture is the top: pixel (1, 1) lies at a height of 18.5, inside, and pixel (1, 15) at 4.5,
    // outside.
    PlotPage page = page_with(PlotFill{{0, 3}, orange}, {{0, 20}, {10, 20}, {0, 10}});
    page.width = 10;
    page.height = 20;
    const Result<Picture> picture = paint(page, {}, 10, 20);
    ASSERT_TRUE(picture);
    // Pixels hold red in the higher byte, unlike colour words, so orange reads as 0xFF8000 here.
    const auto pixel = [&](int x, int y) {
        return picture->pixels[static_cast<std::size_t>(y * 10 + x)] & 0xFFFFFF;
    };
    EXPECT_EQ(pixel(1, 1), 0xFF8000u);
    EXPECT_EQ(pixel(1, 15), 0xFFFFFFu);
}

/// Tests a thin line and a narrow polyline. The polyline is a fill on the page. Both must be half a
/// pixel wide.
TEST(Output, PaintsTheThinnestLinesHalfAPixelWide) {
    const std::pair<PlotItem, std::vector<P>> lines[]{
        {PlotStroke{{0, 2}, 1, 0.001, 0xFF000000}, {{0, 5.5}, {10, 5.5}}},
        {PlotFill{{0, 3}, 0xFF000000}, {{-99, 5.5}, {99, 5.5}, {99, 5.501}}}};
    for (const auto& [item, points] : lines) {
        PlotPage page = page_with(item, points);
        page.width = page.height = 10;
        const Result<Picture> picture = paint(page, {}, 10, 10);
        ASSERT_TRUE(picture);
        // One pixel is a millimetre here, so a height of 5.5 is the middle of row 4. Half a pixel
        // of black leaves a brightness of about 128. With their true width of 0.001, both shapes
        // would leave almost pure white.
        EXPECT_LT(picture->pixels[4 * 10 + 5] & 255, 150u);
    }
}

TEST(Output, LeavesGapsBetweenThickDashes) {
    struct Case {
        std::uint8_t dash;
        double width;
        std::vector<double> lengths;
    };
    for (const Case& c :
         {Case{2, 0.35, {1.05, 0.7}}, Case{2, 0.7, {0.35, 1.4}}, Case{2, 2, {0.105, 2.7}},
          Case{3, 0.5, {3, 1.375, 0.2, 1.375}}, Case{0, 2, {}}}) {
        const std::vector<double> found =
            dash_lengths({{}, 1, c.width, orange, c.dash}, {.lt_scale = 0.5});
        ASSERT_EQ(found.size(), c.lengths.size());
        for (std::size_t i = 0; i < found.size(); ++i) EXPECT_NEAR(found[i], c.lengths[i], 1e-6);
    }
}

/// The gradient fills a square with a hole. The file must have a single path for it, and let the
/// viewer calculate the colours.
TEST(Output, WritesAGradientAsOneOutline) {
    hatch::ColorRamp colors{{10, 0, 0, 10, 5, 0}, false, 0, {0x800000FF, 0x80FF0000, 0x800000FF}};
    // The second loop turns the other way round than the first. The PDF operator "f" fills by the
    // non-zero winding rule, which leaves a hole only if the directions are opposite.
    PlotPage page = page_with(PlotGradient{{{0, 4}, {4, 3}}, colors},
                              {{0, 0}, {20, 0}, {20, 20}, {0, 20}, {9, 9}, {9, 11}, {11, 11}});
    EXPECT_EQ(
        svg_of(page),
        "<linearGradient id=\"g0\" gradientUnits=\"userSpaceOnUse\" x1=\"0\" y1=\"0\" x2=\"1\" "
        "y2=\"0\" gradientTransform=\"matrix(10 0 0 10 5 0)\"><stop offset=\"0\" "
        "stop-color=\"#ff0000\"/><stop offset=\"0.5\" stop-color=\"#0000ff\"/><stop "
        "offset=\"1\" stop-color=\"#ff0000\"/></linearGradient>\n"
        "<path d=\"M0 0L20 0L20 20L0 20ZM9 9L9 11L11 11Z\" fill=\"url(#g0)\" "
        "fill-opacity=\"0.501961\"/>\n");

    const std::string file = write_pdf({&page, 1}, {});
    QPDF pdf;
    pdf.processMemoryFile("test", file.data(), file.size());
    // The writer chooses the name of the pattern, so the test takes it from the resources and
    // expects the same name in the page content.
    QPDFObjectHandle patterns = QPDFPageDocumentHelper(pdf)
                                    .getAllPages()
                                    .at(0)
                                    .getObjectHandle()
                                    .getKey("/Resources")
                                    .getKey("/Pattern");
    ASSERT_EQ(patterns.getKeys().size(), 1u);
    const std::string name = *patterns.getKeys().begin();
    EXPECT_EQ(pdf_of(page), "/A128 gs /Pattern cs " + name +
                                " scn 0 0 m 20 0 l 20 20 l 0 20 l h 9 9 m 9 11 l 11 11 l h f\n");
    QPDFObjectHandle shading = patterns.getKey(name).getKey("/Shading");
    // Type 2 is a shading along an axis. Three colours need two functions joined at one bound,
    // here at 0.5.
    EXPECT_EQ(shading.getKey("/ShadingType").getIntValue(), 2);
    EXPECT_EQ(shading.getKey("/Function").getKey("/Bounds").getArrayItem(0).getNumericValue(), 0.5);
}

// The letter is 100 mm high on a page of 1 mm with 400 pixels, so its outline lies far beyond the
// picture. The first pixel is inside the square and must be black.
TEST(Output, PaintsLettersOfAnySize) {
    PlotText square = text_item("\u25A0");
    square.p = {-50, -50};
    square.height = 100;
    PlotPage page = page_with(square);
    page.width = page.height = 1;
    const Result<Picture> picture = paint(page, {}, 400, 400);
    ASSERT_TRUE(picture);
    EXPECT_EQ(picture->pixels[0] & 0xFFFFFF, 0u);
}

/// Paints a large disc as a character of a font. Near its middle, the outline must bend evenly,
/// without corners.
TEST(Output, PaintsLargeLettersRound) {
    constexpr int side = 2000, apart = 30;
    PlotText disc = text_item("\u25CF");
    disc.p = {100, 300};
    disc.height = 1500;
    PlotPage page = page_with(disc);
    page.width = page.height = side;
    const Result<Picture> picture = paint(page, {}, side, side);
    ASSERT_TRUE(picture);
    std::vector<double> widths;  // width of the disc in each row, with fractions of pixels
    for (std::size_t y = 0; y < side; ++y) {
        double white = 0;
        // The disc is black on white, so one colour byte tells how much white a pixel has. Pixels
        // on the edge count in part.
        for (std::size_t x = 0; x < side; ++x) white += picture->pixels[y * side + x] & 255;
        widths.push_back(side - white / 255);
    }
    const auto widest = std::ranges::max_element(widths);
    // A round disc of this width extends more than 400 rows above and below its widest row. The
    // loop below reaches 200 + 30 rows to each side and therefore stays inside.
    ASSERT_GT(*widest, 800);
    double least = 1e9, most = 0;
    for (auto row = widest - 200; row != widest + 200; ++row) {
        // Compares a row with those 30 above and below. On a circle with a radius of 500 this
        // gives about 3.6 pixels in the middle and 4.7 at 200 rows from it, a ratio of 0.77. An
        // outline made of straight pieces would give almost 0 along a piece and a peak at each
        // corner.
        const double bend = 2 * row[0] - row[-apart] - row[apart];
        least = std::min(least, bend);
        most = std::max(most, bend);
    }
    EXPECT_GT(least, 0.7 * most);
}

// The escape takes exactly four digits, so "A" is a character of its own. The missing one is glyph
// 0 with a width of 500 thousandths of the font size, and 36 is the glyph of "A".
TEST(Output, SpacesWhatAFontLacksAsTheScreenDoes) {
    const std::string file = write_pdf(std::vector{page_with(text_item("\uE0FFA"))}, {});
    EXPECT_NE(file.find("/W [0 [500] 36 ["), file.npos);
}

TEST(Output, LimitsThePixelsOfAPictureWithoutBendingIt) {
    struct Case {
        double width, height, dpi;
        unsigned across, upward, per_metre;
    };
    // 215.9 mm at 150 dpi are 8.5 × 150 = 1275 pixels, or 150 / 0.0254 = 5906 per metre. The
    // second picture is limited to 16000 pixels across 200 mm, so its height shrinks by the same
    // scale to 0.5 × 80 = 40. The last would have a tenth of a pixel and gets one.
    for (const Case& c : {Case{215.9, 279.4, 150, 1275, 1650, 5906},
                          Case{200, 0.5, 1e9, 16000, 40, 80000}, Case{0.1, 0.1, 30, 1, 1, 1181}}) {
        const Result<std::string> file = write_png({{}, c.width, c.height}, {}, c.dpi);
        ASSERT_TRUE(file);
        // PNG numbers are big-endian. The width is at byte 16 and the height at 20. The header
        // chunk ends at 33, so the name of the next chunk is at 37 and its two resolutions are at
        // 41 and 45.
        const auto number = [&](std::size_t at) {
            unsigned value = 0;
            for (std::size_t i = 0; i < 4; ++i) {
                value = value << 8 | static_cast<unsigned char>((*file)[at + i]);
            }
            return value;
        };
        EXPECT_EQ(number(16), c.across);
        EXPECT_EQ(number(20), c.upward);
        EXPECT_EQ(file->substr(37, 4), "pHYs");
        EXPECT_EQ(number(41), c.per_metre);
        EXPECT_EQ(number(45), c.per_metre);
    }
}

/// A plot sink with the items that it has collected. One drawing unit is a millimetre of paper.
struct Sunk {
    // Must stay above the sink, which receives it in the constructor. Members are initialised in
    // the order of their declaration.
    PaintPasses passes;
    PlotSink sink;
    static constexpr BBox frame{{-1000, -1000}, {1000, 1000}};
    explicit Sunk(const PlotOptions& options = {}, const BBox& shown = frame)
        : sink(passes, {}, {frame, shown}, options) {}
    /// Returns the items in the order in which they are painted.
    std::vector<PlotItem> items() const {
        std::vector<PlotItem> all;
        for (const auto& pass : passes.items) all.insert(all.end(), pass.begin(), pass.end());
        return all;
    }
    template <class Item>
    Item item(std::size_t index) const {
        // Throws if the index is too large or the item is of another kind, so a wrong result ends
        // the test instead of being misread.
        return std::get<Item>(items().at(index));
    }
};

// The second line starts where the first ends, in the same colour, and makes it a path of three
// points. The third starts elsewhere, the fourth changes the colour, and the one with a NaN is
// dropped: three items remain.
TEST(PlotSink, JoinsLinesThatGoOnAlike) {
    Sunk sunk;
    sunk.sink.line({0, 0}, {1, 0}, orange);
    sunk.sink.line({1, 0}, {1, 1}, orange);
    sunk.sink.line({5, 0}, {6, 0}, orange);
    sunk.sink.line({6, 0}, {7, 0}, 0xFF000000);
    sunk.sink.line({0, 0}, {1, NAN}, orange);
    ASSERT_EQ(sunk.items().size(), 3u);
    EXPECT_EQ(sunk.item<PlotStroke>(0).points.count, 3u);
}

// The diagonal and the triangle are cut at the frame of ±1000. The line at y = 2000 misses the
// frame and leaves no item.
TEST(PlotSink, CutsWhatEndsFarOutside) {
    Sunk sunk;
    sunk.sink.line({-1e12, -1e12}, {1e12, 1e12}, orange);
    sunk.sink.line({-1e12, 2000}, {1e12, 2000}, orange);
    sunk.sink.triangle({0, 0}, {1e9, 0}, {0, 1e9}, orange);
    ASSERT_EQ(sunk.items().size(), 2u);
    for (const P p : sunk.passes.points) {
        EXPECT_LE(std::max(std::abs(p.x), std::abs(p.y)), 1000.001);
    }
}

/// The sink leaves out the parts of a line outside of the shown area. Where the line comes back
/// into the area, it must look as if the whole line had been drawn.
TEST(PlotSink, LeavesOutWhatLiesBeyondTheShownPart) {
    constexpr BBox shown{{60, 60}, {140, 110}};
    const auto drawn = [&](const LineStyle& style, ColorWord color, double width,
                           const BBox& part) {
        Sunk sunk({}, part);
        sunk.sink.set_line_style(style);
        P from{20, 20};
        // The 79 pieces climb from y = 20 to 178, while the shown area spans 60 to 110. Many
        // pieces lie entirely above or below it, and others cross its sides.
        for (int i = 1; i < 80; ++i) {  // a zigzag between left and right
            const P to{(i % 2 == 0 ? 20.0 : 130.0) + i * 7 % 50, 20 + i * 2.0};
            if (const P aside{0, width}; width > 0) {
                sunk.sink.triangle(from, to, to + aside, color);
                sunk.sink.triangle(from, to + aside, from + aside, color);
            } else {
                sunk.sink.line(from, to, color);
            }
            from = to;
        }
        // Both versions are clipped to the shown area, so the pictures can differ only by what the
        // sink has left out.
        return PlotPage{{PlotGroup{shown, {}, sunk.passes.points, sunk.items()}}, 200, 200};
    };
    const struct {
        const char* what;
        LineStyle style;
        ColorWord color = 0xFF000000;
        double most_points = 0.7;  // largest share of the points that may remain
        double width = 0;          // if above 0, draws areas of this width, not lines
    } cases[] = {{"thin", {}},
                 {"wide", {.lw = 211, .width = 40}},
                 {"dashed", {.pattern = 3}},
                 {"wide and dashed", {.lw = 100, .pattern = 1, .width = 20}},
                 {"seen through", {.lw = 100, .width = 20}, 0x80000000, 1},
                 {"an area", {}, 0x80000000, 0.7, 1.5}};
    for (const auto& c : cases) {
        const PlotPage whole = drawn(c.style, c.color, c.width, Sunk::frame);
        const PlotPage part = drawn(c.style, c.color, c.width, shown);
        const auto count = [](const PlotPage& page) { return page.groups[0].points.size(); };
        // Guards against a sink that passes the comparison of pixels by keeping everything. The
        // share of 1 for the translucent line demands no saving.
        EXPECT_LE(static_cast<double>(count(part)),
                  c.most_points * static_cast<double>(count(whole)))
            << c.what;
        const auto expected = paint(whole, {}, 800, 800), found = paint(part, {}, 800, 800);
        ASSERT_TRUE(expected && found);
        int differ = 0;
        for (std::size_t i = 0; i < found->pixels.size(); ++i)
            differ += found->pixels[i] != expected->pixels[i];
        EXPECT_EQ(differ, 0) << c.what;
    }
}

TEST(PlotSink, ChoosesColoursForWhitePaper) {
    constexpr ColorWord white = 0xFFFFFFFF, black = 0xFF000000;
    LineStyle adaptive;
    adaptive.adaptive = 1;
    struct Case {
        LineStyle style;
        bool mono;
        ColorWord given, line, gradient;
    };
    // An adaptive white line turns black on paper, but the same white in a shaded area stays.
    // Without the flag, white lines stay white. Mono makes everything black and keeps the alpha:
    // 0x800000FF becomes 0x80000000.
    for (const Case& c :
         {Case{adaptive, false, white, black, white}, Case{{}, false, white, white, white},
          Case{adaptive, false, orange, orange, orange},
          Case{{}, true, 0x800000FF, 0x80000000, 0x80000000}}) {
        Sunk sunk({.mono = c.mono});
        sunk.sink.set_line_style(c.style);
        sunk.sink.line({0, 0}, {1, 0}, c.given);
        sunk.sink.shaded_triangle({{0, 0}, {9, 0}, {0, 9}}, {c.given, c.given, c.given});
        sunk.sink.begin_object();
        // The fill comes first although the line was sent before it, because items are listed by
        // paint pass and not by the order of the calls.
        EXPECT_EQ(sunk.item<PlotFill>(0).color, c.gradient);
        EXPECT_EQ(sunk.item<PlotStroke>(1).color, c.line);
    }
}

TEST(PlotSink, GivesLinesTheirWidths) {
    // A positive weight is in hundredths of a millimetre: 50 gives 0.5, doubled by lw_mul to 1.
    // The negative weights stand for 0.25 before doubling, and 0 gives a very thin line.
    const std::pair<int, double> cases[] = {{0, 0.05}, {-3, 0.5}, {-1, 0.5}, {50, 1}};
    for (const auto& [weight, width] : cases) {
        Sunk sunk({.lw_mul = 2});
        LineStyle style;
        style.lw = static_cast<std::int16_t>(weight);
        sunk.sink.set_line_style(style);
        sunk.sink.line({0, 0}, {1, 0}, orange);
        EXPECT_DOUBLE_EQ(sunk.item<PlotStroke>(0).width, width);
    }
}

// Triangles of one object share an item, here with 2 × 3 corners, and begin_object() starts a new
// one. The second triangle is given clockwise, so the sink has to swap its corners. Under the
// non-zero rule, overlapping triangles of opposite directions would cancel each other out.
TEST(PlotSink, KeepsTheTrianglesOfAFillTogether) {
    Sunk sunk;
    sunk.sink.triangle({0, 0}, {9, 0}, {9, 9}, orange);
    sunk.sink.triangle({0, 0}, {0, 9}, {9, 9}, orange);
    sunk.sink.begin_object();
    sunk.sink.triangle({0, 0}, {9, 0}, {9, 9}, orange);
    ASSERT_EQ(sunk.items().size(), 2u);
    EXPECT_EQ(sunk.item<PlotFill>(0).corners.count, 6u);
    const auto& p = sunk.passes.points;
    for (std::size_t i = 0; i < p.size(); i += 3) {
        EXPECT_GT(cross(p[i + 1] - p[i], p[i + 2] - p[i]), 0) << "turned the same way round";
    }
}

/// The sink receives a gradient as triangles, and makes a single outline around all of them. The
/// outline must not contain the sides between two triangles, nor their corners along a straight
/// edge of the area.
TEST(PlotSink, DrawsOneLineAroundAGradient) {
    Hatch hatch;
    hatch.loops = {{{0, 0}, {90, 0}, {90, 90}, {0, 90}}, {{10, 20}, {40, 20}, {40, 50}, {10, 50}}};
    hatch.htype = HatchType::Gradient;
    Sunk sunk;
    hatch::tessellate_hatch(hatch, 1, 0.02, 0x800000FF, sunk.sink, true);
    sunk.sink.begin_object();
    ASSERT_EQ(sunk.items().size(), 1u);
    std::vector<std::size_t> corners;
    for (const PointRange loop : sunk.item<PlotGradient>(0).loops) corners.push_back(loop.count);
    // The square and its hole keep four corners each. A side left between two triangles would add
    // a loop or corners, and so would a point left on a straight edge.
    EXPECT_EQ(corners, (std::vector<std::size_t>{4, 4}));
}

}  // namespace
}  // namespace quv::output
