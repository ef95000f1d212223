#include <algorithm>
#include <cmath>

#include "app/input/command_line.h"
#include "app/input/command_table.h"
#include "app/input/shortcuts.h"
#include "app/interface/interface_options.h"
#include "app/interface/tools.h"
#include "base/text.h"
#include "ui/command_line/command_line.h"
#include "ui/toolkit/fields.h"
#include "ui/toolkit/layout.h"
#include "ui/toolkit/menus.h"
#include "ui/toolkit/picture.h"
#include "ui/toolkit/toolkit.h"
#include "ui/toolkit/typed_text.h"
#include "ui/toolkit/widget_notes.h"
#include "ui/toolkit/windows.h"

// The window of the command line: the prompt, the typed text and suggestions for it, the command
// history, and the latest messages above the window.
namespace quv::ui {
namespace {

constexpr std::size_t most_log_lines = 300;
constexpr float below = 10;  // screen points between the command line and the canvas's lower edge
constexpr Size margins{6, 5};

float height_of_lines(std::size_t count) { return static_cast<float>(count) * 18 + 4; }
/// Returns the height of the command history: a whole number of text lines, at most 140 screen
/// points. So the uppermost visible line is not cut off.
float height_of_log(const ScreenRect& canvas) {
    constexpr float highest = 140;
    const float line = text_extent("A", TextSize::Label).height;
    const float room = canvas.height() - room_for_viewport_label - room_for_command_line;
    // The height is 1 point less than the visible lines need. Otherwise, the lowest pixels of the
    // hidden line above them would show at the upper edge.
    return std::floor(std::clamp(room, line, highest) / line) * line - 1;
}
/// Returns the background colour for messages over the canvas. The white paper of a layout shines
/// through more than the dark background of model space. So the colour is less transparent on a
/// layout.
Rgba fill_over(const Drawing& drawing) {
    return theme::rgb(33, 40, 48, drawing.shown == Drawing::Shown::Sheet ? 240 : 200);
}

std::span<const LogLine> newest(std::span<const LogLine> log, std::size_t count) {
    return log.last(std::min(count, log.size()));
}

void log_line(const LogLine& line) {
    const Rgba color = line.tone == Tone::Refusal  ? theme::refusal
                       : line.tone == Tone::Result ? theme::text
                                                   : theme::muted;
    text(line.text, {.size = TextSize::Label, .color = color});
}

void whole_log(const Frame& frame) {
    const auto lines = newest(frame.app.log, most_log_lines);
    const float height = height_of_log(frame.ui.canvas_place);
    const ScrollArea area("log", {.height = height, .gap = 0, .follow = true});
    for (const LogLine& line : lines) log_line(line);
}

/// Shows the latest messages above the command line. They cover the drawing, so they disappear
/// while the pointer is over them, and a click there goes to the drawing. A message that is too
/// long is cut off at the end of its line. Prompts and the user's answers are also lines of the
/// message log, but are left out.
void latest_messages(const Frame& frame, ScreenPoint above, float width) {
    const auto latest = newest(
        frame.app.log, static_cast<std::size_t>(std::max(frame.app.interface->prompt_lines, 0)));
    std::vector<LogLine> lines(latest.begin(), latest.end());
    std::erase_if(lines, [](const LogLine& line) { return line.tone == Tone::Echo; });
    if (lines.empty()) return;
    constexpr float side = 8;
    float needed = 0;
    for (const LogLine& line : lines) {
        const float extent = text_extent(line.text, TextSize::Label).width;
        needed = std::max(needed, std::ceil(extent) + 2 * side);
    }
    needed = std::min(needed, width);
    const float bottom = above.y - 4;
    const ScreenRect place{above.x, bottom - height_of_lines(lines.size()), above.x + needed,
                           bottom};
    if (place.contains(frame.toolkit.pointer())) return;
    const FloatingWindow window("latest-messages", {.place = {above.x, bottom},
                                                    .pivot = {0, 1},
                                                    .width = needed,
                                                    .fill = fill_over(frame.app.drawing()),
                                                    .margins = {side, 4},
                                                    .ignores_input = true});
    const Column column({.gap = 2});
    for (const LogLine& line : lines) {
        const Row one_line;
        log_line(line);
    }
}

void prompt_lines_choice(int& lines) {
    constexpr int most_lines = 5;
    const Row row({.gap = 2});
    for (int count = 0; count <= most_lines; ++count) {
        if (toggle_button(std::to_string(count), lines == count, {.style = ButtonLook::Flat}))
            lines = count;
    }
}

void customize_menu(Frame& frame, bool open) {
    if (const Menu menu("customize", open); menu) {
        text("Lines of Prompt History");
        prompt_lines_choice(frame.app.interface->prompt_lines);
        separator();
        toggle(shortcuts::written_in("Command History ({command history})"),
               frame.app.interface->log_shown);
    }
}

void recent_menu(Frame& frame, bool open) {
    if (const Menu menu("recent", open); menu) {
        const auto recent = recent_commands(frame.app.log);
        for (std::string_view name : recent) {
            if (menu_row(name)) frame.start(name);
        }
        if (recent.empty()) menu_row("No recent commands", {.enabled = false});
        separator();
        bool& shown = frame.app.interface->log_shown;
        if (menu_row(shown ? "Hide History" : "Show History", {.shortcut = "F2"})) shown = !shown;
    }
}

/// Shows the context menu of the input line.
void input_menu(Frame& frame) {
    const Menu menu = context_menu("command-input");
    if (!menu) return;
    App& app = frame.app;
    const std::string& typed = app.command_line->input;
    if (menu_row("Copy Input", {.enabled = !typed.empty(), .icon = "copyclip"}))
        frame.window.set_clipboard(typed);
    if (menu_row("Copy History", {.enabled = !app.log.empty(), .icon = "copyclip"}))
        frame.window.set_clipboard(whole_text(app.log));
    if (menu_row("Clear Input", {.enabled = !typed.empty(), .icon = "erase"}))
        app.command_line->clear();
    separator();
    bool& shown = app.interface->log_shown;
    if (menu_row("Command History", {.shortcut = "F2", .checked = shown})) shown = !shown;
}

/// Shows the prompt of the running command, such as "LINE Specify next point [Undo Close]:". Each
/// option in the brackets is a button.
void prompt(Frame& frame) {
    const App& app = frame.app;
    const Prompt& prompt = app.active->command.prompt();
    const std::string shown = prompt.shown_text();
    std::string_view asked = shown;
    while (asked.ends_with(':')) asked.remove_suffix(1);
    if (asked.ends_with(" or")) asked.remove_suffix(3);

    text(app.active->name, {.color = theme::accent});
    text(prompt.options.empty() ? std::string(asked) + ":" : std::string(asked));
    if (prompt.options.empty()) return;

    const Scope question(shown);
    text("[", {.color = theme::muted});
    for (std::string_view option : prompt.options) {
        if (button(option, {.style = ButtonLook::Flat, .color = theme::accent}))
            frame.answer(Option{option});
    }
    text("]:", {.color = theme::muted});
}

/// Shows the typed text with its caret. The GUI toolkit doesn't handle the keys of this input line.
/// The function `press_in_command_line` does.
void input_line(Frame& frame) {
    constexpr float least_width = 100;
    const std::string& line = frame.app.command_line->input;
    const Picture picture("", {least_width, theme::row_height}, {.fills = true});
    const ScreenRect& place = picture.place();
    note_widget(Widget::Field, "Command line", line, place);

    if (line.empty() && !frame.app.active) {
        picture.pen.text({place.left + 5, std::round(place.center().y - theme::line_height / 2)},
                         "Type a command", theme::muted);
    }
    show_typed_line({place.left + 2, place.top, place.right, place.bottom}, line, frame.ui.line,
                    frame.ui.line_start,
                    {.has_keys = !frame.toolkit.field_has_focus(), .held = picture.held()});
}

void input_row(Frame& frame) {
    const Row row({.gap = 5, .wraps = true});
    const std::string closes =
        shortcuts::written_in("Close the command line ({command line} brings it back)");
    ButtonLook look{
        .style = ButtonLook::Flat, .color = theme::muted, .shown = "×", .tooltip = closes};
    if (button("Close the command line", look)) frame.app.interface->command_line = false;
    customize_menu(frame, icon_button("dsettings", "Customize Command Line"));
    look.shown = ">_";
    look.tooltip = "Recent commands";
    look.color = theme::text;
    recent_menu(frame, button("Recent commands", look));
    if (frame.app.active) prompt(frame);
    input_line(frame);
    input_menu(frame);
}

/// Returns the name of a command with its short form, such as "LINE (L)".
std::string name_and_short_form(const Tool& tool) {
    const std::string_view alias = commands::short_form(tool.command);
    return alias.empty() ? std::string(tool.command) : message("{} ({})", tool.command, alias);
}

void suggestions(Frame& frame, ScreenPoint above) {
    CommandLineState& line = *frame.app.command_line;
    const FloatingWindow window(
        "command-suggestions",
        {.place = {above.x, above.y - 6}, .pivot = {0, 1}, .margins = {5, 5}, .on_top = true});
    const Column column({.gap = 1});
    for (std::size_t i = 0; i < line.suggestions.size(); ++i) {
        const Tool& tool = *line.suggestions[i];
        if (menu_row(name_and_short_form(tool),
                     {.shortcut = equal_ignoring_case(tool.label, tool.command) ? "" : tool.label,
                      .highlighted = line.highlighted == i,
                      .icon = tool.icon,
                      .tooltip = tool.tooltip})) {
            line.highlighted = i;
            frame.after_layout(command_line::submit);
        }
    }
}

}  // namespace

bool suggestions_are_shown(const Frame& frame) {
    const CommandLineState& line = *frame.app.command_line;
    return !line.suggestions.empty() && !line.browsing() && !frame.app.interface->log_shown &&
           frame.app.interface->command_line && command_line::takes_names(frame.app);
}

ScreenRect command_line_place(const Frame& frame) {
    const InterfaceState& interface = *frame.app.interface;
    const ScreenRect& canvas = frame.ui.canvas_place;
    const float room = std::max(canvas.width() - 32, 160.0f);
    const float width = std::min(std::clamp(0.76f * room, 680.0f, 1100.0f), room);
    const float middle = canvas.center().x;
    ScreenRect place{middle - width / 2, canvas.bottom, middle + width / 2, canvas.bottom};
    if (!interface.command_line) return place;
    // The height of the command line includes room for the largest number of messages, even if
    // fewer are shown. ZOOM fits the drawing into the canvas above the command line, and would give
    // different views if this height changed with each message.
    place.top -= below + theme::row_height + 2 * margins.height;
    place.top -=
        interface.log_shown
            ? height_of_log(canvas)
            : height_of_lines(static_cast<std::size_t>(std::max(interface.prompt_lines, 0)));
    return place;
}

void command_line_window(Frame& frame) {
    const ScreenRect place = command_line_place(frame);
    ScreenPoint corner;
    {
        const FloatingWindow window("command-line",
                                    {.place = {place.center().x, place.bottom - below},
                                     .pivot = {0.5f, 1},
                                     .width = place.width(),
                                     .margins = margins});
        corner = {window.place().left, window.place().top};
        if (frame.app.interface->log_shown) whole_log(frame);
        input_row(frame);
    }
    if (suggestions_are_shown(frame)) return suggestions(frame, corner);
    frame.app.command_line->highlighted.reset();
    if (!frame.app.interface->log_shown) latest_messages(frame, corner, place.width());
}

}  // namespace quv::ui
