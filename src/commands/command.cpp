#include "commands/command.h"

namespace quv {

std::optional<P> Answer::take_point() const {
    if (const P* p = point()) return *p;
    refuse();
    return {};
}

std::optional<double> Answer::take_distance(P from) const {
    if (const P* p = point()) return distance(from, *p);
    if (const double* length = number(); length && *length > 0) return *length;
    refuse();
    return {};
}

void Answer::continue_with(Conversation next) const {
    reply_->next = std::make_unique<Conversation>(std::move(next));
}

Command::StepOutcome Command::step(StepContext& here, CommandInput input) {
    Conversation::promise_type& talk = promise();
    talk.here = &here;
    talk.input = std::move(input);
    talk.reply = {};
    talk_.handle_.resume();
    Reply reply = std::move(talk.reply);
    if (reply.next) talk_ = std::move(*reply.next);
    return {done(), std::move(reply.refusal)};
}

std::vector<Geom> Command::preview(P cursor) const {
    if (done() || !prompt().preview || !finite(cursor)) return {};
    return prompt().preview(cursor);
}

std::optional<Affine> Command::live_transform(P cursor) const {
    if (done() || !prompt().live_transform || !finite(cursor)) return {};
    return prompt().live_transform(cursor);
}

void Command::set_option(std::string_view name, bool on) {
    if (!done() && prompt().set_option) prompt().set_option(name, on);
}

namespace ask {

namespace {
Prompt asking(std::string text, InputKind kind) {
    Prompt prompt;
    prompt.text = std::move(text);
    prompt.kind = kind;
    return prompt;
}
}  // namespace

Prompt point(std::string text) { return asking(std::move(text), InputKind::Point); }

Prompt point_from(std::string text, P base) {
    Prompt prompt = point(std::move(text));
    prompt.base = base;
    return prompt;
}

Prompt opposite_corner(std::string text, P first) {
    Prompt prompt = point_from(std::move(text), first);
    prompt.opposite_corner = true;
    return prompt;
}

Prompt distance(std::string text) { return asking(std::move(text), InputKind::PointOrDistance); }

Prompt number(std::string text) { return asking(std::move(text), InputKind::Number); }

Prompt text(std::string text) { return asking(std::move(text), InputKind::NumberOrText); }

Prompt keyword(std::string text, std::vector<std::string_view> options) {
    Prompt prompt = asking(std::move(text), InputKind::NumberOrText);
    prompt.options = std::move(options);
    return prompt;
}

Prompt objects(std::string text) { return asking(std::move(text), InputKind::Selection); }

Prompt object(std::string text) { return asking(std::move(text), InputKind::Object); }

Prompt nothing() {
    Prompt prompt;
    prompt.at_once = true;
    return prompt;
}

}  // namespace ask
}  // namespace quv
