/*
 * Reads the update manifest and formats its release date. `read_values` brings both forms of the
 * manifest, object and list, into one array where each value stands at the place of its name in
 * `names`. `parse_manifest` walks through that array in the same order, and only there are the
 * types checked and the `Update` filled.
 */
#include "app/online/update.h"

#include <algorithm>
#include <array>
#include <optional>

#include "base/json_cursor.h"
#include "base/numbers.h"
#include "base/text.h"

namespace quv::updater {
namespace {

// The order matters twice: for the values of a list manifest and for the calls of `take`. A new
// name needs its call at the same position.
constexpr std::array<std::string_view, 7> names{"build",  "version", "notes",   "url",
                                                "sha256", "size",    "released"};
using Values = std::array<std::optional<Json>, names.size()>;

Result<Values> read_values(std::string_view text) {
    Values values;
    JsonCursor json(text);
    const bool is_list = json.ahead() == '[';
    const char closing = is_list ? ']' : '}';
    std::size_t place = 0;
    for (bool more = json.open(is_list ? '[' : '{'); more; more = json.more(closing)) {
        if (!is_list) {
            std::string unescaped;
            const auto name = std::ranges::find(names, json.key(unescaped));
            place = static_cast<std::size_t>(name - names.begin());
        }
        // For an unknown name, `find` returns the end, so `place` is 7 and the value is skipped.
        // In a list, place 7 means an eighth value, which is an error.
        if (place >= names.size()) {
            if (is_list) return Failure{"too many values"};
            json.skip();
            continue;
        }
        if (values[place]) return Failure{message("{} appears twice", names[place])};
        values[place] = json.value();
        if (is_list) ++place;
    }
    // The loop doesn't test for faults itself. Those that the cursor met are reported here, before
    // the values are handed on.
    json.end();
    if (!json.ok()) return Failure{json.fault().reason};
    return values;
}

}  // namespace

Result<Update> parse_manifest(std::string_view text) {
    const Result<Values> values = read_values(text);
    if (!values) return Failure{values.reason()};
    Update update;
    std::string_view wrong;
    // The calls of `take` below are in the order of `names`.
    std::size_t place = 0;
    const auto take = [&](auto& member, bool is_required = false) {
        const std::optional<Json>& value = (*values)[place];
        // `member` is an `auto&`, so its decltype is a reference and has to be compared with
        // `std::string&`. Members that aren't text must be unsigned numbers.
        constexpr bool is_text = std::is_same_v<decltype(member), std::string&>;
        // An optional value may be absent, but if present it must have the right type: a `size`
        // given as the text "12" fails. With several wrong members, the message names the last.
        if (!value ? is_required : !(is_text ? value->is_string() : value->is_number_unsigned())) {
            wrong = names[place];
        } else if (value) {
            value->get_to(member);
        }
        ++place;
    };
    take(update.build, true);
    take(update.version);
    take(update.notes);
    take(update.url, true);
    take(update.sha256);
    take(update.size);
    take(update.released);
    if (!wrong.empty()) return Failure{message("{} is missing or has the wrong type", wrong)};
    return update;
}

std::string format_release_date(std::string_view released) {
    constexpr std::string_view months[]{"January",   "February", "March",    "April",
                                        "May",       "June",     "July",     "August",
                                        "September", "October",  "November", "December"};
    const std::vector<std::string_view> parts = split(trim(released), '-');
    // "2026-03-05T10:00" passes, and its day is read from "05". "2026-3-5" gives an empty text,
    // because the day needs two characters.
    if (parts.size() < 3 || parts[2].size() < 2) return {};
    const auto year = parse_whole<std::uint32_t>(parts[0]);
    const auto month = parse_whole<std::uint32_t>(parts[1]);
    const auto day = parse_whole<std::uint32_t>(parts[2].substr(0, 2));  // ignores a time after it
    if (!year || !month || !day || *month < 1 || *month > std::size(months)) return {};
    return message("{} {}, {}", months[*month - 1], *day, *year);
}

}  // namespace quv::updater
