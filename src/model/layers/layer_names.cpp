/*
 * Checks, looks up, changes and sorts the names of layers. Viewports, filters and the stored
 * isolation refer to layers by name, so a renaming has to update these places before the layer
 * itself gets its new name. Lookups of many names fold the letter case once and collect candidates
 * in a map, which avoids comparing every name with every layer. Sorting works on indices and
 * leaves the layers where they are.
 */
#include "model/layers/layer_names.h"

#include <algorithm>
#include <charconv>
#include <unordered_map>
#include <utility>

#include "base/json.h"
#include "base/letters.h"
#include "base/text.h"
#include "model/layers/layer_filters.h"
#include "model/layers/layer_isolation.h"

namespace quv::layer_names {

std::string already_there(std::string_view name) {
    return message("There is already a layer named {}.", name);
}

// Returns the trimmed name, which is the one to store. The layer at index `layer` is left out of
// the comparison, so that it can keep its name or change only its letter case. An index past the
// end leaves out no layer, which suits a new one.
Result<std::string> check(const std::vector<Layer>& layers, std::size_t layer,
                          std::string_view typed) {
    const std::string_view name = trim(typed);
    if (name.empty()) return Failure{"A layer needs a name."};
    if (name.find_first_of(forbidden) != std::string_view::npos)
        return Failure{R"(Names cannot use < > / \ " : ; ? * | , = or `.)"};
    for (std::size_t i = 0; i < layers.size(); ++i) {
        if (i != layer && same_name(layers[i].name, name)) return Failure{already_there(name)};
    }
    return std::string(name);
}

// --- lists of names --------------------------------------------------------------

std::vector<std::optional<std::uint32_t>> find_each(std::span<const Layer> layers,
                                                    const std::vector<std::string>& names) {
    // For each of `names`, regardless of letter case: the indices of all layers with this name.
    std::unordered_map<std::string, std::vector<std::uint32_t>> alike;
    // Enters the wanted names first, so that the pass over the layers keeps indices only for
    // these. If "wall" is wanted and the layers 0 and 2 are named "WALL" and "Wall", its entry
    // becomes {0, 2}.
    for (const std::string& name : names) alike[folded(name)];
    for (std::uint32_t i = 0; i < layers.size(); ++i) {
        const auto wanted = alike.find(folded(layers[i].name));
        if (wanted != alike.end()) wanted->second.push_back(i);
    }
    const auto name_of = [&](std::uint32_t layer) -> const std::string& {
        return layers[layer].name;
    };
    std::vector<std::optional<std::uint32_t>> places;
    for (const std::string& name : names) {
        const std::vector<std::uint32_t>& among = alike[folded(name)];
        // Several layers may differ only in letter case, so the choice among the candidates is
        // left to `find_name`, which gets the name as it was written. A name without a layer gives
        // an empty place, which keeps the result parallel to `names`.
        const auto place = find_name(among, name, name_of);
        places.push_back(place == among.end() ? std::nullopt : std::optional(*place));
    }
    return places;
}

// Adds the chosen layers to a list of names if `listed` is true, and otherwise removes them.
// Returns whether the list has changed.
bool list(std::vector<std::string>& names, const std::vector<Layer>& layers,
          const std::vector<std::size_t>& chosen, bool listed) {
    const std::size_t before = names.size();
    if (listed) {
        const LayerSet present = layers_named(layers, names);
        for (const std::size_t layer : chosen) {
            if (!present.contains(static_cast<std::uint32_t>(layer)))
                names.push_back(layers[layer].name);
        }
    } else {
        // All names are resolved before the first one is erased. `row` then counts along with the
        // names, so each is judged by its own place. Names that belong to no layer stay in the
        // list.
        const auto places = find_each(layers, names);
        std::size_t row = 0;
        std::erase_if(names, [&](const std::string&) {
            const auto place = places[row++];
            return place && std::ranges::count(chosen, *place) > 0;
        });
    }
    // Comparing the sizes is enough, because a call either only adds names or only removes them.
    return names.size() != before;
}

// Calls `change` with a copy of each viewport's list and stores the copy only if it returns true.
// So `change` must report truthfully, and viewports that aren't concerned cause no edit.
void change_frozen(EditContext& edit,
                   const std::function<bool(std::vector<std::string>& names)>& change) {
    const std::vector<Layout>& layouts = edit.document().layouts;
    for (std::size_t i = 0; i < layouts.size(); ++i) {
        for (std::size_t j = 0; j < layouts[i].viewports.size(); ++j) {
            std::vector<std::string> names = layouts[i].viewports[j].frozen_layers;
            if (change(names)) edit.layouts_mut()[i].viewports[j].frozen_layers = std::move(names);
        }
    }
}

// --- renaming ------------------------------------------------------------------

void rename(EditContext& edit, std::size_t layer, const std::string& name) {
    // This must be a copy, as the old name is still needed while the drawing is being changed.
    const std::string before = edit.document().layers[layer].name;
    if (before == name) return;
    // Replaces the layer's old name in a list by the new one, which goes to the end. The old name
    // is looked up among the current layers, so this only works as long as the layer itself hasn't
    // been renamed.
    const auto follow = [&](std::vector<std::string>& names) {
        const bool concerned = list(names, edit.document().layers, {layer}, false);
        if (concerned) names.push_back(name);
        return concerned;
    };
    change_frozen(edit, follow);
    std::vector<LayerFilter> filters = layer_filters::read(edit.document().settings);
    bool in_filters = false;
    // `|=` calls `follow` for each filter, even after one has changed. With `||`, the later
    // filters would keep the old name.
    for (LayerFilter& filter : filters) in_filters |= follow(filter.layers);
    if (in_filters) edit.set_setting(layer_filters::key, layer_filters::to_json(filters));
    layer_isolation::rename_layer(edit, before, name);
    edit.layers_mut()[layer].name = name;
}

// Layers correspond by index, and surplus layers in the longer list are ignored. If "A" and "B"
// swap their names, a filter that lists "A" goes through "?0" to "B", and so still means the same
// layer.
void rename_like(EditContext& edit, const std::vector<Layer>& renamed) {
    const std::vector<Layer>& layers = edit.document().layers;
    std::vector<std::size_t> changed;
    for (std::size_t i = 0; i < std::min(layers.size(), renamed.size()); ++i) {
        if (layers[i].name != renamed[i].name) changed.push_back(i);
    }
    // A layer may get a name that another one still has. So all changed layers first get names such
    // as "?1", which no layer can have.
    for (const std::size_t layer : changed) rename(edit, layer, message("?{}", layer));
    for (const std::size_t layer : changed) rename(edit, layer, renamed[layer].name);
}

// Finds the layer of one list in another. Lists of equal length are taken to have the same order,
// so that a renamed layer is found by its index. Otherwise the exact name decides, and a layer
// that is gone gives nothing.
std::optional<std::uint32_t> find_again(const std::vector<Layer>& layers, std::uint32_t layer,
                                        const std::vector<Layer>& others) {
    if (layer >= layers.size()) return {};
    if (layers.size() == others.size()) return layer;
    const auto found = std::ranges::find(others, layers[layer].name, &Layer::name);
    if (found == others.end()) return {};
    return static_cast<std::uint32_t>(found - others.begin());
}

// --- order ---------------------------------------------------------------------

namespace {

/// A name, divided into parts for sorting. Each part is a text in lower case with the number that
/// follows it. "Layer10" gives ("layer", 10), which comes after ("layer", 2).
using NaturalKey = std::vector<std::pair<std::string, std::uint64_t>>;

NaturalKey natural_key(std::string_view name) {
    constexpr std::string_view digits = "0123456789";
    const std::string lower = lower_case(name);
    NaturalKey key;
    std::size_t at = 0;
    do {
        // `min` turns "not found" into the end of the name. For "a1b", the first pass gives ("a",
        // 1), and the second finds no digit and gives ("b", 0). A name that starts with a digit
        // has an empty first text.
        const std::size_t number = std::min(lower.find_first_of(digits, at), lower.size());
        const std::size_t end = std::min(lower.find_first_not_of(digits, number), lower.size());
        std::uint64_t value = 0;  // stays 0 if there is no number, or one that is too large
        std::from_chars(lower.data() + number, lower.data() + end, value);
        key.emplace_back(lower.substr(at, number - at), value);
        at = end;
    } while (at < lower.size());
    return key;
}

}  // namespace

void sort(std::vector<std::size_t>& listed, const std::vector<Layer>& layers, bool descending) {
    struct Row {
        /// Rows are sorted by this pair. Its first part is false only for layer "0", which so comes
        /// first. Its second part is the name of the layer.
        std::pair<bool, NaturalKey> key;
        std::size_t layer;
    };
    std::vector<Row> rows;
    rows.reserve(listed.size());
    for (const std::size_t layer : listed) {
        const std::string& name = layers[layer].name;
        rows.push_back({{name != "0", natural_key(name)}, layer});
    }
    // Names such as "Wall" and "WALL", or "a1" and "a01", have equal keys, and the stable sort
    // keeps them in their given order. Descending order swaps the operands instead of reversing
    // the result, so this holds there too, and layer "0" comes last.
    std::ranges::stable_sort(rows, [&](const Row& a, const Row& b) {
        return descending ? b.key < a.key : a.key < b.key;
    });
    std::ranges::transform(rows, listed.begin(), &Row::layer);
}

}  // namespace quv::layer_names
