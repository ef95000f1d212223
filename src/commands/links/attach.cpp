#include "base/numbers.h"
#include "base/text.h"
#include "commands/conversations.h"
#include "commands/drawing/unit_conversion.h"
#include "commands/links/reference.h"
#include "model/annotation.h"
#include "model/layouts/layout.h"
#include "model/units.h"

namespace quv::commands {
namespace {

/// Goes on asking until a file can be read.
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

/// The tags of a plan at 1:50 are specks in a model at 1:1, and seem to be missing.
void say_scale_of_tags(const Answer& a, const std::string& name, const Document& attached) {
    const Document& here = a.document();
    const double scale = here.annotation_scale();
    if (here.paper_space || !annotate::shows_objects_without(attached, scale)) return;
    const std::string label = layout::scale_label(scale);
    a.say(message("Annotative objects of {} show at {} here. The status bar sets another scale.",
                  name, label));
}

/// Many programs write that a file counts in inches, whatever it holds.
void say_unit(const Answer& a, const Referenced& from) {
    const Document &here = a.document(), &there = from.drawing;
    const double size = units::tidy(UnitConversion::between(there.settings, here.settings).growth *
                                    reference_scale(here, there));
    if (size == 1) return;
    const std::string unit = UnitFormat::from_settings(there.settings).unit;
    a.say(message("{} counts in {}: 1 there is {} here.",
                  std::filesystem::path(from.path).filename().string(),
                  units::long_name(units::short_name(unit)), format_readable(size)));
}

}  // namespace

Conversation attach_drawing(CommandStart) {
    Referenced from = co_await choose_drawing();
    Prompt next = ask::point("Specify insertion point:").else_say("Pick an insertion point.");
    Answer a = co_await next;
    std::string name = free_reference_name(a.document(), from.path);
    co_await keep_reference_for(a, name, from);
    const double scale = reference_scale(a.document(), from.drawing);
    a.edit().add_new_entity(Insert{name, a.point(), scale, scale});
    say_notes(a, from);
    say_unit(a, from);
    say_scale_of_tags(a, name, from.drawing);
}

}  // namespace quv::commands
