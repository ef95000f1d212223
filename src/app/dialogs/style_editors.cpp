#include "app/dialogs/style_editors.h"

#include <algorithm>
#include <numeric>

#include "app/app.h"
#include "app/properties/properties.h"
#include "base/fonts/fonts.h"
#include "base/json.h"
#include "base/numbers.h"
#include "base/text.h"
#include "commands/annotate/named_styles.h"
#include "commands/drawing/unit_conversion.h"
#include "model/editable_text.h"
#include "model/every_entity.h"
#include "model/settings.h"
#include "model/styles/style_records.h"

namespace quv::style_editors {
namespace {

const Props& settings(const App& app) { return app.space().doc.settings; }

std::string saved_name(std::string_view typed) {
    const std::string_view name = trim(typed);
    return std::string(name.empty() ? "Standard" : name);
}

/// The same style for the same objects once more is part of the first step.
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

}  // namespace

void choose(const App& app, TextStyleEditor& editor, std::string_view name) {
    const Json* record = styles::record(settings(app), text_style_kind, name);
    editor.chosen = editor.name = name;
    editor.font = json_as_text(json_member(record, "font")).value_or("Arial");
    editor.height = json_as_number(json_member(record, "h")).value_or(2.5);
}

void choose(const App& app, DimStyleEditor& editor, std::string_view name) {
    editor.chosen = editor.name = name;
    editor.members = Props(DimStyle::from_settings(settings(app), name).get<JsonMap>());
}

void begin_alternate_units(const App& app, DimStyleEditor& editor) {
    const Json record(editor.members.entries());
    const std::string unit = DimStyle::resolve(settings(app), &record).units.unit;
    const auto in_inches = units::conversion(unit, "in");
    if (!in_inches || *in_inches == 1) return;
    // In a drawing that was converted the usual multiplier has followed the unit.
    const double usual = DimStyle::Alternate().factor;
    const double present = editor.members.number("altFactor").value_or(usual);
    const double in_mm = present / units::mm_per_unit(units::short_name(unit));
    if (properties::is_same_number(present, usual) || properties::is_same_number(in_mm, usual))
        editor.members.set_number("altFactor", *in_inches);
}

namespace {

/// Those that drawings from elsewhere often have, and what there is on this machine.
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
    const std::string name = styles::current_name(settings(app), text_style_kind);
    choose(app, editor, name);
    const Json* record = styles::record(settings(app), text_style_kind, name);
    if (!json_as_number(json_member(record, "h"))) {
        editor.height = setting::number(app.space().doc.settings, "textH");
    }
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
    if (!same) {
        app.edit("Text style", [&](EditContext& edit) {
            styles::save_text_style(edit, name, editor.font, editor.height);
        });
    }
    if (editor.for_selection) {
        const std::string style = message("{} {}", name, format_shortest(editor.height));
        const auto is_text = [](const Entity& entity) { return entity.as<Text>() != nullptr; };
        change_selected(app, text_style_kind, style, is_text, [&](Entity& entity) {
            std::get<Text>(entity.geom).h = editor.height;
            geom::set_text(entity.geom, *geom::editable_text(entity.geom));  // wraps it anew
            text_style_kind.set_name(entity, name);
        });
    }
    app.say(message("Current text style: {}", name));
}

namespace {

/// Those that a change of the style changes, in the model, on sheets and in blocks.
std::size_t count_dimensions(const Document& document, std::string_view style) {
    const bool is_current = styles::current_name(document.settings, dim_style_kind) == style;
    const auto count = [&](const Entity& entity, const EntityRun&, std::size_t& found) {
        if (!entity.dim()) return;
        const std::string_view name = dim_style_kind.name_in(entity);
        if (name == style || (is_current && name.empty())) ++found;
    };
    const std::vector<std::size_t> found = look_through<std::size_t>(document, count);
    return std::accumulate(found.begin(), found.end(), std::size_t{0});
}

bool is_there(const App& app, std::string_view style) {
    const std::vector<std::string> names = styles::names(settings(app), dim_style_kind);
    return std::ranges::find(names, style) != names.end();
}

}  // namespace

void save(App& app, const DimStyleEditor& editor) {
    std::string name = saved_name(editor.name);
    const Props before(DimStyle::from_settings(settings(app), name).get<JsonMap>());
    if (is_there(app, name) && editor.members != before) {
        if (const std::size_t count = count_dimensions(app.drawing().whole().doc, name))
            app.say(message("{} dimension{} changed with the style.", count, plural(count)));
    }
    const DimStyleEditor present = present_dim_style(app);
    const bool is_attached = editor.members.has(dim_style_origin);
    if (name != present.name || editor.members != present.members || is_attached) {
        app.edit("Dimension style", [&](EditContext& edit) {
            const Json record(editor.members.entries());
            const bool is_copy = is_attached && !before.has(dim_style_origin);
            styles::save_dim_style(edit, name, is_copy ? own_dim_style(record).record : record);
            // New dimensions count in the units of this drawing.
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
