/*
 * Shows colour, linetype and lineweight of one layer and writes a picked value to a whole list of
 * layers. The layer at `index` supplies what is displayed, while `meant` alone decides what is
 * changed. Each pick goes through `layers::change` with a small function that sets one member, so
 * the other looks of the layers stay as they are.
 */
#include <algorithm>
#include <array>

#include "app/layers/layer_edits.h"
#include "base/text.h"
#include "ui/layers/layers.h"
#include "ui/toolkit/colors.h"
#include "ui/toolkit/menus.h"

namespace quv::ui {
namespace {

using Meant = std::vector<std::size_t>;

void linetype_choice(App& app, const Meant& meant, const Layer& layer) {
    std::array<std::string_view, LINETYPES.size()> names;
    std::ranges::transform(LINETYPES, names.begin(), &Linetype::name);
    // `picked` is a position in `names`, which has the order of `LINETYPES`.
    if (const auto picked = choice("Linetype", layer.linetype, names))
        layers::change(app, meant, [&](Layer& changed) { changed.linetype = names[*picked]; });
}

void lineweight_choice(App& app, const Meant& meant, const Layer& layer) {
    constexpr std::int16_t thick = 31;
    // The sample line has two widths: a weight of 30 gives 1.0, and 31 gives 2.5.
    const DropDown list("Lineweight", lineweight::display(layer.lineweight),
                        {.line = layer.lineweight >= thick ? 2.5f : 1.0f});
    if (!list) return;
    const auto offer = [&](std::int16_t weight) {
        if (menu_row(lineweight::display(weight), {.checked = weight == layer.lineweight}))
            layers::change(app, meant, [&](Layer& changed) { changed.lineweight = weight; });
    };
    offer(lineweight::standard);
    std::ranges::for_each(lineweight::choices, offer);
}

}  // namespace

void layer_looks(App& app, std::size_t index, const Meant& meant) {
    // This copy stays valid when the user changes the layer in one of the menus below.
    const Layer layer = app.space().doc.layers[index];
    std::optional<Color> color = layer.color;
    const std::string title = meant.size() > 1 ? message("Color for {} layers", meant.size())
                                               : message("Color for {}", layer.name);
    // The choice can leave `color` empty, but a layer needs a colour, so an empty result changes
    // nothing.
    if (color_choice("Color", color, {.no_color = "None", .title = title}) && color)
        layers::change(app, meant, [&](Layer& changed) { changed.color = *color; });
    linetype_choice(app, meant, layer);
    lineweight_choice(app, meant, layer);
}

}  // namespace quv::ui
