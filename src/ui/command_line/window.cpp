#include <algorithm>
#include <cmath>

#include "base/text.h"
#include "commands/table.h"
#include "ui/command_line/command_line.h"
#include "ui/toolkit/toolkit.h"
#include "ui/toolkit/widget_notes.h"
#include "ui/toolkit/widgets.h"
#include "ui/toolkit/windows.h"

namespace quv::ui {
namespace {

constexpr std::size_t most_log_lines = 300;
constexpr float below = 10;  // between the window and the end of the canvas
const ImVec2 margins{6, 5};

float height_of_lines(std::size_t count) { return static_cast<float>(count) * 18 + 4; }
float height_of_log(std::size_t lines) { return std::min(140.0f, height_of_lines(lines)); }
constexpr ImU32 see_through = theme::rgb(33, 40, 48, 200);

std::span<const std::string> newest(const std::vector<std::string>& log, std::size_t count) {
    return std::span(log).last(std::min(count, log.size()));
}

void whole_log(const App& app) {
    const auto lines = newest(app.log, most_log_lines);
    const float height = height_of_log(lines.size());
    const ScrollArea area("log", {0, height}, true);
    for (const std::string& line : lines)
        text(line, {.size = TextSize::Label, .color = theme::muted});
}

/// What was last said, in faint lines over the drawing, which stays in reach.
void latest_messages(const Frame& frame, ImVec2 above) {
    const auto lines =
        newest(frame.app.log, static_cast<std::size_t>(std::max(frame.ui.prompt_lines, 0)));
    if (lines.empty()) return;
    const FloatingWindow window("latest-messages", {.place = {above.x, above.y - 4},
                                                    .pivot = {0, 1},
                                                    .fill = see_through,
                                                    .margins = {8, 4},
                                                    .only_looks = true});
    ImGui::PushStyleVar(ImGuiStyleVar_ItemSpacing, {8, 2});
    for (const std::string& line : lines)
        text(line, {.size = TextSize::Label, .color = theme::muted});
    ImGui::PopStyleVar();
}

void customize_menu(Frame& frame, bool open) {
    if (const Menu menu("customize", open); menu) {
        constexpr int most = 50;
        count_field("Lines of Prompt History", frame.ui.prompt_lines, most,
                    {.width = 50, .label_width = 180});
        separator();
        toggle("Command History (F2)", frame.ui.log_shown);
    }
}

void recent_menu(Frame& frame, bool open) {
    if (const Menu menu("recent", open); menu) {
        const auto recent = recent_commands(frame.app.log);
        for (std::string_view name : recent) {
            if (menu_row(name)) frame.ui.chosen_command = name;
        }
        if (recent.empty()) menu_row("No recent commands", {.enabled = false});
        separator();
        if (menu_row(frame.ui.log_shown ? "Hide History" : "Show History", {.shortcut = "F2"})) {
            frame.ui.log_shown = !frame.ui.log_shown;
        }
    }
}

/// Goes on beside the last widget, or below it when there is no room.
void flow(float width, float gap = 5) {
    ImGui::SameLine(0, gap);
    if (ImGui::GetContentRegionAvail().x < width) ImGui::NewLine();
}

void choose_option(App& app, std::string_view keyword) {
    app.command_line.input.clear();
    app.command_line.forget_suggestions();
    app.command_input(Option{keyword});
}

/// "LINE Specify next point [Undo Close]:", every option to be clicked.
void prompt_line(Frame& frame) {
    App& app = frame.app;
    const Prompt& prompt = app.active->command.prompt();
    const std::string shown = prompt.shown_text();
    std::string_view asked = shown;
    while (asked.ends_with(':')) asked.remove_suffix(1);
    if (asked.ends_with(" or")) asked.remove_suffix(3);

    const auto word = [](std::string_view content, ImU32 color) {
        flow(text_extent(content).x);
        text(content, {.color = color, .height = theme::row_height});
    };
    word(app.active->name, theme::accent);
    word(prompt.options.empty() ? std::string(asked) + ":" : std::string(asked), theme::text);
    if (prompt.options.empty()) return;

    std::optional<std::string_view> chosen;
    word("[", theme::muted);
    for (std::string_view option : prompt.options) {
        flow(text_extent(option).x + 14, 0);
        if (button(option, {.style = ButtonLook::Flat, .color = theme::accent})) chosen = option;
    }
    word("]:", theme::muted);
    if (chosen) choose_option(app, *chosen);
}

/// The typed text with its caret; the keys reach it by another road.
void input_line(Frame& frame) {
    constexpr float least_width = 100;
    flow(least_width);
    const std::string& line = frame.app.command_line.input;
    want_characters(line);
    const ImVec2 at = ImGui::GetCursorScreenPos();
    const ImVec2 size{std::max(ImGui::GetContentRegionAvail().x, least_width), theme::row_height};
    ImGui::Dummy(size);
    note_widget(Widget::Field, "Command line", line, {at.x, at.y, at.x + size.x, at.y + size.y});

    const std::string_view before(line.data(), frame.ui.line.caret(line));
    const ImVec2 extent = text_extent(before);
    const float scrolled = std::max(0.0f, extent.x - size.x + 8);
    const float top = std::round(at.y + (size.y - extent.y) / 2);
    ImDrawList& draw = *ImGui::GetWindowDrawList();
    draw.PushClipRect(at, {at.x + size.x, at.y + size.y}, true);
    if (line.empty() && !frame.app.active) {
        draw.AddText({at.x + 5, top}, theme::muted, "Type a command");
    }
    draw.AddText({at.x + 2 - scrolled, top}, theme::text, line.data(), line.data() + line.size());
    if (!frame.toolkit.field_has_focus()) {
        const float x = std::round(at.x + 2 + extent.x - scrolled);
        draw.AddRectFilled({x, top - 1}, {x + 1.5f, top + extent.y + 1}, theme::accent);
    }
    draw.PopClipRect();
}

void input_row(Frame& frame) {
    const ButtonLook small{.style = ButtonLook::Flat, .color = theme::muted};
    ButtonLook look = small;
    look.shown = "×";
    look.tooltip = "Close the command line (Ctrl+9 brings it back)";
    if (button("Close the command line", look)) frame.ui.command_line_shown = false;
    ImGui::SameLine(0, 0);
    look.shown = "…";
    look.tooltip = "Customize Command Line";
    customize_menu(frame, button("Customize Command Line", look));
    ImGui::SameLine(0, 0);
    look = {.style = ButtonLook::Flat, .shown = ">_", .tooltip = "Recent commands"};
    recent_menu(frame, button("Recent commands", look));
    if (frame.app.active) prompt_line(frame);
    input_line(frame);
}

/// Whether there are any.
bool suggestions(Frame& frame, ImVec2 above) {
    CommandLineState& line = frame.app.command_line;
    if (line.suggestions.empty() || line.browsing() || frame.ui.log_shown || frame.app.active) {
        return false;
    }
    const FloatingWindow window(
        "command-suggestions",
        {.place = {above.x, above.y - 6}, .pivot = {0, 1}, .width = 350, .margins = {5, 5}});
    ImGui::PushStyleVar(ImGuiStyleVar_ItemSpacing, {0, 1});
    std::optional<std::size_t> chosen;
    for (std::size_t i = 0; i < line.suggestions.size(); ++i) {
        const commands::Row* row = commands::find(line.suggestions[i]);
        if (menu_row(line.suggestions[i], {.shortcut = row ? row->help : std::string_view(),
                                           .highlighted = line.highlighted == i})) {
            chosen = i;
        }
    }
    ImGui::PopStyleVar();
    if (!chosen) return true;
    line.highlighted = chosen;
    frame.app.submit_command_line();
    return true;
}

}  // namespace

ScreenRect command_line_place(const Frame& frame) {
    const Interface& ui = frame.ui;
    const ScreenRect& canvas = ui.canvas_place;
    const float room = std::max(canvas.width() - 32, 160.0f);
    const float width = std::min(std::clamp(0.76f * room, 680.0f, 1100.0f), room);
    const float middle = canvas.center().x;
    ScreenRect place{middle - width / 2, canvas.bottom, middle + width / 2, canvas.bottom};
    if (!ui.command_line_shown) return place;
    // Room for all the messages that it may show, so that views don't depend on
    // what was said before.
    place.top -= below + theme::row_height + 2 * margins.y;
    place.top -= ui.log_shown
                     ? height_of_log(std::min(frame.app.log.size(), most_log_lines))
                     : height_of_lines(static_cast<std::size_t>(std::max(ui.prompt_lines, 0)));
    return place;
}

void command_line_window(Frame& frame) {
    const ScreenRect place = command_line_place(frame);
    ImVec2 corner;
    {
        const FloatingWindow window("command-line",
                                    {.place = {place.center().x, place.bottom - below},
                                     .pivot = {0.5f, 1},
                                     .width = place.width(),
                                     .fill = theme::panel,
                                     .margins = margins});
        corner = ImGui::GetWindowPos();
        ImGui::PushStyleVar(ImGuiStyleVar_ItemSpacing, {8, 2});
        if (frame.ui.log_shown) whole_log(frame.app);
        input_row(frame);
        ImGui::PopStyleVar();
    }
    if (!suggestions(frame, corner) && !frame.ui.log_shown) latest_messages(frame, corner);
}

}  // namespace quv::ui
