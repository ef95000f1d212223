/*
 * Draws one small window per frame from the current selection, or nothing if the selection is
 * empty or the interface state rules the window out. The check comes first because the header and
 * the rows both take the first selected object without testing that there is one. That first
 * object names the type and decides which numeric rows appear, while the rows themselves read and
 * change the whole selection.
 */
#include <algorithm>
#include <array>

#include "app/input/shortcuts.h"
#include "app/interface/interface_options.h"
#include "app/interface/palettes.h"
#include "base/numbers.h"
#include "base/text.h"
#include "ui/command_line/command_line.h"
#include "ui/palettes/palettes.h"
#include "ui/palettes/property_rows.h"
#include "ui/toolkit/fields.h"
#include "ui/toolkit/layout.h"
#include "ui/toolkit/widgets.h"
#include "ui/toolkit/windows.h"

// Quick Properties: a small window over the canvas with the most important properties of the
// selected objects.
namespace quv::ui {
namespace {

using Keys = std::array<std::string_view, 4>;

/// Returns the keys of the most important numeric properties of an object of this type. Returns no
/// keys for some types. Quick Properties then shows the first three geometric properties.
Keys key_numbers(const Entity& entity) {
    const Dim* dim = entity.dim();
    switch (entity.kind()) {
        case GeomKind::Line:
            return {"len", "ang"};
        case GeomKind::Circle:
            return {"r", "d", "area"};
        case GeomKind::Arc:
            return {"r", "a1", "a2", "alen"};
        case GeomKind::Ellipse:
            return {"rx", "ry", "rot", "area"};
        case GeomKind::Text:
            return {"h", "rot", "mw"};
        case GeomKind::Insert:
            return {"sx", "sy", "rot"};
        case GeomKind::Dim:
            // Both kinds share one list of keys. A dimension that is neither of these nor angular
            // gets no keys, and so falls back to the general geometric rows.
            if (dim->kind == DimKind::Radius || dim->kind == DimKind::Diameter)
                return {"diam", "dr", "dlx", "dly"};
            if (dim->kind == DimKind::Angular) return {"dangle", "darc", "dr"};
            return {};
        default:
            return {};
    }
}

// `first` only decides which rows to try, and they appear in the order of its keys. `property_row`
// then works on the whole selection, and leaves out a row if one of the objects lacks the
// property.
void key_rows(App& app, const Entity& first) {
    const Keys keys = key_numbers(first);
    // An empty first key stands for an empty list, so a list in `key_numbers` must be filled from
    // the front.
    if (keys[0].empty()) return geometry_rows(app, 3);
    const Document& doc = app.space().doc;
    const auto rows =
        properties::of(properties::geometry(), first, app.space().scene.styles(doc, app.toggles));
    for (const std::string_view key : keys) {
        // `rows` holds pointers to properties, hence the double dereference below. A key that
        // isn't found is skipped.
        const auto row = std::ranges::find(rows, key, &Property::key);
        if (row != rows.end()) property_row(app, **row);
    }
}

// Needs no check of the object's type, since `property_row` shows nothing for a property that the
// object lacks.
void contents_row(App& app) {
    for (const Property& property : properties::contents()) {
        if (property.key == "contents" || property.key == "override") property_row(app, property);
    }
}

void header(App& app) {
    const SelectionSummary& summary = properties::selected(app);
    const bool one_type = properties::shows_one_type(app);
    const Row row({.gap = 4});
    text(one_type ? properties::type_name(*app.space().doc.entity(summary.objects.front()))
                  : "All");
    text(message("({})", fmt_thousands(summary.objects.size())), {.whole = true});
    spring();
    if (button("Properties...", {.tooltip = shortcuts::written_in(
                                     "Open the full Properties palette ({PROPERTIES})")}))
        palettes::show(app, Palettes::Properties);
    // Only clears the flag. The rows below the header are still laid out in this frame.
    if (icon_button("", "Close Quick Properties", {.shown = "×"}))
        app.interface->quick_properties = false;
}

void rows(App& app) {
    const Scope scope(app.properties->shown);
    const SelectionSummary& summary = properties::selected(app);
    // This and `is_single` are read before any row is laid out, so an edit in a row can't change
    // these two choices halfway through the frame.
    const bool has_annotations = summary.has_annotations();
    const bool is_single = summary.objects.size() == 1;
    // A copy, because a row may change the object.
    const Entity first = *app.space().doc.entity(summary.objects.front());
    if (summary.locked) muted_text(message("{} on locked layers", summary.locked));
    // Declared outside the block of the form, so it lasts until the function ends and covers every
    // row.
    const Disabled locked(!summary.can_change(), on_locked_layer);
    {
        const Form form({.labels = 110, .gap = 2});
        general_rows(app);
        if (has_annotations) annotative_rows(app);
        if (properties::shows_one_type(app)) key_rows(app, first);
        if (is_single) contents_row(app);
    }
    property_message(app);
}

bool is_wanted(App& app) {
    const InterfaceState& interface = *app.interface;
    if (!interface.shows_quick_properties() || interface.clean_screen || app.active) return false;
    return !properties::selected(app).objects.empty();
}

}  // namespace

// With `canvas.right` at 1000, the result is 980, or 934 while the navigation bar is on.
float end_of_small_windows(const App& app, const ScreenRect& canvas) {
    const float navigation = app.interface->navigation_bar ? 46 : 0;
    return canvas.right - 20 - navigation;
}

void quick_properties(Frame& frame) {
    App& app = frame.app;
    if (!is_wanted(app)) return;
    constexpr float above = 12;
    const ScreenRect& canvas = frame.ui.canvas_place;
    // `above` is also subtracted from the greatest height, because the window starts that far
    // below the top of the canvas.
    const FloatingWindow window("quick-properties",
                                {.place = {end_of_small_windows(app, canvas), canvas.top + above},
                                 .pivot = {1, 0},
                                 .width = 300,
                                 .least = {240, 60},
                                 .movable = !app.interface->locked,
                                 .within = canvas,
                                 .most_height = canvas.height() - above - room_for_command_line,
                                 .behind = "layer-properties-manager"});
    header(app);
    rows(app);
}

}  // namespace quv::ui
