/*
 * Covers the JSON parser and writer, the comparison of values, and `Props`, a set of named values
 * that is built on copies which share their contents. The parser is tested with texts that it must
 * write back in one fixed form and with faulty texts, for which it must give the reason and the
 * exact place.
 */
#include "base/json.h"

#include <gtest/gtest.h>

namespace quv {
namespace {

TEST(Json, KeepsTheKindsOfNumbersAndTheOrderOfKeys) {
    // Keys come out sorted, and the last of two equal keys wins. Whole numbers stay exact up to
    // 18446744073709551615; one more turns into a floating-point number, as does -0. Half a
    // surrogate pair and broken UTF-8 become U+FFFD.
    const std::pair<const char*, const char*> cases[] = {
        {R"( { "b" : 1 , "a" : [ -1, 2.0, 1e3, -0, true, null ] } )",
         R"({"a":[-1,2.0,1000.0,-0.0,true,null],"b":1})"},
        {"18446744073709551615", "18446744073709551615"},
        {"18446744073709551616", "1.8446744073709552e19"},
        {"-9223372036854775808", "-9223372036854775808"},
        {R"({"a":1,"a":2})", R"({"a":2})"},
        {R"("\u0041\ud83d\ude00\ud83d\n\/\u001f")", "\"A\U0001F600\uFFFD\\n/\\u001f\""},
        {"\"\xC3\"", "\"\uFFFD\""},
        {"[]", "[]"},
        {"{}", "{}"},
    };
    for (const auto& [text, expected] : cases) {
        JsonError error;
        const Json value = json_parse(text, &error);
        EXPECT_EQ(json_text(value), expected) << error.reason;
        // The expected text must also parse to an equal value, so writing loses nothing.
        EXPECT_TRUE(json_value_eq(json_parse(expected), value));
    }
}

TEST(Json, SaysWhereATextGoesWrong) {
    struct Case {
        std::string text;
        std::size_t line, column;
        const char* reason;
    };
    const Case cases[] = {
        {"", 1, 1, "the file is cut off"},
        {"{\"a\":\n  tru}", 2, 3, "expected a value"},
        {"[1,]", 1, 4, "expected a value"},
        {"[1 2]", 1, 4, "expected ',' or ']'"},
        {"{\"a\":1,}", 1, 8, "expected a key"},
        {"{\"a\" 1}", 1, 6, "expected ':'"},
        {"{} x", 1, 4, "unexpected characters after the end"},
        {"01", 1, 2, "unexpected characters after the end"},
        {"1.", 1, 3, "invalid number"},
        {"1e999", 1, 1, "number out of range"},
        {"\"a\nb\"", 1, 3, "control character in a string"},
        {"\"\\u12\"", 1, 4, "invalid escape"},
        {"\"\\q\"", 1, 3, "invalid escape"},
        {"\"abc", 1, 5, "the file is cut off"},
        {std::string(129, '['), 1, 129, "nested too deeply"},
        {std::string("\0", 1), 1, 1, "expected a value"},
    };
    for (const Case& c : cases) {
        JsonError error;
        EXPECT_TRUE(json_parse(c.text, &error).is_null());
        EXPECT_EQ(error.reason, c.reason) << c.text;
        EXPECT_EQ(error.line, c.line) << c.text;
        EXPECT_EQ(error.column, c.column) << c.text;
    }
    // 128 levels are the most that is allowed; the case above fails at the 129th bracket.
    EXPECT_TRUE(json_parse(std::string(128, '[') + std::string(128, ']')).is_array());
}

TEST(Json, TellsOneFromOnePointZero) {
    EXPECT_FALSE(json_value_eq(json_parse("[1]"), json_parse("[1.0]")));
    // NaN is unequal even to itself, as usual for floating-point numbers.
    EXPECT_FALSE(json_value_eq(Json(NAN), Json(NAN)));
    EXPECT_TRUE(json_value_eq(json_parse(R"({"a":{"b":[]}})"), json_parse(R"({"a":{"b":[]}})")));
    // JSON can't express infinity, so it becomes null.
    EXPECT_TRUE(json_number(INFINITY).is_null());
}

TEST(Props, CopiesShareUntilOneIsEdited) {
    Props first;
    // Erasing a missing key must not create the storage.
    EXPECT_FALSE(first.erase("x"));
    EXPECT_FALSE(first.present());
    first.set_number("n", 2);
    first.set_text("t", "text");
    first.set_flag("f", true);
    Props second = first;
    EXPECT_TRUE(second.same(first));
    // The first edit separates the copies, so `first` keeps its 2.
    second.set_number("n", 3);
    EXPECT_EQ(first.number("n"), 2);
    EXPECT_EQ(second.number("n"), 3);
    EXPECT_EQ(first.text("t"), "text");
    EXPECT_TRUE(first.is_true("f"));
    // Reading a number as text gives nothing; it isn't converted.
    EXPECT_FALSE(first.text("n").has_value());
    EXPECT_FALSE(first == second);
    second.set_number("n", 2);
    // Equality depends on the contents, although the two no longer share them.
    EXPECT_TRUE(first == second);
    for (const char* key : {"n", "t", "f"}) EXPECT_TRUE(second.erase(key));
    // Erasing the last key leaves an empty set that is still present, and this differs from
    // `Props` that never held anything.
    EXPECT_TRUE(second.present() && second.empty());
    EXPECT_FALSE(second == Props());
}

}  // namespace
}  // namespace quv
