/*
 * Builds the prompts that commands send to the user and checks the answers. A function of `ask`
 * sets the kinds of input that a prompt takes, and calls chained to it move the prompt along while
 * they add a base, a default or limits. `meaning_of` then turns raw input into the command's form,
 * and `objection_to` compares input with the same fields. An Enter that stands for a default must
 * go through `meaning_of` first, because `objection_to` doesn't look at the default.
 */
#include "commands/prompt.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "base/text.h"
#include "model/percent_codes.h"

namespace quv {
namespace {

bool holds(const std::vector<std::string_view>& options, std::string_view keyword) {
    return std::ranges::find(options, keyword) != options.end();
}

}  // namespace

// Like the other chained functions, this one works only on a temporary or moved prompt and returns
// it by value. A prompt that already has a name needs `std::move`, and the result must be stored.
Prompt Prompt::from(P point) && {
    base = point;
    return std::move(*this);
}

Prompt Prompt::to(Goal where) && {
    goal = where;
    return std::move(*this);
}

Prompt Prompt::enter_ends() && {
    on_enter = OnEnter::EndsCommand;
    // Without this, `meaning_of` would still turn Enter into the default. `editable_objects`
    // relies on it, because `objects` has set an empty selection as the default.
    default_answer.reset();
    return std::move(*this);
}

Prompt Prompt::or_enter() && {
    on_enter = OnEnter::IsTaken;
    return std::move(*this);
}

Prompt Prompt::with_default(double value) && {
    return std::move(*this).with_default(value, format_readable(value));
}

Prompt Prompt::with_default(double value, std::string_view shown) && {
    // The brackets are part of the pattern, so they are put back around the value: "<{}>" becomes
    // "<5>". A text without the pattern stays as it is.
    text = replace_all(text, "<{}>", message("<{}>", shown));
    // `on_enter` can stay `IsRefused`, because `meaning_of` replaces Enter by this value before
    // the kind of input matters.
    default_answer = value;
    return std::move(*this);
}

Prompt Prompt::with_default(double value, const ChosenLengths& like) && {
    lengths = like;
    return std::move(*this).with_default(
        value, like.are_numbers() ? format_readable(value) : like.text(value));
}

Prompt Prompt::with_default(std::string_view answer) && {
    text = replace_all(text, "<{}>", message("<{}>", answer));
    // The options must be in place before this call. A keyword that is only in `unlisted` becomes
    // a plain text. The `Option` keeps just a view of `answer`, so those characters must outlive
    // the prompt, while the text in the other branch is a copy.
    if (holds(options, answer)) {
        default_answer = Option{answer};
    } else {
        default_answer = std::string(answer);
    }
    return std::move(*this);
}

Prompt Prompt::above(double limit, std::string_view otherwise) && {
    limits.least = limit;
    // Makes the limit itself invalid: `above(0)` refuses 0, while `at_least(0)` on a plain number
    // prompt takes it.
    limits.above = true;
    limits.refusal = otherwise;
    return std::move(*this);
}

Prompt Prompt::at_least(double limit, std::string_view otherwise) && {
    limits.least = limit;
    limits.refusal = otherwise;
    return std::move(*this);
}

Prompt Prompt::within(double least, double most, std::string_view otherwise) && {
    // Both ends are allowed values.
    limits.least = least;
    limits.most = most;
    limits.refusal = otherwise;
    return std::move(*this);
}

Prompt Prompt::no_length() && {
    takes.length = false;
    return std::move(*this);
}

Prompt Prompt::or_click() && {
    takes.click = true;
    return std::move(*this);
}

Prompt Prompt::that_is(std::initializer_list<PickRule> wanted) && {
    // Replaces earlier rules instead of adding to them.
    rules = wanted;
    return std::move(*this);
}

Prompt Prompt::else_say(std::string_view sentence) && {
    refusal = sentence;
    return std::move(*this);
}

CommandInput Prompt::meaning_of(CommandInput input) const {
    // The default is returned as it stands, so codes in a default text are not converted.
    if (std::holds_alternative<Enter>(input) && default_answer) return *default_answer;
    const std::string* typed = std::get_if<std::string>(&input);
    if (!typed || !takes.drawing_text) return input;
    // Only a prompt with `edit_text` reads several lines. It also passes on the text with which
    // the editor began.
    return edit_text ? text::interpret_typed(*typed, text::Lines::Several, *edit_text)
                     : text::interpret_typed(*typed, text::Lines::One);
}

namespace {

// Has one overload for each alternative of `CommandInput`, for `std::visit`. It judges only the
// kind of the input, not its value.
struct IsTaken {
    const Prompt& prompt;

