#include "ui/frame/frame.h"
#include "ui/toolkit/widgets.h"
#include "ui/toolkit/windows.h"

namespace quv::ui {
namespace {

constexpr float height = 23;

/// What a frame's clicks ask of the tabs; carried out once all are laid out.
struct Wishes {
    std::optional<std::size_t> chosen, closed, alone;
    std::string command;
};

void tab_menu(std::size_t tab, bool open, Wishes& wishes) {
    const Menu menu("tab-menu" + std::to_string(tab), open, Menu::At::Pointer);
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
    if (menu_row("Close Other Drawings")) wishes.alone = tab;
    separator();
    row("New Drawing", "NEW", "Ctrl+N");
    row("Open...", "OPEN", "Ctrl+O");
}

void tab(const App& app, std::size_t index, Wishes& wishes) {
    const Drawing& drawing = *app.drawings[index];
    const std::string label = drawing.name() + (drawing.has_unsaved_changes() ? "*" : "");
    const bool is_current = index == app.current;
    const ButtonLook flat{.style = ButtonLook::Flat,
                          .height = height,
                          .size = TextSize::Label,
                          .color = is_current ? theme::text : theme::muted};
    constexpr float margin = 5, cross = 20;
    const ImVec2 corner = ImGui::GetCursorScreenPos();
    const float width = margin + text_extent(label, TextSize::Label).x + 14 + cross;
    if (is_current) {
        ImGui::GetWindowDrawList()->AddRectFilled(corner, {corner.x + width, corner.y + height},
                                                  theme::selected, theme::rounding,
                                                  ImDrawFlags_RoundCornersTop);
    }
    ImGui::SetCursorScreenPos({corner.x + margin, corner.y});
    if (button(label, flat)) wishes.chosen = index;
    if (ImGui::IsItemClicked(ImGuiMouseButton_Middle)) wishes.closed = index;
    const bool opens_menu = ImGui::IsItemClicked(ImGuiMouseButton_Right);
    ImGui::SameLine(0, 0);
    ButtonLook close = flat;
    close.width = cross;
    close.color = theme::muted;
    close.shown = "×";
    close.tooltip = "Close this drawing";
    if (button("Close this drawing", close)) wishes.closed = index;
    tab_menu(index, opens_menu, wishes);
}

/// A row that may be longer than the window: the wheel moves it, and the current
/// tab comes into sight when it changes.
class TabRow {
  public:
    explicit TabRow(float width) {
        ImGui::BeginChild("tabs", {width, height}, false,
                          ImGuiWindowFlags_NoScrollbar | ImGuiWindowFlags_NoScrollWithMouse);
        constexpr float points_per_step = 60;
        const ImGuiIO& io = ImGui::GetIO();
        const float steps = io.MouseWheel + io.MouseWheelH;
        if (ImGui::IsWindowHovered() && steps != 0) {
            ImGui::SetScrollX(ImGui::GetScrollX() - steps * points_per_step);
        }
    }
    ~TabRow() { ImGui::EndChild(); }
    TabRow(const TabRow&) = delete;
    TabRow& operator=(const TabRow&) = delete;
};

}  // namespace

void drawing_tabs(Frame& frame) {
    App& app = frame.app;
    const ScreenRect place = frame.take_top(27);
    const Panel panel("tabs", place, {theme::strip, {10, 2}});
    const TabRow row(place.width() - 20);
    Wishes wishes;
    for (std::size_t i = 0; i < app.drawings.size(); ++i) {
        tab(app, i, wishes);
        const Drawing* current = i == app.current ? app.drawings[i].get() : nullptr;
        if (current && std::exchange(frame.ui.tab_in_sight, current) != current) {
            ImGui::SetScrollHereX();
        }
        ImGui::SameLine(0, 2);
    }
    if (button("New drawing", {.style = ButtonLook::Flat,
                               .height = height,
                               .color = theme::muted,
                               .shown = "+",
                               .tooltip = "New drawing · Ctrl+N"})) {
        frame.ui.chosen_command = "NEW";
    }
    if (wishes.closed) return app.close_tab(*wishes.closed);
    if (wishes.alone) return app.close_other_tabs(app.drawings[*wishes.alone]->serial);
    if (wishes.chosen) app.switch_to_tab(*wishes.chosen);
    if (!wishes.command.empty()) frame.ui.chosen_command = wishes.command;
}

}  // namespace quv::ui
