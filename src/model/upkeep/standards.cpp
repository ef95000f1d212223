#include "model/upkeep/standards.h"

#include <algorithm>

#include "base/json.h"
#include "base/text.h"

namespace quv::manage {
namespace {

bool agree(const Layer& a, const Layer& b) {
    // Some programs write "CONTINUOUS", which is the same linetype.
    return a.color == b.color && equal_ignoring_case(a.linetype, b.linetype) &&
           a.lineweight == b.lineweight && a.plot == b.plot;
}

}  // namespace

std::vector<std::string> deviations(const Document& drawing, const Document& standard) {
    std::vector<std::string> found;
    for (const Layer& layer : drawing.layers) {
        const auto wanted = std::ranges::find_if(standard.layers, [&](const Layer& other) {
            return equal_ignoring_case(other.name, layer.name);
        });
        if (wanted == standard.layers.end()) {
            found.push_back(message("Layer {} is absent from the standard.", layer.name));
        } else if (!agree(layer, *wanted)) {
            found.push_back(message(
                "Layer {} differs in color, linetype, lineweight or plot setting.", layer.name));
        }
    }
    for (const std::string_view key : {"dimStyles", "textStyles"}) {
        const Json* styles = drawing.settings.find(key);
        if (!styles || !styles->is_object()) continue;
        for (const auto& [name, style] : styles->items()) {
            const Json* wanted = json_member(standard.settings.find(key), name);
            if (wanted && json_value_eq(*wanted, style)) continue;
            found.push_back(
                message("{} entry {} differs or is missing in the standard.", key, name));
        }
    }
    return found;
}

}  // namespace quv::manage
