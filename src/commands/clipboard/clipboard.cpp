/*
 * Runs the conversations that copy, cut and paste drawing objects. Copying stores the objects in
 * `memory.clipboard`, along with the layers, blocks and settings of their drawing and a base
 * point. Pasting derives an `Origin` from this content and lets `bring_objects` adapt, move and
 * add the objects. Both ways to paste call `has_content` first and then share `paste_objects`.
 */
#include <algorithm>

#include "commands/annotate/ordinates.h"
#include "commands/clipboard/bring_objects.h"
#include "commands/conversations.h"
#include "commands/modify/above_wipeouts.h"
#include "commands/picks.h"
#include "display/scene/scene.h"
#include "model/layouts/title_block.h"

namespace quv::commands {
namespace {

// With more objects than this, `lower_left` measures just the first 200000, so its corner may not
// be that of the whole selection.
constexpr std::size_t most_measured = 200000;

/// Returns the lower left corner of the bounding box of these objects.
P lower_left(const Answer& a, std::span<const Entity> objects) {
    const auto styles =
        StyleContext::from_document(a.document(), &a.here().scene.cache(), a.here().toggles);
    BBox box;
    for (const Entity& entity : objects.first(std::min(objects.size(), most_measured))) {
        box.add(tess::bounds(entity, styles));
    }
    return finite(box.min) ? box.min : P{};
}

void copy_objects(const Answer& a, std::optional<P> base, bool cut) {
    const Document& document = a.document();
    // Cutting narrows the picks before anything is copied. The same picks are erased below, so no
    // object disappears that isn't on the clipboard.
    const Picks picks = cut ? shown_at_scale(a, still_editable(a, a.objects())) : a.objects();
    std::vector<Entity> copies = copies_of(document, picks);
    if (copies.empty()) return;
    // The count and the corner have to be taken before `copies` is moved into the clipboard.
    const std::size_t count = copies.size();
    const P from = base ? *base : lower_left(a, copies);
    a.here().memory.clipboard = {a.here().drawing_serial, Shared(std::move(copies)),
                                 document.layers,         document.blocks,
                                 document.settings,       from,
                                 document.paper_space};
    a.ask_app(PublishClipboard{});
    if (cut) a.edit().erase_entities(picks);
    a.say(count_message(count, cut ? "cut" : "copied"));
}

/// Whether the clipboard has objects. If it is empty, tells the user so.
bool has_content(const Answer& a) {
    if (!a.here().memory.clipboard.empty()) return true;
    a.say(Failure{"The clipboard is empty. Copy something with Ctrl+C first."});
    return false;
}

/// Gives pasted groups the names of the groups from which they were copied. A group keeps its name
/// in this way if the user cuts and pastes it.
void keep_group_names(const Answer& a, std::span<const Entity> objects, const Picks& pasted) {
    // Relies on `pasted[i]` being the object made from `objects[i]`. The first member of each
    // group decides which new group gets the name; group 0 means no group.
    NewGroups groups;
    for (std::size_t i = 0; i < objects.size(); ++i) {
        if (objects[i].group == 0) continue;
        groups.try_emplace(objects[i].group, a.document().entity(pasted[i])->group);
    }
    bring_group_names(a.edit(), *a.here().whole_drawing, std::move(groups));
}

/// Pastes the objects on the clipboard, with their base point at `at`. If `at` is absent, the
/// objects keep their coordinates.
void paste_objects(const Answer& a, std::optional<P> at) {
    const ClipboardContent& content = a.here().memory.clipboard;
    a.edit().expect_entities(content.objects().size());
    const Origin origin = origin_of(a, a.document().paper_space);
    // The base point is scaled like the objects. With base (2, 3) in inches, a factor of 25.4 and
    // `at` = (100, 100), the offset is (49.2, 23.8).
    const P offset = at ? *at - content.base * origin.growth(a.document()) : P{};
    const auto finish = [&](std::vector<Entity>& copies) {
        if (a.here().layout) {
            layout::ComingParts(a.document().entities).settle(copies);
        } else {
            std::ranges::for_each(copies, layout::leave_title_block);
        }
        raise_above_wipeouts(a.here(), copies);
    };
    auto [pasted, imported] =
        bring_objects(a.edit(), copies_of(content.objects()), origin, offset, finish);
    // Group numbers from another drawing would match unrelated groups here.
    if (origin.same_drawing) keep_group_names(a, content.objects(), pasted);
    a.say(count_message(pasted.size(), "pasted"));
    tell_scaling(a, "The copied drawing", content.settings, origin.growth(a.document()));
    tell_other_numbers(a, pasted, Affine::move(offset * -1));
    imported.tell_new_names(a);
    // Has to come last, because it moves `pasted` away.
    a.ask_app(SetSelection{std::move(pasted)});
}

}  // namespace

Conversation copy_to_clipboard(CommandStart start) {
    const bool cut = start.name == "CUTCLIP";
    std::optional<P> base;
    if (start.name == "COPYBASE") {
        Prompt ask_base = ask::point("Specify base point:").enter_ends();
        base = (co_await ask_base).point();
    }
    Prompt next = ask::objects();
    Answer a = co_await next;
    copy_objects(a, base, cut);
}

Conversation paste(CommandStart) {
    Prompt next = ask::point("Specify insertion point:").or_enter();
    Answer a = co_await next;
    // The clipboard is checked before Enter, so the user hears that it is empty in either case.
    if (!has_content(a) || a.enter()) co_return;
    paste_objects(a, a.point());
}

Conversation paste_in_place(CommandStart) {
    Answer a = co_await at_once();
    // `{}` is an absent point, not (0, 0), so the offset is zero.
    if (has_content(a)) paste_objects(a, {});
}

}  // namespace quv::commands
