/*
 * Lays out the strip at the top of the window, 36 points high, from left to right. Buttons for
 * quick commands come first, then the workspace list, the title and the button for the tool
 * search. The widgets act at once when they are used: they start a command through the frame,
 * switch the workspace or open a dialog. The title is the only part that adapts its position, and
 * it gives way if the row is too full.
 */
#include <algorithm>
#include <cmath>

#include "app/dialogs/tool_search.h"
#include "app/drawings/steps.h"
#include "app/input/shortcuts.h"
#include "app/interface/start_page.h"
#include "app/interface/workspaces.h"
#include "base/text.h"
#include "ui/frame/frame.h"
#include "ui/frame/quick_access.h"
#include "ui/toolkit/layout.h"
#include "ui/toolkit/menus.h"
#include "ui/toolkit/picture.h"
#include "ui/toolkit/widget_notes.h"
#include "ui/toolkit/widgets.h"
#include "ui/toolkit/windows.h"

namespace quv::ui {
namespace {

// Only UNDO and REDO can be disabled: while the start page is open, or if there is no step to
// take. Every other button stays enabled.
bool is_enabled(const QuickButton& quick, App& app) {
    const bool seen = !app.start_page->open;
    if (quick.command == "UNDO") return seen && steps::can_undo(app);
    if (quick.command == "REDO") return seen && steps::can_redo(app);
    return true;
}

std::string title_text(const Drawing& drawing) {
    // While a block is edited, its name replaces the drawing's title, and the star for unsaved
    // changes is not shown.
    if (drawing.block) return message("Block Editor - {}", drawing.block->name);
    return message("{}   {}{}{}", program_title, drawing.title(), drawing.path ? ".quvcad" : "",
                   drawing.has_unsaved_changes() ? "*" : "");
}

/// Shows the title in the middle of the window, or as near to it as the row has room.
void title(const Frame& frame) {
    const std::string shown = title_text(frame.app.drawing());
    const Picture room("", {0, theme::row_height}, {.fills = true, .enabled = false});
    constexpr float enough = 100;  // screen points; room for the beginning of a name
    // The limit to the room's width also keeps the bounds of the clamp below in order, as `right -
    // width` can't be less than `left`.
    const float width = std::min(std::ceil(text_extent(shown).width), room.place().width());
    if (width < enough) return;
    // For example, in a room from 400 to 900 with the window's centre at 500, a title 300 wide
    // would start at 350. It is moved to 400.
    const float left = std::clamp(frame.free.center().x - width / 2, room.place().left,
                                  room.place().right - width);
    const ScreenRect place{left, room.place().top, left + width, room.place().bottom};
    room.pen.text_in(place, shown, theme::text);
    note_widget(Widget::Text, shown, "", place);
}

void workspace_choice(App& app) {
    const DropDown list("Workspace", workspaces::current(app).name,
                        {.width = 170, .tooltip = "Workspace"});
    if (list) workspace_rows(app);
}

void search_box(Frame& frame) {
    constexpr float enough = 1100;
    const bool has_room = frame.free.width() >= enough;
    // In a narrow window only the shortcut remains.
    const std::string shown = message("{}{}", has_room ? "Type a keyword or phrase     " : "",
                                      shortcuts::of("tool search"));
    if (button("Find a tool", {.size = TextSize::Label,
                               .color = theme::muted,
                               .enabled = !frame.app.start_page->open,
                               .shown = shown,
                               .tooltip = "Find a tool"}))
        frame.app.dialogs.open(ToolSearch());
}

}  // namespace

void workspace_rows(App& app) {
    const Workspace& current = workspaces::current(app);
    for (const Workspace& workspace : workspaces::all) {
        // Compares addresses, so `current` must refer to an element of `workspaces::all`. A copy
        // would never be checked.
        if (menu_row(workspace.name, {.checked = &workspace == &current}))
            workspaces::use(app, workspace);
    }
}

void title_row(Frame& frame) {
    const Panel panel("title", frame.take_top(36), {theme::strip, {8, 5}});
    const Row row({.gap = 2});
    application_menu(frame);
    gap(6);
    for (const QuickButton& quick : quick_access) {
        if (!frame.app.interface->is_on(quick.option)) continue;
        if (icon_button(quick.icon, quick.label,
                        {.enabled = is_enabled(quick, frame.app), .tooltip = quick.tooltip()})) {
            frame.start(quick.command);
        }
    }
    separator();
    workspace_choice(frame.app);
    gap(8);
    title(frame);
    search_box(frame);
}

}  // namespace quv::ui
