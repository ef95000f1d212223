#include "base/numbers.h"
#include "commands/annotate/writing.h"
#include "commands/conversations.h"
#include "model/styles/style_records.h"

namespace quv::commands {
namespace {

/// Asks for lines of text until the user presses Enter. Each line becomes a text object, which lies
/// below the previous line.
Conversation write_lines(Text& line) {
    Prompt next = ask::drawing_text("Enter text:").enter_ends();
    next.takes.lines = true;
    // Lets the application press Enter before it saves the drawing. So the line that the user is
    // still typing is saved, too.
    next.enter_adds_preview = true;
    for (;;) {
        Answer a = co_await next;
        line.s = a.text();
        if (!line.s.empty()) {  // an empty line adds no text, but the next line is lower
            a.edit().add_new_entity(line);
            tell_of_small_text(a, line.h);
        }
        line.p = line.p + Text::next_line_offset(line.rot, line.h);
        next.text = "Enter next line of text or press Enter to finish:";
    }
}

}  // namespace

Conversation single_line_text(CommandStart start) {
    const double usual = styles::text_height(start.document);
    Text line;
    line.p = co_await ask_point("Specify start point of text:");
    Prompt next = ask::distance("Specify height <{}>:")
                      .from(line.p)
                      .with_default(usual, format_fixed_decimals(usual, 4));
    line.h = (co_await next).length();
    next = ask::angle("Specify rotation angle in degrees <0>:").from(line.p).with_default(0);
    line.rot = (co_await next).angle();
    co_await write_lines(line);
}

}  // namespace quv::commands
