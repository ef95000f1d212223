/*
 * Reads, compares and saves text and dimension styles. What differs between the two kinds is in
 * two tables of functions, so that lookup and saving are shared. A style without a record takes
 * its look from the drawing's settings, which describe the current style. Saving a style therefore
 * first stores a record for the previous one, then adds the new record, and only then changes the
 * settings for new objects.
 */
#include "model/styles/style_records.h"

#include "base/fonts/fonts.h"
#include "base/json.h"
#include "model/settings.h"
#include "model/stored_names.h"
#include "model/styles/styles.h"

namespace quv {
namespace {

std::optional<std::string_view> font_of(const Json& record) {
    return json_as_text(json_member(&record, "font"));
}
std::optional<double> height_of(const Json& record) {
    return json_as_number(json_member(&record, "h"));
}

}  // namespace

// `stored::text_style` has two uses: it is the key of the setting that names the current style,
// and the key of the property in which an object names its own.
const StyleKind text_style_kind{
    "textStyles",
    stored::text_style,
    [](const Entity& entity) {
        // A dimension has a text style as well as a dimension style, so both kinds concern it.
        return entity.as<Text>() || entity.as<Leader>() || entity.dim() || entity.table();
    },
    [](const Entity& entity) { return entity.props.text(stored::text_style).value_or(""); },
    [](Entity& entity, std::string_view name) { entity.props.set_text(stored::text_style, name); },
    [](const Props& settings, std::string_view name) {
        const Json* own = styles::record(settings, text_style_kind, name);
        // Without a record, "Standard" has the default font, and any other name has the current
        // font. A stored record that lacks a font gets the current one, even if it is that of
        // "Standard".
        const std::string_view usual =
            !own && name == "Standard" ? fonts::default_family : current_text_font(settings);
        Json shown =
            own && own->is_object() ? *own : Json{{"h", setting::number(settings, "textH")}};
        if (!font_of(shown)) shown["font"] = usual;
        return shown;
    },
    [](const Props& here, std::string_view name, const Props& there, std::string_view other) {
        const Json *ours = styles::record(here, text_style_kind, name),
                   *theirs = styles::record(there, text_style_kind, other);
        // Only a style that is stored in its drawing has a text height of its own. So the heights
        // are compared only if both styles are stored.
        const bool has_height = ours && theirs;
        // `font_of` returns views into the temporary records. These live until the end of the
        // whole expression, so the comparison has to stay within it.
        return font_of(text_style_kind.shown(here, name)) ==
                   font_of(text_style_kind.shown(there, other)) &&
               (!has_height || height_of(*ours) == height_of(*theirs));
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
        // `std::get` throws if the geometry is no dimension, so call this only for objects that
        // the kind `concerns`.
        std::get<Shared<Dim>>(entity.geom).edit().style = SharedText(name);
    },
    [](const Props& settings, std::string_view name) {
        const bool has_record = styles::record(settings, dim_style_kind, name);
        return DimStyle::from_settings(
            settings, has_record ? name : styles::current_name(settings, dim_style_kind));
    },
    [](const Props& here, std::string_view name, const Props& there, std::string_view other) {
        const Json ours = dim_style_kind.shown(here, name),
                   theirs = dim_style_kind.shown(there, other);
        // Compares resolved styles instead of records, so a missing member equals one that stores
        // the default. The empty settings keep both drawings out of the result.
        return DimStyle::resolve({}, &ours) == DimStyle::resolve({}, &theirs);
    }};

namespace styles {
namespace {

// Returns a copy, which callers change and pass to `set_setting`. If the setting is no object,
// they start with an empty one.
Json records_of(const Props& settings, const StyleKind& kind) {
    const Json* records = settings.find(kind.records);
    return records && records->is_object() ? *records : Json::object();
}

/// Stores a record for the current style, if it has none. To be called before another style becomes
/// the current one, because the look of the old one would be lost.
void record_current(EditContext& edit, const StyleKind& kind) {
    const Props& settings = edit.document().settings;
    const std::string current = current_name(settings, kind);
    if (record(settings, kind, current)) return;
    Json records = records_of(settings, kind);
    records[current] = kind.shown(settings, current);
    edit.set_setting(kind.records, std::move(records));
}

void save(EditContext& edit, const StyleKind& kind, const std::string& name, Json record) {
    record_current(edit, kind);
    // Read only now, because `record_current` may have added a record. An older copy would drop it
    // again. In a drawing without styles, saving "Notes" leaves two records: "Standard" and
    // "Notes".
    Json records = records_of(edit.document().settings, kind);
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
    // The copy stays valid when the setting changes later.
    return std::string(settings.text(kind.current).value_or("Standard"));
}

const Json* record(const Props& settings, const StyleKind& kind, std::string_view name) {
    // The result points into the settings, so use it before these records are changed.
    return json_member(settings.find(kind.records), name);
}

bool is_there(const Props& settings, const StyleKind& kind, std::string_view name) {
    // Kinds are told apart by their address, so `kind` must be the global object, not a copy.
    return record(settings, kind, name) || name == current_name(settings, kind) ||
           (&kind == &text_style_kind && name == "Standard");
}

double text_height(const Document& document) {
    constexpr double usual = 2.5, least = 1, most = 20;  // text heights in millimetres of paper
    const double in_model = setting::number(document.settings, "textH");
    if (!document.paper_space) return in_model > 0 ? in_model : usual;
    const double on_sheets = setting::number(document.settings, "sheetTextH");
    if (on_sheets > 0) return on_sheets;
    // Without a height for sheets, the model's height is used if it is plausible on paper: 5 stays
    // 5, but 250 gives 2.5.
    return in_model >= least && in_model <= most ? in_model : usual;
}

void set_text_height(EditContext& edit, double height) {
    edit.document().paper_space ? setting::set(edit, "sheetTextH", height)
                                : setting::set(edit, "textH", height);
}

void save_text_style(EditContext& edit, std::string_view name, std::string_view font,
                     double height) {
    const Document& document = edit.document();
    double own = height;
    if (document.paper_space) {
        const Json* present = record(document.settings, text_style_kind, name);
        const double in_model = setting::number(document.settings, "textH");
        // On a sheet, the style keeps its stored height, or takes that of the model if it has
        // none. If "Notes" has 250 and is saved here with 3.5, its record keeps 250, and 3.5 goes
        // to the sheets.
        own = present ? height_of(*present).value_or(in_model) : in_model;
        // The style is about to become the current one, so the model switches to its height. If it
        // is current already, the model's height stays.
        if (name != current_name(document.settings, text_style_kind))
            setting::set(edit, "textH", own);
    }
    save(edit, text_style_kind, std::string(name), {{"font", font}, {"h", json_number(own)}});
    // Must follow `save`, which may record the previous style with the old "textH". In the model,
    // this call overwrites that setting.
    set_text_height(edit, height);
}

void save_dim_style(EditContext& edit, std::string_view name, Json record) {
    // A new style uses the units of this drawing, even if it is a copy of a style from an attached
    // drawing.
    const Json* present = styles::record(edit.document().settings, dim_style_kind, name);
    // If the stored style has this key, the new record may keep it, because the lengths of such a
    // style are in the unit of the attached drawing.
    if (!json_member(present, attached_units_key)) record.erase(std::string(attached_units_key));
    // Must come first: it records the previous style from settings that the next call overwrites,
    // and stores the record that this call reads.
    save(edit, dim_style_kind, std::string(name), std::move(record));
    set_current_dim_style(edit, name);
}

void set_current_dim_style(EditContext& edit, std::string_view name) {
    setting::set(edit, "dimStyle", name);
    const Json record = DimStyle::from_settings(edit.document().settings, name);
    for (const auto& [member, value] : record.items()) {
        // The settings hold lengths in this drawing's unit, so the key that describes the units of
        // an attached drawing stays in the record.
        if (member != attached_units_key) edit.set_setting(member, value);
    }
}

}  // namespace styles
}  // namespace quv
