/*
 * Sums up a list of objects in one pass. Indices without an object are skipped, and the first
 * existing object sets the type that the others are compared with. Locked objects are counted, but
 * don't make exploding or resetting a text available. `has_own_text` serves both functions, so the
 * flag and the list follow the same rule.
 */
#include "app/drawings/selection_traits.h"

#include "app/properties/property.h"
#include "model/selection.h"

namespace quv {
namespace {

bool can_be_annotative(const Entity& entity) {
    return entity.as<Text>() || entity.hatch() || entity.as<Leader>() || entity.dim();
}

// An override that is present but empty doesn't count as own text.
bool has_own_text(const Entity& entity) {
    const Dim* dim = entity.dim();
    return dim && dim->over && !dim->over->empty();
}

}  // namespace

SelectionTraits traits_of(const Document& doc, const std::vector<EntityIndex>& objects) {
    SelectionTraits traits;
    std::string_view type;
    for (const EntityIndex index : objects) {
        const Entity* entity = doc.entity(index);
        if (!entity) continue;
        const std::string_view own_type = properties::type_name(*entity);
        if (!traits.first) {
            traits.first = index;
            type = own_type;
        }
        ++traits.count;
        const bool locked = doc.layer_of(*entity).locked;
        traits.locked += locked;
        traits.one_type &= own_type == type;
        if (selection_kind_filter(doc.blocks, *entity)) {
            traits.holds_compound = true;
            traits.can_explode |= !locked;
        }
        traits.has_own_dim_text |= !locked && has_own_text(*entity);
        // Only the annotation counts may follow this line, as other objects leave the loop here.
        // Without annotations both counts stay 0, and `all_annotative` is then true.
        if (!can_be_annotative(*entity)) continue;
        ++traits.annotations;
        traits.annotative += entity->anno_scales().has_value();
    }
    traits.is_grouped = !doc.group_ids_of(objects).empty();
    return traits;
}

std::vector<EntityIndex> with_own_dim_text(const Document& doc,
                                           const std::vector<EntityIndex>& objects) {
    std::vector<EntityIndex> found = doc.unlocked_only(objects);
    std::erase_if(found, [&](EntityIndex index) { return !has_own_text(*doc.entity(index)); });
    return found;
}

}  // namespace quv
