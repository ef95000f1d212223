#include "model/styles/style_records.h"

#include <set>

#include "base/fonts/fonts.h"
#include "base/json.h"
#include "model/every_entity.h"
#include "model/settings.h"
#include "model/styles/styles.h"

namespace quv {
namespace {

Json text_record(std::string_view font, double height) {
    return {{"font", font}, {"h", json_number(height)}};
}

}  // namespace

const StyleKind text_style_kind{
    "textStyles",
    "textStyle",
    [](const Entity& entity) {
        return entity.as<Text>() || entity.as<Leader>() || entity.dim() || entity.table();
    },
    [](const Entity& entity) { return entity.props.text("textStyle").value_or(""); },
    [](Entity& entity, std::string_view name) { entity.props.set_text("textStyle", name); },
    [](const Props& settings, std::string_view name) {
        const std::string_view font =
            name == "Standard" ? fonts::default_family : current_text_font(settings);
        return text_record(font, setting::number(settings, "textH"));
    }};

const StyleKind dim_style_kind{
    "dimStyles",
    "dimStyle",
    [](const Entity& entity) { return entity.dim() != nullptr; },
    [](const Entity& entity) {
        const Dim* dim = entity.dim();
        return dim && dim->style ? dim->style->view() : std::string_view();
    },
    [](Entity& entity, std::string_view name) {
        std::get<Shared<Dim>>(entity.geom).edit().style = SharedText(name);
    },
    [](const Props& settings, std::string_view) {
        return DimStyle::from_settings(settings, styles::current_name(settings, dim_style_kind));
    }};

namespace styles {
namespace {

Json records_of(const Props& settings, const StyleKind& kind) {
    const Json* records = settings.find(kind.records);
    return records && records->is_object() ? *records : Json::object();
}

void keep_looks(EditContext& edit, const StyleKind& kind, const std::string& current,
                Json& records) {
    using Names = std::set<std::string, std::less<>>;
    const auto note_missing = [&](const Entity& entity, const EntityRun&, Names& missing) {
        if (!kind.concerns(entity)) return;
        const std::string_view name = kind.name_in(entity);
        if (!name.empty() && !missing.contains(name) && !json_member(&records, name)) {
            missing.emplace(name);
        }
    };
    Names missing;
    for (Names& some : look_through<Names>(edit.document(), note_missing)) missing.merge(some);
    if (!json_member(&records, current)) missing.insert(current);
    for (const std::string& name : missing)
        records[name] = kind.shown(edit.document().settings, name);

    change_everywhere(
        edit,
        [&](const Entity& entity) { return kind.concerns(entity) && kind.name_in(entity).empty(); },
        [&](Entity& entity) { kind.set_name(entity, current); });
}

void save(EditContext& edit, const StyleKind& kind, const std::string& name, Json record) {
    const std::string current = current_name(edit.document().settings, kind);
    Json records = records_of(edit.document().settings, kind);
    if (name != current) keep_looks(edit, kind, current, records);
    records[name] = std::move(record);
    edit.set_setting(kind.records, std::move(records));
    edit.set_setting(kind.current, name);
}

}  // namespace

std::vector<std::string> names(const Props& settings, const StyleKind& kind) {
    const Json* records = settings.find(kind.records);
    if (!records || !records->is_object()) return {"Standard"};
    std::vector<std::string> names;
    for (const auto& [name, record] : records->items()) names.push_back(name);
    return names;
}

std::string current_name(const Props& settings, const StyleKind& kind) {
    return std::string(settings.text(kind.current).value_or("Standard"));
}

const Json* record(const Props& settings, const StyleKind& kind, std::string_view name) {
    return json_member(settings.find(kind.records), name);
}

void save_text_style(EditContext& edit, std::string_view name, std::string_view font,
                     double height) {
    save(edit, text_style_kind, std::string(name), text_record(font, height));
    setting::set(edit, "textH", height);
}

void save_dim_style(EditContext& edit, std::string_view name, Json record) {
    // A new style measures in the units of this drawing, whichever it was made from.
    const Json* present = styles::record(edit.document().settings, dim_style_kind, name);
    if (!json_member(present, dim_style_origin)) record.erase(std::string(dim_style_origin));
    save(edit, dim_style_kind, std::string(name), std::move(record));
    set_current_dim_style(edit, name);
}

void set_current_dim_style(EditContext& edit, std::string_view name) {
    setting::set(edit, "dimStyle", name);
    const Json record = DimStyle::from_settings(edit.document().settings, name);
    for (const auto& [member, value] : record.items()) {
        if (member != dim_style_origin) edit.set_setting(member, value);
    }
}

}  // namespace styles
}  // namespace quv
