#include "commands/annotate/named_styles.h"

#include <map>
#include <set>

#include "base/json.h"
#include "commands/drawing/unit_conversion.h"
#include "model/styles/dim_style.h"
#include "model/styles/style_records.h"

namespace quv::commands {
namespace {

using Names = std::set<std::string, std::less<>>;
using Renames = std::map<std::string, std::string, std::less<>>;

/// Adds what the target lacks, under a new name where an equal one means another.
Renames add_styles(Json& target, const Json& source, const Names& used) {
    Renames renames;
    for (const std::string& name : used) {
        const Json* style = json_member(&source, name);
        if (!style) continue;
        const std::string free = pasted_name(name, [&](const std::string& wanted) {
            const Json* present = json_member(&target, wanted);
            return present && !json_value_eq(*present, *style);
        });
        target[free] = *style;
        if (free != name) renames.emplace(name, free);
    }
    return renames;
}

/// Objects name the style that was current even while it has no record. Without one they would
/// take on the looks of another drawing's style of that name.
void record_own_style(const StyleKind& kind, Json& records, const Props& target, const Json& source,
                      const Names& used) {
    const std::string name =
        &kind == &text_style_kind ? "Standard" : styles::current_name(target, kind);
    if (json_member(&records, name) || !json_member(&source, name)) return;
    if (used.contains(name)) records[name] = kind.shown(target, name);
}

/// The scale of dimensions that name a style; without such a record they look like the current
/// one.
double dim_scale(const Props& settings, std::string_view name) {
    const Json* own = styles::record(settings, dim_style_kind, name);
    const std::string current = styles::current_name(settings, dim_style_kind);
    return DimStyle::resolve(settings,
                             own ? own : styles::record(settings, dim_style_kind, current))
        .scale;
}

}  // namespace

bool merge_named_styles(Props& target, const Props& source,
                        std::span<const std::span<Entity>> objects) {
    bool added = false;
    for (const StyleKind* kind : {&dim_style_kind, &text_style_kind}) {
        const Json* brought = source.find(kind->records);
        if (!brought || !brought->is_object()) continue;
        Names used;
        for (const auto& list : objects) {
            for (const Entity& entity : list) {
                const std::string_view name = kind->name_in(entity);
                if (!name.empty() && !used.contains(name)) used.emplace(name);
            }
        }
        const Json* present = target.find(kind->records);
        if (used.empty() || (present && !present->is_object())) continue;
        Json records = present ? *present : Json::object();
        const std::size_t before = records.size();
        record_own_style(*kind, records, target, *brought, used);
        const Renames renames = add_styles(records, *brought, used);
        if (records.size() > before) {
            target.set(kind->records, std::move(records));
            added = true;
        }
        if (renames.empty()) continue;
        for (const auto& list : objects) {
            for (Entity& entity : list) {
                const auto renamed = renames.find(kind->name_in(entity));
                if (renamed != renames.end()) kind->set_name(entity, renamed->second);
            }
        }
    }
    return added;
}

void record_dim_scales(Props& source, const Props& target,
                       std::span<const std::span<Entity>> objects) {
    const StyleKind& kind = dim_style_kind;
    const std::string current = styles::current_name(source, kind);
    const Json* present = source.find(kind.records);
    Json records = present && present->is_object() ? *present : Json::object();
    std::map<std::string, bool, std::less<>> recorded;
    const auto record = [&](const std::string& name) {
        const Json* own = json_member(&records, name);
        const bool stands_beside = !json_as_number(json_member(own, "dimScale"));
        if (!stands_beside || dim_scale(source, name) == dim_scale(target, name)) return false;
        records[name] = DimStyle::from_settings(source, own ? name : current);
        return true;
    };
    for (const std::span<Entity> list : objects) {
        for (Entity& entity : list) {
            if (!entity.dim()) continue;
            const std::string_view named = kind.name_in(entity);
            const auto [known, is_new] =
                recorded.try_emplace(std::string(named.empty() ? current : named), false);
            if (is_new) known->second = record(known->first);
            if (known->second && named.empty()) kind.set_name(entity, current);
        }
    }
    if (!records.empty()) source.set(kind.records, std::move(records));
}

StyleForHere dim_style_for_here(EditContext& edit, std::string_view name) {
    const Props& settings = edit.document().settings;
    const Json* record = styles::record(settings, dim_style_kind, name);
    if (!json_member(record, dim_style_origin)) return {std::string(name)};
    OwnDimStyle own = own_dim_style(*record);
    const auto is_taken = [&](const std::string& candidate) {
        const Json* present = styles::record(settings, dim_style_kind, candidate);
        return present && !json_value_eq(*present, own.record);
    };
    std::string free(name.substr(0, name.find("$paste")));
    if (is_taken(free)) free = next_free_name(free + "_", is_taken);
    Json records = *settings.find(dim_style_kind.records);
    records[free] = std::move(own.record);
    edit.set_setting(dim_style_kind.records, std::move(records));
    return {std::move(free), own.growth};
}

}  // namespace quv::commands
