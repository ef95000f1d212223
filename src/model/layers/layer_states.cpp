/*
 * Layer properties are turned into JSON records and back here. `capture` makes a record under each
 * layer's name, `to_json` and `read` carry lists of such states to and from their stored form, and
 * `restore` has `apply` copy the records into the layers. Records are matched by name, so a state
 * still fits after layers have moved to other indexes.
 */
#include "model/layers/layer_states.h"

#include "base/json.h"
#include "base/numbers.h"

namespace quv::layer_states {
namespace {

struct Flag {
    const char* key;
    bool Layer::*flag;
};
// `capture` and `apply` both walk this table, so a flag added here is saved and restored alike.
constexpr Flag flags[]{{"on", &Layer::on},
                       {"frozen", &Layer::frozen},
                       {"lock", &Layer::locked},
                       {"plot", &Layer::plot}};

// Properties that the record lacks keep their present value.
void apply(const Json& stored, Layer& layer) {
    for (const Flag& row : flags) {
        if (const auto flag = json_as_flag(json_member(&stored, row.key))) layer.*row.flag = *flag;
    }
    if (const Json* color = json_member(&stored, "color")) layer.color = Color::from_json(color);
    if (const auto linetype = json_as_text(json_member(&stored, "lt"))) layer.linetype = *linetype;
    // A fraction such as 0.25 is no JSON integer, so it leaves the lineweight as it was.
    if (const Json* weight = json_member(&stored, "lw"); weight && weight->is_number_integer()) {
        layer.lineweight = saturate<std::int16_t>(*json_as_number(weight));
    }
}

}  // namespace

std::vector<LayerState> read(const Props& settings) {
    std::vector<LayerState> states;
    const Json* stored = settings.find(key);
    if (!stored || !stored->is_array()) return states;
    for (const Json& state : *stored) {
        const auto name = json_as_text(json_member(&state, "name"));
        const Json* layers = json_member(&state, "layers");
        // Skips a malformed state but still reads the ones after it.
        if (!name || !layers || !layers->is_object()) continue;
        states.push_back({std::string(*name), Props(layers->get<JsonMap>())});
    }
    return states;
}

Json to_json(const std::vector<LayerState>& states) {
    Json all = Json::array();
    for (const LayerState& state : states) {
        Json& stored = all.emplace_back(Json::object());
        stored["name"] = state.name;
        stored["layers"] = Json(state.layers.entries());
    }
    return all;
}

Props capture(const std::vector<Layer>& layers) {
    JsonMap all;
    for (const Layer& layer : layers) {
        // Of two layers with the same name, the later one replaces the record.
        Json& stored = all[layer.name] = Json::object();
        for (const Flag& row : flags) stored[row.key] = layer.*row.flag;
        stored["color"] = layer.color.to_json();
        stored["lt"] = layer.linetype;
        stored["lw"] = layer.lineweight;
    }
    return Props(std::move(all));
}

void restore(EditContext& edit, const LayerState& state) {
    const std::uint32_t current = edit.document().current_layer;
    std::vector<Layer>& layers = edit.layers_mut();
    for (std::size_t i = 0; i < layers.size(); ++i) {
        const Json* stored = state.layers.find(layers[i].name);
        if (!stored) continue;
        apply(*stored, layers[i]);
        // Has to follow `apply`, which may just have frozen this layer.
        if (i == current) layers[i].frozen = false;
    }
}

}  // namespace quv::layer_states
