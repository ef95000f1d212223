#include "ui/toolkit/popups.h"

#include <algorithm>
#include <vector>

#include "ui/toolkit/menus.h"

namespace quv::ui {
namespace {

/// Distance from a menu to the edge of the screen (`margin`) and to the widget that opens the menu
/// (`gap`).
constexpr float margin = 4, gap = 3;

struct LastClick {
    std::vector<ImGuiID> closed;  // menus that the current click has closed
    bool is_now = false;
};
PerToolkit<LastClick> click;

/// Returns the size that a menu will have in this frame. The size is 0 if the menu was never laid
/// out.
ImVec2 coming_size(const ImGuiPopupData& popup, float least_width, float most_height) {
    limit_popup(least_width, most_height);
    return popup.Window ? ImGui::CalcWindowNextAutoFitSize(popup.Window) : ImVec2();
}

ImVec2 moved_inside(ImVec2 at, ImVec2 size) {
    const ImVec2 screen = ImGui::GetIO().DisplaySize;
    return {std::max(std::min(at.x, screen.x - size.x - margin), margin),
            std::max(std::min(at.y, screen.y - size.y - margin), margin)};
}

/// Returns the position of a menu: below the widget, else above it. If the menu fits on neither
/// side, it stands to the right or left of the widget.
ImVec2 place_beside(const ImRect& widget, ImVec2 size, float above, float below) {
    if (size.y <= below) return {widget.Min.x, widget.Max.y + gap};
    if (size.y <= above) return {widget.Min.x, widget.Min.y - gap - size.y};
    const float right = widget.Max.x + gap;
    const bool has_room = right + size.x + margin <= ImGui::GetIO().DisplaySize.x;
    return {has_room ? right : widget.Min.x - gap - size.x, widget.Max.y + gap};
}

}  // namespace

ImGuiID popup_id(std::string_view id) {
    return ImHashData(id.data(), id.size(), ImGui::GetCurrentWindow()->IDStack.back());
}

const ImGuiPopupData* find_popup(ImGuiID popup) {
    const auto& open = GImGui->OpenPopupStack;
    const auto found = std::find_if(open.begin(), open.end(), [&](const ImGuiPopupData& each) {
        return each.PopupId == popup;
    });
    return found == open.end() ? nullptr : found;
}

void limit_popup(float least_width, float most_height) {
    const ImVec2 screen = ImGui::GetIO().DisplaySize;
    ImGui::SetNextWindowSizeConstraints(
        {least_width, 0}, {screen.x - 2 * margin, std::min(most_height, screen.y - 2 * margin)});
}

void place_popup_beside(const ImGuiPopupData& popup, const ImRect& widget, float least_width,
                        float most_height) {
    constexpr int frames_to_settle = 3;
    const float screen = ImGui::GetIO().DisplaySize.y;
    const float above = widget.Min.y - gap - margin, below = screen - widget.Max.y - gap - margin;
    ImVec2 size = coming_size(popup, least_width, most_height);
    if (size.y >= screen - 2 * margin)  // the menu is too high for the screen, so it has to scroll
        size = coming_size(popup, least_width, std::min(most_height, std::max(above, below)));
    const bool is_settled = ImGui::GetFrameCount() - popup.OpenFrameCount > frames_to_settle;
    // A menu that grows while the user works in it doesn't move.
    const ImVec2 at = is_settled ? popup.Window->Pos : place_beside(widget, size, above, below);
    ImGui::SetNextWindowPos(moved_inside(at, size));
}

void place_popup_beside_row(const ImGuiPopupData& popup, const ImRect& row) {
    constexpr float padding = 5;
    // Dear ImGui chooses the position of a submenu by itself, unless the wanted position comes with
    // a pivot that is not 0.
    constexpr float pivot = 0.005f;
    const ImVec2 size = coming_size(popup, 0, FLT_MAX);
    const float right = row.Max.x, left = row.Min.x - size.x;
    const bool has_room = right + size.x <= ImGui::GetIO().DisplaySize.x || left < 0;
    ImGui::SetNextWindowPos(moved_inside({has_room ? right : left, row.Min.y - padding}, size), 0,
                            {0, pivot});
}

bool popup_appears() {
    const int depth = GImGui->BeginPopupStack.Size;
    if (depth == 0 || depth > GImGui->OpenPopupStack.Size) return false;
    return ImGui::GetFrameCount() - GImGui->OpenPopupStack[depth - 1].OpenFrameCount <= 1;
}

bool was_closed_by_click(ImGuiID popup) {
    return std::ranges::find(click->closed, popup) != click->closed.end();
}

bool click_closes_menu() { return click->is_now && !click->closed.empty(); }

// --- for the frame -------------------------------------------------------------

void let_click_close_popups() {
    const ImGuiIO& io = ImGui::GetIO();
    click->is_now = io.MouseClicked[0] || io.MouseClicked[1];
    const bool held = io.MouseDown[0] || io.MouseDown[1];
    const bool let_go = io.MouseReleased[0] || io.MouseReleased[1];
    if (click->is_now || (!held && !let_go)) click->closed.clear();
    if (!click->is_now || !menu_is_open() || !GImGui->HoveredWindow) return;
    // The second click of a double click doesn't close the menu that the first one has opened.
    if (io.MouseClickedCount[0] > 1 || io.MouseClickedCount[1] > 1) return;
    std::vector<ImGuiID> open;
    for (const ImGuiPopupData& popup : GImGui->OpenPopupStack) open.push_back(popup.PopupId);
    // Closes the open menus. Dear ImGui would do so at the end of the frame, too late for the click
    // to reach a widget.
    ImGui::FocusWindow(GImGui->HoveredWindow);
    std::ranges::copy_if(open, std::back_inserter(click->closed),
                         [](ImGuiID popup) { return !find_popup(popup); });
}

void close_forgotten_popups() {
    const auto& open = GImGui->OpenPopupStack;
    for (int i = 0; i < open.Size; ++i) {
        if (!open[i].Window || !open[i].Window->Active) return ImGui::ClosePopupToLevel(i, false);
    }
}

}  // namespace quv::ui
