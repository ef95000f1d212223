/*
 * Erases the selected objects or explodes them into their pieces. Both commands wait for a
 * selection and work on the list that `still_editable` returns. Exploding has two stages:
 * `explode_all` works out the pieces from a copy of the document, and `put_in_place` then changes
 * the drawing. The dimensions whose number will differ are counted between these stages, but
 * reported last.
 */
#include <algorithm>
#include <map>

#include "commands/annotate/ordinates.h"
#include "commands/awaited_task.h"
#include "commands/conversations.h"
#include "commands/picks.h"
#include "commands/take_apart.h"
#include "display/hatch/hatch.h"
#include "display/scene/scene.h"
#include "display/tess/tess.h"
#include "model/geometry/geom.h"
#include "model/styles/styles.h"

namespace quv::commands {

Conversation erase(CommandStart) {
    Prompt next = ask::objects();
    Answer a = co_await next;
    // The message reports how far the number of live entities falls, not the size of the
    // selection, which the calls below may change.
    const std::size_t before = a.document().entities.live_count();
    a.edit().erase_entities(shown_at_scale(a, still_editable(a, a.objects())));
    a.say(count_message(before - a.document().entities.live_count(), "erased"));
}

namespace {

/// Removes hatches from the list `objects` if their pattern would become too many lines. Returns
/// whether any hatch was removed.
bool leave_out_large_patterns(const Document& document, Picks& objects) {
    const StyleContext styles = StyleContext::from_document(document, nullptr);
    const auto strokes_of = [&](EntityIndex index) {
        const Entity* entity = document.entity(index);
        return entity ? tess::stroke_count(*entity, styles) : 0;
    };
    std::vector<hatch::PatternCount> counts;
    for (const EntityIndex index : objects) {
        // A count of 0 means a missing entity or one without strokes, and has no part in the
        // limit.
        if (const double strokes = strokes_of(index)) counts.emplace_back(strokes);
    }
    // The limit is worked out from all counts together, not for each hatch alone.
    const double largest = hatch::largest_pattern(std::move(counts));
    return std::erase_if(objects, [&](EntityIndex index) { return strokes_of(index) > largest; }) >
           0;
}

/// Returns how many ordinate dimensions will show another number after the block references in
/// `objects` are exploded. Inside a block, these dimensions measure from the origin of the block.
std::ptrdiff_t count_other_numbers(const Document& document, const StyleContext& styles,
                                   const Picks& objects) {
    // The keys and pointers refer to data in `document`, so it must not change while this map is
    // in use.
    std::map<std::string_view, std::vector<const Entity*>> ordinates;
    std::ptrdiff_t count = 0;
    for (const EntityIndex index : objects) {
        const Entity* object = document.entity(index);
        const Insert* insert = object ? object->as<Insert>() : nullptr;
        const Block* block = insert ? document.blocks.find(insert->name) : nullptr;
        if (!block) continue;
        // Each block is searched only at its first reference. Later references with the same name
        // reuse the list, even if it is empty.
        const auto [known, is_new] = ordinates.try_emplace(insert->name.view());
        for (const Entity& entity : block->entities) {
            if (!is_new) break;
            const Dim* dim = entity.dim();
            if (dim && dim->kind == DimKind::Ordinate) known->second.push_back(&entity);
        }
        if (known->second.empty()) continue;
        // Each placement of the block is tested separately, so 2 ordinate dimensions in 3
        // placements can add up to 6.
        for (const Affine& placement : geom::instance_transforms(*insert, block->base)) {
            count += std::ranges::count_if(known->second, [&](const Entity* entity) {
                return shows_other_number(*entity, placement, styles);
            });
        }
    }
    return count;
}

struct Exploded {
    Pieces pieces;
    bool some_stay;
};
Exploded explode_all(const Document& document, Picks objects) {
    // This shortens the list first, so that no pieces are made for the hatches left out.
    const bool some_stay = leave_out_large_patterns(document, objects);
    return {pieces_of(document, std::move(objects)), some_stay};
}

}  // namespace

Conversation explode(CommandStart) {
    Prompt next = ask::objects();
    Answer a = co_await next;
    const Picks objects = still_editable(a, a.objects());
    const std::size_t count = count_pieces(a.document(), objects);
    a.edit().expect_entities(count);
    // The work holds its own copies, so it doesn't depend on the drawing while it runs in the
    // background.
    auto work = [document = a.document(), objects] { return explode_all(document, objects); };
    // The expected pieces count too: 1 block reference with 5000 pieces gives 5001.
    Exploded found =
        co_await in_background_if_many("Exploding objects", objects.size() + count, work);
    const StyleContext& styles = a.here().scene.styles(a.document(), a.here().toggles);
    // This must come before `put_in_place`, because it looks up the block references that are
    // about to be replaced.
    const std::ptrdiff_t other_numbers = count_other_numbers(a.document(), styles, objects);
    const std::size_t exploded = put_in_place(a.here(), std::move(found.pieces)).objects;
    if (found.some_stay) a.say("Hatches with too many lines were not exploded.");
    if (exploded == 0) co_return a.say(Failure{"Nothing in the selection can be exploded."});
    a.say(count_message(exploded, "exploded"));
    tell_other_numbers(a, other_numbers);
}

}  // namespace quv::commands
