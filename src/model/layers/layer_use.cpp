/*
 * Works out which layers a drawing still needs, and removes others. Entities, the current layer
 * and the lists of this code all refer to layers by index, so every index is valid only until the
 * layer list shrinks. `delete_chosen_layers` therefore asks `layers_in_use` first, collects names
 * and explanations next, and calls `delete_layers` last. That function in turn moves the entities
 * to their new indexes and cleans up the viewports before it erases anything.
 */
#include "model/layers/layer_use.h"

#include <algorithm>
#include <cstdint>
#include <iterator>
#include <map>

#include "base/text.h"
#include "model/every_entity.h"
#include "model/layers/layer_names.h"

namespace quv::manage {

namespace {

bool stays_anyway(const Document& document, std::size_t layer) {
    return layer == 0 || layer == document.current_layer ||
           equal_ignoring_case(document.layers[layer].name, "defpoints");
}

}  // namespace

std::vector<bool> layers_in_use(const Document& document) {
    const std::vector<Layer>& layers = document.layers;
    std::vector<bool> used(layers.size());
    const auto note = [&](std::size_t layer) {
        // An entity may have an index beyond the list. It keeps no layer in use, and
        // `delete_layers` moves it to layer 0.
        if (layer < used.size()) used[layer] = true;
    };
    using Found = std::vector<std::uint32_t>;  // layers of the entities, some of them repeated
    const auto look = [](const Entity& entity, const EntitySpan&, Found& found) {
        // Compares only with the last index found, which is cheap and shortens long runs: layers
        // 3, 3, 5, 3 are stored as 3, 5, 3. The repeated 3 does no harm, since `note` only sets a
        // flag.
        if (found.empty() || found.back() != entity.layer) found.push_back(entity.layer);
    };
    for (const Found& found : look_through<Found>(document, look)) {
        std::ranges::for_each(found, note);
    }
    for (std::size_t i = 0; i < layers.size(); ++i) {
        if (stays_anyway(document, i)) note(i);
    }
    return used;
}

// `kept` needs an entry for each layer of the drawing, and the one for layer 0 must be true,
// because that layer takes in the objects whose index is invalid.
void delete_layers(EditContext& edit, const std::vector<bool>& kept) {
    std::vector<std::uint32_t> place(kept.size());
    std::uint32_t next = 0;
    // Computes the new index of each layer. If `kept` is true, false, true, true, then `place`
    // becomes 0, 0, 1, 2. The 0 of the deleted layer is only a filler as long as no object uses
    // that layer.
    for (std::size_t i = 0; i < kept.size(); ++i) place[i] = kept[i] ? next++ : 0;
    const auto place_of = [&](std::uint32_t layer) {
        return layer < place.size() ? place[layer] : 0;  // objects without a valid layer go to "0"
    };
    change_everywhere(
        edit, [&](const Entity& entity) { return place_of(entity.layer) != entity.layer; },
        [&](Entity& entity) { entity.layer = place_of(entity.layer); });
    // `place_of` expects an index of the old list, so this is worked out now and set once the list
    // has shrunk.
    const std::uint32_t current = place_of(edit.document().current_layer);
    std::vector<std::size_t> gone;
    for (std::size_t i = 0; i < kept.size(); ++i) {
        if (!kept[i]) gone.push_back(i);
    }
    // Removes the deleted layers from the frozen layers of all viewports. Otherwise a new layer
    // with the same name would be frozen there.
    layer_names::change_frozen(edit, [&](std::vector<std::string>& names) {
        // `gone` holds positions in the full list, so the names must be looked up before the
        // layers are erased.
        return layer_names::list(names, edit.document().layers, gone, false);
    });
    std::size_t row = 0;
    // The predicate isn't told the position of a layer, so `row` counts along. It is captured by
    // reference, so that copies of the predicate share one count.
    std::erase_if(edit.layers_mut(), [&](const Layer&) { return !kept[row++]; });
    edit.set_current_layer(current);
}

namespace {

/// How many objects of a layer are visible, and how many are hidden.
struct Count {
    std::size_t shown = 0, hidden = 0;
};
using Counts = std::map<std::uint32_t, Count>;

// Goes through the spans in order and returns the first place that has the layer. Hidden objects
// in the model don't end the search at once, because a later span of the model may have a visible
// one. If spans of the model hold 2 and 1 hidden objects, the answer is "by 3 objects that are
// hidden". The layer must have an object somewhere.
std::string place_of_first(const std::vector<EntitySpan>& spans, const std::vector<Counts>& counts,
                           std::uint32_t layer) {
    std::size_t hidden = 0;
    for (std::size_t i = 0; i < spans.size(); ++i) {
        const bool in_model = spans[i].in == EntitySpan::In::Model;
        // Hidden objects in the model take precedence over sheets and blocks. This relies on the
        // spans of the model coming first.
        if (hidden > 0 && !in_model) break;
        const auto found = counts[i].find(layer);
        if (found == counts[i].end()) continue;
        if (spans[i].in == EntitySpan::In::Block) return message("in block {}", spans[i].name);
        if (!in_model) return message("on layout {}", spans[i].name);
        if (found->second.shown > 0) return "in model space";
        hidden += found->second.hidden;
    }
    return message("by {} object{} that {} hidden", hidden, plural(hidden),
                   hidden == 1 ? "is" : "are");
}

/// Returns messages such as "A-WALL is used in block Door." They help users who see no object on a
/// layer, and wonder why it isn't deleted.
std::vector<std::string> tell_uses(const Document& document,
                                   const std::vector<std::uint32_t>& layers) {
    constexpr std::size_t most_lines = 10;
    const std::vector<EntitySpan> spans = entity_spans(document);
    const auto note = [&](const Entity& entity, const EntitySpan&, Counts& counts) {
        Count& count = counts[entity.layer];
        ++(document.is_visible(entity) ? count.shown : count.hidden);
    };
    // `place_of_first` pairs `counts[i]` with `spans[i]`, so both lists must have the same order.
    const std::vector<Counts> counts = look_through<Counts>(document, note);
    std::vector<std::string> lines;
    for (const std::uint32_t layer : layers) {
        // For 12 layers, this gives ten lines and then "...and 2 more." Exactly ten layers get no
        // such line, as the loop ends before this test.
        if (lines.size() == most_lines) {
            lines.push_back(message("...and {} more.", layers.size() - most_lines));
            break;
        }
        lines.push_back(message("{} is used {}.", document.layers[layer].name,
                                place_of_first(spans, counts, layer)));
    }
    return lines;
}

}  // namespace

std::vector<Result<std::string>> delete_chosen_layers(EditContext& edit,
                                                      const std::vector<std::size_t>& chosen) {
    const std::vector<Layer>& layers = edit.document().layers;
    const std::vector<bool> used = layers_in_use(edit.document());
    std::vector<bool> kept(layers.size(), true);
    std::vector<std::string> staying;
    std::vector<std::uint32_t> with_objects;
    for (const std::size_t layer : chosen) {
        if (layer >= layers.size()) continue;
        kept[layer] = used[layer];
        if (!used[layer]) continue;
        staying.push_back(layers[layer].name);
        // Layers that stay by rule get no line of their own, since the general message already
        // names these reasons.
        if (!stays_anyway(edit.document(), layer))
            with_objects.push_back(static_cast<std::uint32_t>(layer));
    }
    std::vector<Result<std::string>> messages;
    std::vector<std::string> uses;
    // Has to run before `delete_layers`, after which the indexes in `with_objects` could mean
    // other layers.
    if (!with_objects.empty()) uses = tell_uses(edit.document(), with_objects);
    // If nothing can be deleted, the drawing isn't edited at all.
    if (const auto count = static_cast<std::size_t>(std::ranges::count(kept, false))) {
        delete_layers(edit, kept);
        messages.push_back(message("Deleted {} layer{}.", count, plural(count)));
    }
    if (!staying.empty()) {
        messages.push_back(
            Failure{message("Not deleted: {}. Layer 0, Defpoints, the current layer and "
                            "layers with objects on them stay.",
                            quv::join(staying, ", "))});
    }
    for (std::string& use : uses) messages.push_back(Failure{std::move(use)});
    return messages;
}

}  // namespace quv::manage
