#include <algorithm>

#include "app/interface/palettes.h"
#include "app/layers/layer_edits.h"
#include "ui/layers/layers.h"
#include "ui/palettes/palettes.h"
#include "ui/toolkit/colors.h"
#include "ui/toolkit/fields.h"
#include "ui/toolkit/layout.h"
#include "ui/toolkit/menus.h"
#include "ui/toolkit/widgets.h"

// The layer list of the palette, with a card for each layer.
namespace quv::ui {
namespace {

/// Shows the field with the name of a layer. If a typed name is refused, the field keeps it, and
/// the reason appears below the field. Space for the reason is always reserved, so nothing moves
/// when it appears.
void name_field(App& app, std::size_t index, const std::string& name) {
    constexpr float width = 270, two_lines = 34;
    Palettes::RefusedName& refused = app.palettes->refused_name;
    const std::uint64_t drawing = app.drawing().serial;
    if (refused.drawing != drawing || refused.layer != name) refused = {drawing, name, name};
    std::string typed = refused.typed;
    if (field("Layer name", typed,
              {.width = width, .hint = "Layer name", .enabled = name != "0"})) {
        const Outcome renamed = layers::rename(app, index, typed);
        if (renamed) {
            refused = {};
            app.palettes->named.push_back(app.space().doc.layers[index].name);
        } else {
            refused = {drawing, name, typed, renamed.reason()};
        }
    }
    const Row row({.height = two_lines});
    const Column column({.width = width});
    if (!refused.why.empty())
        long_text(refused.why,
                  {.size = TextSize::Label, .color = theme::refusal, .wrap_width = width},
                  two_lines);
}

void options(App& app, std::size_t index, const Layer& layer) {
    const Column column({.gap = 3});
    muted_text("Layer options");
    name_field(app, index, layer.name);
    {
        const Form form;
        layer_looks(app, index, {index});
    }
    const auto turn = [&](std::string_view label, const layers::Toggle& toggled) {
        bool on = toggled.is_set(layer);
        const bool enabled = layers::can_turn(app.space().doc, index, toggled);
        if (toggle(label, on, {.enabled = enabled}))
            layers::log_refusal(app, layers::turn(app, index, toggled));
    };
    turn("Include when exporting", layers::toggles[layers::Plot]);
    turn("Frozen", layers::toggles[layers::Freeze]);
}

constexpr float card_height = 34;

void layer_card(App& app, std::size_t index) {
    const Document& doc = app.space().doc;
    const Layer layer = doc.layers[index];  // a copy, since a click changes the drawing
    const bool is_current = index == doc.current_layer;
    const Scope scope(index);
    const Row card(
        {.height = card_height, .gap = 2, .margin = 8, .fill = is_current ? theme::selected : 0});
    swatch("", screen_color(layer.color), {.side = 9});
    if (button(
            layer.name,
            {.style = ButtonLook::Flat, .gives_way = true, .tooltip = "Make this layer current"}))
        layers::log_refusal(app, layers::make_current(app, index));
    spring();
    if (icon_button(layer.on ? "eye" : "hide", layer.on ? "Hide layer" : "Show layer"))
        layers::log_refusal(app, layers::turn(app, index, layers::toggles[layers::On]));
    if (icon_button(layer.locked ? "lockshut" : "lockopen",
                    layer.locked ? "Unlock layer" : "Lock layer", {.faint = !layer.locked}))
        layers::log_refusal(app, layers::turn(app, index, layers::toggles[layers::Lock]));
    const bool opens = button(
        "Layer options",
        {.style = ButtonLook::Flat, .width = 24, .shown = "...", .tooltip = "Layer options"});
    const Menu menu("options", opens, Menu::At::Widget, 285);
    std::optional<std::size_t>& opened = app.palettes->opened_card;
    if (menu) {
        opened = index;
        options(app, index, layer);
    } else if (opened == index) {
        opened.reset();
    }
}

}  // namespace

void layer_list(Frame& frame) {
    App& app = frame.app;
    const Palettes& palettes = *app.palettes;
    const std::size_t count = app.space().doc.layers.size();
    for (std::size_t i = 0; i < count; ++i) {
        const std::string& name = app.space().doc.layers[i].name;
        if (!palettes.finds(name) && std::ranges::count(palettes.named, name) == 0) continue;
        // A card with an open menu is laid out even if it is out of view, because the user may be
        // typing a name in the menu.
        if (palettes.opened_card == i || !skip_if_out_of_view(card_height)) layer_card(app, i);
    }
    if (button("+  New layer", {.fills = true, .height = 30}))
        layers::add(app, {.first_number = count, .current = true});
}

}  // namespace quv::ui
