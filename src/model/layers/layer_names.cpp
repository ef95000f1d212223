#include "model/layers/layer_names.h"

#include <algorithm>
#include <charconv>
#include <cstdint>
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

Result<std::string> check(const std::vector<Layer>& layers, std::size_t layer,
                          std::string_view typed) {
    const std::string_view name = trim(typed);
    if (name.empty()) return Failure{"A layer needs a name."};
    if (name.find_first_of(forbidden) != std::string_view::npos)
        return Failure{R"(Names cannot use < > / \ " : ; ? * | , = or `.)"};
    for (std::size_t i = 0; i < layers.size(); ++i) {
        if (i != layer && equal_ignoring_case(layers[i].name, name))
            return Failure{already_there(name)};
    }
    return std::string(name);
}

// --- renaming ------------------------------------------------------------------

namespace {

/// In lists of names, where letter case doesn't count.
struct Renaming {
    std::string before, now;
    bool fits_another;  // the old name stays for another layer

    bool concerns(const std::vector<std::string>& names) const {
        return std::ranges::any_of(names, [&](const std::string& name) { return is_old(name); });
    }
    void apply(std::vector<std::string>& names) const {
        if (!concerns(names)) return;
        if (!fits_another) std::erase_if(names, [&](const auto& name) { return is_old(name); });
        names.push_back(now);
    }

  private:
    bool is_old(const std::string& name) const { return equal_ignoring_case(name, before); }
};

void rename_in_viewports(EditContext& edit, const Renaming& renaming) {
    const auto concerns = [&](const Layout& layout) {
        return std::ranges::any_of(layout.viewports, [&](const Viewport& viewport) {
            return renaming.concerns(viewport.frozen_layers);
        });
    };
    if (std::ranges::none_of(edit.document().layouts, concerns)) return;
    for (Layout& layout : edit.layouts_mut()) {
        for (Viewport& viewport : layout.viewports) renaming.apply(viewport.frozen_layers);
    }
}

void rename_in_filters(EditContext& edit, const Renaming& renaming) {
    std::vector<LayerFilter> filters = layer_filters::read(edit.document().settings);
    bool changed = false;
    for (LayerFilter& filter : filters) {
        changed |= renaming.concerns(filter.layers);
        renaming.apply(filter.layers);
    }
    if (changed) edit.set_setting(layer_filters::key, layer_filters::to_json(filters));
}

}  // namespace

void rename(EditContext& edit, std::size_t layer, const std::string& name) {
    std::vector<Layer>& layers = edit.layers_mut();
    Renaming renaming{std::exchange(layers[layer].name, name), name, false};
    if (renaming.before == name) return;
    for (std::size_t i = 0; i < layers.size(); ++i) {
        renaming.fits_another |= i != layer && equal_ignoring_case(layers[i].name, renaming.before);
    }
    rename_in_viewports(edit, renaming);
    rename_in_filters(edit, renaming);
    layer_isolation::rename_layer(edit, renaming.before, renaming.now);
}

void rename_like(EditContext& edit, const std::vector<Layer>& renamed) {
    const std::vector<Layer>& layers = edit.document().layers;
    std::vector<std::size_t> changed;
    for (std::size_t i = 0; i < std::min(layers.size(), renamed.size()); ++i) {
        if (layers[i].name != renamed[i].name) changed.push_back(i);
    }
    // All old names have to be gone before the first new one comes. No layer is called "?1".
    for (const std::size_t layer : changed) rename(edit, layer, message("?{}", layer));
    for (const std::size_t layer : changed) rename(edit, layer, renamed[layer].name);
}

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

/// Texts in lower case, each with the number behind it.
using NaturalKey = std::vector<std::pair<std::string, std::uint64_t>>;

NaturalKey natural_key(std::string_view name) {
    constexpr std::string_view digits = "0123456789";
    const std::string lower = lower_case(name);
    NaturalKey key;
    std::size_t at = 0;
    do {
        const std::size_t number = std::min(lower.find_first_of(digits, at), lower.size());
        const std::size_t end = std::min(lower.find_first_not_of(digits, number), lower.size());
        std::uint64_t value = 0;  // also for a number that is too large
        std::from_chars(lower.data() + number, lower.data() + end, value);
        key.emplace_back(lower.substr(at, number - at), value);
        at = end;
    } while (at < lower.size());
    return key;
}

}  // namespace

void sort(std::vector<std::size_t>& listed, const std::vector<Layer>& layers, bool descending) {
    struct Row {
        std::pair<bool, NaturalKey> key;  // true for all but "0"
        std::size_t layer;
    };
    std::vector<Row> rows;
    rows.reserve(listed.size());
    for (const std::size_t layer : listed) {
        const std::string& name = layers[layer].name;
        rows.push_back({{name != "0", natural_key(name)}, layer});
    }
    std::ranges::stable_sort(rows, [&](const Row& a, const Row& b) {
        return descending ? b.key < a.key : a.key < b.key;
    });
    std::ranges::transform(rows, listed.begin(), &Row::layer);
}

}  // namespace quv::layer_names
