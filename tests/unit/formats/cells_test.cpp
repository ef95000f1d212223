/*
 * Feeds CSV text to `read_cells` and compares the cells, or the reason for a refusal, with the
 * expected ones. The cases cover quoting, line ends, the choice between comma and semicolon, text
 * encodings and the size limits.
 */
#include "formats/csv/cells.h"

#include <gtest/gtest.h>

#include "base/text.h"

namespace quv::csv {
namespace {

std::string repeated(std::string_view text, std::size_t count) {
    std::string all;
    while (count-- > 0) all += text;
    return all;
}

TEST(Cells, ComeAsSpreadsheetsWriteThem) {
    // Rows come back equally long: the single value `c` below `a,b` gets an empty second cell.
    const std::pair<std::string, Cells> cases[] = {
        {"a,b\nc", {{"a", "b"}, {"c", ""}}},
        {"a\r\n\rb\n", {{"a"}, {""}, {"b"}}},
        {"\xEF\xBB\xBF\"a, \"\"b\"\"\", c ", {{"a, \"b\"", " c "}}},
        {"\"a\nb\"c,d\"e\"", {{"a\nbc", "d\"e\""}}},
        {"a,", {{"a", ""}}},
        // In countries with a decimal comma, spreadsheets separate the values with semicolons.
        {"101;2600000,123;-1,5e3\n\"a;b\";c,d",
         {{"101", "2600000,123", "-1,5e3"}, {"a;b", "c,d", ""}}},
        {"\"Bolt, M8\";12\n", {{"Bolt, M8", "12"}}},
        {"a,b; c\n1;2", {{"a", "b; c"}, {"1;2", ""}}},
        {"\"a;b\",1\n", {{"a;b", "1"}}},
        {"T\xFCr;12 m\xB2;5 \x80", {{"Tür", "12 m²", "5 €"}}},  // in Windows-1252
    };
    for (const auto& [text, cells] : cases) {
        const Result<Cells> read = read_cells(text);
        ASSERT_TRUE(read) << text;
        EXPECT_EQ(*read, cells) << text;
    }
    // Exactly 10,000 rows are still accepted. The refused case below has one more.
    EXPECT_TRUE(read_cells(repeated("a\n", 10'000)));
}

TEST(Cells, RefuseWhatNoTableCanShow) {
    const std::string too_many = "CSV exceeds 10,000 rows or 256 columns.";
    // The explicit length of 4 keeps the zero byte, at which the string would otherwise end. The
    // last case stays within both limits with 1000 rows of 101 columns, but its 101,000 cells are
    // too many together.
    const std::pair<std::string, std::string> cases[] = {
        {"", "Empty CSV."},
        {"a,\"b", "Unclosed quoted field in CSV."},
        {std::string("\xFF\xFE"
                     "a\0",
                     4),
         "This text encoding is not supported. Save the file as UTF-8."},
        {repeated("a\n", 10'001), too_many},
        {repeated(",", 300), too_many},
        {repeated(repeated(",", 100) + "\n", 1000), "CSV exceeds table limits."},
    };
    for (const auto& [text, reason] : cases) {
        const Result<Cells> read = read_cells(text);
        ASSERT_FALSE(read) << reason;
        EXPECT_EQ(read.reason(), reason);
    }
}

}  // namespace
}  // namespace quv::csv
