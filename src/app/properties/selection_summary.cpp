/*
 * Counts and flags what the selected objects have in common. `summarize` cuts the selection into
 * parts, fills one partial summary for each through `look_at`, and then merges them with `add` in
 * the order of selection. A task writes only to its own part, so the tasks share nothing but the
 * document and the selection, which they only read.
 */
#include "app/properties/selection_summary.h"

#include <algorithm>

#include "base/tasks.h"
#include "model/editable_text.h"
#include "model/selection.h"

namespace quv {
namespace {

// The values of `GeomKind` must stay below 32, since the mask has 32 bits.
constexpr std::uint32_t bit_of(GeomKind kind) { return 1u << static_cast<int>(kind); }
constexpr std::uint32_t annotation_kinds = bit_of(GeomKind::Text) | bit_of(GeomKind::Hatch) |
                                           bit_of(GeomKind::Leader) | bit_of(GeomKind::Dim);

/// Whether a dimension has a text of its own, which replaces or extends its measured value.
bool has_own_text(const Entity& entity) {
    return entity.dim() && !geom::texts_of(entity.geom).empty();
}

// A known type only gets a higher count, so `first` remains the earliest object of that type. This
// holds only while parts are merged in the order of selection.
void count_type(SelectionSummary& summary, const SelectionSummary::Type& type) {
    const auto known = std::ranges::find(summary.types, type.name, &SelectionSummary::Type::name);
    if (known == summary.types.end()) {
        summary.types.push_back(type);
    } else {
        known->count += type.count;
    }
}

void look_at(SelectionSummary& summary, const Document& doc, EntityIndex index,
             std::string_view type) {
    const Entity* entity = doc.entity(index);
    if (!entity) return;
    const std::string_view name = properties::type_name(*entity);
    ++summary.selected;
    count_type(summary, {name, 1, index});
    // Objects of other types are counted above but leave here. `types` and `selected` therefore
    // describe the whole selection, while all members set below describe only the chosen type.
    if (!type.empty() && name != type) return;
    const bool locked = doc.layer_of(*entity).locked;
    const std::uint32_t kind = bit_of(entity->kind());
    summary.objects.push_back(index);
    summary.locked += locked;
    summary.kinds |= kind;
    // An object on a locked layer sets `holds_compound` but not `can_explode`.
    if (selection_kind_filter(doc.blocks, *entity)) {
        summary.holds_compound = true;
        summary.can_explode |= !locked;
    }
    summary.has_own_dim_text |= !locked && has_own_text(*entity);
    summary.in_groups |= entity->group != 0;
    if (!(kind & annotation_kinds)) return;
    ++summary.annotations;
    summary.annotative_ones += entity->anno_scales().has_value();
}

// A new member that `look_at` fills must be merged here too, or `summarize` loses it. `common` and
// `annotative` are left out because `look_at` never fills them.
void add(SelectionSummary& all, const SelectionSummary& more) {
    for (const SelectionSummary::Type& type : more.types) count_type(all, type);
    all.selected += more.selected;
    all.objects.insert(all.objects.end(), more.objects.begin(), more.objects.end());
    all.locked += more.locked;
    all.kinds |= more.kinds;
    all.holds_compound |= more.holds_compound;
    all.can_explode |= more.can_explode;
    all.has_own_dim_text |= more.has_own_dim_text;
    all.in_groups |= more.in_groups;
    all.annotations += more.annotations;
    all.annotative_ones += more.annotative_ones;
}

}  // namespace

SelectionSummary summarize(const Document& doc, const Picks& selected, std::string_view type) {
    constexpr std::size_t part = 1 << 14;
    // The division rounds up. 40,000 objects make 3 parts of at most 16,384, and the last one
    // holds 7,232. An empty selection makes no parts and yields a default summary.
    std::vector<SelectionSummary> parts((selected.size() + part - 1) / part);
    tasks::for_each_index(parts.size(), [&](std::size_t i) {
        const std::size_t end = std::min((i + 1) * part, selected.size());
        parts[i].objects.reserve(end - i * part);
        for (std::size_t k = i * part; k < end; ++k) look_at(parts[i], doc, selected[k], type);
    });
    SelectionSummary summary;
    for (const SelectionSummary& some : parts) add(summary, some);
    return summary;
}

Picks with_own_dim_text(const Document& doc, const Picks& objects) {
    Picks found = doc.unlocked_only(objects);
    std::erase_if(found, [&](EntityIndex index) { return !has_own_text(*doc.entity(index)); });
    return found;
}

}  // namespace quv
