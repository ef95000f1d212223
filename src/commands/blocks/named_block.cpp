/*
 * Helps the block commands to look up typed names, list blocks and copy objects into a new block.
 * Prompts that offer "?" test `asks_for_names` before `named_block`, so that "?" isn't looked up
 * as a name.
 */
#include "commands/blocks/named_block.h"

#include <algorithm>

#include "base/text.h"
#include "commands/picks.h"
#include "model/blocks/blocks.h"

namespace quv::commands {

const BlockMap::Entry* named_block(const Answer& a) {
    const BlockMap::Entry* found = blocks::find_typed(a.document().blocks, a.text());
    if (!found) a.refuse(message("There is no block called \"{}\".", trim(a.text())));
    return found;
}

bool asks_for_names(const Answer& a) {
    const std::string_view typed = trim(a.text());
    return typed.empty() || typed == "?";
}

bool say_names(const Answer& a) {
    const std::vector<std::string> names = blocks::listed_names(a.document().blocks);
    if (!names.empty()) a.say(message("Blocks: {}", join(names, ", ")));
    return !names.empty();
}

Block block_of(const Document& document, Picks chosen, P way) {
    // `std::unique` drops only neighbouring duplicates, so the indices are sorted first. The
    // choice 7, 3, 7 becomes 3, 7, and each object is copied once.
    std::ranges::sort(chosen);
    chosen.erase(std::unique(chosen.begin(), chosen.end()), chosen.end());
    std::vector<Entity> objects;
    for (const EntityIndex index : chosen) {
        if (const Entity* entity = document.entity(index)) objects.push_back(*entity);
    }
    if (way != P{}) move_all(objects, way);
    Block block = blocks::made_in(document);
    blocks::set_objects(block, std::move(objects));
    return block;
}

}  // namespace quv::commands
