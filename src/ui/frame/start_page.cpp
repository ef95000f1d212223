/*
 * Fills the free area with two columns: buttons that start a command by name, and a scrolling list
 * of recent files. The list comes from the App's files, and pressing an entry opens its path after
 * layout.
 */
#include "app/interface/start_page.h"

#include "app/files/files.h"
#include "app/pointer/pointer.h"
#include "ui/frame/frame.h"
#include "ui/toolkit/layout.h"
#include "ui/toolkit/widgets.h"
#include "ui/toolkit/windows.h"

// The start page: buttons for a new or an existing drawing, and the drawings that were opened last.
namespace quv::ui {
namespace {

void get_started(Frame& frame) {
    const Column column({.width = 220, .gap = 8});
    text("Get Started", {.size = TextSize::Heading});
    gap(14);
    const auto start = [&](std::string_view label, std::string_view command) {
        if (button(label, {.width = 210, .height = 34})) frame.start(command);
    };
    start("New", "NEW");
    start("Open…", "OPEN");
    start("Recover…", "RECOVER");
}

// The heading is laid out before the scroll area begins, so it stays in place while the list
// scrolls.
void recent_drawings(Frame& frame) {
    const std::vector<RecentDrawing>& recent = frame.app.files->recent;
    const Column column;
    text("Recent Documents", {.size = TextSize::Heading});
    gap(10);
    const ScrollArea area("recent-drawings");
    if (recent.empty()) return text("No recent drawings");
    for (const RecentDrawing& drawing : recent) {
        const Scope scope(drawing.path.string());  // files in two folders may have the same name
        if (button(drawing.path.filename().string()))
            frame.after_layout([path = drawing.path](App& app) { files::open(app, path); });
        text(drawing.path.string(), {.size = TextSize::Label, .color = theme::muted});
        separator();
    }
}

}  // namespace

// The panel covers whatever `frame.free` still holds, so parts that take space from the edges must
// be laid out earlier. The pointer position and the tile flag are cleared first, so neither keeps
// a value from a drawing shown before.
void start_page(Frame& frame) {
    constexpr Size margins{48, 64};
    frame.app.cursor->pointer.reset();
    frame.ui.over_tile = false;
    const Panel panel("start-page", frame.free, {.fill = theme::canvas, .margins = margins});
    const Row row({.gap = 48});
    get_started(frame);
    separator();
    recent_drawings(frame);
}

}  // namespace quv::ui
