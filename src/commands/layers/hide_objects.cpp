#include "base/text.h"
#include "commands/conversations.h"

// Commands that hide single objects and show them again. Hidden objects stay in the drawing and are
// saved in its file.
namespace quv::commands {
namespace {

constexpr std::string_view invisible = "dxfInvisible";
bool is_marked_invisible(const Entity& entity) { return entity.props.is_true(invisible); }

void hide(const Answer& a, const Picks& objects) {
    a.edit().change_looks(objects, [](Entity& entity) { entity.hidden = Entity::Hidden; });
    a.say(message("{} object{} hidden. UNISOLATEOBJECTS shows them again.", objects.size(),
                  plural(objects.size())));
}

}  // namespace

Conversation hide_objects(CommandStart) {
    Prompt next = ask::objects("Select objects to hide:").enter_ends();
    Answer a = co_await next;
    hide(a, a.objects());
}

Conversation isolate_objects(CommandStart) {
    Prompt next = ask::objects("Select objects to isolate:").enter_ends();
    Answer a = co_await next;
    std::vector<bool> kept(a.document().entities.size());
    for (const EntityIndex index : a.objects()) {
        if (index < kept.size()) kept[index] = true;
    }
    Picks others = a.document().indices_matching([](const Entity& entity) {
        return entity.hidden == Entity::Shown && !is_marked_invisible(entity);
    });
    std::erase_if(others, [&](EntityIndex index) { return kept[index]; });
    hide(a, others);
}

/// Shows all hidden objects. If no objects are hidden, shows the objects that a DXF file has marked
/// as invisible.
///
/// A user who ends ISOLATEOBJECTS expects only the hidden objects to appear. So the invisible
/// objects of a DXF file appear only if the user runs the command once more. While a block is
/// edited, they always stay invisible, because other programs may need invisible objects in this
/// block.
Conversation show_hidden_objects(CommandStart) {
    Answer a = co_await at_once();
    Picks hidden = a.document().indices_matching(
        [](const Entity& entity) { return entity.hidden == Entity::Hidden; });
    if (hidden.empty() && !a.here().edited_block) {
        hidden = a.document().indices_matching(is_marked_invisible);
        a.edit().change_looks(hidden, [](Entity& entity) { entity.props.erase(invisible); });
    } else {
        a.edit().change_looks(hidden, [](Entity& entity) { entity.hidden = Entity::Shown; });
    }
    a.say(message("{} hidden object{} shown.", hidden.size(), plural(hidden.size())));
}

}  // namespace quv::commands