    bool operator()(P) const { return prompt.takes.point || prompt.takes.click; }
    bool operator()(double) const { return prompt.takes.number; }
    // A factor such as "2x" arrives as text, so either flag admits a string.
    bool operator()(const std::string&) const { return prompt.takes.text || prompt.takes.factor; }
    bool operator()(const Picks&) const { return prompt.takes.objects; }
    bool operator()(PickedObject) const { return prompt.takes.object; }
    bool operator()(Option option) const {
        return holds(prompt.options, option.keyword) || holds(prompt.unlisted, option.keyword);
    }
    // Enter is also refused here under `EndsCommand`, since it ends the command instead of being
    // an answer.
    bool operator()(Enter) const { return prompt.on_enter == Prompt::OnEnter::IsTaken; }
};

/// Returns the typed number, or the distance from the base to the clicked point. Returns nothing
/// for input of other kinds.
std::optional<double> measured(const Prompt& prompt, const CommandInput& input) {
    if (const double* number = std::get_if<double>(&input)) return *number;
    const P* point = std::get_if<P>(&input);
    // With `takes.click`, a clicked point is the answer itself and doesn't stand for a distance.
    if (!point || !prompt.base || prompt.takes.click) return {};
    return distance(*prompt.base, *point);
}

bool allows(const Prompt::Limits& limits, double value) {
    // The default limits are infinite, so they let every ordinary number pass. NaN fails the
    // comparison and is refused.
    const bool reached = limits.above ? value > limits.least : value >= limits.least;
    return reached && value <= limits.most && (!limits.whole || value == std::floor(value));
}

}  // namespace

std::optional<std::string> Prompt::objection_to(const CommandInput& input,
                                                const Document& document) const {
    // The kind is checked first, so input of a wrong kind gets the general message even if the
    // prompt has limits.
    if (!std::visit(IsTaken{*this}, input)) return refusal;
    const auto value = measured(*this, input);
    // A clicked point without a base has no measured value, so the limits don't apply to it.
    if (value && !allows(limits, *value)) {
        return limits.refusal.empty() ? refusal : limits.refusal;
    }
    const auto* picked = std::get_if<PickedObject>(&input);
    if (!picked) return {};
    // The rules are applied to a single picked object only. A list of `Picks` passes once its kind
    // is accepted.
    const auto object = picked_object(document, picked->index, rules);
    return object ? std::optional<std::string>() : object.reason();
}

namespace ask {

namespace {
Prompt asking(std::string text, Options options, Prompt::Takes takes) {
    Prompt prompt;
    prompt.text = std::move(text);
    prompt.options = std::move(options);
    prompt.takes = takes;
    return prompt;
}
}  // namespace

Prompt point(std::string text, Options options) {
    // `number` stays false, so a bare number is refused as the answer. A typed distance only helps
    // to find the point.
    return asking(std::move(text), std::move(options), {.point = true, .length = true});
}

Prompt opposite_corner(std::string text, P first, Options options) {
    Prompt prompt = point(std::move(text), std::move(options)).from(first).to(Goal::Corner);
    // Captures `first` by value, because the function runs after this one has returned. For
    // `first` (0, 0) and the cursor at (4, 3), the corners are (0, 0), (4, 0), (4, 3) and (0, 3).
    // The sides follow the axes and ignore `turned`.
    prompt.preview = [first](P cursor) -> std::vector<Geom> {
        return {Pline{{first, {cursor.x, first.y}, cursor, {first.x, cursor.y}}, {}, true}};
    };
    return prompt;
}

Prompt distance(std::string text, Options options) {
    return asking(std::move(text), std::move(options),
                  {.point = true, .number = true, .length = true})
        .above(0);
}

Prompt angle(std::string text, Options options) {
    return asking(std::move(text), std::move(options), {.point = true, .number = true});
}

Prompt number(std::string text, Options options) {
    return asking(std::move(text), std::move(options), {.number = true});
}

Prompt whole_number(std::string text, double least, double most) {
    Prompt prompt = number(std::move(text)).within(least, most);
    // With limits 1 to 10, 10 passes, but 2.5 is refused because its floor is 2.
    prompt.limits.whole = true;
    return prompt;
}

Prompt text(std::string text, Options options) {
    return asking(std::move(text), std::move(options), {.text = true});
}

Prompt drawing_text(std::string text) {
    // `text` is needed as well, because `IsTaken` doesn't look at `drawing_text`.
    return asking(std::move(text), {}, {.text = true, .drawing_text = true});
}

Prompt word(std::string text, Options options) {
    return asking(std::move(text), std::move(options), {.text = true, .word = true});
}

Prompt option(std::string text, Options options) {
    // No kind of input is set, so only the listed options can be the answer.
    return asking(std::move(text), std::move(options), {});
}

Prompt objects(std::string text, Options options) {
    Prompt prompt = asking(std::move(text), std::move(options), {.objects = true});
    // Enter becomes an empty selection, which passes as an ordinary list of objects.
    prompt.default_answer = Picks{};
    return prompt;
}

Prompt editable_objects(std::string text, Options options) {
    Prompt prompt = objects(std::move(text), std::move(options)).enter_ends();
    prompt.editable_only = true;
    return prompt;
}

Prompt object(std::string text, Options options) {
    return asking(std::move(text), std::move(options), {.object = true});
}

Prompt file(platform::FileQuestion question) {
    // The path is a text answer. A later `or_enter()` overrides `enter_ends()`.
    Prompt prompt = text({}).enter_ends();
    prompt.awaited_task = AwaitedTask{.question = std::move(question)};
    return prompt;
}

Prompt background(std::string label, std::function<void()> work) {
    // Enter is the only input that this prompt takes. It carries no data, so `work` must store its
    // result itself.
    Prompt prompt = asking({}, {}, {}).or_enter();
    prompt.awaited_task = AwaitedTask{.label = std::move(label), .work = std::move(work)};
    return prompt;
}

}  // namespace ask
}  // namespace quv
