#include <algorithm>

#include "base/letters.h"
#include "base/text.h"
#include "commands/blocks/named_block.h"
#include "commands/blocks/raise_covers.h"
#include "commands/clipboard/bring_objects.h"
#include "commands/conversations.h"
#include "commands/picks.h"
#include "commands/piece_order.h"
#include "display/scene/scene.h"
#include "model/blocks/blocks.h"
#include "model/layers/layer_names.h"
#include "model/units.h"

// BLOCK and PASTEBLOCK turn objects into a block, and add a reference that shows this block.
namespace quv::commands {
namespace {

/// Returns the reason why a block can't have this name. Returns an empty text if the name is
/// allowed.
std::string_view objection_to_name(std::string_view name) {
    if (name.empty()) return "Enter a name.";
    if (name.find_first_of(layer_names::forbidden) == std::string_view::npos) return {};
    return "A block name cannot use < > / \\ \" : ; ? * | , = or `.";
}

Talk<std::string> ask_new_name() {
    Prompt next = ask::text("Enter block name:").enter_ends();
    for (;;) {
        Answer a = co_await next;
        const std::string name =
            existing_spelling(a.document().blocks, trim(a.text()), &BlockMap::Entry::name);
        if (const std::string_view why = objection_to_name(name); !why.empty()) {
            a.refuse(why);
            continue;
        }
        const auto edited = a.here().edited_block;
        if (edited && same_name(*edited, name)) {  // closing the editor would overwrite the block
            a.refuse("Close the block editor first (BCLOSE).");
            continue;
        }
        if (!a.document().blocks.find(name)) co_return name;
        Prompt ask_whether =
            ask::option(message("Block \"{}\" already exists. Redefine it? <No>", name),
                        {"Yes", "No"})
                .with_default("No");
        Answer whether = co_await ask_whether;
        if (whether.chose("Yes")) co_return name;
    }
}

}  // namespace

Conversation make_block(CommandStart) {
    const std::string name = co_await ask_new_name();
    const P base = co_await ask_point("Specify insertion base point:");
    Prompt next = ask::objects();
    Answer a = co_await next;
    const Picks chosen = without_locked(a, a.objects());
    Block block = block_of(a.document(), chosen, {});
    if (block.entities.empty()) {
        a.say(Failure{"No objects selected."});
        co_return;
    }
    blocks::ShowsBlock shows_itself(a.document().blocks, name);
    if (std::ranges::any_of(block.entities,
                            [&](const Entity& entity) { return shows_itself(entity); })) {
        a.say(
            Failure{message("\"{}\" cannot contain a reference to itself. Pick objects that do not "
                            "insert it.",
                            name)});
        co_return;
    }
    const std::size_t count = block.entities.size();
    const BlockMap before = a.document().blocks;
    block.base = base;
    a.edit().put_block(name, std::move(block));
    raise_new_covers(a.edit(), before);
    replace_by_reference(a.here(), chosen, Insert{name, base});
    a.say(message("Block \"{}\" defined with {} object{}.", name, count, plural(count)));
}

Conversation paste_as_block(CommandStart) {
    Prompt next = ask::point("Specify insertion point:").or_enter();
    Answer a = co_await next;
    const ClipboardContent& content = a.here().memory.clipboard;
    if (content.empty()) a.say(Failure{"The clipboard is empty."});
    if (content.empty() || a.enter()) co_return;
    std::vector<Entity> objects = copies_of(content.objects());
    // Objects from the model keep their lengths in the unit of the drawing, even if the block is
    // inserted on a sheet. So dimensions inside the block still show the true lengths, and not the
    // lengths on paper.
    const Origin origin = origin_of(a, content.from_sheet);
    const double growth = origin.growth(a.document());
    const P base = content.base * growth;
    const ImportedNames imported = adapt_to_drawing(a.edit(), objects, origin);
    const std::string name = blocks::free_name(a.document(), objects, "A$C");
    Block block{.base = base};
    blocks::store_paper_flag(block, content.from_sheet);
    blocks::set_objects(block, std::move(objects));
    a.edit().put_block(name, std::move(block));
    // On a sheet, scales the new reference, so that PASTEBLOCK shows the copied objects in the same
    // size as PASTECLIP.
    const double scale = a.document().paper_space ? units::tidy(1 / growth) : 1;
    a.edit().add_new_entity(Insert{name, a.point(), scale, scale});
    a.say(message("Pasted as block \"{}\".", name));
    tell_scaling(a, "The copied drawing", content.settings, growth * scale);
    imported.tell_new_names(a);
}

}  // namespace quv::commands
