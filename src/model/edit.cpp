/*
 * Carries out edits of a drawing so that they can be undone and displayed. Functions that change
 * undoable content save its previous state in `record_` before they touch `document_`, and note
 * the change in `changes_`. Objects are saved slot by slot, but layers, layouts, settings and
 * blocks as whole tables, copied when the undo step first needs them. Remembered values are
 * changed without a new entry in the undo step. At the end of an edit, `take_changes` compares the
 * saved states with the present ones, drops what is unchanged and hands over the list.
 */
#include "model/edit.h"

#include <algorithm>
#include <limits>
#include <numeric>

#include "base/json.h"
#include "base/numbers.h"
#include "model/geometry/geom.h"
#include "model/layouts/layout.h"
#include "model/styles/style_records.h"
#include "platform/memory.h"

namespace quv {

// --- what has changed --------------------------------------------------------

void Changes::settle() {
    // `std::unique` removes only neighbouring duplicates, so the slots have to be sorted first: 5,
    // 2, 5 becomes 2, 5.
    if (!std::is_sorted(slots.begin(), slots.end())) std::sort(slots.begin(), slots.end());
    slots.erase(std::unique(slots.begin(), slots.end()), slots.end());
}

void Changes::add(const Changes& more) {
    if (more.none()) return;
    // Has to run before the other members are merged, because `none()` must still describe the
    // state without `more`. An empty list takes over the flag of `more`. Otherwise one change of
    // another kind is enough to clear it.
    only_looks = more.only_looks && (only_looks || none());
    slots.insert(slots.end(), more.slots.begin(), more.slots.end());
    everything |= more.everything;
    layers |= more.layers;
    blocks |= more.blocks;
    settings |= more.settings;
    layouts |= more.layouts;
    remembered |= more.remembered;
    // Factors multiply: an enlargement by 25.4 and then by 2 gives 50.8.
    growth *= more.growth;
}

Changes EditContext::take_changes() {
    // Drops the saved copy of a table that is back in its state from before the undo step. The
    // change itself is forgotten only if no earlier edit of the step touched the table. If an
    // earlier edit turned a layer off and this one turns it on again, UNDO has nothing to restore,
    // but the display still has to be told.
    const auto forget_unchanged = [this](auto& copies, bool Changes::*table, const auto& is_same) {
        if (!(changes_.*table) || !copies || !is_same(copies->before)) return;
        copies.reset();
        if (first_.*table) changes_.*table = false;
    };
    forget_unchanged(record_.settings, &Changes::settings,
                     [this](const Props& before) { return before == document_.settings; });
    forget_unchanged(record_.layers, &Changes::layers, [this](const LayerTable& before) {
        return before.layers == document_.layers && before.current == document_.current_layer;
    });
    forget_unchanged(record_.blocks, &Changes::blocks,
                     [this](const BlockMap& before) { return before.same(document_.blocks); });
    forget_unchanged(record_.layouts, &Changes::layouts,
                     [this](const auto& before) { return before == document_.layouts; });
    // The next edit made through this context determines anew which tables it is the first to
    // change.
    first_ = {};
    forget_unchanged_objects();
    return std::exchange(changes_, {});
}

void EditContext::forget_unchanged_objects() {
    if (record_.before.empty() || !record_.before.matches(document_.entities)) return;
    record_.before = {};
    document_.entities.shrink();  // removes the slots of objects that were added and erased again
    // As with the tables, the slots stay listed if earlier edits of the step had already changed
    // objects, since the display then knows a different state from the one that is now restored.
    if (first_objects_) changes_.slots.clear();
}

// --- entities ----------------------------------------------------------------

Entity EditContext::new_entity(Geom geom) const {
    Entity entity;
    entity.geom = std::move(geom);
    entity.layer = document_.current_layer;
    const Document::CurrentProps current = document_.current_props();
    entity.color = current.color;
    entity.lt = current.lt;
    entity.lw = current.lw;
    entity.dorder = order_;
    if (is_or_has_wipeout(entity, document_.blocks)) {
        // The highest draw order is at least 0. If it is 4, a wipeout gets 5 and a block reference
        // 14. The sum is formed as a `double`, so that it can't overflow before it is limited to
        // the range of `int32_t`.
        const auto highest = static_cast<double>(document_.draw_orders().second);
        // When EXPLODE takes a block reference apart, the pieces get draw orders below that of the
        // reference. The distance of 10 leaves room for the pieces above all other objects.
        entity.dorder = saturate<std::int32_t>(highest + (entity.as<Insert>() ? 10 : 1));
    }
    // Stores the name of the current text style in the entity. So the entity keeps its font when
    // another style becomes the current one.
    if (text_style_kind.concerns(entity))
        text_style_kind.set_name(entity, styles::current_name(document_.settings, text_style_kind));
    return entity;
}

void EditContext::note_growth(double factor) {
    // The factor goes to both: `changes_` is emptied after each edit, whereas `record_` keeps the
    // product for the whole undo step.
    changes_.growth *= factor;
    record_.growth *= factor;
}

void EditContext::record_undo(std::size_t index) {
    // Has to run while the slot still has its old content. The kind of change that follows is
    // unknown here, so `only_looks` is cleared below.
    record_.before.note(document_.entities, index);
    changes_.slots.push_back(static_cast<EntityIndex>(index));
    changes_.only_looks = false;
}

EntityIndex EditContext::add_entity(Entity entity) {
    // The index just past the end is the slot of the new entity. It is noted while still empty, so
    // that UNDO can empty it again.
    record_undo(document_.entities.size());
    entity.id = std::exchange(next_id_, Document::number_after(next_id_));
    return document_.push_entity(std::move(entity));
}

void EditContext::expect_entities(std::size_t count) {
    constexpr std::size_t bytes_for_each = 700;
    // Limits the count so that the product below can't overflow. A wrapped product would be small,
    // and a far too large request would pass.
    const std::size_t most_entities = std::numeric_limits<std::size_t>::max() / bytes_for_each;
    platform::expect_memory(std::min(count, most_entities) * bytes_for_each);
}

std::vector<EntityIndex> EditContext::add_entities(std::vector<Entity> entities) {
    expect_entities(entities.size());
    std::vector<EntityIndex> slots(entities.size());
    std::iota(slots.begin(), slots.end(), static_cast<EntityIndex>(document_.entities.size()));
    // The slots are noted before the entities are stored, as in `add_entity`, but all in one call.
    record_.before.note_all(document_.entities, slots);
    changes_.slots.insert(changes_.slots.end(), slots.begin(), slots.end());
    // `push_entities` expects finished ids. They are drawn from the shared counter one after
    // another, so they follow the order of the list.
    for (Entity& entity : entities)
        entity.id = std::exchange(next_id_, Document::number_after(next_id_));
    document_.push_entities(std::move(entities));
    return slots;
}

EntityIndex EditContext::add_part(const Entity& whole, Geom part) {
    return add_entity(geom::part_of(whole, std::move(part)));
}

void EditContext::replace_entity(std::size_t index, Entity entity) {
    record_undo(index);
    document_.put_slot(index, std::move(entity));
}

void EditContext::set_geom(std::size_t index, Geom geom) {
    const Entity* present = document_.entity(index);
    if (!present) return;
    // Works on a copy, so that layer, colour, id and the other properties stay and `record_undo`
    // still finds the old geometry in the slot.
    Entity entity = *present;
    entity.geom = std::move(geom);
    replace_entity(index, std::move(entity));
}

void EditContext::keep_part(std::size_t index, Geom part) {
    const Entity* whole = document_.entity(index);
    if (whole) replace_entity(index, geom::part_of(*whole, std::move(part)));
}

void EditContext::replace_with_paths(std::size_t index, const std::vector<Path>& pieces) {
    const Entity* present = document_.entity(index);
    if (!present) return;
    std::vector<Geom> geoms = path::collect_geoms(pieces, *present);
    if (geoms.empty()) return erase_entity(index);
    // `present` points to the entity in the drawing, which `keep_part` replaces in the next step.
    // The copy keeps the properties available for the remaining pieces.
    const Entity example = *present;
    keep_part(index, std::move(geoms.front()));
    for (std::size_t i = 1; i < geoms.size(); ++i) add_part(example, std::move(geoms[i]));
}

void EditContext::erase_entity(std::size_t index) {
    // An empty slot is left alone, so it adds nothing to the undo step or to the list of changes.
    if (!document_.entity(index)) return;
    record_undo(index);
    document_.put_slot(index, std::nullopt);
}

void EditContext::erase_entities(std::vector<EntityIndex> indices) {
    // Empty slots are removed first. If nothing is left after that, neither the undo step nor the
    // list of changes is touched.
    std::erase_if(indices, [this](EntityIndex index) { return !document_.entity(index); });
    Changes touched{.slots = std::move(indices)};
    touched.settle();
    if (touched.slots.empty()) return;
    record_.before.note_all(document_.entities, touched.slots);
    document_.entities.erase_all(touched.slots);
    changes_.add(touched);
}

bool EditContext::give_new_id(std::size_t index) {
    const Entity* present = document_.entity(index);
    if (!present) return false;
    Entity entity = *present;
    entity.id = std::exchange(next_id_, Document::number_after(next_id_));
    // The replacement is recorded like any other, so UNDO brings the old id back.
    replace_entity(index, std::move(entity));
    return true;
}

void EditContext::change_entities(const std::vector<EntityIndex>& indices,
                                  const std::function<void(Entity&)>& change) {
    change_all({.slots = indices}, change);
}

void EditContext::change_looks(const std::vector<EntityIndex>& indices,
                               const std::function<void(Entity&)>& change) {
    // Nothing checks what `change` does. If it altered the geometry, the flag would wrongly
    // declare the old bounding boxes valid.
    change_all({.slots = indices, .only_looks = true}, change);
}

void EditContext::change_all(Changes touched, const std::function<void(Entity&)>& change) {
    if (touched.slots.empty()) return;
    // Removes duplicates, so that an index given twice is noted and edited once.
    touched.settle();
    // The undo step needs memory for copies of the entities in their previous state.
    platform::expect_memory(touched.slots.size() * sizeof(Entity));
    record_.before.note_all(document_.entities, touched.slots);
    document_.entities.edit_all(touched.slots,
                                [&](EntityIndex, Entity& entity) { change(entity); });
    changes_.add(touched);
}

// --- layers, layouts, settings and blocks ------------------------------------

std::vector<Layer>& EditContext::layers_mut() {
    // Must come before the copy is made, since a missing copy shows that no earlier edit of the
    // step has changed the layers. With `|=`, a second call in the same edit doesn't clear the
    // flag.
    first_.layers |= !record_.layers;
    // Copied only once for each undo step, so later edits don't overwrite the oldest state.
    // `after` stays empty until the step is closed.
    if (!record_.layers) record_.layers = {{document_.layers, document_.current_layer}, {}};
    changes_.layers = true;
    return document_.layers;
}

void EditContext::set_current_layer(std::uint32_t layer) {
    // Called for its effect: the current layer is saved together with the list of layers.
    layers_mut();
    document_.current_layer = layer;
}

std::vector<Layout>& EditContext::layouts_mut() {
    first_.layouts |= !record_.layouts;
    if (!record_.layouts) record_.layouts = {document_.layouts, {}};
    changes_.layouts = true;
    return document_.layouts;
}

void EditContext::add_layout(Layout layout) {
    // The id 0 marks an object without an id. A layout copied from another one would otherwise
    // bring along ids that are already in use, because `give_missing_ids` fills only the gaps.
    layout.entities.edit_all(layout.entities.indices_where([](const Entity&) { return true; }),
                             [](EntityIndex, Entity& entity) { entity.id = 0; });
    give_missing_ids(layout);
    layouts_mut().push_back(std::move(layout));
}

void EditContext::give_missing_ids(Layout& layout) {
    // Writes the advanced counter back, so that objects added later don't get the same ids.
    next_id_ = layout::give_missing_ids(layout, next_id_);
}

Props& EditContext::settings_mut() {
    first_.settings |= !record_.settings;
    if (!record_.settings) record_.settings = {document_.settings, {}};
    changes_.settings = true;
    return document_.settings;
}

void EditContext::set_setting(std::string_view key, Json value) {
    settings_mut().set(key, std::move(value));
}

void EditContext::erase_setting(std::string_view key) { settings_mut().erase(key); }

void EditContext::set_settings(Props settings) { settings_mut() = std::move(settings); }

void EditContext::remember_setting(std::string_view key, Json value) {
    // The copy saved for UNDO gets the new value too. Otherwise, undoing a step that also changed
    // real settings would bring the old value back. This comes before the comparison below,
    // because the copy can differ even where the drawing already has the value.
    if (record_.settings) record_.settings->before.set(key, value);
    const Json* present = document_.settings.find(key);
    if (present && json_value_eq(*present, value)) return;
    document_.settings.set(key, std::move(value));
    changes_.remembered = true;
}

void EditContext::remember_current_props(const Document::NewCurrentProps& props) {
    // A member that isn't given is replaced by its present value and so counts as equal. A call
    // that gives only the present lineweight changes nothing.
    const Document::CurrentProps now = document_.current_props();
    const bool same = props.color.value_or(now.color) == now.color &&
                      props.lt.value_or(now.lt) == now.lt && props.lw.value_or(now.lw) == now.lw;
    if (same) return;
    document_.set_current_props(props);
    changes_.remembered = true;
}

BlockMap& EditContext::blocks_mut() {
    first_.blocks |= !record_.blocks;
    // The copy shares its table with the drawing until one of them changes. `take_changes` relies
    // on this when it compares the two with `same`.
    if (!record_.blocks) record_.blocks = {document_.blocks, {}};
    changes_.blocks = true;
    return document_.blocks;
}

void EditContext::put_block(std::string_view name, std::optional<Block> block) {
    if (block) {
        blocks_mut().put(name, Shared<Block>(std::move(*block)));
    } else {
        blocks_mut().erase(name);
    }
}

void EditContext::set_blocks(BlockMap blocks) { blocks_mut() = std::move(blocks); }

}  // namespace quv
