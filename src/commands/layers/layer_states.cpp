#include <algorithm>
#include <set>

#include "base/letters.h"
#include "base/text.h"
#include "commands/conversations.h"
#include "commands/picks.h"
#include "display/scene/scene.h"
#include "model/layers/layer_isolation.h"

// Commands that turn layers on or off, lock them or freeze them. In most of these commands, the
// user picks an object on the layer and needn't know the layer's name.
namespace quv::commands {
namespace {

/// Returns the layers of the objects, in the order of the objects. Each layer is listed once.
std::vector<std::uint32_t> layers_of(const Document& document, const Picks& objects) {
    std::vector<std::uint32_t> layers;
    std::vector<bool> known(document.layers.size());
    for (const EntityIndex index : objects) {
        const Entity* entity = document.entity(index);
        if (!entity) continue;
        const std::uint32_t layer = document.layer_index(*entity);
        if (!known[layer]) layers.push_back(layer);
        known[layer] = true;
    }
    return layers;
}

std::string names_of(const Document& document, const std::vector<std::uint32_t>& layers) {
    std::vector<std::string> names;
    for (const std::uint32_t layer : layers) names.push_back(document.layers[layer].name);
    return quv::join(names, ", ");
}

/// Calls `visit` for every object that a block reference shows, including objects in nested blocks.
/// Visits the objects of each block only once, even if several references show the block.
template <class Visit>
void visit_shown(const StyleContext& styles, const Insert& reference, const Visit& visit) {
    std::vector<std::string_view> blocks{reference.name.view()};
    std::set<std::string_view> known{blocks.front()};
    for (std::size_t i = 0; i < blocks.size(); ++i) {
        const Block* block = styles.blocks->find(blocks[i]);
        if (!block) continue;
        for (const Entity& entity : block->entities) {
            if (!styles.shows_in_block(entity)) continue;
            visit(entity);
            const Insert* inner = entity.as<Insert>();
            if (inner && known.insert(inner->name.view()).second)
                blocks.push_back(inner->name.view());
        }
    }
}

void show_only(std::vector<Layer>& layers, const std::vector<std::uint32_t>& shown) {
    for (Layer& layer : layers) layer.on = false;
    for (const std::uint32_t layer : shown) layers[layer].on = true;
}

/// Returns the layers that stay on when the user isolates the layers of these objects. If all
/// objects in the block of a reference lie on other layers, the reference would become empty. In
/// this case, the layers of all objects in this block stay on, too.
std::vector<std::uint32_t> layers_to_isolate(const Document& document, const StyleContext& styles,
                                             const Picks& objects) {
    std::vector<std::uint32_t> kept = layers_of(document, objects);
    std::vector<Layer> layers = document.layers;
    show_only(layers, kept);
    StyleContext isolated = styles;
    isolated.layers = layers;
    std::set<std::string_view> known;
    for (const EntityIndex index : objects) {
        const Entity* entity = document.entity(index);
        const Insert* reference = entity ? entity->as<Insert>() : nullptr;
        if (!reference || !known.insert(reference->name.view()).second) continue;
        bool shows = false;
        visit_shown(isolated, *reference,
                    [&](const Entity& object) { shows |= !object.as<Insert>(); });
        if (shows) continue;
        visit_shown(styles, *reference, [&](const Entity& object) {
            const bool is_known = object.layer == 0 || object.layer >= layers.size() ||
                                  std::ranges::count(kept, object.layer) > 0;
            if (!is_known) kept.push_back(object.layer);
        });
    }
    return kept;
}

/// A command that changes the layers of the objects that the user picks, until Enter is pressed.
/// For each of these layers, the command sets the member `flag` to `value`.
struct PickedLayer {
    std::string_view command, question, done;
    bool Layer::*flag;
    bool value;
};
constexpr PickedLayer picked_layers[] = {
    {"LAYOFF", "Select an object on the layer to turn off (Enter when done):", "turned off",
     &Layer::on, false},
    {"LAYLCK", "Select an object on the layer to lock (Enter when done):", "locked", &Layer::locked,
     true},
    {"LAYULK", "Select an object on the layer to unlock (Enter when done):", "unlocked",
     &Layer::locked, false},
    {"LAYFRZ", "Select an object on the layer to freeze (Enter when done):", "frozen",
     &Layer::frozen, true},
};

}  // namespace

Conversation isolate_layers(CommandStart) {
    Prompt next = ask::objects("Select objects on the layer(s) to isolate:");
    Answer a = co_await next;
    const std::vector<std::uint32_t> kept =
        layers_to_isolate(a.document(), a.here().scene.styles(a.document()), a.objects());
    if (kept.empty()) co_return;
    layer_isolation::note_shown_layers(a.edit());
    show_only(a.edit().layers_mut(), kept);
    if (std::ranges::count(kept, a.document().current_layer) == 0) {
        a.edit().set_current_layer(kept.front());
    }
    a.say(message("Isolated layer{} {}. LAYUNISO brings the others back.", plural(kept.size()),
                  names_of(a.document(), kept)));
}

Conversation change_picked_layer(CommandStart start) {
    const PickedLayer& row = *std::ranges::find(picked_layers, start.name, &PickedLayer::command);
    Prompt next = ask::object(std::string(row.question)).enter_ends();
    for (;;) {
        Answer a = co_await next;
        const std::uint32_t layer = layers_of(a.document(), {a.object().index}).front();
        if (row.flag == &Layer::frozen && layer == a.document().current_layer) {
            a.refuse("The current layer cannot be frozen. Make another layer current first.");
            continue;
        }
        a.edit().layers_mut()[layer].*row.flag = row.value;
        a.say(message("Layer {} {}.", a.document().layers[layer].name, row.done));
    }
}

Conversation make_layer_current(CommandStart) {
    Prompt next = ask::object("Select an object whose layer will become current:").enter_ends();
    Answer a = co_await next;
    const std::uint32_t layer = layers_of(a.document(), {a.object().index}).front();
    a.edit().layers_mut()[layer].on = true;
    a.edit().set_current_layer(layer);
    a.say(message("{} is now the current layer.", a.document().layers[layer].name));
}

Conversation turn_layers_on(CommandStart) {
    Answer a = co_await at_once();
    for (Layer& layer : a.edit().layers_mut()) layer.on = true;
    a.say("All layers are on.");
}

Conversation thaw_layers(CommandStart) {
    Answer a = co_await at_once();
    for (Layer& layer : a.edit().layers_mut()) layer.frozen = false;
    std::string told = "All layers are thawed.";
    std::size_t frozen = 0;
    for (std::uint32_t i = 0; i < a.document().layers.size(); ++i)
        frozen += a.document().hidden_layers.contains(i);
    if (frozen > 0) {
        told +=
            message(" {} {} still frozen in this viewport.", frozen, frozen == 1 ? "is" : "are");
    }
    a.say(std::move(told));
}

Conversation end_isolation(CommandStart) {
    Answer a = co_await at_once();
    if (!layer_isolation::end(a.edit()))
        co_return a.say(Failure{"No layers are isolated (LAYISO)."});
    a.say("Layers restored to how they were before LAYISO.");
}

Conversation move_to_layer(CommandStart) {
    Prompt ask_objects = ask::editable_objects("Select objects to change:");
    Picks objects = (co_await ask_objects).objects();
    Prompt next = ask::object("Select an object on the destination layer", {"Name"}).enter_ends();
    Answer a = co_await next;
    std::optional<std::uint32_t> target;
    if (!a.chose("Name")) target = layers_of(a.document(), {a.object().index}).front();
    Prompt ask_name = ask::text("Enter layer name:").enter_ends();
    while (!target) {
        Answer named = co_await ask_name;
        const std::string_view name = trim(named.text());
        const auto& layers = named.document().layers;
        const auto found = find_name(layers, name, &Layer::name);
        if (found == layers.end()) {
            named.refuse(message("There is no layer \"{}\".", name));
        } else {
            target = static_cast<std::uint32_t>(found - layers.begin());
        }
    }
    objects = still_editable(a, objects);
    a.edit().change_entities(objects, [&](Entity& entity) { entity.layer = *target; });
    a.say(message("{} object{} moved to layer {}.", objects.size(), plural(objects.size()),
                  a.document().layers[*target].name));
}

}  // namespace quv::commands
