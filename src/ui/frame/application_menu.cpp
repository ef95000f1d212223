#include <array>
#include <cmath>
#include <numbers>

#include "app/files/files.h"
#include "app/files/recent_files.h"
#include "app/input/shortcuts.h"
#include "app/interface/tools.h"
#include "ui/frame/frame.h"
#include "ui/toolkit/layout.h"
#include "ui/toolkit/menus.h"
#include "ui/toolkit/picture.h"

// The button with the program's name in the upper left corner of the window. Its menu has the
// commands for files and the drawings that were opened last.
namespace quv::ui {
namespace {

constexpr float menu_width = 210, recent_width = 280;

struct Entry {
    std::string_view label, command;
};
constexpr Entry first[]{{"New", "NEW"}, {"Open", "OPEN"}, {"Save", "SAVE"}, {"Save As", "SAVEAS"}};
constexpr Entry import[]{
    {"DXF Drawing…", "DXFIN"}, {"PDF Vector Paths…", "PDFIMPORT"}, {"CSV Data Link…", "DATALINK"}};
constexpr Entry output[]{
    {"PDF", "EXPORTPDF"}, {"SVG", "EXPORTSVG"}, {"PNG", "EXPORTPNG"}, {"DXF", "EXPORTDXF"}};
constexpr Entry publish[]{{"Publish", "PUBLISH"}};
constexpr Entry print[]{{"Plot", "PLOT"},
                        {"Preview", "PREVIEW"},
                        {"Batch Plot", "PUBLISH"},
                        {"Page Setup Manager", "PAGESETUP"}};
constexpr Entry utilities[]{
    {"Units", "UNITS"}, {"Audit", "AUDIT"}, {"Recover", "RECOVER"}, {"Purge", "PURGE"}};
constexpr Entry close[]{{"Close", "CLOSE"}};

void rows(Frame& frame, std::span<const Entry> entries) {
    for (const Entry& entry : entries) {
        if (menu_row(entry.label, {.shortcut = shortcuts::of(entry.command),
                                   .icon = tools::icon_of(entry.command)}))
            frame.start(entry.command);
    }
}

void rows_beside(Frame& frame, std::string_view title, std::span<const Entry> entries) {
    if (const SubMenu menu(title); menu) rows(frame, entries);
}

void commands(Frame& frame) {
    const Column column({.width = menu_width, .gap = 1});
    rows(frame, first);
    separator();
    rows_beside(frame, "Import", import);
    rows_beside(frame, "Export", output);
    rows(frame, publish);
    rows_beside(frame, "Print", print);
    rows_beside(frame, "Drawing Utilities", utilities);
    rows(frame, close);
    separator();
    const Row row;
    for (const Entry& entry : {Entry{"Options", "OPTIONS"}, Entry{"Exit quvCAD", "EXIT"}}) {
        if (button(entry.label)) frame.start(entry.command);
    }
}

void recent_drawings(Frame& frame) {
    const Column column({.width = recent_width, .gap = 1});
    gap(4);  // aligns the heading with the first command beside it
    text("Recent Documents");
    gap(4);
    if (frame.app.files->recent.empty()) muted_text("No recent drawings");
    for (const RecentDrawing& drawing : frame.app.files->recent) {
        if (menu_row(drawing.path.filename().string(),
                     {.enabled = drawing.exists, .icon = "open", .tooltip = drawing.path.native()}))
            frame.after_layout([path = drawing.path](App& app) { files::open(app, path); });
    }
}

bool sign_is_pressed() {
    const std::string_view name = "quvCAD";
    const float side = 26;
    const Size extent = text_extent(name, TextSize::Large);
    const Picture sign("Application menu", {side + extent.width + 12, side},
                       {.tooltip = "Application menu"});
    if (!sign.visible()) return sign.pressed();
    const ScreenRect& place = sign.place();
    if (sign.hovered()) sign.pen.fill(place, theme::hovered, theme::rounding);
    const ScreenPoint middle{place.left + 13, place.center().y + 1};
    const float radius = 6.5f, slant = std::numbers::sqrt2_v<float> / 2;
    sign.pen.arc(middle, radius, 0, 2 * std::numbers::pi_v<float>, theme::text, 2);
    const ScreenPoint touch{middle.x + radius * slant, middle.y - radius * slant};
    constexpr float half = 6;
    sign.pen.line({touch.x - half, touch.y - half}, {touch.x + half, touch.y + half}, theme::accent,
                  2);
    sign.pen.text({place.left + side + 3, std::round(place.center().y - extent.height / 2)}, name,
                  theme::text, TextSize::Large);
    return sign.pressed();
}

}  // namespace

void application_menu(Frame& frame) {
    const bool opens = sign_is_pressed();
    if (opens) recent_files::refresh(frame.app);
    const Menu menu("application", opens);
    if (!menu) return;
    const Row row;
    commands(frame);
    recent_drawings(frame);
}

}  // namespace quv::ui
