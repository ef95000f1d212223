/*
 * Compares a drawing with a standard in one direction: what only the standard has is not reported.
 * Layers are matched by name and then by some of their properties, styles by their whole record.
 * Layers and styles that are there only because of attached drawings are left out. The messages
 * for layers come first, then those for dimension styles and text styles.
 */
#include "model/upkeep/standards.h"

#include <algorithm>
#include <set>

#include "base/json.h"
#include "base/letters.h"
#include "base/text.h"
#include "model/blocks/blocks.h"
#include "model/every_entity.h"
#include "model/styles/style_records.h"

namespace quv::manage {
namespace {

bool agree(const Layer& a, const Layer& b) {
    // Some programs write "CONTINUOUS" for the linetype "Continuous".
    return a.color == b.color && equal_ignoring_case(a.linetype, b.linetype) &&
           a.lineweight == b.lineweight && a.plot == b.plot;
}

using Names = std::set<std::string, std::less<>>;

// Each part of the search fills its own set, and merge() then moves in the names that `all`
// doesn't have yet.
Names named_styles(const std::vector<EntitySpan>& spans, const StyleKind& kind) {
    const auto note = [&](const Entity& entity, const EntitySpan&, Names& names) {
        if (kind.concerns(entity)) names.emplace(kind.name_in(entity));
    };
    Names all;
    for (Names& names : look_through<Names>(spans, note)) all.merge(names);
    return all;
}

}  // namespace

std::vector<std::string> deviations(const Document& drawing, const Document& standard) {
    std::vector<std::string> found;
    for (const Layer& layer : drawing.layers) {
        if (blocks::is_still_attached(drawing.blocks, layer)) continue;
        const auto wanted = find_name(standard.layers, layer.name, &Layer::name);
        if (wanted == standard.layers.end()) {
            found.push_back(message("Layer {} is absent from the standard.", layer.name));
        } else if (!agree(layer, *wanted)) {
            found.push_back(message(
                "Layer {} differs in color, linetype, lineweight or plot setting.", layer.name));
        }
    }
    for (const StyleKind* kind : {&dim_style_kind, &text_style_kind}) {
        const std::string_view key = kind->records;
        const Json* records = drawing.settings.find(key);
        if (!records || !records->is_object()) continue;
        // `named` includes the objects of attached drawings, `ours` does not. A style that no
        // object names is in neither, and is still compared.
        const Names named = named_styles(entity_spans(drawing), *kind);
        Names ours = named_styles(own_entity_spans(drawing), *kind);
        // The current style counts as the drawing's own, even if only attached drawings have
        // objects with it.
        ours.insert(styles::current_name(drawing.settings, *kind));
        for (const auto& [name, style] : records->items()) {
            // Skips styles that only attached drawings use.
            if (named.contains(name) && !ours.contains(name)) continue;
            const Json* wanted = json_member(standard.settings.find(key), name);
            if (wanted && json_value_eq(*wanted, style)) continue;
            found.push_back(
                message("{} entry {} differs or is missing in the standard.", key, name));
        }
    }
    return found;
}

}  // namespace quv::manage
