/*
 * Finds tools by the words typed and starts the one that is pressed. Each frame searches anew,
 * draws a row for each result and remembers the command of a pressed row. The dialog is closed
 * before that command starts, so the command doesn't begin beneath it.
 */
#include "app/dialogs/tool_search.h"

#include <algorithm>
#include <cmath>

#include "app/app.h"
#include "base/text.h"
#include "ui/dialogs/dialogs.h"
#include "ui/toolkit/fields.h"
#include "ui/toolkit/icons.h"
#include "ui/toolkit/layout.h"
#include "ui/toolkit/picture.h"
#include "ui/toolkit/widgets.h"
#include "ui/toolkit/windows.h"

namespace quv::ui {
namespace {

/// Shows a tool in one row: its icon, name, description and shortcut. Returns whether the user has
/// pressed the row. Enter presses the first row.
bool row_is_pressed(const Tool& tool, bool is_first) {
    constexpr float height = 42, beside = 40;
    const Picture row(tool.label, {285, height},
                      {.fills = true,
                       .is_row = true,
                       .is_main = is_first,
                       .tooltip = message("{}\n{}", tool.command, tool.tooltip)});
    // A row outside the visible part skips the painting but still reports a press, because Enter
    // presses the first row even when it is scrolled away.
    if (!row.visible()) return row.pressed();
    const ScreenRect& place = row.place();
    if (row.hovered()) row.pen.fill(place, theme::hovered, theme::rounding);
    paint_icon(tool.icon, {place.left + 2, place.top + 4, place.left + 36, place.bottom - 4});
    const Clip clip(place);
    row.pen.text({place.left + beside, place.top + 4}, tool.label, theme::text);
    row.pen.text({place.left + beside, place.top + 22}, tool.tooltip, theme::muted,
                 TextSize::Label);
    // Aligns the shortcut to the right, 10 from the edge. With the edge at 485 and a width of
    // 40.4, it begins at 434.6, rounded to 435.
    const float width = text_extent(tool.shortcut, TextSize::Label).width;
    row.pen.text({std::round(place.right - 10 - width), place.top + 5}, tool.shortcut, theme::muted,
                 TextSize::Label);
    return row.pressed();
}

}  // namespace

void show_dialog(Frame& frame, ToolSearch& search) {
    constexpr std::size_t most_tools = 80;
    constexpr ModalLook floating{.top = 90, .darkens = false};
    constexpr float around = 140;  // height of the dialog without the list
    // Ctrl+K in the open dialog starts a new search.
    const bool begins_anew = frame.take_key(platform::Key::K, {.ctrl = true});
    if (begins_anew) end_field(true);
    const Modal window("Find a tool", 490, floating);
    // The exchange comes first in the condition, so the flag is used up in any case and doesn't
    // take the focus again in later frames.
    field("Words", search.words,
          {.hint = "Search a tool, command or alias…",
           .take_focus = std::exchange(search.begins, false) || begins_anew,
           .takes_unclaimed_typing = true,
           .returns_each_change = true});
    // Cleared before the search, so that this frame already lists the results for no words.
    if (begins_anew) search.words.clear();
    std::vector<const Tool*> found = tools::search(search.words);
    if (found.size() > most_tools) found.resize(most_tools);
    std::string_view chosen;
    {
        // A window 500 high leaves 500 - 90 - 140 = 270 for the list. One 1000 high would leave
        // 770, which is cut to 380, and one 250 high gets 60 instead of 20.
        const float room = frame.window.size().height - floating.top - around;
        const ScrollArea area("found", {.height = std::clamp(room, 60.0f, 380.0f), .gap = 0});
        if (found.empty()) text("No matching tools. Try “circle”, “layers” or “PDF”.");
        for (const Tool* tool : found) {
            if (row_is_pressed(*tool, tool == found.front())) chosen = tool->command;
        }
    }
    separator();
    bool closes = window.clicked_beside();
    {
        const Row row;
        muted_text("Enter runs the first result  ·  Esc closes");
        spring();
        // With |= the button is drawn even after a click beside the dialog, whereas || would skip
        // it.
        closes |= button("Close", {.style = ButtonLook::Flat, .cancels = true});
    }
    if (chosen.empty() && !closes) return;
    frame.app.dialogs.close<ToolSearch>();
    if (!chosen.empty()) frame.start(chosen);
}

}  // namespace quv::ui
