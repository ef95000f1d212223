/*
 * Checks where a cursor may stop in a text, by letters and by words. `cut` makes the stops visible
 * as marks in a string, and a second test walks the same text in both directions and compares the
 * stops. Offsets count bytes, and the functions have to get past bytes that are not valid UTF-8.
 */
#include "base/fonts/text_breaks.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

namespace quv {
namespace {

using Next = std::size_t (*)(std::string_view text, std::size_t place);

/// Returns the text with a "|" at each place where repeated calls of `next` stop.
std::string cut(std::string_view text, Next next) {
    std::string marked;
    // The loop ends only if `next` moves forward on each call.
    for (std::size_t at = 0; at < text.size();) {
        const std::size_t end = next(text, at);
        marked += std::string(text.substr(at, end - at)) + "|";
        at = end;
    }
    return marked;
}

TEST(TextBreaks, LettersAndWordsEndWhereReadersSeeIt) {
    struct Case {
        std::string text, letters, words;
    };
    // A word keeps the space behind it, and a comma between digits does not end it. An accent, a
    // line break of two characters and an emoji with its skin tone each count as one letter.
    const Case cases[]{
        {"Tür 2,5 m", "T|ü|r| |2|,|5| |m|", "Tür |2,5 |m|"},
        {"e\u0301a\r\nb", "e\u0301|a|\r\n|b|", "e\u0301a\r\n|b|"},
        {"𠮷田 👍🏽", "𠮷|田| |👍🏽|", "𠮷|田 |👍🏽|"},
        {"乵\x97 a", "乵|\x97| |a|", "乵|\x97 |a|"},  // the byte 0x97 belongs to no character
        {"C:\\Plans", "C|:|\\|P|l|a|n|s|", "C|:|\\|Plans|"},
    };
    for (const Case& c : cases) {
        EXPECT_EQ(cut(c.text, letter_after), c.letters);
        EXPECT_EQ(cut(c.text, word_after), c.words);
    }
}

TEST(TextBreaks, LeadBackToTheSamePlaces) {
    const std::string texts[]{
        "Tür 2,5 m:\n\t東京の家 👍🏽",
        "Tür\x97\x97\x97\x97\x97\x97 a",  // bytes that belong to no character
    };
    for (const std::string& text : texts) {
        const auto places = [&](Next next, std::size_t from, std::size_t to) {
            // The walk has to land exactly on `to`.
            std::vector<std::size_t> all{from};
            while (all.back() != to) all.push_back(next(text, all.back()));
            return all;
        };
        for (const auto& [after, before] : {std::pair<Next, Next>(letter_after, letter_before),
                                            std::pair<Next, Next>(word_after, word_before)}) {
            const auto forwards = places(after, 0, text.size());
            const auto back = places(before, text.size(), 0);
            EXPECT_EQ(forwards, std::vector(back.rbegin(), back.rend())) << text;
        }
    }
}

TEST(TextBreaks, OneWordIsChosenAlsoInALongText) {
    // The word "door" fills the places 5000 to 5003, so 5004 is the space, which is not part of
    // the chosen word.
    const std::string text = std::string(5000, ' ') + "door 3" + std::string(5000, 'x');
    EXPECT_EQ(word_at(text, 5002), "door");
    EXPECT_EQ(word_at(text, 5004), " ");
}

}  // namespace
}  // namespace quv
