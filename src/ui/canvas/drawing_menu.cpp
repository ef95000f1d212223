/*
 * Lays out, frame by frame, the rows that a right click shows while no command runs. When the menu
 * opens, drawing_menu takes a snapshot of the selection, the click and the clipboard into the
 * canvas state. Later frames work from that snapshot until the moment of the space no longer
 * matches it. The rows go through Rows, which ties each one either to a function that runs after
 * layout or to a command to start. A snapshot with selected objects leads to for_selection, an
 * empty one to for_drawing, and both share the clipboard and properties rows.
 */
#include "app/drawings/steps.h"
#include "app/input/command_line.h"
#include "app/input/shortcuts.h"
#include "app/interface/interface_options.h"
#include "app/interface/palettes.h"
#include "app/interface/tools.h"
#include "app/pointer/pointer.h"
#include "app/properties/properties.h"
#include "base/numbers.h"
#include "base/text.h"
#include "display/tess/tess.h"
#include "formats/clipboard.h"
#include "model/draw_orders.h"
#include "ui/canvas/canvas.h"
#include "ui/toolkit/layout.h"
#include "ui/toolkit/menus.h"

// The context menu of the drawing while no command runs. It offers what can be done with the
// selected objects or, if nothing is selected, with the drawing.
namespace quv::ui {
namespace {

// Holds references only, so it must not outlive the frame or the snapshot. drawing_menu makes a
// new one for each layout. `app` is initialised from `frame`, which works because `frame` is
// declared before it.
struct Rows {
    Frame& frame;
    const CanvasState::DrawingMenu& menu;
    App& app = frame.app;

