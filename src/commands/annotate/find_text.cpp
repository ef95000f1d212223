#include <algorithm>

#include "base/letters.h"
#include "base/text.h"
#include "commands/conversations.h"
#include "commands/picks.h"
#include "model/editable_text.h"
#include "model/percent_codes.h"

namespace quv::commands {
namespace {

/// Returns the length in bytes of the match if `text` begins with `wanted`, and otherwise 0. A
/// space in `wanted` also matches a no-break space, which labels of maps have between their words.
std::size_t length_at_start(std::string_view text, std::string_view wanted) {
    std::size_t length = 0;
    for (const char letter : wanted) {
        const std::string_view rest = text.substr(length);
        if (rest.starts_with(letter)) {
            ++length;
        } else if (letter == ' ' && rest.starts_with(no_break_space)) {
            length += no_break_space.size();
        } else {
            return 0;
        }
    }
    return length;
}

/// Returns the first match of `wanted` in a text. If nothing matches, returns an empty view at the
/// end of the text.
std::string_view find_words(std::string_view text, std::string_view wanted) {
    for (; !text.empty(); text.remove_prefix(1)) {
        if (const std::size_t length = length_at_start(text, wanted)) return text.substr(0, length);
    }
    return text;
}

std::string replace_words(std::string_view text, std::string_view wanted,
                          std::string_view replacement) {
    std::string replaced;
    for (;;) {
        const std::string_view found = find_words(text, wanted);
        const auto start = static_cast<std::size_t>(found.data() - text.data());
        replaced += text.substr(0, start);
        if (found.empty()) return replaced;
        replaced += replacement;
        text.remove_prefix(start + found.size());
    }
}

bool holds(const Entity& entity, std::string_view wanted) {
    const auto has_it = [&](std::string_view text) { return !find_words(text, wanted).empty(); };
    return std::ranges::any_of(geom::texts_of(entity.geom), has_it);
}

Picks texts_with(const Document& document, std::string_view wanted, bool shown) {
    return document.indices_matching([&](const Entity& entity) {
        return holds(entity, wanted) && document.is_visible(entity) == shown;
    });
}

/// Whether a text contains the path of a folder, such as "S:\Plans" or "\\office\Plans". The \P in
/// such a path is not a line break.
bool names_folder(std::string_view text) {
    return std::ranges::any_of(split(text, ' '), [](std::string_view word) {
        const bool has_drive = word.find(":\\") == 1 && is_letter(static_cast<char32_t>(word[0]));
        return has_drive || word.starts_with("\\\\");
    });
}

/// Tells the user how many other sheets contain the text. Otherwise, a user who replaces a name on
/// one sheet may think that it has changed on all sheets.
void tell_other_sheets(const Answer& a, std::string_view wanted) {
    if (!a.here().layout) return;
    const std::vector<Layout>& layouts = a.here().whole_drawing->layouts;
    const auto shows_it = [&](const Entity& entity) {
        return holds(entity, wanted) && a.document().is_visible(entity);
    };
    std::size_t others = 0;
    for (std::size_t i = 0; i < layouts.size(); ++i)
        others += i != a.here().layout && layouts[i].entities.any(shows_it);
    if (others == 0) return;
    a.say(message("{} other layout{} also contain{} this text.", others, plural(others),
                  others == 1 ? "s" : ""));
}

}  // namespace

Conversation find_text(CommandStart) {
    Prompt next = ask::drawing_text("Enter text to find:").enter_ends();
    next.takes.outer_spaces = true;
    Answer a = co_await next;
    std::string wanted = a.text();
    if (wanted.empty()) co_return;
    next = ask::drawing_text("Replace with (press Enter to just select the matches):")
               .with_default("");
    next.takes.outer_spaces = true;
    a = co_await next;
    const std::string replacement = a.text();
    Picks found = texts_with(a.document(), wanted, true);
    if (found.empty() && texts_with(a.document(), wanted, false).empty()) {
        wanted = text::replace_line_codes(
            wanted);  // no text contains \P itself, so a line break is meant
        found = texts_with(a.document(), wanted, true);
    }
    if (replacement.empty()) {
        a.say(message("{} match{} found.", found.size(), found.size() == 1 ? "" : "es"));
        if (!found.empty()) tell_other_sheets(a, wanted);
        a.ask_app(SetSelection{std::move(found)});
        co_return;
    }
    found = still_editable(a, found);
    tell_hidden(a.here(), a.document().unlocked_only(texts_with(a.document(), wanted, false)));
    const std::string in_lines =
        names_folder(replacement) ? replacement : text::replace_line_codes(replacement);
    a.edit().change_entities(found, [&](Entity& entity) {
        geom::visit_texts(entity.geom, [&](std::string& text) {
            const bool holds_folder = text::replace_line_codes(text) != text;
            text = replace_words(text, wanted, holds_folder ? replacement : in_lines);
        });
    });
    a.say(message("Replaced in {} object{}.", found.size(), plural(found.size())));
    if (!found.empty()) tell_other_sheets(a, wanted);
}

}  // namespace quv::commands
