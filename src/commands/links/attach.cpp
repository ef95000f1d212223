#include "commands/conversations.h"
#include "commands/links/reference.h"

namespace quv::commands {
namespace {

/// Goes on asking until a file can be read.
Talk<Referenced> choose_drawing() {
    Prompt again = ask::option("Press Enter to choose a quvCAD or DXF drawing:", {}).or_enter();
    Prompt ask_file = ask_referenced();
    ask_file.text = again.text;
    for (;;) {
        const Answer a = co_await ask_file;
        std::filesystem::path file = a.text();
        Result<Referenced> found = co_await read_referenced(file);
        if (found) co_return std::move(*found);
        a.refuse(found.reason());
        co_await again;
    }
}

}  // namespace

Conversation attach_drawing(CommandStart) {
    const Referenced from = co_await choose_drawing();
    Prompt next = ask::point("Specify insertion point:").else_say("Pick an insertion point.");
    const Answer a = co_await next;
    const std::string name = free_reference_name(a.document(), from.path);
    keep_reference(a.edit(), name, from);
    const double scale = reference_scale(a.document(), from.drawing);
    a.edit().add_new_entity(Insert{name, a.point(), scale, scale});
    if (!from.notes.empty()) a.say(from.notes);
}

}  // namespace quv::commands
