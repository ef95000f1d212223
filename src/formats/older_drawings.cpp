#include "formats/older_drawings.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "base/json.h"
#include "base/text.h"
#include "model/blocks/blocks.h"
#include "model/blocks/shown_blocks.h"
#include "model/every_entity.h"
#include "model/styles/dim_style.h"
#include "model/styles/dim_style_units.h"
#include "model/styles/style_records.h"
#include "model/units.h"

namespace quv {
namespace {

void add_record(EditContext& edit, std::string_view records, const std::string& name, Json record) {
    const Json* present = edit.document().settings.find(records);
    Json all = present && present->is_object() ? *present : Json::object();
    all[name] = std::move(record);
    edit.set_setting(records, std::move(all));
}

// --- styles ------------------------------------------------------------------

/// Returns a style for objects that name no style. These objects must keep the look that the
/// settings of the drawing give them. So the result is the current style if it has the same values
/// as the settings, else a new style with these values.
std::string style_of_unnamed(EditContext& edit, const StyleKind& kind) {
    const Props& settings = edit.document().settings;
    const auto differs = [&](const std::string& name) {
        return styles::is_there(settings, kind, name) && !kind.alike(settings, name, settings, {});
    };
    const std::string current = styles::current_name(settings, kind);
    if (!differs(current)) return current;
    std::string free = next_free_name(current + "_", differs);
    add_record(edit, kind.records, free, kind.shown(settings, {}));
    return free;
}

/// Gives a style to all objects without one. Also stores a record for each style that objects name
/// and the drawing lacks.
void name_styles(Document& drawing, const StyleKind& kind) {
    UndoRecord unneeded;
    EditContext edit(drawing, unneeded);
    using Names = dim_styles::Names;
    const auto note = [&](const Entity& entity, const EntitySpan&, Names& names) {
        if (!kind.concerns(entity)) return;
        const std::string_view name = kind.name_in(entity);
        if (!names.contains(name)) names.emplace(name);
    };
    Names named;
    for (Names& names : look_through<Names>(drawing, note)) named.merge(names);
    if (named.erase("") > 0) {
        const std::string name = style_of_unnamed(edit, kind);
        Props alone;  // properties for all objects that had none; sharing them saves memory
        alone.set_text(kind.current, name);
        const bool is_property = &kind == &text_style_kind;
        change_everywhere(
            edit,
            [&](const Entity& entity) {
                return kind.concerns(entity) && kind.name_in(entity).empty();
            },
            [&](Entity& entity) {
                if (is_property && !entity.props.present()) {
                    entity.props = alone;
                } else {
                    kind.set_name(entity, name);
                }
            });
    }
    for (const std::string& name : named) {
        const Props& settings = edit.document().settings;
        if (!styles::is_there(settings, kind, name))
            add_record(edit, kind.records, name, kind.shown(settings, name));
    }
}

// --- units -------------------------------------------------------------------

/// Stores in each block of an older file whether the coordinates of its objects are millimetres of
/// paper or drawing units.
void note_block_units(Document& drawing) {
    const auto is_silent = [](const BlockMap::Entry& entry) {
        return !blocks::stores_paper_flag(*entry.block) && !blocks::is_of_attached(*entry.block);
    };
    if (std::ranges::none_of(drawing.blocks, is_silent)) return;
    const BlockSet for_paper = drawn_for_paper(drawing);
    std::vector<std::string> silent;
    for (const BlockMap::Entry& entry : drawing.blocks) {
        if (is_silent(entry)) silent.push_back(entry.name);
    }
    for (const std::string& name : silent) {
        Shared<Block> block = *drawing.blocks.shared(name);
        drawing.blocks.put(name, {});  // releases the block, so that `edit` needn't copy it
        blocks::store_paper_flag(block.edit(), for_paper.contains(name));
        drawing.blocks.put(name, std::move(block));
    }
}

/// Whether `factor` converts lengths from `unit` to millimetres or inches, such as 39.37 from
/// metres to inches. A dimension style can have such a factor, to show each length in a second
/// unit.
bool tells_true_lengths(std::string_view unit, double factor) {
    return std::ranges::any_of(std::array{"mm", "in"}, [&](std::string_view other) {
        const double usual = units::conversion(unit, other).value_or(1);
        return usual != 1 && std::abs(factor - usual) <= 1e-4 * usual;
    });
}

/// Converts the lengths in a dimension style, such as its tolerances, from millimetres of paper to
/// drawing units. Older files store millimetres in the styles of dimensions on paper. `unit` is the
/// length of a drawing unit in millimetres. Returns the new record of the style, or nothing if the
/// style has no such lengths.
std::optional<Json> converted_to_drawing_unit(const Props& settings, const std::string& name,
                                              double unit) {
    Json record = dim_style_kind.shown(settings, name);
    const DimStyle look = DimStyle::resolve(settings, &record);
    const bool says_lengths = look.tolerance || look.alternate || look.has_own_units;
    if (!says_lengths || look.units.is_in_feet_and_inches()) return {};
    if (look.alternate && tells_true_lengths(look.units.unit, look.alternate->factor))
        record["altFactor"] = look.alternate->factor / unit;
    dim_styles::grow_lengths(record, 1 / unit);
    return record;
}

void rename_styles_on_paper(EditContext& edit, const BlockNames& names) {
    const auto concerns = [&](const Entity& entity) {
        return entity.dim() && names.contains(dim_style_kind.name_in(entity));
    };
    const auto rename = [&](Entity& entity) {
        dim_style_kind.set_name(entity, names.find(dim_style_kind.name_in(entity))->second);
    };
    for (Layout& layout : edit.layouts_mut()) {
        layout.entities.edit_all(layout.entities.indices_where(concerns),
                                 [&](EntityIndex, Entity& entity) { rename(entity); });
    }
    const BlockMap blocks = edit.document().blocks;
    for (const BlockMap::Entry& entry : blocks) {
        if (!blocks::is_for_paper(*entry.block)) continue;
        Block block = *entry.block;
        for (Entity& entity : block.entities) {
            if (concerns(entity)) rename(entity);
        }
        edit.put_block(entry.name, std::move(block));
    }
}

/// Converts dimension styles that are used on paper. In older files the lengths in these styles are
/// millimetres of paper, and today they are drawing units. If the model uses such a style as well,
/// dimensions on paper get a converted copy of the style.
void convert_styles_of_sheets(Document& drawing) {
    UndoRecord unneeded;
    EditContext edit(drawing, unneeded);
    const Props& settings = drawing.settings;
    const Json* units = settings.find("units");
    if (!units || !units->is_object() || units->contains(dim_styles_use_drawing_unit)) return;
    Json marked = *units;
    marked[dim_styles_use_drawing_unit] = true;
    edit.set_setting("units", std::move(marked));
    const double unit = drawing.unit_factor();
    if (unit == 1) return;

    const dim_styles::Used used =
        dim_styles::used_in(entity_spans(drawing), drawing.blocks, settings);
    BlockNames renamed;
    for (const std::string& name : used.on_paper) {
        auto record = converted_to_drawing_unit(settings, name, unit);
        if (!record) continue;
        std::string own = name;
        if (used.elsewhere.contains(name)) {  // other dimensions need the style unchanged
            own = renamed[name] = next_free_name(name + "$paper", [&](const std::string& wanted) {
                return styles::is_there(settings, dim_style_kind, wanted);
            });
        }
        add_record(edit, dim_style_kind.records, own, std::move(*record));
    }
    if (!renamed.empty()) rename_styles_on_paper(edit, renamed);
}

}  // namespace

void complete_older_drawing(Document& drawing) {
    for (const StyleKind* kind : {&dim_style_kind, &text_style_kind}) name_styles(drawing, *kind);
    note_block_units(drawing);
    convert_styles_of_sheets(drawing);
}

}  // namespace quv
