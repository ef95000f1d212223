/*
 * Narrows chosen objects to those that a command may change, and transforms, copies or selects
 * objects. The filters report what they leave out, either in the step context or as a message
 * through the answer. Transforming is split in two: one function builds the change for a single
 * entity, another applies it to the picks through the edit. Copying and moving run in parallel by
 * index, and each call writes just its own element.
 */
#include "commands/picks.h"

#include <algorithm>

#include "base/numbers.h"
#include "base/tasks.h"
#include "base/text.h"
#include "commands/annotate/ordinates.h"
#include "display/scene/scene.h"
#include "model/annotation.h"
#include "model/geometry/geom.h"
#include "model/styles/styles.h"

namespace quv::commands {

namespace {

// Adds a line to the log and the indices to `here.left_out`. An empty list adds neither, so nobody
// reads about zero objects. Indices from earlier calls stay in the list.
void tell_left_out(const StepContext& here, const Picks& objects,
                   std::string (*sentence)(std::size_t)) {
    if (objects.empty()) return;
    here.log.push_back({sentence(objects.size()), Tone::Refusal});
    here.left_out.insert(here.left_out.end(), objects.begin(), objects.end());
}

}  // namespace

// Picks 3, 5 and 8 with 5 on a locked layer return 3 and 8, while 5 is reported and recorded as
// left out.
Picks still_editable(const StepContext& here, const Picks& picks) {
    const Document& document = here.edit.document();
    Picks locked = picks;
    std::erase_if(locked, [&](EntityIndex index) { return !document.is_locked(index); });
    tell_left_out(here, locked, annotate::left_locked_message);
    return document.unlocked_only(picks);
}

// Unlike `still_editable`, this reports through the answer and records nothing in `left_out`.
Picks without_locked(const Answer& a, const Picks& picks) {
    const std::size_t locked = a.document().count_locked(picks);
    if (locked > 0) {
        a.say(Failure{message("{} object{} on locked layers {} skipped.", locked, plural(locked),
                              locked == 1 ? "was" : "were")});
    }
    return a.document().unlocked_only(picks);
}

// True means that the answer has been refused, so the caller must not go on with the object.
bool refuse_locked(const Answer& a, EntityIndex index) {
    if (!a.document().is_locked(index)) return false;
    a.refuse(pick::unlocked.refusal);
    return true;
}

// Just reports: the caller has to take the hidden objects out of its picks itself.
void tell_hidden(const StepContext& here, const Picks& hidden) {
    tell_left_out(here, hidden, annotate::left_hidden_message);
}

Picks shown_at_scale(const Answer& a, Picks picks) {
    const StyleContext& styles = a.here().scene.styles(a.document(), a.here().toggles);
    const std::size_t hidden = std::erase_if(picks, [&](EntityIndex index) {
        const Entity* entity = a.document().entity(index);
        // No annotation factor means that the object isn't shown at this scale. An index without
        // an entity stays in the picks and isn't counted as hidden.
        return entity && !styles.annotation_factor(*entity);
    });
    if (hidden > 0)
        a.say(Failure{message("{} object{} hidden by the annotation scale {} not changed.", hidden,
                              plural(hidden), hidden == 1 ? "was" : "were")});
    return picks;
}

namespace {

/// Returns the angle of a hatch that must keep its angle when it is mirrored. Returns nothing for
/// other objects.
///
/// In a section drawing, the angle of a slanted hatch shows which areas belong to the same part. So
/// the mirrored half of a part must have the same angle. If the whole pattern was rotated, as for a
/// roof, the angle is mirrored like the rest.
std::optional<double> angle_of_section(const Entity& entity) {
    const Hatch* hatch = entity.hatch();
    if (!hatch || !geom::runs_aslant(*hatch)) return {};
    // Measures how far the angle is from the nearest multiple of 90°. At 90° the remainder is 0
    // and the angle is kept; at 30° the pattern counts as turned and is mirrored. The tolerance
    // absorbs rounding.
    const bool is_turned = std::abs(std::remainder(hatch->angle, pi / 2)) > 1e-9;
    return is_turned ? std::nullopt : std::optional(hatch->angle);
}

}  // namespace

std::function<void(Entity&)> transforming(const Document& document, const Affine& by) {
    if (!by.mirrors()) return [by](Entity& entity) { geom::transform_entity(entity, by); };
    StyleContext styles;
    styles.anno_scale = document.annotation_scale();
    styles.unit_factor = document.unit_factor();
    // Captures copies, because the function outlives the local `styles`. Calls just read them,
    // which lets several threads share the function.
    return [by, styles](Entity& entity) {
        // Must be read before the transform, which changes the angle. It is put back afterwards.
        const std::optional<double> angle = angle_of_section(entity);
        geom::transform_entity(entity, by, styles.annotation_factor(entity).value_or(1));
        if (angle) std::get<Shared<Hatch>>(entity.geom).edit().angle = *angle;
    };
}

void transform_objects(const Answer& a, const Picks& picks, const Affine& by) {
    // Comes before the edit, while the document still holds the objects in their old places.
    tell_other_numbers(a, picks, by);
    a.edit().change_entities(picks, transforming(a.document(), by));
}

std::vector<Entity> copies_of(const Document& document, Picks picks) {
    std::ranges::sort(picks);
    std::vector<Entity> copies(picks.size());
    const auto copy = [&](std::size_t i) {
        const Entity* source = document.entity(picks[i]);
        // The tasks write by index and can't skip an element, so a missing object becomes an empty
        // slot that is erased below. The result can therefore be shorter than the picks.
        copies[i] = source ? *source : Entity{.hidden = Entity::EmptySlot};
    };
    tasks::for_each_index(copies.size(), copy, 256);
    std::erase_if(copies, [](const Entity& entity) { return !entity.live(); });
    return copies;
}

// Keeps the order and drops nothing, so copy i belongs to object i.
std::vector<Entity> copies_of(std::span<const Entity> objects) {
    std::vector<Entity> copies(objects.size());
    tasks::for_each_index(
        copies.size(), [&](std::size_t i) { copies[i] = objects[i]; }, 256);
    return copies;
}

void move_all(std::vector<Entity>& objects, P way) {
    tasks::for_each_index(
        objects.size(),
        [&](std::size_t i) { geom::transform_entity(objects[i], Affine::move(way)); }, 256);
}

void select_matching(const Answer& a, const std::function<bool(const Entity&)>& accept) {
    // Tests visibility first, so `accept` isn't called for hidden objects.
    Picks found = a.document().indices_matching(
        [&](const Entity& entity) { return a.document().is_visible(entity) && accept(entity); });
    // The count must be read before `found` is moved away. Without a match, an empty selection is
    // sent.
    a.say(count_message(found.size(), "selected"));
    a.ask_app(SetSelection{std::move(found)});
}

std::string count_message(std::size_t count, std::string_view done) {
    return message("{} object{} {}.", count, plural(count), done);
}

}  // namespace quv::commands
