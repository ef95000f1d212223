/*
 * Each command waits for one answer and uses it to hand a request to the application. Those
 * without a question await `at_once()`, because the request is sent through the `Answer`.
 */
#include <algorithm>

#include "commands/conversations.h"

// Commands that only ask the application to do something, such as to change the selection.
namespace quv::commands {

Conversation select(CommandStart) {
    Prompt next = ask::objects();
    Answer a = co_await next;
    a.ask_app(SetSelection{a.objects()});
}

Conversation deselect(CommandStart) {
    Answer a = co_await at_once();
    // The empty selection replaces the current one.
    a.ask_app(SetSelection{});
}

Conversation style(CommandStart start) {
    Answer a = co_await at_once();
    // Several command names can share this function; only "DIMSTYLE" opens the manager for
    // dimensions.
    a.ask_app(OpenStyleManager{.dimensions = start.name == "DIMSTYLE"});
}

Conversation lineweight_display(CommandStart) {
    Answer a = co_await at_once();
    using Toggle = SetDraftingToggle;
    a.ask_app(Toggle{Toggle::What::Lineweights, Toggle::To::Toggle});
}

Conversation stress(CommandStart) {
    constexpr std::size_t most_objects = 50'000'000;
    Prompt next = ask::number("How many objects to add for the stress test <1000000>:")
                      .with_default(1'000'000)
                      .at_least(1)
                      .else_say("Enter how many objects, like 1000000.");
    Answer a = co_await next;
    // Larger counts are reduced to the maximum without a message.
    a.ask_app(FillWithTestObjects{std::min(a.count(), most_objects)});
}

}  // namespace quv::commands
