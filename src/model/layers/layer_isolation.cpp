/*
 * Remembers in one setting, by layer name, which layers were on, and restores them from it. The
 * mere presence of the setting marks an isolation as active.
 */
#include "model/layers/layer_isolation.h"

#include "base/json.h"

namespace quv::layer_isolation {
namespace {

constexpr std::string_view key = "layiso";

}  // namespace

bool is_on(const Props& settings) { return settings.has(key); }

void note_shown_layers(EditContext& edit) {
    if (is_on(edit.document().settings)) return;
    Json shown = Json::object();
    for (const Layer& layer : edit.document().layers) shown[layer.name] = layer.on;
    edit.set_setting(key, std::move(shown));
}

bool end(EditContext& edit) {
    const Json* stored = edit.document().settings.find(key);
    if (!stored || !stored->is_object()) return false;
    for (Layer& layer : edit.layers_mut()) {
        // A layer without a stored state, such as one added during the isolation, stays as it is.
        layer.on = json_as_flag(json_member(stored, layer.name)).value_or(layer.on);
    }
    edit.erase_setting(key);
    return true;
}

// The two names must differ, because the old entry is erased after the new one is written.
void rename_layer(EditContext& edit, const std::string& before, const std::string& now) {
    const Json* stored = edit.document().settings.find(key);
    if (!json_member(stored, before)) return;
    Json shown = *stored;
    shown[now] = *json_member(stored, before);
    shown.erase(before);
    edit.set_setting(key, std::move(shown));
}

}  // namespace quv::layer_isolation
