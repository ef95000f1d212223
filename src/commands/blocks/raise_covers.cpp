#include "commands/blocks/raise_covers.h"

#include <algorithm>
#include <map>
#include <set>

#include "base/numbers.h"
#include "display/tess/block.h"
#include "model/blocks/shown_blocks.h"
#include "model/geometry/spatial_order.h"
#include "model/working_drawing.h"

namespace quv::commands {
namespace {

using Names = std::set<std::string, std::less<>>;

bool shows_any(const Entity& entity, const Names& names) {
    const Insert* insert = entity.as<Insert>();
    return insert && names.contains(insert->name.view());
}

Names new_covers(const BlockMap& before, const BlockMap& now) {
    const auto hides = [](std::string_view name, const BlockMap& blocks) {
        Entity reference;
        reference.geom = Insert{.name = name};
        return is_or_has_wipeout(reference, blocks);
    };
    Names names;
    for (const BlockMap::Entry& entry : now) {
        const Shared<Block>* old = before.shared(entry.name);
        if (!old || old->same(entry.block)) continue;
        if (hides(entry.name, now) && !hides(entry.name, before)) names.emplace(entry.name);
    }
    if (names.empty()) return names;
    // Also adds the blocks of all arrays that repeat one of the blocks in `names`. An array keeps
    // its items in a block of its own, with a name such as "*A1". An array may repeat another
    // array, so the search goes on until it finds no more arrays.
    for (std::size_t known = 0; known != names.size();) {
        known = names.size();
        for (const BlockMap::Entry& entry : now) {
            const auto shows = [&](const Entity& entity) { return shows_any(entity, names); };
            if (entry.name.starts_with("*A") && !hides(entry.name, before) &&
                std::ranges::any_of(entry.block->entities, shows)) {
                names.emplace(entry.name);
            }
        }
    }
    return names;
}

using DrawOrders = std::map<EntityIndex, std::int32_t>;

/// Returns the new draw orders of objects, by their indices. References to the blocks `names` are
/// raised above everything else and keep their order among each other. Texts and dimensions that
/// lie on these references are raised above all of them.
DrawOrders raised(const Document& space, const Names& names) {
    std::vector<EntityIndex> references =
        space.indices_matching([&](const Entity& entity) { return shows_any(entity, names); });
    DrawOrders orders;
    if (references.empty()) return orders;
    const auto order_of = [&](EntityIndex index) { return space.entity(index)->dorder; };
    std::ranges::stable_sort(references, {}, order_of);
    auto highest = static_cast<double>(space.draw_orders().second);
    for (const EntityIndex index : references) orders[index] = saturate<std::int32_t>(++highest);

    const BlockMap shown = blocks_shown_by(space, references);
    TessCache cache;
    StyleContext styles = StyleContext::from_document(space, &cache);
    styles.blocks = &shown;
    std::vector<BBox> boxes;
    for (const EntityIndex index : references) {
        boxes.push_back(tess::bounds(*space.entity(index), styles));
    }
    const BoxIndex places = index_over(boxes);
    const auto texts = space.indices_matching(
        [](const Entity& entity) { return tess::carries_text(entity.kind()); });
    for (const EntityIndex index : texts) {
        const BBox text = tess::bounds(*space.entity(index), styles);
        if (!text.valid()) continue;
        const auto is_beside = [&](std::uint32_t k) {
            return !tess::meets(*space.entity(references[k]), styles, text, text.height() / 50);
        };
        if (!places.query(text, is_beside)) {
            orders[index] = saturate<std::int32_t>(highest + 1);
        }
    }
    return orders;
}

}  // namespace

void raise_new_covers(EditContext& edit, const BlockMap& before) {
    const Document& document = edit.document();
    const Names names = new_covers(before, document.blocks);
    if (names.empty()) return;
    for (const auto& [index, order] : raised(document, names)) {
        Entity entity = *document.entity(index);
        entity.dorder = order;
        edit.replace_entity(index, std::move(entity));
    }
    for (std::size_t i = 0; i < document.layouts.size(); ++i) {
        const Document sheet = working_drawing::open_sheet(document, document.layouts[i]);
        const DrawOrders orders = raised(sheet, names);
        if (orders.empty()) continue;
        std::vector<EntityIndex> rising;
        for (const auto& [index, order] : orders) rising.push_back(index);
        edit.layouts_mut()[i].entities.edit_all(
            rising, [&](EntityIndex index, Entity& entity) { entity.dorder = orders.at(index); });
    }
}

}  // namespace quv::commands
