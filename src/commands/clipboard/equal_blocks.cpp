#include "commands/clipboard/equal_blocks.h"

#include <algorithm>

#include "formats/native/entity.h"

namespace quv::commands {
namespace {

/// Writes what of an object counts: everything, or only shape, layer and colour. Equal texts
/// mean equal numbers, to the last digit.
class Likeness {
  public:
    enum Counts : std::uint8_t { Looks, Everything };
    explicit Likeness(std::span<const Layer> layers, Counts counts = Looks)
        : layers_({layers.begin(), layers.end()}), counts_(counts) {}
    std::string of(const Entity& entity) {
        Entity bare = counts_ == Everything ? entity : looks_of(entity);
        bare.id = 0;
        std::string text;
        io_json::EntityWriter(layers_).write(bare, text);
        return text;
    }

  private:
    static Entity looks_of(const Entity& entity) {
        Entity bare;
        bare.geom = entity.geom;
        bare.layer = entity.layer;
        bare.color = entity.color;
        if (entity.kind() == GeomKind::Other) bare.props = entity.props;  // all that it has
        return bare;
    }

    io_json::LayerTexts layers_;
    Counts counts_;
};

bool look_alike(const Block& a, Likeness& of_a, const Block& b, Likeness& of_b) {
    return distance(a.base, b.base) < 1e-9 &&
           std::ranges::equal(a.entities, b.entities, [&](const Entity& one, const Entity& other) {
               return of_a.of(one) == of_b.of(other);
           });
}

}  // namespace

std::set<std::string, std::less<>> equal_blocks(const Document& here, const NamedBlocks& coming,
                                                std::span<const Layer> their_layers) {
    Likeness of_ours(here.layers), of_theirs(their_layers);
    std::set<std::string, std::less<>> equal;
    for (const auto& [name, theirs] : coming) {
        const Block* ours = here.blocks.find(name);
        if (ours && here.unit_factor(*ours) == here.unit_factor(theirs) &&
            look_alike(*ours, of_ours, theirs, of_theirs))
            equal.insert(name);
    }
    const auto shows_another = [&](const Entity& entity) {
        const Insert* inside = entity.as<Insert>();
        return inside && !equal.contains(inside->name.view()) &&
               (here.blocks.find(inside->name) || coming.contains(inside->name.view()));
    };
    while (std::erase_if(equal, [&](const std::string& name) {
        return std::ranges::any_of(coming.find(name)->second.entities, shows_another);
    })) {
    }
    return equal;
}

bool is_unchanged(const Document& here, const Origin& origin, std::string_view name) {
    const Shared<Block>*ours = here.blocks.shared(name), *theirs = origin.blocks.shared(name);
    if (!ours || !theirs) return false;
    if (ours->same(*theirs)) return true;
    Likeness of_ours(here.layers, Likeness::Everything);
    Likeness of_theirs(origin.layers, Likeness::Everything);
    return look_alike(**ours, of_ours, **theirs, of_theirs);
}

}  // namespace quv::commands
