/*
 * Finds the blocks and dimension styles that sheets share with the rest of the drawing, and plans
 * copies under new names, so that sheets look the same after the model is converted. The
 * constructor fills all maps from the state before the conversion. After that, `concerns` and
 * `keep` only read them, to point single objects to their copies.
 */
#include "commands/drawing/paper_copies.h"

#include "base/json.h"
#include "base/text.h"
#include "model/blocks/blocks.h"
#include "model/blocks/shown_blocks.h"
#include "model/styles/dim_style.h"
#include "model/styles/style_records.h"

namespace quv {
namespace {

using Names = PaperCopies::Names;

Names dim_styles_of(const ShownObjects& shown) {
    Names names;
    for (const std::span<const Entity> entities : shown.objects) {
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
    const ShownObjects on_sheets = shown_on_sheets(before);
    const ShownObjects elsewhere = shown_elsewhere(before, on_sheets);
    drawn_for_paper_ = on_sheets.blocks;
    for (const std::string& name : drawn_for_paper_) {
        // Only a block that is also shown elsewhere needs a copy. A shared block `Door` gets the
        // entry `Door$paper`, while one that only sheets show stays out of `blocks_`, which
        // `has_alone` relies on.
        if (!elsewhere.blocks.contains(name)) continue;
        blocks_[name] = next_free_name(
            name + "$paper", [&](const std::string& wanted) { return before_.find(wanted); });
    }
    copy_dim_styles(settings, dim_styles_of(on_sheets), dim_styles_of(elsewhere));
}

void PaperCopies::copy_dim_styles(const Props& settings, const Names& on_sheets, Names others) {
    const std::string current = styles::current_name(settings, dim_style_kind);
    // The current style counts as used elsewhere even if no dimension in the model has it, so
    // sheets don't share a style with dimensions drawn later.
    others.insert({"", current});
    for (const std::string& name : on_sheets) {
        const bool has_record = styles::record(settings, dim_style_kind, name);
        // A dimension whose style has no record looks like the current style. The copy is then
        // made from that style, but is entered under the name that the dimension holds.
        const std::string& shown = has_record ? name : current;
        const Json* record = styles::record(settings, dim_style_kind, shown);
        const DimStyle look = DimStyle::resolve(settings, record);
        const bool says_what_changes =
            look.tolerance || look.alternate || json_member(record, dim_style_origin);
        if (!says_what_changes) continue;
        std::string kept = name;
        // A style with a record that only sheets use keeps its name. Otherwise the new name must
        // also differ from names without a record, because dimensions may hold such names and
        // would pick up the copy by accident.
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
        // The search can't fail, because `concerns` has just found the same name in `styles_`.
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
