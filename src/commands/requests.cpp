#include "commands/old_prompts.h"

#include <algorithm>

#include "base/numbers.h"
#include "commands/conversations.h"

// Commands that only ask the application for something.
namespace quv::commands {

Conversation select(CommandStart) {
    Prompt next = old_ask::objects();
    for (;;) {
        OldAnswer a = co_await next;
        if (!a.selection()) continue;
        a.ask_app(SetSelection{*a.selection()});
        co_return;
    }
}

Conversation deselect(CommandStart) {
    Prompt next = old_ask::nothing();
    OldAnswer a = co_await next;
    a.ask_app(SetSelection{});
}

Conversation style(CommandStart start) {
    const bool dimensions = start.name == "DIMSTYLE";
    Prompt next = old_ask::nothing();
    OldAnswer a = co_await next;
    a.ask_app(OpenStyleManager{dimensions});
}

Conversation lineweight_display(CommandStart) {
    Prompt next = old_ask::nothing();
    OldAnswer a = co_await next;
    using Toggle = SetDraftingToggle;
    a.ask_app(Toggle{Toggle::What::Lineweights, Toggle::To::Toggle});
}

Conversation stress(CommandStart) {
    constexpr std::uint64_t most = 50'000'000;
    Prompt next = old_ask::number("How many objects to add for the stress test <1000000>:");
    for (;;) {
        OldAnswer a = co_await next;
        const double count = a.enter() ? 1'000'000 : a.number() ? *a.number() : 0;
        if (count >= 1) {
            a.ask_app(FillWithTestObjects{std::min(saturate<std::uint64_t>(count), most)});
            co_return;
        }
        a.refuse("Enter how many objects, like 1000000.");
    }
}

}  // namespace quv::commands
