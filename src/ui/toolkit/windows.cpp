#include "ui/toolkit/windows.h"

#include <imgui_internal.h>

#include <string>
#include <vector>

#include "ui/toolkit/widget_notes.h"
#include "ui/toolkit/widgets.h"

namespace quv::ui {
namespace {

struct OpenModal {
    ImGuiWindow* shade;
    ImGuiWindow* window;
};
std::vector<OpenModal> open_modals;  // of the frame that is laid out
OpenModal top_modal{};               // of the last whole frame

constexpr ImGuiWindowFlags fixed = ImGuiWindowFlags_NoTitleBar | ImGuiWindowFlags_NoResize |
                                   ImGuiWindowFlags_NoCollapse | ImGuiWindowFlags_NoSavedSettings |
                                   ImGuiWindowFlags_NoNav;

/// Windows are known by name; a number in place of the text keeps texts from
/// drawings out of the toolkit's own syntax.
std::string window_name(const char* kind, std::string_view id) {
    return kind + std::to_string(ImHashData(id.data(), id.size()));
}

}  // namespace

Panel::Panel(std::string_view id, const ScreenRect& place, const Look& look) {
    ImGui::SetNextWindowPos({place.left, place.top});
    ImGui::SetNextWindowSize({place.width(), place.height()});
    ImGui::PushStyleVar(ImGuiStyleVar_WindowPadding, look.margins);
    ImGui::PushStyleVar(ImGuiStyleVar_WindowRounding, 0);
    ImGui::PushStyleVar(ImGuiStyleVar_WindowBorderSize, 0);
    ImGui::PushStyleVar(ImGuiStyleVar_WindowMinSize, {1, 1});
    ImGui::PushStyleColor(ImGuiCol_WindowBg, look.fill);
    ImGui::Begin(window_name("panel", id).c_str(), nullptr,
                 fixed | ImGuiWindowFlags_NoMove | ImGuiWindowFlags_NoBringToFrontOnFocus |
                     ImGuiWindowFlags_NoScrollbar | ImGuiWindowFlags_NoScrollWithMouse);
    ImGui::PopStyleColor();
    ImGui::PopStyleVar(4);
}
Panel::~Panel() { ImGui::End(); }

FloatingWindow::FloatingWindow(std::string_view id, const Look& look) {
    ImGui::SetNextWindowPos(look.place, look.movable ? ImGuiCond_Appearing : ImGuiCond_Always,
                            look.pivot);
    if (look.width > 0) {
        ImGui::SetNextWindowSizeConstraints({look.width, 0}, {look.width, FLT_MAX});
    }
    ImGui::PushStyleVar(ImGuiStyleVar_WindowPadding, look.margins);
    ImGui::PushStyleColor(ImGuiCol_WindowBg, look.fill);
    ImGuiWindowFlags flags =
        fixed | ImGuiWindowFlags_AlwaysAutoResize | ImGuiWindowFlags_NoFocusOnAppearing;
    if (!look.movable) flags |= ImGuiWindowFlags_NoMove;
    if (look.only_looks) flags |= ImGuiWindowFlags_NoInputs;
    ImGui::PushStyleVar(ImGuiStyleVar_WindowBorderSize, look.only_looks ? 0 : 1);
    ImGui::Begin(window_name("floating", id).c_str(), nullptr, flags);
    ImGui::PopStyleColor();
    ImGui::PopStyleVar(2);
}
FloatingWindow::~FloatingWindow() { ImGui::End(); }

ScrollArea::ScrollArea(std::string_view id, ImVec2 size, bool follow) : follow_(follow) {
    const ImGuiID child = ImHashData(id.data(), id.size(), ImGui::GetCurrentWindow()->ID);
    ImGui::BeginChild(child, size);
}
ScrollArea::~ScrollArea() {
    if (follow_ && ImGui::GetScrollY() >= ImGui::GetScrollMaxY() - 1) ImGui::SetScrollHereY(1);
    ImGui::EndChild();
}

Modal::Modal(std::string_view title, float width) {
    const ImVec2 screen = ImGui::GetIO().DisplaySize;
    ImGui::SetNextWindowPos({0, 0});
    ImGui::SetNextWindowSize(screen);
    ImGui::PushStyleVar(ImGuiStyleVar_WindowRounding, 0);
    ImGui::PushStyleVar(ImGuiStyleVar_WindowBorderSize, 0);
    ImGui::PushStyleColor(ImGuiCol_WindowBg, theme::shade);
    ImGui::Begin(window_name("shade", title).c_str(), nullptr,
                 fixed | ImGuiWindowFlags_NoMove | ImGuiWindowFlags_NoFocusOnAppearing |
                     ImGuiWindowFlags_NoBringToFrontOnFocus);
    ImGuiWindow* shade = ImGui::GetCurrentWindow();
    ImGui::End();
    ImGui::PopStyleColor();
    ImGui::PopStyleVar(2);

    ImGui::SetNextWindowPos({screen.x / 2, screen.y / 2}, ImGuiCond_Appearing, {0.5f, 0.5f});
    ImGui::SetNextWindowSizeConstraints({width, 0}, {width > 0 ? width : FLT_MAX, screen.y});
    ImGui::PushStyleVar(ImGuiStyleVar_WindowPadding, {16, 14});
    ImGui::Begin(window_name("modal", title).c_str(), nullptr,
                 fixed | ImGuiWindowFlags_AlwaysAutoResize);
    ImGui::PopStyleVar();
    open_modals.push_back({shade, ImGui::GetCurrentWindow()});
    text(title, {.size = TextSize::Large});
    ImGui::Dummy({0, 2});
}
Modal::~Modal() { ImGui::End(); }

Menu::Menu(std::string_view id, bool open, At at) {
    const ImGuiID popup = ImHashData(id.data(), id.size(), ImGui::GetCurrentWindow()->ID);
    if (open) ImGui::OpenPopupEx(popup);
    if (at == At::Widget) {
        // Towards the middle of the window, where there is room.
        const ImRect& before = GImGui->LastItemData.Rect;
        const ImVec2 screen = ImGui::GetIO().DisplaySize;
        const bool up = before.GetCenter().y > screen.y / 2;
        const bool to_left = before.Min.x > screen.x * 0.75f;
        ImGui::SetNextWindowPos(
            {to_left ? before.Max.x : before.Min.x, up ? before.Min.y - 3 : before.Max.y + 3},
            ImGuiCond_Appearing, {to_left ? 1.0f : 0.0f, up ? 1.0f : 0.0f});
    }
    ImGui::PushStyleVar(ImGuiStyleVar_WindowPadding, {5, 5});
    ImGui::PushStyleVar(ImGuiStyleVar_ItemSpacing, {0, 1});
    shown_ =
        ImGui::BeginPopupEx(popup, ImGuiWindowFlags_AlwaysAutoResize | ImGuiWindowFlags_NoTitleBar |
                                       ImGuiWindowFlags_NoSavedSettings);
    if (!shown_) ImGui::PopStyleVar(2);
}
Menu::~Menu() {
    if (!shown_) return;
    ImGui::EndPopup();
    ImGui::PopStyleVar(2);
}

bool menu_is_open() { return !GImGui->OpenPopupStack.empty(); }
void close_menus() { ImGui::ClosePopupToLevel(0, false); }

bool in_top_modal() {
    return top_modal.window && ImGui::GetCurrentWindow()->RootWindow == top_modal.window;
}
bool modal_is_open() { return top_modal.window != nullptr; }

void forget_windows() { open_modals.clear(); }

void put_windows_in_order() {
    for (const OpenModal& modal : open_modals) {
        ImGui::BringWindowToDisplayFront(modal.shade);
        ImGui::BringWindowToDisplayFront(modal.window);
    }
    for (const ImGuiPopupData& popup : GImGui->OpenPopupStack) {
        if (popup.Window) ImGui::BringWindowToDisplayFront(popup.Window);
    }
    top_modal = open_modals.empty() ? OpenModal{} : open_modals.back();
}

const ImGuiWindow* top_shade() { return top_modal.shade; }

}  // namespace quv::ui
