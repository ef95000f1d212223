#include <algorithm>
#include <cmath>

#include "app/app.h"
#include "app/drawings/selecting.h"
#include "app/input/command_line.h"
#include "app/input/command_table.h"
#include "app/pointer/drafting_aids.h"
#include "app/pointer/pointer.h"
#include "base/numbers.h"
#include "base/result.h"
#include "base/text.h"
#include "commands/conversations.h"
#include "model/chosen_lengths.h"
#include "model/units.h"

// Finds out what a typed line means to the running command. That depends on the kinds of input that
// its prompt takes. The comment on `read_point` lists all ways to type a point, such as "@10,20".
namespace quv::command_line {
namespace {

std::string capital_letters_only(std::string_view text) {
    std::string capitals;
    std::ranges::copy_if(text, std::back_inserter(capitals),
                         [](char c) { return c >= 'A' && c <= 'Z'; });
    return capitals;
}

/// Returns the option that a typed text means; nothing if there is none. "Close" can be typed in
/// any letter case, by its capitals ("c") or by its beginning ("clo"). If a text fits the capitals
/// of one option and the beginning of another, it means the option with these capitals.
std::optional<std::string_view> chosen_option(const Prompt& prompt, std::string_view typed) {
    if (typed.empty()) return {};
    const std::string wanted = ascii_upper(typed);
    // Numbers and relative coordinates don't abbreviate an option.
    const bool may_abbreviate =
        std::string_view("0123456789-.@").find(wanted[0]) == std::string::npos;
    for (std::string_view keyword : prompt.options) {
        if (wanted == ascii_upper(keyword) || wanted == capital_letters_only(keyword))
            return keyword;
    }
    for (std::string_view keyword : prompt.options) {
        if (may_abbreviate && ascii_upper(keyword).starts_with(wanted)) return keyword;
    }
    for (std::string_view keyword : prompt.unlisted) {
        if (equal_ignoring_case(typed, keyword)) return keyword;
    }
    return {};
}

void echo(App& app, const Prompt& prompt, std::string_view typed) {
    app.echo(message("{} {}", prompt.shown_text(), typed));
}

/// Returns the unit vector in the direction of a typed angle in degrees, such as "34.4" or "34.4°".
std::optional<P> read_direction(std::string_view degrees) {
    constexpr std::string_view degree_sign = "°";
    degrees = trim(degrees);
    while (degrees.ends_with(degree_sign)) degrees.remove_suffix(degree_sign.size());
    const auto value = parse_number(trim(degrees));
    if (!value) return {};
    return canvas::at_degrees(*value);
}

/// Reads typed lengths in the unit of the space that is shown.
struct LengthReader {
    std::string unit;
    explicit LengthReader(const Drawing& drawing) : unit(display_units(drawing.space().doc).unit) {}
    std::optional<double> operator()(std::string_view text) const {
        return units::parse_length(trim(text), unit);
    }
};

/// Reads a typed point. "base" is the base point of the prompt or, without one, the origin:
///     10,20      coordinates
///     @10,20     distances in x and y from the base
///     10<45      distance and angle in degrees from the base
///     @10<45     distance and angle in degrees from the base
///     *10<45     distance and angle in degrees from the origin; "#" is the same as "*"
/// With "@", the last point takes the place of a missing base point. A third coordinate must be 0.
/// Points that were copied from a spreadsheet have a tab in place of the comma.
std::optional<P> read_point(std::string_view text, std::optional<P> base, std::optional<P> last,
                            const LengthReader& length) {
    if (text.starts_with('*') || text.starts_with('#')) {
        text = trim(text.substr(1));
        base.reset();
        last.reset();
    }
    const bool relative = text.starts_with('@');
    if (relative) text.remove_prefix(1);
    if (relative && !base) base = last;

    if (const std::size_t corner = text.find('<'); corner != std::string_view::npos) {
        const auto way = length(text.substr(0, corner));
        const auto direction = read_direction(text.substr(corner + 1));
        if (!way || !direction) return {};
        return base.value_or(P{}) + *direction * *way;
    }
    const std::vector<std::string_view> parts =
        split(text, text.find('\t') == text.npos ? ',' : '\t');
    if (parts.size() < 2 || parts.size() > 3) return {};
    if (parts.size() == 3) {
        const auto z = length(parts[2]);
        if (!z || std::abs(*z) > 1e-12) return {};
    }
    const auto x = length(parts[0]), y = length(parts[1]);
    if (!x || !y) return {};
    return P{*x, *y} + (relative ? base.value_or(P{}) : P{});
}

constexpr std::string_view needs_pointer =
    "A length needs a direction: move the pointer into the drawing, or type a point like @5,0.";

/// Returns the input that a typed text means to the running command. Fails if the prompt takes no
/// such input.
Result<CommandInput> read_input(App& app, const Prompt& prompt, std::string_view typed) {
    const LengthReader length(app.drawing());
    const Prompt::Takes& takes = prompt.takes;
    if (takes.objects) {
        if (equal_ignoring_case(typed, "ALL")) return CommandInput(selecting::all(app));
        return Failure{
            "Click objects or drag a window, then press Enter. Type ALL for everything."};
    }
    if (takes.object) return Failure{"Click an object."};
    if (!takes.point) {
        // The text itself is the answer. A prompt that takes only options refuses it.
        if (!takes.number) return CommandInput(std::string(typed));
        const auto number = prompt.lengths ? prompt.lengths->read(typed) : length(typed);
        if (number) return CommandInput(*number);
        return Failure{"Enter a number."};
    }
    if (const auto point = read_point(typed, prompt.base, app.active->last_point, length))
        return CommandInput(*point);
    const auto way = length(typed);
    if (takes.number) {
        if (way) return CommandInput(*way);
        // A factor such as "2x" goes to the command as text.
        if (typed.ends_with('x') || typed.ends_with('X')) return CommandInput(std::string(typed));
        return Failure{"Enter a number, or a point like 10,20."};
    } else if (way) {
        const auto shown = pointer::leads_to(app);
        if (!prompt.base || prompt.spans_rectangle())
            return Failure{"Type a point like 10,20 or @5,0."};
        if (!shown) return Failure{std::string(needs_pointer)};
        const P towards = length_direction(*shown, app.cursor->asked->question);
        return CommandInput(canvas::at_length(*prompt.base, towards, *way));
    }
    return Failure{"Type a point like 10,20, @5,0 or @10<45."};
}

/// Returns the next point after Tab has locked the first value of the point. The typed text is the
/// second value: an angle, the height of a rectangle, or the y coordinate if there is no base
/// point. If the text is empty, returns the point that a click would give.
Result<P> point_at_locked_length(App& app, const Prompt& prompt, double locked,
                                 std::string_view typed) {
    const LengthReader length(app.drawing());
    const auto shown = pointer::leads_to(app);
    if (typed.empty() && shown) return *shown;
    if (!prompt.base) {
        const auto y = length(typed);
        if (!y) return Failure{"Type the y coordinate, or click at that height."};
        return P{locked, *y};
    }
    if (prompt.spans_rectangle()) {
        const auto height = length(typed);
        if (!height) return Failure{"Type the height, or click at that height."};
        if (!shown) return Failure{std::string(needs_pointer)};
        return canvas::with_side_length(*prompt.base, *shown, prompt.turned, &P::y, *height);
    }
    if (typed.starts_with('<')) typed.remove_prefix(1);
    const auto direction = read_direction(typed);
    if (!direction) return Failure{"Type an angle like 45, or click in that direction."};
    return *prompt.base + *direction * locked;
}

bool answer_at_locked_length(App& app, const Prompt& prompt, double locked,
                             std::string_view typed) {
    const Result<P> point = point_at_locked_length(app, prompt, locked, typed);
    if (point) return app.feed(*point);
    if (!typed.empty()) echo(app, prompt, typed);
    app.say(point.failure());
    return false;
}

/// Starts "-QSELECT", which asks its questions in the command line. QSELECT opens a dialog instead.
void select_by_questions(App& app) {
    constexpr std::string_view name = "QSELECT";
    app.echo(message("Command: {}", name));
    app.command_line->last_command = name;
    app.start(name, commands::select_by_property());
}

bool is_for_questions(std::string_view typed) { return equal_ignoring_case(typed, "-QSELECT"); }

bool names_command(std::string_view typed) {
    return commands::resolve_name(typed) || is_for_questions(typed);
}

bool start_typed(App& app, std::string_view typed) {
    if (typed.empty()) {
        const std::string again = app.command_line->last_command;
        if (!again.empty()) app.start(again);
        return true;
    }
    if (is_for_questions(typed)) {
        select_by_questions(app);
        return true;
    }
    const auto name = commands::resolve_name(typed);
    name ? app.start(*name) : app.say(Failure{commands::unknown_name(typed)});
    return name.has_value();
}

}  // namespace

bool type(App& app, std::string_view line) {
    const std::string_view typed = trim(line);
    if (!app.active || (takes_names(app) && names_command(typed))) return start_typed(app, typed);
    const Prompt& prompt = app.active->command.prompt();
    const auto keyword = chosen_option(prompt, typed);
    if (const auto locked = app.aids->locked_length; locked && !keyword)
        return answer_at_locked_length(app, prompt, *locked, typed);
    if (typed.empty()) return enter(app);
    const std::string_view answer = prompt.takes.outer_spaces ? line : typed;
    echo(app, prompt, answer);
    if (keyword) return app.feed(Option{*keyword});
    Result<CommandInput> input = read_input(app, prompt, answer);
    if (!input) {
        app.say(input.failure());
        return false;
    }
    const bool is_all = std::holds_alternative<Picks>(*input);
    if (is_all) app.space().selection.clear();
    return app.feed(std::move(*input), is_all);
}

bool enter(App& app) {
    if (!app.active || !app.active->command.prompt().takes.objects) return app.feed(Enter{});
    const bool is_all = app.space().selection.is_all();
    Picks selected = app.space().selection.indices();
    app.space().selection.clear();
    return app.feed(std::move(selected), is_all);
}

bool lock_length(App& app) {
    if (!app.active || !app.aids->dynamic_input || app.aids->locked_length) return false;
    const Prompt& prompt = app.active->command.prompt();
    if (!prompt.takes.point || !prompt.takes.length) return false;
    if (!pointer::tab_fixes_length(prompt)) return false;
    if (prompt.takes.number && !prompt.base) return false;
    app.aids->locked_length = LengthReader(app.drawing())(app.command_line->input);
    if (!app.aids->locked_length) return false;
    app.command_line->clear();
    return true;
}

}  // namespace quv::command_line
