/*
 * Copies layer, colour, lineweight, linetype and linetype scale from one object to others. The
 * source is remembered by index while the user picks the destinations, then copied before the edit
 * begins.
 */
#include <algorithm>

#include "base/json.h"
#include "base/text.h"
#include "commands/conversations.h"
#include "commands/picks.h"
#include "model/stored_names.h"

namespace quv::commands {
namespace {

/// Names under which imported objects may also store their linetype, lineweight or linetype scale.
constexpr std::string_view imported_keys[] = {"lineType",   "linetype", "ltype",
                                              "lineWeight", "lw",       "ltScale"};

void copy_properties(const Entity& source, Entity& entity) {
    entity.layer = source.layer;
    entity.color = source.color;
    entity.lw = source.lw;
    entity.lt = source.lt;
    // Compares the scales first, so that no number is stored on an object whose scale already
    // agrees.
    if (entity.linetype_scale() != source.linetype_scale()) {
        entity.props.set_number(stored::linetype_scale, source.linetype_scale());
    }
    if (!source.props.present() || !entity.props.present()) return;
    for (const std::string_view key : imported_keys) {
        if (const Json* value = source.props.find(key)) {
            entity.props.set(key, *value);
        } else if (entity.props.has(key)) {
            // A name that the source lacks is removed, or the object would keep its old imported
            // value beside the copied ones.
            entity.props.erase(key);
        }
    }
}

}  // namespace

Conversation match_properties(CommandStart) {
    Prompt ask_source = ask::object("Select source object:").enter_ends();
    const EntityIndex source = (co_await ask_source).object().index;
    Prompt next = ask::objects("Select destination objects:");
    Answer a = co_await next;
    // Looked up only after the second answer, and the command ends quietly if the source no longer
    // exists.
    const Entity* present = a.document().entity(source);
    if (!present) co_return;
    const Entity example = *present;
    Picks chosen = a.objects();
    // The source may be among the picked objects, and must not be counted as changed.
    std::erase(chosen, source);
    const Picks objects = still_editable(a, chosen);
    a.edit().change_entities(objects, [&](Entity& entity) { copy_properties(example, entity); });
    a.say(message("Properties copied to {} object{}.", objects.size(), plural(objects.size())));
}

}  // namespace quv::commands
