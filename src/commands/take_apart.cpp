#include "commands/take_apart.h"

#include <algorithm>

#include "commands/piece_order.h"
#include "display/tess/tess.h"

namespace quv::commands {

TakenApart take_apart(EditContext& edit, Picks picks) {
    std::ranges::sort(picks);  // as they cover one another
    const Document& document = edit.document();
    Picks replaced;
    std::vector<Entity> pieces;
    std::vector<Whole> wholes;
    std::vector<std::size_t> grouped;  // pieces of blocks whose groups are new ones
    std::uint32_t groups = 0;
    for (const EntityIndex index : picks) {
        const Entity* entity = document.entity(index);
        if (!entity) continue;
        auto parts = tess::explode_entity(*entity, document);
        if (!parts || parts->empty()) continue;  // a solid hatch has no lines to leave
        replaced.push_back(index);
        const std::uint32_t before = groups;
        for (Entity& part : *parts) {
            if (entity->as<Insert>() && part.group != 0) {
                part.group += before;
                groups = std::max(groups, part.group);
                grouped.push_back(pieces.size());
            }
            pieces.push_back(std::move(part));
        }
        wholes.push_back({index, entity->dorder, pieces.size()});
    }
    if (groups > 0) {
        const std::vector<std::uint32_t> free = document.free_group_ids(groups);
        for (const std::size_t i : grouped) pieces[i].group = free[pieces[i].group - 1];
    }
    const TakenApart taken{replaced.size(), pieces.size()};
    edit.erase_entities(std::move(replaced));
    keep_order(edit, pieces, wholes);
    edit.add_entities(std::move(pieces));
    return taken;
}

}  // namespace quv::commands
