/*
 * Keeps dimension and text styles consistent when objects or styles come from other settings.
 * Merging collects the style names that the objects use, adds the missing styles to the target,
 * and then renames the references in the objects to match. Two further functions count the
 * dimensions that use a style, and turn a style with attached units into one for the drawing at
 * hand. Styles are records in the settings, looked up by name, so a record and the names that
 * refer to it have to change together.
 */
#include "commands/annotate/named_styles.h"

#include <algorithm>
#include <map>
#include <numeric>
#include <set>

#include "base/json.h"
#include "base/text.h"
#include "commands/clipboard/pasted_names.h"
#include "model/every_entity.h"
#include "model/styles/dim_style.h"
#include "model/styles/dim_style_units.h"
#include "model/styles/style_records.h"

namespace quv::commands {
namespace {

using Names = std::set<std::string, ShorterFirst>;
using Renames = std::map<std::string, std::string, std::less<>>;

Names names_in(const StyleKind& kind, std::span<const std::span<Entity>> objects) {
    Names names;
    for (const std::span<Entity> list : objects) {
        for (const Entity& entity : list) {
            const std::string_view name = kind.name_in(entity);
            // The first check skips objects without a style name, and the second saves building a
            // string for a name already collected.
            if (!name.empty() && !names.contains(name)) names.emplace(name);
        }
    }
    return names;
}

PresentNames names_there(const Props& settings, const StyleKind& kind) {
    std::vector<std::string> names = styles::names(settings, kind);
    // The current style and "Standard" are added to the listed names, and the check below drops
    // those that aren't there.
    names.insert(names.end(), {styles::current_name(settings, kind), "Standard"});
    PresentNames present;
    for (const std::string& name : names) {
        if (styles::is_there(settings, kind, name)) present.add(name);
    }
    return present;
}

/// Copies the styles `used` from the settings `source` to the settings `target`. Doesn't copy a
/// style if `target` has one that looks the same. If `target` has a different style with this name,
/// the copy gets a new name. Returns a map from the old names to the new ones.
Renames add_styles(const StyleKind& kind, Props& target, const Props& source, const Names& used) {
    Renames renames;
    const Json* stored = target.find(kind.records);
    // Records of an unexpected kind are left untouched, and the objects keep their names.
    if (stored && !stored->is_object()) return renames;
    Json records = stored ? *stored : Json::object();
    PresentNames present = names_there(target, kind);
    for (const std::string& name : used) {
        const std::vector<std::string> related = present.related(name);
        const auto same = std::ranges::find_if(related, [&](const std::string& candidate) {
            return kind.alike(target, candidate, source, name);
        });
        const bool is_new = same == related.end();
        const std::string here = is_new ? present.add_new(name) : *same;
        // Only names that differ are entered, so an empty map means that no object has to change.
        if (here != name) renames.emplace(name, here);
        if (!is_new) continue;
        records[here] = kind.shown(source, name);
        // Stored within the loop, because the next comparison reads the target and has to see the
        // styles added so far.
        target.set(kind.records, records);
    }
    return renames;
}

}  // namespace

// Changes the objects in place. The result tells only whether the settings changed: it is false if
// the objects were merely renamed to styles that the target had already.
bool merge_named_styles(Props& target, const Props& source,
                        std::span<const std::span<Entity>> objects) {
    const Props before = target;
    for (const StyleKind* kind : {&dim_style_kind, &text_style_kind}) {
        const Renames renames = add_styles(*kind, target, source, names_in(*kind, objects));
        if (renames.empty()) continue;
        for (const std::span<Entity> list : objects) {
            for (Entity& entity : list) {
                // Each object is looked up once by its old name. With A renamed to B and B to C,
                // an object with A therefore ends at B, not C.
                const auto renamed = renames.find(kind->name_in(entity));
                if (renamed != renames.end()) kind->set_name(entity, renamed->second);
            }
        }
    }
    return !target.same(before);
}

std::string changed_dimensions(const Document& drawing, const Document& edited,
                               std::optional<std::string_view> edited_block,
                               std::string_view style) {
    std::vector<EntitySpan> spans = entity_spans(drawing);
    if (edited_block) {
        // The blocks come from `edited` instead, so those of `drawing` have to go first or they
        // would be counted twice.
        std::erase_if(spans,
                      [](const EntitySpan& span) { return span.in == EntitySpan::In::Block; });
        for (const EntitySpan& span : entity_spans(edited)) {
            if (span.in != EntitySpan::In::Block || span.name != *edited_block)
                spans.push_back(span);
        }
    }
    const auto count = [&](const Entity& entity, const EntitySpan&, std::size_t& found) {
        found += entity.dim() && dim_style_kind.name_in(entity) == style;
    };
    const std::vector<std::size_t> found = look_through<std::size_t>(spans, count);
    // look_through returns several partial counts, which make up the total only together.
    const std::size_t all = std::accumulate(found.begin(), found.end(), std::size_t{0});
    // An empty text means that no dimension uses the style, so there is nothing to tell.
    if (all == 0) return {};
    return message("{} dimension{} changed with the style {}.", all, plural(all), style);
}

StyleForHere dim_style_for_here(EditContext& edit, std::string_view name) {
    const Props& settings = edit.document().settings;
    const Json* record = styles::record(settings, dim_style_kind, name);
    // Without attached units the style can be used under its own name, and nothing is stored.
    if (!json_member(record, attached_units_key)) return {std::string(name)};
    dim_styles::OwnDimStyle own =
        dim_styles::own_dim_style(*record, UnitFormat::from_settings(settings));
    const auto is_taken = [&](const std::string& candidate) {
        const Json* present = styles::record(settings, dim_style_kind, candidate);
        // A name whose record equals the converted one counts as free, so a second call finds the
        // first copy again instead of adding another.
        return present && !json_value_eq(*present, own.record);
    };
    std::string free(original_name(name));
    if (is_taken(free)) free = next_free_name(free + "_", is_taken);
    Json records = *settings.find(dim_style_kind.records);
    // The record may be moved only now that the name is settled, since is_taken compares with it.
    records[free] = std::move(own.record);
    edit.set_setting(dim_style_kind.records, std::move(records));
    return {std::move(free), own.growth, own.number_growth};
}

}  // namespace quv::commands
