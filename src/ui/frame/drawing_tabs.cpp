#include "app/drawings/tabs.h"
#include "app/interface/start_page.h"
#include "ui/frame/frame.h"
#include "ui/toolkit/layout.h"
#include "ui/toolkit/menus.h"
#include "ui/toolkit/tabs.h"
#include "ui/toolkit/windows.h"

namespace quv::ui {
namespace {

constexpr float height = 23;

/// What a frame's clicks ask of the tabs; carried out once all are laid out.
struct Wishes {
    std::optional<std::size_t> chosen, closed, alone;
    std::string command;
};

void tab_menu(std::size_t tab, bool is_only_one, Wishes& wishes) {
    const Menu menu = context_menu("tab-menu" + std::to_string(tab));
    if (!menu) return;
    const auto row = [&](std::string_view label, std::string_view command,
                         std::string_view shortcut = {}) {
        if (!menu_row(label, {.shortcut = shortcut})) return;
        wishes.chosen = tab;
        wishes.command = command;
    };
    row("Save", "SAVE");
    row("Save As...", "SAVEAS");
    row("Close", "CLOSE");
    if (menu_row("Close Other Drawings", {.enabled = !is_only_one})) wishes.alone = tab;
    separator();
    row("New Drawing", "NEW", "Ctrl+N");
    row("Open...", "OPEN", "Ctrl+O");
}

}  // namespace

void drawing_tabs(Frame& frame) {
    App& app = frame.app;
    const Panel panel("tabs", frame.take_top(27), {theme::strip, {10, 2}});
    const TabStrip strip("drawings", height);
    const bool on_start_page = app.start_page->open;
    if (tab("Start", {.current = on_start_page}).chosen) start_page::open(app);
    Wishes wishes;
    for (std::size_t i = 0; i < app.drawings.size(); ++i) {
        const Drawing& drawing = *app.drawings[i];
        const TabPress press =
            tab(drawing.name() + (drawing.has_unsaved_changes() ? "*" : ""),
                {.current = i == app.current && !on_start_page, .closes = "Close this drawing"});
        if (press.chosen) wishes.chosen = i;
        if (press.closed || is_clicked(platform::Button::Middle)) wishes.closed = i;
        tab_menu(i, app.drawings.size() == 1, wishes);
    }
    if (button("New drawing", {.style = ButtonLook::Flat,
                               .height = height,
                               .color = theme::muted,
                               .shown = "+",
                               .tooltip = "New drawing · Ctrl+N"})) {
        frame.ui.chosen_command = "NEW";
    }
    if (wishes.closed) return tabs::close(app, *wishes.closed);
    if (wishes.alone) return tabs::close_others(app, app.drawings[*wishes.alone]->serial);
    if (wishes.chosen) tabs::show(app, *wishes.chosen);
    if (!wishes.command.empty()) frame.ui.chosen_command = wishes.command;
}

}  // namespace quv::ui
