/*
 * Runs a command as a stack of coroutines, of which the innermost one is last in
 * `Dialogue::parts`. `Command::step` checks the input against the current prompt and leaves it in
 * the dialogue, and `go_on` resumes the innermost coroutine until one asks again or all have
 * ended. Answers reach the drawing through the dialogue, whose `here` must therefore be set anew
 * for each step before the command runs.
 */
#include "commands/command.h"

#include "base/numbers.h"
#include "commands/picks.h"
#include "display/scene/scene.h"

namespace quv {

// --- answers -------------------------------------------------------------------

Answer Waiting::await_resume() const { return Answer(dialogue, asked.base); }

std::string_view Answer::option() const {
    const auto* option = std::get_if<Option>(&input_);
    return option ? option->keyword : std::string_view();
}

std::size_t Answer::count() const { return saturate<std::size_t>(number()); }

double Answer::length() const {
    return is_point() ? distance(base_.value_or(P{}), point()) : number();
}

// A typed number is in degrees: 180 becomes pi.
double Answer::angle() const {
    return is_point() ? direction(point() - base_.value_or(P{})) : number() * pi / 180;
}

void Answer::say(std::string line) const { here().log.push_back({std::move(line)}); }
void Answer::say(Failure failure) const {
    here().log.push_back({std::move(failure.reason), Tone::Refusal});
}

Talk<P> ask_point(const char* question, std::optional<P> base) {
    Prompt next = ask::point(question);
    next.base = base;
    co_return (co_await next).point();
}

Talk<Answer> at_once() {
    Prompt next;
    next.at_once = true;
    // Lets a plain Enter wake the command, although nothing was asked.
    next.on_enter = Prompt::OnEnter::IsTaken;
    Answer a = co_await next;
    co_return a;
}

// --- the dialogue ----------------------------------------------------------------

void Dialogue::go_on() {
    asked = nullptr;
    while (!asked && !parts.empty()) {
        // Keeps the handle itself, because the coroutine may call another one while it runs. That
        // adds to `parts`, so `back()` would then be a different coroutine.
        const std::coroutine_handle<> part = parts.back();
        part.resume();
        // Clears the stored exception before it is thrown, or the next call would throw it again.
        if (exception) std::rethrow_exception(std::exchange(exception, nullptr));
        if (!part.done()) continue;
        parts.pop_back();
        // The coroutine of the command itself has no caller, so it is destroyed here. Every other
        // coroutine is destroyed by its caller, which reads its result first.
        if (parts.empty()) part.destroy();
    }
}

void Dialogue::end() {
    // The innermost coroutine goes first, since it may hold references to variables of its caller.
    for (; !parts.empty(); parts.pop_back()) parts.back().destroy();
}

// The dialogue is on the heap, so the pointer in the promise stays valid when the command is
// moved. The command runs up to its first prompt here, before any step has set `here`.
Command::Command(Conversation conversation) : dialogue_(std::make_unique<Dialogue>()) {
    conversation.part.promise().dialogue = dialogue_.get();
    dialogue_->parts.push_back(conversation.part);
    dialogue_->go_on();
}

namespace {

/// Returns the hidden objects that the command skips. If the user has selected everything, these
/// are all hidden objects, and otherwise the hidden members of the selected groups.
Picks hidden_of(const StepContext& here, const Prompt& asked, const Picks& picks) {
    const Document& document = here.edit.document();
    if (!asked.takes.objects || asked.reaches_hidden_members) return {};
    if (!here.took_all) return asked.ignores_groups ? Picks() : hidden_members(document, picks);
    // One flag for each slot avoids a search through the picks for every object of the drawing.
    std::vector<bool> taken(document.entities.size());
    for (const EntityIndex index : picks) {
        if (index < taken.size()) taken[index] = true;
    }
    Picks hidden;
    document.entities.for_each([&](EntityIndex index, const Entity& entity) {
        // The scene has an empty bounding box for an object that the annotation scale hides.
        const bool shows = document.is_visible(entity) && here.scene.bounds(index).valid();
        if (!shows && !taken[index]) hidden.push_back(index);
    });
    return hidden;
}

}  // namespace

Command::StepOutcome Command::step(StepContext& here, CommandInput input) {
    const Prompt& asked = prompt();
    const Document& document = here.edit.document();
    if (auto* picks = std::get_if<Picks>(&input); picks) {
        // Has to come before the filter below, which changes the picks from which hidden members
        // are found.
        const Picks hidden = hidden_of(here, asked, *picks);
        if (asked.editable_only) *picks = commands::still_editable(here, *picks);
        commands::tell_hidden(here, hidden);
        // A selection of which nothing is left counts as Enter. `picks` must not be used after
        // this, as `input` no longer holds any.
        if (picks->empty()) input = Enter{};
    }
    // Noted before `meaning_of` can replace Enter by the default value, so that `Answer::enter()`
    // still tells that Enter was pressed.
    const bool enter = std::holds_alternative<Enter>(input);
    if (enter && asked.on_enter == Prompt::OnEnter::EndsCommand) {
        dialogue_->end();
        return {.done = true};
    }
    input = asked.meaning_of(std::move(input));
    // Returns before the dialogue is touched, so the command still waits at the same prompt.
    if (auto objection = asked.objection_to(input, document)) {
        return {.refusal = std::move(*objection)};
    }
    preview_.reset();
    dialogue_->here = &here;
    dialogue_->input = std::move(input);
    dialogue_->enter = enter;
    // `asked` must not be used after this call, because the command moves on to another prompt or
    // ends.
    dialogue_->go_on();
    return {done(), std::exchange(dialogue_->refusal, {})};
}

const std::vector<Geom>& Command::preview(P cursor) const {
    static const std::vector<Geom> nothing;
    // `done()` has to be tested first: a command that has ended has no prompt to read.
    if (done() || !prompt().preview || !finite(cursor)) return nothing;
    if (!preview_ || preview_->cursor != cursor) preview_ = {cursor, prompt().preview(cursor)};
    return preview_->shapes;
}

std::optional<Affine> Command::live_transform(P cursor) const {
    if (done() || !prompt().live_transform || !finite(cursor)) return {};
    return prompt().live_transform(cursor);
}

}  // namespace quv
