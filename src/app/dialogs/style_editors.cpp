#include "app/dialogs/style_editors.h"

#include <algorithm>

#include "app/app.h"
#include "app/properties/properties.h"
#include "base/fonts/fonts.h"
#include "base/json.h"
#include "base/numbers.h"
#include "base/text.h"
#include "commands/annotate/named_styles.h"
#include "model/chosen_lengths.h"
#include "model/editable_text.h"
#include "model/settings.h"
#include "model/styles/dim_style_units.h"
#include "model/styles/style_records.h"

namespace quv::style_editors {
namespace {

const Props& settings(const App& app) { return app.space().doc.settings; }

std::string saved_name(std::string_view typed) {
    const std::string_view name = trim(typed);
    return std::string(name.empty() ? "Standard" : name);
}

/// Applies `change` to the selected objects that `concerns` accepts. If a style is saved several
/// times in a row for the same objects, all these changes are one step of UNDO.
void change_selected(App& app, const StyleKind& kind, std::string_view style,
                     bool (*concerns)(const Entity&), const std::function<void(Entity&)>& change) {
    Picks objects = app.space().selection.indices();
    std::erase_if(objects, [&](EntityIndex index) {
        const Entity* entity = app.space().doc.entity(index);
        return !entity || !concerns(*entity);
    });
    properties::change(app, objects, {change},
                       properties::run_of_presses(app, message("{} {}", kind.records, style)));
}

/// Converts the record of a dimension style to another unit. `growth` is the factor from lengths in
/// the present unit to lengths in the new one. The dialog needs this while the user sees a sheet:
/// styles are stored in the unit of the drawing, but dimensions on a sheet measure millimetres.
Json with_scaled_lengths(const App& app, const Json& record, double growth) {
    const DimStyle style = DimStyle::resolve(settings(app), &record);
    if (growth == 1 || style.has_own_units) return record;
    Json other = record;
    dim_styles::grow_lengths(other, growth);
    const Json* multiplier = json_member(&record, "altFactor");
    if (multiplier && style.converts_on_paper()) other["altFactor"] = *multiplier;
    return other;
}
/// Returns the factor from a length in the unit of the drawing to a length in the unit of the space
/// that is shown. On a sheet of a drawing in inches, the factor is 25.4.
double growth_here(const App& app) {
    return app.drawing().model.doc.unit_factor() / app.space().doc.unit_factor();
}
Props in_shown_units(const App& app, const Json& record) {
    return Props(with_scaled_lengths(app, record, growth_here(app)).get<JsonMap>());
}
Props members_here(const App& app, std::string_view name) {
    return in_shown_units(app, DimStyle::from_settings(settings(app), name));
}
Json record_of(const App& app, const DimStyleEditor& editor) {
    return with_scaled_lengths(app, Json(editor.members.entries()), 1 / growth_here(app));
}

/// Returns the height that new texts of a style get. On sheets, all styles have the same height.
double height_of_style(const Document& document, std::string_view name) {
    const Json* record = styles::record(document.settings, text_style_kind, name);
    const auto own = json_as_number(json_member(record, "h"));
    return own && !document.paper_space ? *own : styles::text_height(document);
}

}  // namespace

void choose(const App& app, TextStyleEditor& editor, std::string_view name) {
    const Json* record = styles::record(settings(app), text_style_kind, name);
    editor.chosen = editor.name = name;
    editor.font = json_as_text(json_member(record, "font")).value_or("Arial");
    editor.height = height_of_style(app.space().doc, name);
    editor.chosen_height = editor.height;
}

void choose(const App& app, DimStyleEditor& editor, std::string_view name) {
    editor.chosen = editor.name = name;
    editor.members = members_here(app, name);
}

void begin_alternate_units(const App& app, DimStyleEditor& editor) {
    Json record = record_of(app, editor);
    const std::string unit = DimStyle::resolve(settings(app), &record).units.unit;
    const auto in_inches = units::conversion(unit, "in");
    if (!in_inches || *in_inches == 1) return;
    // The alternate units become inches, unless the user has chosen another multiplier for them.
    const double usual = DimStyle::Alternate().factor;
    const double present = json_as_number(json_member(&record, "altFactor")).value_or(usual);
    // In a drawing that was converted from millimetres to centimetres, the default multiplier is
    // 254, and not 25.4.
    const double in_mm = present / units::mm_per_unit(units::short_name(unit));
    if (!properties::is_same_number(present, usual) && !properties::is_same_number(in_mm, usual))
        return;
    record["altFactor"] = *in_inches;
    editor.members = in_shown_units(app, record);
}

namespace {

/// Returns the names of fonts that drawings from other programs often use, and then the fonts of
/// this computer.
std::vector<std::string> offered_fonts() {
    std::vector<std::string> offered{"Arial",    "Simplex", "Romans",  "Times New Roman",
                                     "Consolas", "Calibri", "Segoe UI"};
    const std::size_t usual = offered.size();
    for (std::string& family : fonts::families()) {
        const auto end = offered.begin() + static_cast<std::ptrdiff_t>(usual);
        if (std::find(offered.begin(), end, family) == end) offered.push_back(std::move(family));
    }
    return offered;
}

TextStyleEditor present_text_style(const App& app) {
    TextStyleEditor editor;
    choose(app, editor, styles::current_name(settings(app), text_style_kind));
    return editor;
}

DimStyleEditor present_dim_style(const App& app) {
    DimStyleEditor editor;
    choose(app, editor, styles::current_name(settings(app), dim_style_kind));
    return editor;
}

}  // namespace

void open_text_styles(App& app) {
    TextStyleEditor editor = present_text_style(app);
    editor.fonts = offered_fonts();
    app.dialogs.open(std::move(editor));
}
void open_dim_styles(App& app) { app.dialogs.open(present_dim_style(app)); }

void save(App& app, const TextStyleEditor& editor) {
    const std::string name = saved_name(editor.name);
    const TextStyleEditor present = present_text_style(app);
    const bool same =
        name == present.name && editor.font == present.font && editor.height == present.height;
    const Document before = app.space().doc;
    if (!same) {
        app.edit("Text style", [&](EditContext& edit) {
            styles::save_text_style(edit, name, editor.font, editor.height);
        });
    }
    if (editor.for_selection) {
        const std::string style = message("{} {}", name, format_shortest(editor.height));
        const auto is_text = [](const Entity& entity) { return entity.as<Text>() != nullptr; };
        const double on_paper = paper_length_factor(app.space().doc);
        change_selected(app, text_style_kind, style, is_text, [&](Entity& entity) {
            Text& text = std::get<Text>(entity.geom);
            const double unit = entity.anno_scales() ? on_paper : 1;
            const double old = height_of_style(before, text_style_kind.name_in(entity)) * unit;
            if (editor.height != editor.chosen_height || properties::is_same_number(text.h, old))
                text.h = editor.height * unit;
            // The height of the text may have changed, so its lines are wrapped anew.
            geom::set_text(entity.geom, *geom::editable_text(entity.geom));
            text_style_kind.set_name(entity, name);
        });
    }
    app.say(message("Current text style: {}", name));
}

void save(App& app, const DimStyleEditor& editor) {
    std::string name = saved_name(editor.name);
    const Props before = members_here(app, name);
    if (editor.members != before) {
        const Drawing& drawing = app.drawing();
        const auto block =
            drawing.block ? std::optional<std::string_view>(drawing.block->name) : std::nullopt;
        const std::string changed =
            commands::changed_dimensions(drawing.model.doc, app.space().doc, block, name);
        if (!changed.empty()) app.say(changed);
    }
    const DimStyleEditor present = present_dim_style(app);
    const bool is_attached = editor.members.has(attached_units_key);
    if (name != present.name || editor.members != present.members || is_attached) {
        app.edit("Dimension style", [&](EditContext& edit) {
            const Json record = record_of(app, editor);
            const bool is_copy = is_attached && !before.has(attached_units_key);
            const UnitFormat units = UnitFormat::from_settings(edit.document().settings);
            styles::save_dim_style(
                edit, name, is_copy ? dim_styles::own_dim_style(record, units).record : record);
            // If the style comes from an attached drawing, it measures in the units of that
            // drawing. Then a converted copy becomes the current style.
            const std::string own = commands::dim_style_for_here(edit, name).name;
            if (own == name) return;
            styles::set_current_dim_style(edit, own);
            name = own;
        });
    }
    if (editor.for_selection) {
        change_selected(app, dim_style_kind, name, dim_style_kind.concerns,
                        [&](Entity& entity) { dim_style_kind.set_name(entity, name); });
    }
    app.say(message("Current dimension style: {}", name));
}

}  // namespace quv::style_editors
