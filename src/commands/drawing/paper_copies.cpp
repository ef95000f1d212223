#include "commands/drawing/paper_copies.h"

#include <functional>

#include "base/json.h"
#include "base/text.h"
#include "model/blocks.h"
#include "model/every_entity.h"
#include "model/style_records.h"

namespace quv {
namespace {

using Names = PaperCopies::Names;
using Lists = std::vector<std::span<const Entity>>;

Lists objects_in(const Document& document, EntityRun::In where) {
    Lists lists;
    for (const EntityRun& run : entity_runs(document)) {
        if (run.in == where) lists.push_back(run.entities);
    }
    return lists;
}

/// The blocks that these objects show at any depth, as far as they count. The lists grow by
/// those of the blocks.
template <class Counts>
Names blocks_shown(const BlockMap& blocks, Lists& lists, const Counts& counts) {
    Names names;
    for (std::size_t i = 0; i < lists.size(); ++i) {
        const std::span<const Entity> entities = lists[i];
        for (const Entity& entity : entities) {
            const Insert* insert = entity.live() ? entity.as<Insert>() : nullptr;
            if (!insert || names.contains(insert->name.view())) continue;
            const Block* block = blocks.find(insert->name);
            if (!block || !counts(*block)) continue;
            names.emplace(insert->name.view());
            lists.emplace_back(block->entities);
        }
    }
    return names;
}

Names dim_styles_of(const Lists& lists) {
    Names names;
    for (const std::span<const Entity> entities : lists) {
        for (const Entity& entity : entities) {
            if (entity.live() && entity.dim()) names.emplace(dim_style_kind.name_in(entity));
        }
    }
    return names;
}

}  // namespace

PaperCopies::PaperCopies(const Document& before, const Props& settings,
                         const UnitConversion& change)
    : before_(before.blocks), change_(change) {
    Lists on_sheets = objects_in(before, EntityRun::In::Sheet);
    drawn_for_paper_ = blocks_shown(before_, on_sheets, std::not_fn(blocks::is_of_attached));
    Lists elsewhere = objects_in(before, EntityRun::In::Model);
    for (const BlockMap::Entry& entry : before_) {
        if (!drawn_for_paper_.contains(entry.name)) elsewhere.push_back(entry.block->entities);
    }
    const Names others = blocks_shown(before_, elsewhere, [](const Block&) { return true; });
    for (const std::string& name : drawn_for_paper_) {
        if (!others.contains(name)) continue;
        blocks_[name] = next_free_name(
            name + "$paper", [&](const std::string& wanted) { return before_.find(wanted); });
    }
    copy_dim_styles(settings, dim_styles_of(on_sheets), dim_styles_of(elsewhere));
}

void PaperCopies::copy_dim_styles(const Props& settings, const Names& on_sheets, Names others) {
    const std::string current = styles::current_name(settings, dim_style_kind);
    others.insert({"", current});
    for (const std::string& name : on_sheets) {
        const bool has_record = styles::record(settings, dim_style_kind, name);
        const std::string& shown = has_record ? name : current;
        const Json* record = styles::record(settings, dim_style_kind, shown);
        const DimStyle look = DimStyle::resolve(settings, record);
        const bool says_what_changes =
            look.tolerance || look.alternate || json_member(record, dim_style_origin);
        if (!says_what_changes) continue;
        std::string kept = name;
        if (!has_record || others.contains(name)) {
            kept = styles_[name] = next_free_name(shown + "$paper", [&](const std::string& wanted) {
                return styles::record(settings, dim_style_kind, wanted) ||
                       on_sheets.contains(wanted) || others.contains(wanted);
            });
        }
        dim_styles_[kept] = DimStyle::from_settings(settings, shown);
    }
}

bool PaperCopies::shows_attached(const Insert& reference) const {
    const Block* block = before_.find(reference.name);
    return block && blocks::is_of_attached(*block);
}

bool PaperCopies::concerns(const Entity& entity) const {
    if (entity.dim()) return styles_.contains(dim_style_kind.name_in(entity));
    const Insert* reference = entity.as<Insert>();
    return reference && (blocks_.contains(reference->name.view()) || shows_attached(*reference));
}

void PaperCopies::keep(Entity& entity) const {
    if (!concerns(entity)) return;
    if (entity.dim()) {
        const auto copy = styles_.find(dim_style_kind.name_in(entity));
        return dim_style_kind.set_name(entity, copy->second);
    }
    Insert& reference = std::get<Insert>(entity.geom);
    const auto copy = blocks_.find(reference.name.view());
    if (copy != blocks_.end()) {
        reference.name = copy->second;
    } else {
        change_.keep_size(reference);
    }
}

}  // namespace quv
