/*
 * Chooses the rows of the Properties palette by what is selected. Without objects,
 * `properties_palette` shows defaults and the view. With objects, it goes from the general rows to
 * the annotation and then, if one type is shown, to geometry, contents and vertices. Rows take
 * effect while the palette is still being laid out, so the selection is asked for anew between the
 * groups, and commands and choices from a menu wait until their rows are complete.
 */
#include "app/properties/properties.h"

#include <algorithm>

#include "app/interface/interface_options.h"
#include "app/pointer/drafting_aids.h"
#include "app/properties/typed_values.h"
#include "app/properties/vertices.h"
#include "base/numbers.h"
#include "base/text.h"
#include "ui/palettes/palettes.h"
#include "ui/palettes/property_rows.h"
#include "ui/toolkit/fields.h"
#include "ui/toolkit/layout.h"
#include "ui/toolkit/menus.h"
#include "ui/toolkit/widgets.h"

// The palette with the properties of the selected objects. If nothing is selected, it shows the
// properties that new objects will get.
namespace quv::ui {
namespace {

/// Shows a category of properties, which the user can close and open by its title.
template <class Rows>
void category(std::string_view title, bool open_at_first, const Rows& rows) {
    // While the section is closed, `rows` isn't called, so its values aren't looked up either.
    const Section section(title, open_at_first);
    if (!section) return;
    const Form form({.labels = 126, .gap = 2});
    rows();
}

/// Disables all widgets that change the selected objects, if every selected object is on a locked
/// layer.
class Changing : Disabled {
  public:
    // Works from its construction to the end of its scope, so it has to be a named local: a
    // temporary would end before the first widget. It asks for the selection once. If only some of
    // the objects are on locked layers, the widgets stay enabled.
    explicit Changing(App& app)
        : Disabled(!properties::selected(app).can_change(), on_locked_layer) {}
};
template <class Rows>
void category(App& app, std::string_view title, bool open_at_first, const Rows& rows) {
    // The guard is made inside the section, not around it, so the user can still open and close
    // the category by its title when the objects are locked.
    category(title, open_at_first, [&] {
        const Changing changing(app);
        rows();
    });
}

// --- nothing selected ------------------------------------------------------------------

void default_rows(App& app) {
    // With nothing selected, this puts the row of the current layer in place of the first general
    // property.
    general_rows(app);
    read_only_value("Linetype scale", "1.0000", "Default multiplier for new objects.");
    // These keys have to be in `general_more`, since the property that is found is used without a
    // test.
    for (const std::string_view key : {"plot-style", "shown-alpha", "thickness"})
        property_row(app, *properties::find(properties::general_more(), key));
    read_only_value("Hyperlink", "None", "Select an object to add a hyperlink.");
}

void view_rows(App& app) {
    const View& view = app.space().view;
    const Document& doc = app.space().doc;
    const auto length = [&](std::string_view label, double value) {
        read_only_value(label,
                        properties::format(Property::Kind::Length, value, display_units(doc)));
    };
    length("Center X", view.center.x);
    length("Center Y", view.center.y);
    // `pixels` turns a number of pixels into a length in the drawing. If a pixel covers 0.5 units,
    // a canvas 800 pixels high shows a view height of 400.
    length("View height", view.pixels(view.canvas.height()));
    read_only_value("Objects", fmt_thousands(doc.entities.live_count()));
    read_only_value("Layers", std::to_string(doc.layers.size()));
}

void for_new_objects(App& app) {
    category(app, "General", true, [&] {
        muted_text("Defaults for new objects");
        default_rows(app);
    });
}

// --- the selected objects ----------------------------------------------------------------

void object_rows(App& app) {
    general_rows(app);
    const auto rows = properties::general_more();
    const CommonValue own = properties::common(app, *properties::find(rows, "object-alpha"));
    // If the selected objects have a transparency that the user can change, leaves out the row that
    // only shows the transparency.
    const std::string_view left_out = own.state == CommonValue::Missing ? "" : "shown-alpha";
    // If `object-alpha` is missing, `property_row` skips it by itself. The two rows for
    // transparency therefore don't appear together.
    for (const Property& property : rows) {
        if (property.key != left_out) property_row(app, property);
    }
}

// With 3 of 10 objects on locked layers, the note says that 3 will not change. If nothing can
// change, it asks to unlock the layer instead.
void locked_note(const SelectionSummary& summary) {
    if (summary.locked == 0) return;
    text(summary.can_change()
             ? message("{} on locked layers will not change.", summary.locked)
             : "On a locked layer: shown here, not changed. Unlock the layer to edit.",
         {.size = TextSize::Label, .color = theme::caution});
}

void annotation_rows(App& app) {
    annotative_rows(app);
    // Text style and font need both conditions: all objects are of the kind Text, and the palette
    // shows one type. Any other selection with annotations gets just the annotative rows.
    const bool all_texts = properties::selected(app).only(GeomKind::Text);
    if (!all_texts || !properties::shows_one_type(app)) return;
    property_row(app, properties::text_style);
    property_row(app, properties::font);
}

// An empty title means that `one_object` shows no category for the contents. Polylines and splines
// get the title "Misc" here, which is why `one_object` leaves out its own "Misc" category for
// them.
std::string_view contents_title(GeomKind kind) {
    switch (kind) {
        case GeomKind::Pline:
        case GeomKind::Spline:
            return "Misc";
        case GeomKind::Text:
        case GeomKind::Leader:
            return "Text";
        case GeomKind::Insert:
            return "Block / Array";
        case GeomKind::Hatch:
            return "Hatch";
        case GeomKind::Dim:
            return "Dimension";
        case GeomKind::Table:
            return "Table";
        default:
            return {};
    }
}

/// Shows a value with a button beside it. Returns whether the user has pressed the button.
bool value_and_button(std::string_view label, const CommonValue& value, std::string_view action,
                      std::string_view tooltip) {
    const Row row({.label = label});
    // The value has to be a text, since `std::get` throws for any other type.
    text(std::get<std::string>(value.value));
    return button(action, {.tooltip = tooltip});
}

void contents_rows(Frame& frame, EntityIndex object) {
    App& app = frame.app;
    // The buttons only set these flags. The commands start after the loop, so the remaining rows
    // are laid out before a command begins.
    bool edits_block = false, edits_hatch = false;
    for (const Property& property : properties::contents()) {
        const CommonValue value = properties::common(app, property);
        if (value.state == CommonValue::Missing) continue;
        if (property.key == "block") {
            edits_block = value_and_button(property.label, value, "Edit block", "");
        } else if (property.key == "boundaries") {
            edits_hatch = value_and_button(property.label, value, "Hatch editor",
                                           "Add, remove or recreate boundaries");
        } else {
            property_row(app, property);
        }
    }
    // Looked up after the rows, because one of them may have changed the object.
    const Entity* entity = app.space().doc.entity(object);
    // This relies on the property "block" being there for inserts only, since the name is read
    // without testing the kind.
    if (edits_block) frame.start("BEDIT", {entity->as<Insert>()->name.str()});
    // The command expects a picked object with a point. The user pressed a button and didn't click
    // on the canvas, so the centre of the view serves as the point.
    if (edits_hatch) frame.start("HATCHEDIT", {PickedObject{object, app.space().view.center}});
}

void identity_rows(const Entity& entity) {
    read_only_value("Object ID", std::to_string(entity.id));
    // A group of 0 means that the object is in no group.
    if (entity.group) read_only_value("Group", std::to_string(entity.group));
}

void vertex_rows(App& app) {
    const auto vertex = vertices::shown(app);
    if (!vertex) return;
    {
        const Row row({.label = "Vertex"});
        if (icon_button("", "Previous vertex", {.shown = "◀"})) vertices::go(app, -1);
        // Vertices are counted from 0 inside and from 1 for the user: number 0 of 5 vertices reads
        // "1 of 5".
        text(message("{} of {}", vertex->number + 1, vertex->count));
        if (icon_button("", "Next vertex", {.shown = "▶"})) vertices::go(app, 1);
    }
    // Begins after the arrows, so the user can still go through the vertices of an object on a
    // locked layer, while the fields below are disabled. For the same reason `one_object` calls
    // the `category` that has no guard of its own.
    const Changing changing(app);
    // The labels are the same for each vertex. The number tells their fields apart, so the field
    // of one vertex isn't taken for that of the next.
    const Scope scope(vertex->number);
    const auto row = [&](std::string_view label, Property::Kind kind, double value,
                         vertices::Part part) {
        // `typed_number` returns nothing for a refused or unchanged number, so `set` runs only for
        // a real change.
        if (const auto typed = typed_number(app, label, kind, value))
            vertices::set(app, part, *typed, run_of_changes());
    };
    row("Vertex X", Property::Kind::Length, vertex->at.x, vertices::Part::X);
    row("Vertex Y", Property::Kind::Length, vertex->at.y, vertices::Part::Y);
    if (vertex->bulge) row("Bulge", Property::Kind::Number, *vertex->bulge, vertices::Part::Bulge);
}

void one_object(Frame& frame, EntityIndex object) {
    App& app = frame.app;
    const Entity entity = *app.space().doc.entity(object);  // a copy, since a row may change it
    const GeomKind kind = entity.kind();
    // A hatch, or an object of the kind Other, gets no geometry category.
    if (kind != GeomKind::Hatch && kind != GeomKind::Other)
        category(app, "Geometry", true, [&] { geometry_rows(app); });
    if (const std::string_view title = contents_title(kind); !title.empty())
        category(app, title, true, [&] { contents_rows(frame, object); });
    if (kind != GeomKind::Pline && kind != GeomKind::Spline)
        category(app, "Misc", true, [&] { identity_rows(entity); });
    if (vertices::of(entity.geom)) category("Vertices", true, [&] { vertex_rows(app); });
}

void several_objects(App& app) {
    category(app, "Geometry", true, [&] { geometry_rows(app); });
    const SelectionSummary& summary = properties::selected(app);
    // The kinds whose vertices or contents can be edited only for a single object. One object of
    // such a kind in the selection is enough for the note.
    constexpr GeomKind with_more[]{GeomKind::Pline, GeomKind::Spline,  GeomKind::Hatch,
                                   GeomKind::Solid, GeomKind::Wipeout, GeomKind::Leader,
                                   GeomKind::Table};
    if (std::ranges::any_of(with_more, [&](GeomKind kind) { return summary.has(kind); }))
        muted_text("Select one object to edit its vertices or contents.");
}

void type_choice(Frame& frame) {
    App& app = frame.app;
    const SelectionSummary& summary = properties::selected(app);
    const auto counted = [](std::string_view name, std::string_view count) {
        return message("{} ({})", name, count);
    };
    const std::string all = counted("All", fmt_thousands(summary.selected));
    const std::string type = app.properties->type;
    // The closed list shows one of three texts: "No selection", the count of all objects, or a
    // type with its count. If there is only one type, its name appears even without a choice: 5
    // lines read as their type with (5), not as "All (5)".
    std::string chosen = summary.types.empty() ? "No selection" : all;
    for (const auto& each : summary.types) {
        if (each.name == type || summary.types.size() == 1)
            chosen = counted(each.name, fmt_thousands(each.count));
    }
    // Three cases have to stay apart: no value means that nothing was picked, an empty name means
    // all types, and any other name means that type.
    std::optional<std::string_view> picked;
    if (const DropDown list("Object type", chosen); list) {
        if (!summary.types.empty() && menu_row(all, {.checked = type.empty()})) picked = "";
        for (const auto& each : summary.types) {
            if (menu_row(counted(each.name, fmt_thousands(each.count)),
                         {.checked = each.name == type}))
                picked = each.name;
        }
        separator();
        if (menu_row("Select All")) frame.start("SELECTALL");
        if (menu_row("Quick Select...")) frame.start("QSELECT");
    }
    // Applied after the list has ended, because the loop above runs over the summary that a new
    // choice can change.
    if (picked) properties::show_type(app, *picked);
}

}  // namespace

void selection_toolbar(Frame& frame) {
    App& app = frame.app;
    const Row row({.gap = 3});
    type_choice(frame);
    if (icon_button("qselect", "Quick Select")) frame.start("QSELECT");
    if (icon_button("selall", "Select Objects")) frame.start("SELECT");
    const bool adds = app.aids->pick_add;
    if (icon_button("", "PICKADD",
                    {.shown = adds ? "+" : "1",
                     .tooltip = adds ? "PICKADD is on. Picks add to the selection."
                                     : "PICKADD is off. Picks replace the selection."}))
        frame.start("PICKADD");
}

void property_message(App& app) {
    const std::string said = app.properties->message;
    if (!said.empty()) text(said, {.size = TextSize::Label, .color = theme::refusal});
}

void refused_value(App& app) {
    if (app.properties->message.empty()) return;
    // `two_lines` is the height of a message of two lines. `beside` is the width that the message
    // can't use: that of the "Dismiss" button and of the palette's frame.
    constexpr float two_lines = 34, beside = 120;
    // The narrowest palette, 342 wide, leaves 342 - 120 = 222 for the message.
    const float width = app.interface->palettes_width - beside;
    const Row row({.height = two_lines});
    {
        const Column column({.width = width});
        long_text(app.properties->message,
                  {.size = TextSize::Label, .color = theme::refusal, .wrap_width = width},
                  two_lines);
    }
    if (button("Dismiss")) app.properties->message.clear();
}

void properties_palette(Frame& frame) {
    App& app = frame.app;
    const bool any = !properties::selected(app).objects.empty();
    // Makes `shown` part of the identity of the widgets below, so their state isn't carried over
    // when it changes.
    const Scope scope(app.properties->shown);
    if (!any) {
        for_new_objects(app);
    } else {
        locked_note(properties::selected(app));
        category(app, "General", true, [&] { object_rows(app); });
    }
    category(app, "3D Visualization", false, [] {
        read_only_value("Visual style", "2D Wireframe");
        read_only_value("Material", "Unavailable", "The native renderer supports 2D only.");
    });
    // `any` is from before the rows. This branch depends on what was selected when the layout
    // began, and the test below on what is selected now.
    if (!any) return category(app, "View", true, [&] { view_rows(app); });
    // If the rows above have just moved the selected objects to a layer that is off, nothing is
    // selected any more.
    if (properties::selected(app).objects.empty()) return;
    if (properties::selected(app).has_annotations())
        category(app, "Annotation", true, [&] { annotation_rows(app); });
    if (!properties::shows_one_type(app)) {
        return muted_text(
            "These objects are of different types. Pick one type in the list above to edit its "
            "geometry.");
    }
    // The index is passed by value, so `one_object` can go on using it if a row changes the
    // selection.
    if (const Picks& objects = properties::selected(app).objects; objects.size() == 1) {
        one_object(frame, objects.front());
    } else {
        several_objects(app);
    }
}

}  // namespace quv::ui
