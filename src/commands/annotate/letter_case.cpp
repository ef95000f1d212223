/*
 * Changes the case of the selected texts in one of five ways. The conversions share a walk over
 * UTF-8 characters, in which each one decides what to append for a character; those that depend on
 * the position carry a flag from one character to the next. The command looks up the chosen
 * conversion in a table that also supplies the options of its question, then runs it on each text
 * in one edit.
 */
#include "commands/annotate/letter_case.h"

#include <algorithm>
#include <utility>

#include "base/letters.h"
#include "base/text.h"
#include "commands/conversations.h"
#include "commands/picks.h"
#include "model/editable_text.h"

namespace quv::commands {
namespace {

/// Calls `change(out, letter, character)` for each character of a text, and returns `out`. `letter`
/// is the character in UTF-8. `change` has to append the new character to `out`.
template <class Change>
std::string each_letter(std::string_view text, const Change& change) {
    std::string out;
    for (std::size_t at = 0; at < text.size();) {
        const std::size_t start = at;
        // Moves `at` past the character, so the bytes from `start` to `at` are this character,
        // however many it has.
        const char32_t character = next_character(text, at);
        change(out, text.substr(start, at - start), character);
    }
    return out;
}

std::string sentence_case(std::string_view text) {
    // Stays set over spaces, quotes and brackets until a letter uses it up: "SEE PLAN. (new)"
    // becomes "See plan. (New)".
    bool begins = true;
    char32_t last = 0, before = 0;
    return each_letter(
        lower_case(text), [&](std::string& out, std::string_view letter, char32_t c) {
            // The point in "2.5 mm" has set `begins`; the digit after it clears it again, so "mm"
            // stays small.
            if (is_digit(before) && last == '.' && is_digit(c)) begins = false;  // as in "2.5 mm"
            const bool first = begins && is_letter(c);
            out += first ? capital(letter) : std::string(letter);
            begins = (begins && !first) || c == '\n' || c == '!' || c == '.' || c == '?';
            before = std::exchange(last, c);
        });
}

std::string toggled_case(std::string_view text) {
    return each_letter(text, [](std::string& out, std::string_view letter, char32_t c) {
        out += is_lower_case(c)   ? upper_case(letter)
               : is_upper_case(c) ? lower_case(letter)
                                  : std::string(letter);
    });
}

}  // namespace

// A space is what starts a word here, so "NORTH-EAST wing" becomes "North-east Wing".
std::string title_case(std::string_view text) {
    bool begins = true;
    return each_letter(lower_case(text),
                       [&](std::string& out, std::string_view letter, char32_t c) {
                           out += begins ? capital(letter) : std::string(letter);
                           begins = c == ' ';
                       });
}

namespace {

struct Mode {
    std::string_view keyword;
    std::string (*convert)(std::string_view text);
};
// A new conversion needs just a row here, as both the options and the lookup come from this table.
constexpr Mode modes[] = {{"Sentence", sentence_case},
                          {"lower", lower_case},
                          {"UPPER", upper_case},
                          {"Title", title_case},
                          {"tOGGLE", toggled_case}};

}  // namespace

Conversation letter_case(CommandStart) {
    constexpr PickRule has_text{[](const Document&, const Entity& entity) {
                                    return geom::editable_text(entity.geom).has_value();
                                },
                                {}};
    Prompt ask_texts = ask::objects("Select text objects:").that_is({has_text});
    Answer a = co_await ask_texts;
    Picks texts = still_editable(a, a.objects());
    // Leaves only objects with a text, so that the check for an empty selection and the number in
    // the final message hold.
    std::erase_if(texts, [&](EntityIndex index) {
        return !geom::editable_text(a.document().entity(index)->geom);
    });
    if (texts.empty()) co_return a.say(Failure{"Select some text."});

    Prompt next = ask::option("Change case to <{}>", {});
    for (const Mode& mode : modes) next.options.push_back(mode.keyword);
    next = std::move(next).with_default("Sentence");
    a = co_await next;
    // The result is used unchecked: the answer has to be a keyword of the table, and so does the
    // default above.
    const Mode& mode = *std::ranges::find(modes, a.option(), &Mode::keyword);
    a.edit().change_entities(texts, [&](Entity& entity) {
        if (const auto text = geom::editable_text(entity.geom)) {
            geom::set_text(entity.geom, mode.convert(*text));
        }
    });
    a.say(message("{} text object{} changed.", texts.size(), plural(texts.size())));
}

}  // namespace quv::commands
