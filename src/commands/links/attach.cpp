#include "base/text.h"
#include "commands/clipboard/bring_objects.h"
#include "commands/conversations.h"
#include "commands/drawing/unit_conversion.h"
#include "commands/links/reference.h"
#include "model/annotation.h"
#include "model/layouts/layout.h"

namespace quv::commands {
namespace {

/// Asks the user for a drawing to attach. If the file can't be read, asks again.
Talk<Referenced> choose_drawing() {
    Prompt again = ask::option("Press Enter to choose a quvCAD or DXF drawing:", {}).or_enter();
    Prompt ask_file = ask_referenced();
    ask_file.text = again.text;
    for (;;) {
        Answer a = co_await ask_file;
        std::filesystem::path file = a.text();
        Result<Referenced> found = co_await read_referenced(file, a);
        if (found) co_return std::move(*found);
        a.refuse(found.reason());
        co_await again;
    }
}

/// Tells the user if annotative objects of an attached drawing lack the current annotation scale.
/// They keep the size of their own scale then, which may not suit: texts made for 1:50 are so tiny
/// in a model at 1:1 that they seem to be missing.
void say_scale_of_tags(const Answer& a, const std::string& name, const Document& attached) {
    const Document& here = a.document();
    const double scale = here.annotation_scale();
    if (here.paper_space || !annotate::shows_objects_without(attached, scale)) return;
    const std::string label = layout::scale_label(scale);
    a.say(
        message("Annotative objects in {} are sized for {} here. Change the annotation scale in "
                "the status bar.",
                name, label));
}

}  // namespace

Conversation attach_drawing(CommandStart) {
    Referenced from = co_await choose_drawing();
    Prompt next = ask::point("Specify insertion point:").else_say("Pick an insertion point.");
    Answer a = co_await next;
    std::string name = free_reference_name(a.document(), from.path);
    co_await store_attached_drawing_in_background(a, name, from);
    const double scale = reference_scale(a.document(), from.drawing);
    a.edit().add_new_entity(Insert{name, a.point(), scale, scale});
    say_notes(a, from);
    const UnitConversion conversion =
        UnitConversion::between(from.drawing.settings, a.document().settings);
    tell_scaling(a, std::filesystem::path(from.path).filename().string(), from.drawing.settings,
                 conversion.growth * scale);
    say_scale_of_tags(a, name, from.drawing);
}

}  // namespace quv::commands
