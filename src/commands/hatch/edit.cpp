/*
 * Changes one hatch that is already in the drawing, or draws polylines along its loops. Commands
 * that ask a second question keep the index of the hatch and not a pointer, because the entity can
 * vanish or its layer can be locked while a prompt waits. `hatch_at` therefore looks the hatch up
 * again after an answer. New boundaries are stored by `set_loops` and new settings by `put_looks`;
 * both work on a copy and replace the whole geometry.
 */
#include <algorithm>

#include "base/text.h"
#include "commands/conversations.h"
#include "commands/hatch/areas.h"
#include "commands/hatch/options.h"
#include "display/hatch/hatch.h"
#include "display/search/area_list.h"
#include "display/tess/unit.h"

// Commands that change an existing hatch.
namespace quv::commands {
namespace {

constexpr std::string_view needs_boundary = "A hatch needs at least one boundary.";

// Takes the condition of the general rule but has its own text, which `hatch_at` also uses when
// the layer was locked later.
const PickRule on_unlocked_layer{quv::pick::unlocked.met, "That hatch is on a locked layer."};

Talk<EntityIndex> choose_hatch(const char* question) {
    Prompt next = ask::object(question).that_is({pick::hatch, on_unlocked_layer}).enter_ends();
    Answer a = co_await next;
    co_return a.object().index;
}

/// Returns the chosen hatch. If the hatch was erased or its layer was locked while the command
/// waited, refuses the answer and returns null.
const Hatch* hatch_at(const Answer& a, EntityIndex index) {
    const Entity* entity = a.document().entity(index);
    const Hatch* hatch = entity ? entity->hatch() : nullptr;
    if (!hatch) a.refuse("The hatch is gone.");
    // A missing hatch also leaves here, as null, because it has been refused above. The lock is
    // looked up only for a hatch that exists.
    if (!hatch || !a.document().is_locked(index)) return hatch;
    a.refuse(on_unlocked_layer.refusal);
    return nullptr;
}

void set_loops(const Answer& a, EntityIndex index, std::vector<hatch::Loop> loops) {
    // Without loops the drawing stays as it is. The caller must have checked the index with
    // `hatch_at`, since the entity is used below without a test for null.
    if (loops.empty()) return a.refuse(needs_boundary);
    Hatch changed = *a.document().entity(index)->hatch();
    changed.loops = std::move(loops);
    a.edit().set_geom(index, Shared<Hatch>(std::move(changed)));
}

/// Returns the displayed scale of a hatch divided by its stored scale. This is 1 unless the hatch
/// is annotative.
double shown_per_stored(const Answer& a, const Entity& hatch) {
    return styles_of(a).annotation_factor(hatch).value_or(1);
}

// `std::get` throws if the entity holds another kind of geometry, so callers pass only entities
// that they know to be hatches.
Hatch& hatch_in(Entity& entity) { return std::get<Shared<Hatch>>(entity.geom).edit(); }

/// Replaces a hatch by the changed copy. Does nothing if both have the same settings.
void put_looks(const Answer& a, EntityIndex index, Entity changed) {
    const Hatch& present = *a.document().entity(index)->hatch();
    // The settings do not contain the loops, so this test cannot notice a change of boundaries.
    // Such changes go through `set_loops`.
    if (HatchSettings::from_hatch(*changed.hatch()) == HatchSettings::from_hatch(present)) return;
    a.edit().set_geom(index, std::move(changed.geom));
}
void set_looks(const Answer& a, EntityIndex index, const HatchSettings& looks) {
    Entity changed = *a.document().entity(index);
    // The scale in `looks` comes from `looks_of` and is meant on paper if the hatch is annotative.
    // It is therefore applied inside `change_on_paper` and not directly to the stored scale.
    tess::change_on_paper(changed, a.document().unit_factor(),
                          [&](Entity& entity) { looks.restyle_hatch(hatch_in(entity)); });
    put_looks(a, index, std::move(changed));
}

}  // namespace

Conversation hatch_edit(CommandStart) {
    const EntityIndex index = co_await choose_hatch("Select hatch object:");
    Prompt ask_option = ask::option("Enter hatch option or press Enter to finish",
                                    {"Pattern", "Scale", "Angle", "Type", "Name", "Color1",
                                     "Color2", "Gradient angle"})
                            .enter_ends();
    ask_option.unlisted = {"Spacing"};
    for (;;) {
        Answer chosen = co_await ask_option;
        // One option can lead to a chain of questions, because `take` returns the next one. Type
        // answered with User leads to Spacing, a typed spacing leads to the question about crossed
        // lines, and null then ends the chain. Each answer is stored in the hatch before the next
        // question, and the settings are read again from there.
        for (const HatchOption* option = hatch_option(chosen.option()); option;) {
            if (!hatch_at(chosen, index)) break;
            HatchSettings looks = looks_of(chosen, index);
            Prompt next = option->question(looks, chosen.document());
            Answer a = co_await next;
            if (!hatch_at(a, index)) break;
            option = option->take(a, looks);
            set_looks(a, index, looks);
        }
    }
}

Conversation hatch_add(CommandStart) {
    const EntityIndex index = co_await choose_hatch("Select hatch object:");
    Prompt next =
        ask_place_inside("Pick internal point to add or press Enter to finish:").enter_ends();
    // Lives outside the loop so that the search for the next area can use the cache again.
    BlockContents blocks;
    for (;;) {
        Answer a = co_await next;
        // Fetched again in each round, because `set_loops` replaces the geometry and an older
        // pointer would no longer be valid.
        const Hatch* hatch = hatch_at(a, index);
        if (!hatch) continue;
        const auto area = area_around(a, blocks, a.point(), hatch::AreaUse::Hatch);
        if (!area) {
            a.refuse(area.reason());
            continue;
        }
        std::vector<hatch::Loop> loops = hatch->loops;
        if (hatch::is_included(loops, *area)) {
            a.refuse("That area is already included.");
            continue;
        }
        hatch::add_area(loops, *area);
        set_loops(a, index, std::move(loops));
    }
}

Conversation hatch_add_objects(CommandStart) {
    const EntityIndex index = co_await choose_hatch("Select hatch object:");
    Prompt next =
        ask::objects("Select closed objects to add:").that_is({pick::closed}).enter_ends();
    Answer a = co_await next;
    const Hatch* hatch = hatch_at(a, index);
    if (!hatch) co_return;
    std::vector<hatch::Loop> loops = hatch->loops;
    hatch::add_outlines(loops, closed_outlines(a));
    // Counts what was really added, which can differ from the number of selected objects. This
    // must come before `set_loops`, while `hatch` still shows the old loops: 3 before and 5 after
    // give 2.
    const std::size_t count = loops.size() - hatch->loops.size();
    if (count > 0) set_loops(a, index, std::move(loops));
    a.say(message("{} boundar{} added.", count, count == 1 ? "y" : "ies"));
}

Conversation hatch_remove(CommandStart) {
    const EntityIndex index = co_await choose_hatch("Select hatch object:");
    Prompt next =
        ask_place_inside("Pick inside a boundary to remove or press Enter to finish:").enter_ends();
    for (;;) {
        Answer a = co_await next;
        const Hatch* hatch = hatch_at(a, index);
        if (!hatch) continue;
        std::vector<hatch::Loop> loops = hatch->loops;
        std::vector<std::size_t> removed = hatch::area_at_point(loops, a.point());
        if (removed.empty()) {
            a.refuse("No boundary of that hatch there.");
            continue;
        }
        // Erases from the highest index down, so that the remaining indices stay right. For 1 and
        // 3, erasing loop 1 first would move loop 3 to index 2.
        std::ranges::sort(removed, std::greater());
        for (const std::size_t i : removed)
            loops.erase(loops.begin() + static_cast<std::ptrdiff_t>(i));
        // If the last loop was removed, `set_loops` refuses and the hatch keeps its boundaries.
        set_loops(a, index, std::move(loops));
    }
}

Conversation hatch_outline(CommandStart) {
    Prompt next =
        ask::object("Select hatch object:").that_is({pick::hatch, on_unlocked_layer}).enter_ends();
    Answer a = co_await next;
    // A copy, so that clearing the annotation scales below leaves the hatch in the drawing as it
    // is.
    Entity like = a.entity();
    like.set_anno_scales(std::nullopt);  // polylines have no annotation scales
    for (const hatch::Loop& loop : like.hatch()->loops)
        a.edit().add_part(like, Pline{loop, {}, true});
    const std::size_t count = like.hatch()->loops.size();
    a.say(message("{} boundary polyline{} created.", count, plural(count)));
}

Conversation hatch_origin(CommandStart) {
    const EntityIndex index = co_await choose_hatch("Select hatch object:");
    Prompt next = ask::point("Specify new hatch origin:").enter_ends();
    Answer a = co_await next;
    if (!hatch_at(a, index)) co_return;
    HatchSettings looks = looks_of(a, index);
    looks.origin = a.point();
    set_looks(a, index, looks);
}

Conversation hatch_match(CommandStart) {
    const EntityIndex index = co_await choose_hatch("Select destination hatch:");
    Prompt next = ask::object("Select source hatch:").that_is({pick::hatch}).enter_ends();
    Answer a = co_await next;
    const Hatch* hatch = hatch_at(a, index);
    if (!hatch) co_return;
    HatchSettings looks = HatchSettings::from_hatch(*a.entity().hatch());
    // The origin stays that of the destination hatch; the other settings come from the source.
    looks.origin = hatch->origin;
    Entity changed = *a.document().entity(index);
    // This takes over the stored scale of the source, which the next step corrects by the ratio of
    // the two annotation factors. With a stored scale of 2 and factors of 50 for the source and 25
    // for the destination, the scale becomes 4, and both hatches show 100.
    looks.restyle_hatch(hatch_in(changed));
    // Copies the displayed scale. The stored scale of an annotative hatch is a different one.
    scale_annotation(changed.geom, shown_per_stored(a, a.entity()) / shown_per_stored(a, changed));
    put_looks(a, index, std::move(changed));
    a.say("Hatch properties matched.");
}

}  // namespace quv::commands
