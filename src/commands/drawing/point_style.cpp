/*
 * Sets how points are drawn by storing either a shape or a size in the settings. One run of the
 * command changes one of the two.
 */
#include "base/text.h"
#include "commands/conversations.h"
#include "model/settings.h"

namespace quv::commands {

Conversation point_style(CommandStart) {
    Prompt next = ask::option("Point style", {"Dot", "Cross", "X", "Circle", "Square", "Size"})
                      .enter_ends()
                      .else_say("Choose a style or Size.");
    Answer a = co_await next;
    if (!a.chose("Size")) {
        // Settings hold the shape in small letters, so Cross is stored as `cross`.
        const std::string style = ascii_lower(a.option());
        setting::set(a.edit(), "ptype", style);
        co_return a.say(message("Points are drawn as {}.", style));
    }
    next = ask::number("Point size in pixels (2 to 60):")
               .enter_ends()
               .else_say("Choose a style or Size.");
    a = co_await next;
    // Cuts off the fraction, so 12.7 is stored as 12.
    setting::set(a.edit(), "psize", std::trunc(a.number()));
}

}  // namespace quv::commands
