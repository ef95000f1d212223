/*
 * Adapts the prompts and answers of `ask` for commands that sort out the kind of input themselves.
 * A command builds a prompt with `old_ask`, takes the reply as an OldAnswer, tests which kind of
 * input it holds, and refuses what it can't use.
 */
#pragma once

// The former way to ask, for the commands that still use it: their prompts hear
// everything. New commands use `ask` of command.h.
#define QUV_ANY_ARGUMENTS
#include "commands/command.h"

namespace quv {

class OldAnswer : public Answer {
  public:
    // Not explicit, so that an Answer converts by itself where an OldAnswer is expected.
    OldAnswer(Answer answer) : Answer(std::move(answer)) {}
    // Null if the input holds another type, so test the pointer before reading it. The accessors
    // below work alike.
    const P* point() const { return std::get_if<P>(&input()); }
    const double* number() const { return std::get_if<double>(&input()); }
    const std::string* text() const { return std::get_if<std::string>(&input()); }
    const Picks* selection() const { return std::get_if<Picks>(&input()); }
    const PickedObject* object() const { return std::get_if<PickedObject>(&input()); }

    std::optional<P> take_point() const {
        if (point()) return *point();
        refuse();
        return {};
    }
    // An empty result means that the answer has been refused already, so the caller must not
    // refuse it again. A typed number is the distance itself and must be above zero: 2.5 is
    // returned, 0 is refused.
    std::optional<double> take_distance(P from) const {
        if (point()) return distance(from, *point());
        if (number() && *number() > 0) return *number();
        refuse();
        return {};
    }
    void continue_with(Conversation next) const { hand_over(next); }
};

namespace old_ask {
inline Prompt any(Prompt prompt) {
    prompt.hears_all = true;
    return prompt;
}
inline Prompt point(std::string text) { return any(ask::point(std::move(text))); }
inline Prompt point_from(std::string text, P base) {
    return any(ask::point(std::move(text)).from(base));
}
inline Prompt opposite_corner(std::string text, P first) {
    return any(ask::opposite_corner(std::move(text), first));
}
inline Prompt distance(std::string text) { return any(ask::distance(std::move(text))); }
inline Prompt number(std::string text) { return any(ask::number(std::move(text))); }
inline Prompt text(std::string text) { return any(ask::text(std::move(text))); }
inline Prompt keyword(std::string text, std::vector<std::string_view> options) {
    return any(ask::text(std::move(text), std::move(options)));
}
inline Prompt objects(std::string text = "Select objects:") {
    return any(ask::objects(std::move(text)));
}
inline Prompt object(std::string text) { return any(ask::object(std::move(text))); }
inline Prompt nothing() {
    Prompt prompt = any({});
    prompt.at_once = true;
    return prompt;
}
}  // namespace old_ask
}  // namespace quv
