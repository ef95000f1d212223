/*
 * Finds out what has changed in a drawing since the state stored last, and keeps the styles for
 * showing it. `remember` stores a state without comparing, while the comparing functions swap in
 * the current state and report how it differs from the old one. `toggles_changed` has to run
 * before `changed_layers`, which reads the toggles stored there. `styles` keeps its own copies of
 * the settings and the paper space flag, so the comparisons don't affect when it recalculates.
 */
#include "display/scene/tables.h"

#include <algorithm>
#include <array>

#include "base/json.h"
#include "base/text.h"
#include "model/settings.h"
#include "model/stored_names.h"

namespace quv {
namespace {

/// Whether a setting changes the size or the shape of objects. Most settings don't.
bool shapes_objects(std::string_view key) {
    // These two settings are also in `SceneLook`, which the scene compares separately.
    if (key == "annoScale" || key == "annoAll") return false;
    // If the setting has a row, the row alone decides. The names and prefixes below count only for
    // keys without one.
    if (const setting::Row* row = setting::find(key)) return row->shapes_objects;
    constexpr std::array<std::string_view, 4> names = {"angPrec", stored::text_style, "textStyles",
                                                       "units"};
    constexpr std::array starts = {"dim", "tol", "alt"};
    return std::find(names.begin(), names.end(), key) != names.end() ||
           std::any_of(starts.begin(), starts.end(),
                       [&](std::string_view start) { return key.starts_with(start); });
}

}  // namespace

bool differ_in_shapes(const Props& before, const Props& now) {
    if (before.same(now)) return false;
    const auto one_way = [](const JsonMap& from, const JsonMap& to) {
        return std::any_of(from.begin(), from.end(), [&](const auto& entry) {
            if (!shapes_objects(entry.first)) return false;
            const auto other = to.find(entry.first);
            return other == to.end() || other->second != entry.second;
        });
    };
    // One direction misses keys that exist only in `to`. The first call finds removed keys, the
    // second finds added ones.
    return one_way(before.entries(), now.entries()) || one_way(now.entries(), before.entries());
}

const StyleContext& SceneTables::styles(const Document& document, const SceneLook& look,
                                        TessCache& cache, DisplayToggles toggles) {
    if (!styles_ || !styles_settings_.same(document.settings) ||
        styles_paper_space_ != document.paper_space) {
        styles_ = StyleContext::from_document(document, &cache, toggles);
        // `same` compares only the addresses of the settings. This copy keeps the old settings in
        // memory, so that changed settings can't get the same address.
        styles_settings_ = document.settings;
        styles_paper_space_ = document.paper_space;
    }
    // Set at every call, because a change in these doesn't cause a recalculation above. The styles
    // point to the document's blocks and to the cache, so both must outlive their use. The next
    // call overwrites the same object.
    styles_->layers = document.layers;
    styles_->blocks = &document.blocks;
    styles_->hidden_layers = look.hidden_layers;
    styles_->anno_scale = look.anno_scale;
    styles_->all_anno_scales = look.all_anno_scales;
    styles_->cache = &cache;
    styles_->toggles = toggles;
    return *styles_;
}

void SceneTables::remember(const Document& document, const StyleContext& styles) {
    settings_ = document.settings;
    paper_space_ = document.paper_space;
    blocks_ = tess::shared_block_table(styles);
    layers_ = looks_of(document);
    toggles_ = styles.toggles;
}

std::vector<SceneTables::LayerLooks> SceneTables::looks_of(const Document& document) {
    std::vector<LayerLooks> looks;
    looks.reserve(document.layers.size());
    for (const Layer& layer : document.layers) {
        looks.push_back({layer.linetype, layer.kept.number("transparency").value_or(0), layer.color,
                         layer.lineweight, layer.shown()});
    }
    return looks;
}

bool SceneTables::toggles_changed(DisplayToggles toggles) {
    return std::exchange(toggles_, toggles).transparency != toggles.transparency;
}

LayerSet SceneTables::changed_layers(const Document& document) {
    LayerSet changed;
    std::vector<LayerLooks> before = std::exchange(layers_, looks_of(document));
    // Compares by index, not by name. If a layer is inserted before A and B, index 0 compares A
    // with the new layer, index 1 compares B with A, and index 2 is reported because it had no
    // layer before.
    for (std::size_t i = 0; i < std::max(before.size(), layers_.size()); ++i) {
        const bool in_both = i < before.size() && i < layers_.size();
        // Without transparency, a change from 0 to 50 can't be seen, so it isn't reported.
        // `layers_` still has the new value.
        if (in_both && !toggles_.transparency) before[i].transparency = layers_[i].transparency;
        if (!in_both || before[i] != layers_[i]) changed.add(static_cast<std::uint32_t>(i));
    }
    return changed;
}

bool SceneTables::styles_changed(const Document& document) {
    // Stored in a separate step, because the `||` below may skip the comparison of the settings.
    const Props before = std::exchange(settings_, document.settings);
    return std::exchange(paper_space_, document.paper_space) != document.paper_space ||
           differ_in_shapes(before, settings_);
}

std::set<std::string, std::less<>> SceneTables::changed_blocks(const StyleContext& styles) {
    std::set<std::string, std::less<>> names;
    const auto before = std::exchange(blocks_, tess::shared_block_table(styles));
    if (before == blocks_) return names;
    // Goes through both tables, so that removed blocks are found as well as added ones.
    for (const tess::BlockTable* table : {before.get(), blocks_.get()}) {
        for (const BlockMap::Entry& entry : table->blocks()) {
            if (before->find(entry.name) != blocks_->find(entry.name)) names.insert(entry.name);
        }
    }
    return names;
}

}  // namespace quv
