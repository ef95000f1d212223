#include "app/drawings/tabs.h"
#include "app/input/shortcuts.h"
#include "app/interface/start_page.h"
#include "ui/frame/frame.h"
#include "ui/toolkit/layout.h"
#include "ui/toolkit/menus.h"
#include "ui/toolkit/tabs.h"
#include "ui/toolkit/windows.h"

namespace quv::ui {
namespace {

constexpr float height = 23;

void tab_menu(Frame& frame, std::size_t tab) {
    const Menu menu = context_menu("tab-menu" + std::to_string(tab));
    if (!menu) return;
    const auto row = [&](std::string_view label, std::string_view command,
                         std::string_view shortcut = {}) {
        if (!menu_row(label, {.shortcut = shortcut})) return;
        frame.after_layout([tab](App& app) { tabs::show(app, tab); });
        frame.start(command);
    };
    row("Save", "SAVE");
    row("Save As...", "SAVEAS");
    separator();
    row("Close", "CLOSE");
    const App& app = frame.app;
    if (menu_row("Close Other Drawings", {.enabled = app.drawings.size() > 1}))
        frame.after_layout(
            [kept = app.drawings[tab]->serial](App& app) { tabs::close_others(app, kept); });
    separator();
    row("New Drawing", "NEW", shortcuts::of("NEW"));
    row("Open...", "OPEN", shortcuts::of("OPEN"));
}

}  // namespace

void drawing_tabs(Frame& frame) {
    const App& app = frame.app;
    const Panel panel("tabs", frame.take_top(27), {theme::strip, {10, 2}});
    const TabStrip strip("drawings", height);
    const bool on_start_page = app.start_page->open;
    if (tab("Start", {.current = on_start_page}).chosen) frame.after_layout(start_page::open);
    for (std::size_t i = 0; i < app.drawings.size(); ++i) {
        const Drawing& drawing = *app.drawings[i];
        const Scope scope(drawing.serial);
        const TabPress press =
            tab(drawing.title() + (drawing.has_unsaved_changes() ? "*" : ""),
                {.current = i == app.current && !on_start_page, .closes = "Close this drawing"});
        if (press.closed || is_clicked(platform::Button::Middle)) {
            frame.after_layout([i](App& app) { tabs::close(app, i); });
        } else if (press.chosen) {
            frame.after_layout([i](App& app) { tabs::show(app, i); });
        }
        tab_menu(frame, i);
    }
    if (button("New drawing", {.style = ButtonLook::Flat,
                               .height = height,
                               .color = theme::muted,
                               .shown = "+",
                               .tooltip = shortcuts::written_in("New drawing · {NEW}")}))
        frame.start("NEW");
}

}  // namespace quv::ui
