/*
 * Sorts a right click on the canvas into the drawing's menu, an Enter, the snap override menu or
 * the menu of the running command. right_click_on_canvas calls the menu functions in each frame,
 * not just on a click, so that an open menu continues to be laid out; their flag is true only in
 * the frame of the click. selection_cycling_list works apart from this, on the list of candidates
 * that the cursor holds, until a choice or Escape ends it.
 */
#include "ui/toolkit/menus.h"

#include <utility>

#include "app/dialogs/drafting_settings.h"
#include "app/input/command_line.h"
#include "app/interface/interface_options.h"
#include "app/interface/tools.h"
#include "app/pointer/pointer.h"
#include "base/text.h"
#include "ui/canvas/canvas.h"
#include "ui/toolkit/focus.h"
#include "ui/toolkit/layout.h"
#include "ui/toolkit/windows.h"

// The menus that a right click on the canvas opens, and the list that asks which of several objects
// under a click is meant.
namespace quv::ui {
namespace {

bool asks_for_point(const App& app) {
    return app.active && app.active->command.prompt().takes.point;
}

void snap_override_menu(App& app, bool open) {
    const Menu menu("snap-override", open, Menu::At::Pointer);
    if (!menu) return;
    const auto choose = [&](SnapModes modes, std::string_view label) {
        app.aids->snap_override = modes;
        app.say(message("Object snap override: {} (next point only).", label));
    };
    // Asked again in each frame. If the command ends while the menu is open, the mask is 0 and
    // only the settings row stays enabled.
    const SnapModes possible =
        app.active ? pointer::possible_snaps(app.active->command.prompt()) : 0;
    for (const SnapMode& mode : object_snap_modes) {
        // With possible = 6, a mode with bit 2 is enabled, as 6 & 2 is not 0, while one with bit 1
        // is not.
        const bool enabled = (possible & mode.bit()) != 0;
        if (menu_row(mode.label, {.enabled = enabled})) choose(mode.bit(), mode.label);
    }
    separator();
    if (menu_row("None", {.enabled = possible != 0})) choose(0, "None");
    if (menu_row("Object Snap Settings...")) drafting::open_settings(app);
}

void cancel(App& app) {
    app.cancel();
    // Drops text already typed, so that it can't become input for the next command.
    app.command_line->clear();
}

void command_menu(Frame& frame, bool open) {
    App& app = frame.app;
    // The command can end while its menu is open, and everything below reads its prompt.
    if (!app.active) return;
    const Menu menu("in-command", open, Menu::At::Pointer);
    if (!menu) return;
    // Submitting or cancelling can end the command. Both wait until after layout because `options`
    // below refers into its prompt.
    if (menu_row("Enter")) frame.after_layout(command_line::submit);
    if (menu_row("Cancel", {.shortcut = "Esc"})) frame.after_layout(cancel);
    separator();
    const std::vector<std::string_view>& options = app.active->command.prompt().options;
    for (const std::string_view option : options) {
        if (menu_row(option)) frame.answer(Option{option});
    }
    if (!options.empty()) separator();
    if (menu_row("Zoom Extents", {.icon = tools::icon_of("ZOOM_E")})) frame.start("ZOOM_E");
    if (menu_row("QuickCalc", {.icon = tools::icon_of("QUICKCALC")})) frame.start("QUICKCALC");
    separator();
    if (menu_row("Right-click is Enter",
                 {.tooltip = "Skip this menu. Turn it back on from the status bar's ≡ "
                             "customization list"}))
        app.interface->turn(interface_option::menu_in_commands, false);
}

}  // namespace

void right_click_on_canvas(Frame& frame, const CanvasPointer& pointer) {
    App& app = frame.app;
    const bool clicked = pointer.right_pressed;
    // Shift matters only if the prompt takes a point. Otherwise the click is treated like one
    // without Shift.
    const bool override_snap = clicked && held_keys().shift && asks_for_point(app);
    const bool in_command = clicked && app.active && !override_snap;
    const bool is_enter = in_command && !app.interface->is_on(interface_option::menu_in_commands);
    // Must come before `submit`. If that Enter ended the command, app.active would be empty here
    // and the same click would also open the drawing's menu.
    drawing_menu(frame, clicked && !app.active);
    if (is_enter) command_line::submit(app);
    snap_override_menu(app, override_snap);
    command_menu(frame, in_command && !is_enter);
}

void selection_cycling_list(Frame& frame) {
    constexpr std::size_t most_rows = 30;
    App& app = frame.app;
    std::optional<SelectionCycling>& cycling = app.cursor->cycling;
    if (cycling && frame.keys.escape) cycling.reset();
    if (!cycling) return;
    // The list opens towards the middle of the canvas, where a long list has room.
    const ScreenPoint at = cycling->opened_at, middle = frame.ui.canvas_place.center();
    // The list changes sides only well to the right: with the middle at x = 800, clicks beyond
    // 1200 open it to the left. The pivot then puts its right edge, not its left, at the click.
    const bool left = at.x > middle.x * 1.5f, up = at.y > middle.y;
    const FloatingWindow window("selection-cycling",
                                {.place = {at.x + (left ? -14.0f : 14.0f), at.y + (up ? -10 : 10)},
                                 .pivot = {left ? 1.0f : 0.0f, up ? 1.0f : 0.0f}});
    // Reads and clears the flag in one step, so the list takes the key focus only in its first
    // frame.
    const bool opens = std::exchange(cycling->opens, false);
    make_key_panel(opens);
    if (opens) enter_key_panel();
    text("Selection", {.size = TextSize::Small, .color = theme::muted});
    const Document& doc = app.space().doc;
    std::optional<EntityIndex> hovered, chosen;
    // While the key focus is shown, the last hovered object is kept even if no row reports itself
    // below. Otherwise it is found anew in each frame.
    if (key_focus_is_shown()) hovered = cycling->hovered;
    std::size_t rows = 0;
    for (const EntityIndex index : cycling->candidates) {
        const Entity* entity = doc.entity(index);
        // Candidates that the document no longer has are skipped and don't use up one of the 30
        // rows.
        if (!entity) continue;
        if (++rows > most_rows) break;
        // Two objects of the same kind and layer have equal labels, so the index tells their rows
        // apart.
        const Scope scope(index);
        if (menu_row(message("{}  ·  {}", entity->display_name(), doc.layer_of(*entity).name),
                     {.has_mark = false}))
            chosen = index;
        if (is_hovered() || is_reached()) hovered = index;
    }
    cycling->hovered = hovered;
    // Waits until the loop is over, since choosing may change the list that the loop walks
    // through.
    if (chosen) pointer::choose_cycled(app, *chosen);
}

}  // namespace quv::ui