    // The action waits in after_layout instead of running at once, so the rows that follow are
    // still laid out from the state that this row saw.
    void act(std::string_view label, const MenuRowLook& look, Frame::Act what) {
        if (menu_row(label, look)) frame.after_layout(std::move(what));
    }
    void command(std::string_view label, std::string_view name, MenuRowLook look = {},
                 std::vector<CommandInput> answers = {}) {
        look.icon = tools::icon_of(name);
        look.shortcut = shortcuts::of(name);
        if (menu_row(label, look)) frame.start(name, std::move(answers));
    }
    /// Lays out a menu row that starts a command for `object`. The command then doesn't ask for an
    /// object.
    void command_on(EntityIndex object, std::string_view label, std::string_view name) {
        // The answer carries the point stored when the menu opened, not the present pointer
        // position, which by now is on the menu row.
        command(label, name, {.enabled = menu.selected.can_change()},
                {PickedObject{object, menu.at}});
    }
};

// Reads the live selection. Actions that run after layout call this again rather than using the
// snapshot's list.
const Picks& selected(const App& app) { return app.space().selection.indices(); }

// --- what only some objects offer ----------------------------------------------------

void rows_of_insert(Rows& rows, EntityIndex object, const Insert& insert) {
    // An insert with `arr` set gets this row alone, as the return skips the block editor.
    if (insert.arr) return rows.command_on(object, "Edit Array", "ARRAYEDIT");
    // BEDIT is answered with the insert's name, not with the picked object as in command_on.
    rows.command("Block Editor", "BEDIT", {.enabled = rows.menu.selected.can_change()},
                 {insert.name.str()});
}

// Neither row needs one picked object as an answer, so both also serve a selection of several
// dimensions.
void rows_of_dimensions(Rows& rows) {
    rows.command("Dimension Style...", "DIMSTYLE");
    if (!rows.menu.selected.has_own_dim_text) return;
    rows.act("Remove Text Override", {}, [](App& app) {
        // The result of find is dereferenced without a test, so the property contents must keep an
        // entry with the key "override".
        const Property& text = *properties::find(properties::contents(), "override");
        const Space& space = app.space();
        const StyleContext& styles = space.scene.styles(space.doc, app.toggles);
        properties::change(app, with_own_dim_text(space.doc, selected(app)),
                           {.write = [&](Entity& dim) { text.write(dim, std::string(), styles); }});
    });
}

/// The command that edits the text or shape of an object, and its label in the menu.
struct Editor {
    std::string_view label, command;  // empty for objects without an editor
};
// The first matching kind decides. `at` matters only for tables: where cell_at finds a cell, the
// editor is TEXTEDIT, elsewhere the table has none. Lines and arcs share PEDIT with polylines
// under another label.
Editor editor_of(const Entity& entity, P at) {
    if (entity.as<Line>() || entity.as<Arc>()) return {"Convert to Polyline", "PEDIT"};
    if (entity.as<Pline>()) return {"Polyline Edit", "PEDIT"};
    if (entity.as<Text>()) return {"Edit Text", "TEXTEDIT"};
    if (entity.hatch()) return {"Hatch Editor", "HATCHEDIT"};
    if (entity.as<Leader>()) return {"Edit Leader Text", "TEXTEDIT"};
    if (entity.dim()) return {"Edit Dimension Text", "TEXTEDIT"};
    if (entity.table() && table::cell_at(*entity.table(), at))
        return {"Edit Table Text", "TEXTEDIT"};
    return {};
}

void rows_of_kind(Rows& rows) {
    const SelectionSummary& chosen = rows.menu.selected;
    // Rows for a kind make sense only if all selected objects have the same type. A line and a
    // text give two types and end here.
    if (chosen.types.size() != 1) return;
    const EntityIndex first = chosen.objects.front();
    const Entity* entity = rows.app.space().doc.entity(first);
    // The snapshot holds an index, so the object is looked up again in each frame. If the lookup
    // finds nothing, the rows are left out.
    if (!entity) return;
    const bool is_one = chosen.selected == 1;
    const auto [label, command] = editor_of(*entity, rows.menu.at);
    const Insert* insert = entity->as<Insert>();
    if (is_one && !command.empty()) rows.command_on(first, label, command);
    if (is_one && insert) rows_of_insert(rows, first, *insert);
    if (entity->dim()) rows_of_dimensions(rows);
    // Repeats the conditions of the rows above, so that a separator never stands without a row.
    // Three dimensions give is_one = false but still have their dimension rows, so it is drawn.
    // Three lines have no rows here and get none.
    if (entity->dim() || (is_one && (insert || !command.empty()))) separator();
}

// --- submenus --------------------------------------------------------------------------

void recent_input(Rows& rows) {
    const auto recent = recent_commands(rows.app.log);
    // Without recent commands the whole submenu is left out, rather than shown empty.
    if (recent.empty()) return;
    const SubMenu menu("Recent Input");
    if (!menu) return;
    for (const std::string_view name : recent) rows.command(name, name);
}

void clipboard(Rows& rows) {
    const SubMenu menu("Clipboard");
    if (!menu) return;
    // Copying needs only a selection, while cutting also changes the objects and so needs
    // can_change as well. Pasting depends on the clipboard alone and works without a selection.
    const bool any = rows.menu.selected.selected > 0, filled = rows.menu.can_paste;
    rows.command("Cut", "CUTCLIP", {.enabled = any && rows.menu.selected.can_change()});
    rows.command("Copy", "COPYCLIP", {.enabled = any});
    rows.command("Copy with Base Point", "COPYBASE", {.enabled = any});
    rows.command("Paste", "PASTECLIP", {.enabled = filled});
    rows.command("Paste as Block", "PASTEBLOCK", {.enabled = filled});
    rows.command("Paste to Original Coordinates", "PASTEORIG", {.enabled = filled});
}

void isolation(Rows& rows, std::size_t hidden) {
    const SubMenu menu("Isolate");
    if (!menu) return;
    rows.command("Isolate Objects", "ISOLATEOBJECTS");
    rows.command("Hide Objects", "HIDEOBJECTS");
    // Depends on the hidden objects of the drawing, not on the selection: with `hidden` at 0 there
    // is nothing to bring back.
    rows.command("End Object Isolation", "UNISOLATEOBJECTS", {.enabled = hidden > 0});
}

void draw_order(Rows& rows) {
    const SubMenu menu("Draw Order");
    if (!menu) return;
    const auto put = [&](std::string_view label, NewDrawOrders::Place place) {
        // `place` is captured by value because the action runs after layout, when the call of
        // `put` has long returned.
        rows.act(label, {.enabled = rows.menu.selected.can_change()}, [place](App& app) {
            // The new orders are worked out once from the document and the whole selection, before
            // the first write. Each write then only maps an object's old order to its new one.
            const NewDrawOrders orders(app.space().doc, selected(app), place);
            properties::change(app, selected(app), {.write = [&](Entity& entity) {
                                   entity.dorder = orders.of(entity.dorder);
                               }});
        });
    };
    put("Bring to Front", NewDrawOrders::Place::Front);
    put("Send to Back", NewDrawOrders::Place::Back);
}

void groups(Rows& rows) {
    const SubMenu menu("Group");
    if (!menu) return;
    const SelectionSummary& chosen = rows.menu.selected;
    // Objects on locked layers don't count towards the two that a group needs: 3 selected with 2
    // locked leave 1, so the row is off.
    rows.command("Group", "GROUP", {.enabled = chosen.selected - chosen.locked >= 2});
    rows.command("Ungroup", "UNGROUP", {.enabled = rows.menu.can_ungroup});
}

// --- the whole menu ----------------------------------------------------------------------

void repetition(Rows& rows) {
    const std::string& last = rows.app.command_line->last_command;
    // Before the first command there is nothing to repeat, and the separator goes with the row. No
    // answers are passed, so a repeated command asks for its input anew.
    if (!last.empty()) {
        rows.command(message("Repeat {}", last), last, {.shortcut = "Enter"});
        separator();
    }
    recent_input(rows);
}

void modification(Rows& rows) {
    const SelectionSummary& chosen = rows.menu.selected;
    // One condition governs the six rows from Erase to Mirror. COPY is among them, so it can be
    // off while COPYCLIP in the clipboard submenu is on.
    const bool enabled = chosen.can_change();
    rows.command("Erase", "ERASE", {.shortcut = "Del", .enabled = enabled});
    rows.command("Move", "MOVE", {.enabled = enabled});
    rows.command("Copy Selection", "COPY", {.enabled = enabled});
    rows.command("Scale", "SCALE", {.enabled = enabled});
    rows.command("Rotate", "ROTATE", {.enabled = enabled});
    rows.command("Mirror", "MIRROR", {.enabled = enabled});
    // Without a compound object the row is missing. With one it is present, but can still be off.
    if (chosen.holds_compound) rows.command("Explode", "EXPLODE", {.enabled = chosen.can_explode});
}

void annotation(Rows& rows) {
    const SelectionSummary& chosen = rows.menu.selected;
    if (chosen.annotations == 0) return;
    // One row serves both directions, and a mixed selection is made uniform first. With 3 of 5
    // annotations annotative, 3 < 5 offers "Make Annotative"; with 5 of 5 it offers "Remove
    // Annotative".
    const bool make = chosen.annotative_ones < chosen.annotations;
    rows.act(make ? "Make Annotative" : "Remove Annotative",
             {.enabled = chosen.can_change(),
              .tooltip = "Annotative objects are sized on paper and follow the annotation scale"},
             [make](App& app) { properties::make_annotative(app, selected(app), make); });
}

void properties_row(Rows& rows) {
    // `act` looks up neither icon nor shortcut, unlike `command`, so both are passed here.
    rows.act("Properties", {.shortcut = shortcuts::of("PROPERTIES"), .icon = "properties"},
             [](App& app) { palettes::show(app, Palettes::Properties); });
}

void for_selection(Rows& rows, std::size_t hidden) {
    const SelectionSummary& chosen = rows.menu.selected;
    if (chosen.locked > 0) {
        // If can_change still holds, the locked objects are only counted: 2 locked ones give "2 on
        // locked layers will be skipped". Otherwise the note explains why the rows below are off.
        muted_text(chosen.can_change()
                       ? message("{} on locked layers will be skipped", chosen.locked)
                       : "On locked layers: changes are off");
    }
    rows_of_kind(rows);
    clipboard(rows);
    isolation(rows, hidden);
    separator();
    modification(rows);
    separator();
    draw_order(rows);
    groups(rows);
    annotation(rows);
    separator();
    rows.command("Select Similar", "SELECTSIMILAR");
    rows.act("Deselect All", {.shortcut = "Esc"}, [](App& app) { app.space().selection.clear(); });
    rows.command("Quick Select...", "QSELECT");
    separator();
    properties_row(rows);
    rows.act("Quick Properties", {.shortcut = shortcuts::of("QUICKPROPERTIES")},
             [](App& app) { app::toggle_quick_properties(*app.interface); });
}

void for_drawing(Rows& rows, std::size_t hidden) {
    clipboard(rows);
    // Isolating and hiding need objects, so without a selection only the way out of an isolation
    // is offered, and only while something is hidden.
    if (hidden > 0)
        rows.command(message("End Object Isolation ({} hidden)", fmt_thousands(hidden)),
                     "UNISOLATEOBJECTS");
    separator();
    // Undo and Redo call the functions of `steps` directly instead of starting commands. Whether
    // they are possible is asked in each frame, not taken from the snapshot.
    rows.act(
        "Undo",
        {.shortcut = shortcuts::of("UNDO"), .enabled = steps::can_undo(rows.app), .icon = "undo"},
        steps::undo);
    rows.act(
        "Redo",
        {.shortcut = shortcuts::of("REDO"), .enabled = steps::can_redo(rows.app), .icon = "redo"},
        steps::redo);
    separator();
    rows.command("Pan", "PAN");
    rows.command("Zoom Extents", "ZOOM_E");
    separator();
    rows.command("Select All", "SELECTALL");
    rows.command("Quick Select...", "QSELECT");
    rows.command("Find...", "FIND");
    properties_row(rows);
    separator();
    rows.command("Drafting Settings...", "DSETTINGS");
}

/// Whether the clipboard may have objects to paste. If a busy program owns the clipboard and
/// doesn't answer at once, the answer is yes: PASTECLIP asks that program again.
bool can_paste(Frame& frame) {
    // Objects in the program's own memory settle the question without asking the window system.
    // Otherwise the beginning of the clipboard's content is enough to decide.
    if (frame.app.memory.clipboard.entities) return true;
    const auto beginning = frame.window.glance_at_clipboard();
    return !beginning || clipboard::holds_objects(*beginning);
}

CanvasState::DrawingMenu look_at_selection(Frame& frame) {
    const App& app = frame.app;
    const Document& doc = app.space().doc;
    SelectionSummary chosen = summarize(doc, selected(app));
    // Must be worked out before `chosen` is moved into the result below, as it reads
    // chosen.objects. The flag in_groups is tested first, so ungrouped selections need no search
    // for groups.
    const bool can_ungroup = chosen.in_groups && !doc.group_ids_of(chosen.objects).empty();
    // `moment` marks the state of the space that the snapshot belongs to. If the pointer is not in
    // the drawing, the centre of the view serves as the place of the click.
    return {.moment = app.space().moment(),
            .at = pointer::in_drawing(app).value_or(app.space().view.center),
            .selected = std::move(chosen),
            .can_ungroup = can_ungroup,
            .can_paste = can_paste(frame)};
}

}  // namespace

void drawing_menu(Frame& frame, bool open) {
    App& app = frame.app;
    CanvasState::DrawingMenu& about = frame.ui.canvas->drawing_menu;
    if (open) {
        // Comes before the snapshot, because it can change the selection that the snapshot
        // records. Taking the snapshot only on opening also spares the clipboard a question in
        // each frame.
        pointer::select_for_menu(app);
        about = look_at_selection(frame);
    }
    // If the space has changed since the snapshot, its indices and counts may no longer fit, so no
    // row may be built from them.
    if (about.moment != app.space().moment()) return;
    Rows rows{frame, about};
    const Menu menu("drawing", open, Menu::At::Pointer, 230);
    if (!menu) return;
    // Counted only once the menu is known to be open, so a closed menu doesn't cost a count in
    // each frame.
    const std::size_t hidden = app.space().usage.hidden_objects(app.space().doc);
    repetition(rows);
    about.selected.selected > 0 ? for_selection(rows, hidden) : for_drawing(rows, hidden);
}

}  // namespace quv::ui
