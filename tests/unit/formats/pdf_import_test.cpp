/*
 * Tests how PDF pages become paths, from single operators up to whole files. The first tests feed
 * short page contents through read() to a PathReader and compare the result as text, as a number
 * of points or as a reason for failure. The last two write a PDF to the temporary folder and read
 * its pages back, to check that lengths arrive in millimetres.
 */
#include "formats/pdf_import/pdf_file.h"

#include <gtest/gtest.h>

#include <sstream>

#include "base/numbers.h"
#include "base/text.h"
#include "formats/output/output.h"
#include "platform/files.h"

namespace quv::pdf_import {
namespace {

/// Reads the content of a PDF page, such as "10 0 m 0 72 l S". Returns its paths, or the reason why
/// the reading has failed.
Result<std::vector<PagePath>> read(const std::string& content) {
    PathReader reader;
    std::vector<double> numbers;
    std::istringstream words(content);
    // Splits at white space only, so numbers and operators in the test contents need spaces
    // between them. Numbers pile up until an operator comes, which gets all of them and leaves an
    // empty list for the next one.
    for (std::string word; words >> word;) {
        if (const auto number = parse_number(word)) {
            numbers.push_back(*number);
            continue;
        }
        const Outcome done = reader.operate(word, numbers);
        if (!done) return Failure{done.reason()};
        numbers.clear();
    }
    return reader.take();
}

/// Returns the paths as text, with coordinates in points: "0,0 10,0 closed | 5,5 6,6 open".
std::string shown(const std::vector<PagePath>& paths) {
    std::string text;
    for (const PagePath& path : paths) {
        if (!text.empty()) text += " | ";
        for (const P p : path.points) {
            const auto points = [](double v) {
                // Paths are in millimetres. 7200 / 25.4 gives hundredths of a point, which are
                // rounded before the division by 100: 25.4 mm become 72. This removes the noise of
                // the conversion from the text.
                return format_shortest(std::round(v * 7200 / 25.4) / 100);
            };
            text += points(p.x) + "," + points(p.y) + " ";
        }
        text += path.closed ? "closed" : "open";
    }
    return text;
}

TEST(PdfImport, FollowsThePathOperators) {
    // A matrix set later applies first. In the case with two "cm", (1, 1) is moved to (6, 6), then
    // doubled and moved by 10 to (22, 12). Lines without a starting point or with too few numbers
    // are skipped, and a lone point gives no path.
    const std::pair<const char*, const char*> cases[] = {
        {"0 0 m 10 0 l S", "0,0 10,0 open"},
        {"0 0 100 50 re f", "0,0 100,0 100,50 0,50 closed"},
        {"0 0 m 10 0 l 10 10 l 0 0 l S", "0,0 10,0 10,10 closed"},
        {"0 0 m 10 0 l 10 10 l s", "0,0 10,0 10,10 closed"},
        {"0 0 m 10 0 l 10 10 l f", "0,0 10,0 10,10 closed"},
        {"0 0 m 10 0 l n 5 5 m S", ""},
        {"5 5 l 0 0 m 1 l 2 0 l S", "0,0 2,0 open"},
        {"q 2 0 0 2 10 0 cm 1 0 0 1 5 5 cm 0 0 m 1 1 l S Q 0 0 m 1 0 l S",
         "20,10 22,12 open | 0,0 1,0 open"},
        // After a closed path, a line without a new starting point begins at the first point of
        // that path.
        {"0 0 m 10 0 l 10 10 l h 0 -9 l S", "0,0 10,0 10,10 closed | 0,0 0,-9 open"},
        {"5 5 2 2 re 9 9 l B*", "5,5 7,5 7,7 5,7 closed | 5,5 9,9 open"},
    };
    for (const auto& [content, paths] : cases) {
        const auto found = read(content);
        ASSERT_TRUE(found) << content;
        EXPECT_EQ(shown(*found), paths) << content;
    }
}

TEST(PdfImport, FlattensCurvesByTheirLength) {
    // The last curve is about a million times as large as the first but gets only 32 times as many
    // sides. A path with n sides has n + 1 points.
    const std::pair<const char*, std::size_t> cases[] = {{"0 0 m 0 0.1 0.1 0.1 0.1 0 c S", 8},
                                                         {"0 0 m 0 100 100 100 v S", 27},
                                                         {"0 0 m 0 100000 100000 100000 y S", 256}};
    for (const auto& [content, sides] : cases) {
        const auto found = read(content);
        ASSERT_EQ(found->size(), 1u) << content;
        EXPECT_EQ(found->front().points.size(), sides + 1) << content;
    }
}

TEST(PdfImport, GivesUpOnPagesThatMakeNoSense) {
    std::string crowded;
    // Makes 50,001 separate paths, as the loop includes its end.
    for (int i = 0; i <= 50'000; ++i) crowded += "0 0 m 1 1 l S ";
    // In the first case the second "Q" has nothing left to restore. In the second one, 1e308 times
    // 1e308 overflows to infinity.
    const std::pair<std::string, const char*> cases[] = {
        {"q Q Q", "Unbalanced PDF graphics state."},
        {"1e308 0 0 1e308 0 0 cm 1e308 0 m 0 0 l S", "Invalid PDF coordinates."},
        {crowded, "Page too complex. Select a simpler PDF page."}};
    for (const auto& [content, reason] : cases) {
        const auto found = read(content);
        ASSERT_FALSE(found);
        EXPECT_EQ(found.reason(), reason);
    }
}

TEST(PdfImport, BringsAPlottedLineBackToItsPlace) {
    PlotPage page{{{}}, 210, 297};
    page.groups[0].points = {{10, 20}, {110, 20}, {110, 70}};
    page.groups[0].items.push_back(PlotStroke{{0, 3}, 1, 0.25, 0, 0});
    const std::filesystem::path file = platform::temporary_folder() / "quvcad-plotted-line.pdf";
    ASSERT_TRUE(platform::replace_file(file, output::write_pdf({&page, 1}, {})));
    EXPECT_EQ(*inside::count_pages(file), 1u);
    const auto paths = inside::read_page(file, 1);
    EXPECT_EQ(inside::read_page(file, 2).reason(), "No such PDF page.");
    // The file is removed before the assertions, which could end the test early. The last check
    // needs it to be gone.
    std::filesystem::remove(file);
    ASSERT_TRUE(paths);
    ASSERT_EQ(paths->size(), 1u);
    for (std::size_t i = 0; i < 3; ++i) {
        EXPECT_LT(distance(paths->front().points[i], page.groups[0].points[i]), 1e-4);
    }
    EXPECT_FALSE(inside::count_pages(file));
}

TEST(PdfImport, HeedsTheUnitOfThePage) {
    const std::string pdf =
        "%PDF-1.6\n1 0 obj<</Type/Catalog/Pages 2 0 R>>endobj\n"
        "2 0 obj<</Type/Pages/Kids[3 0 R]/Count 1>>endobj\n"
        "3 0 obj<</Type/Page/Parent 2 0 R/MediaBox[0 0 72 72]/UserUnit 10/Contents 4 0 R>>endobj\n"
        "4 0 obj<</Length 14>>stream\n0 0 m 72 0 l S\nendstream endobj\ntrailer<</Root 1 0 R>>\n";
    const std::filesystem::path file = platform::temporary_folder() / "quvcad-large-page.pdf";
    ASSERT_TRUE(platform::replace_file(file, pdf));
    const auto paths = inside::read_page(file, 1);
    std::filesystem::remove(file);
    ASSERT_TRUE(paths) << paths.reason();
    EXPECT_NEAR(paths->front().points[1].x, 254, 1e-9);
}

}  // namespace
}  // namespace quv::pdf_import
