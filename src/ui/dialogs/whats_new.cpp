#include <algorithm>
#include <span>

#include "app/dialogs/program_dialogs.h"
#include "base/text.h"
#include "ui/dialogs/dialogs.h"
#include "ui/toolkit/layout.h"
#include "ui/toolkit/widgets.h"
#include "ui/toolkit/windows.h"

namespace quv::ui {
namespace {

struct News {
    std::string_view title;
    std::span<const std::string_view> items;
};
constexpr std::string_view commands[]{
    "XLINE and RAY construction lines, REVCLOUD revision clouds, ELLIPSEARC and BREAKLINE.",
    "MEASUREGEOM measures distance, radius, angle and area in one command.",
    "GRID and SNAP take a spacing or ON and OFF. OSNAP opens the object snap settings.",
    "ISODRAFT for isometric drawing: ortho follows the Left, Top or Right plane (F5 cycles).",
    "GROUPBOX draws a box around selected groups. PROPERTIES opens the properties panel.",
    "ACCOUNT and STATUS open the quvCAD account and status pages. SURVEY sends feedback.",
};
constexpr std::string_view updates[]{
    "quvCAD 2027 tells you when an update is out and can update itself.",
};
constexpr std::string_view output[]{
    "Layer tools: LAYISO, LAYUNISO, LAYOFF, LAYON, LAYMCUR, LAYLCK, LAYULK, LAYFRZ, LAYTHW and "
    "LAYMCH.",
    "Hide and isolate objects, groups, PURGE and AUDIT.",
    "UNITS with architectural, engineering, fractional and scientific lengths.",
    "Layouts with title blocks and viewports, page setup and viewport scales.",
    "PLOT to PDF, EXPORTSVG and EXPORTPNG. Binary DXF files open. Autosave and recovery.",
};
constexpr std::string_view annotation[]{
    "77 hatch patterns, gradients, dimensions of every kind, leaders, tables and multiline text.",
    "Blocks, the block editor and associative arrays.",
};
constexpr std::string_view editing[]{
    "Trim, extend, fillet, chamfer, break, join, offset, stretch, arrays and more.",
};
constexpr News all_news[]{
    {"More commands", commands},
    {"Updates", updates},
    {"Layers, layouts and output", output},
    {"Annotation, blocks and hatches", annotation},
    {"Editing", editing},
};

constexpr float width = 520;

void show_item(std::string_view item) {
    const Row row;
    {
        const Column bullet({.width = 8});
        text("•");
    }
    const Column column;
    text(item, {.wrap_width = width - 40});
}

}  // namespace

void show_dialog(Frame& frame, WhatsNew&) {
    constexpr float highest = 420, around = 170;
    const Modal modal("What's new in quvCAD", width);
    text(message("You have {}.", program_title), {.color = theme::muted});
    {
        const float room = frame.window.size().height - around;
        const ScrollArea area("news", {.height = std::clamp(room, 60.0f, highest)});
        for (const News& news : all_news) {
            gap();
            text(news.title, {.size = TextSize::Large});
            for (const std::string_view item : news.items) show_item(item);
        }
    }
    gap();
    if (button("Close", {.style = ButtonLook::Main, .cancels = true}))
        frame.app.dialogs.close<WhatsNew>();
}

}  // namespace quv::ui
