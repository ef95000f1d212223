#include "ui/toolkit/clicks.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "ui/toolkit/inside.h"
#include "ui/toolkit/windows.h"

namespace quv::ui {
namespace {

/// The window and the widget that the user has last clicked with a mouse button. The second click
/// of a double click goes to them, too.
struct Target {
    int button;
    ImGuiWindow* window = nullptr;
    ImGuiID widget = 0;         // 0: the click hit no widget
    std::uint64_t dialogs = 0;  // the number of dialogs that had opened before the click

    bool is_clicked() const { return ImGui::GetIO().MouseClicked[button]; }
    bool is_clicked_again() const { return ImGui::GetIO().MouseClickedCount[button] > 1; }
    /// Whether the second click of a double click can go to the window of the first one: the last
    /// frame has laid out this window, and no dialog has opened since.
    bool is_in_reach() const {
        const bool in_frame = GImGui->WithinFrameScope;
        return window && (in_frame ? window->WasActive : window->Active) &&
               dialogs == dialogs_so_far();
    }
};
/// What the left and the middle button have clicked. The right button is left out: it opens a menu
/// under the pointer, and the next click is for the menu.
struct Clicks {
    std::array<Target, 2> targets{{{ImGuiMouseButton_Left}, {ImGuiMouseButton_Middle}}};
};
PerToolkit<Clicks> clicks;

}  // namespace

bool may_be_clicked(std::uint32_t widget) {
    return std::ranges::all_of(clicks->targets, [&](const Target& target) {
        return !target.is_clicked_again() || target.widget == widget;
    });
}

bool press_does_nothing(platform::Button button) {
    const ImGuiIO& io = ImGui::GetIO();
    const int number = static_cast<int>(button);
    const auto target = std::ranges::find(clicks->targets, number, &Target::button);
    if (target == clicks->targets.end()) return false;
    const double wait = ImGui::GetTime() - io.MouseClickedTime[number];
    const ImVec2 now = io.MousePos, first = io.MouseClickedPos[number];
    const bool is_second =
        wait < io.MouseDoubleClickTime &&
        std::hypot(now.x - first.x, now.y - first.y) < io.MouseDoubleClickMaxDist;
    return is_second && !target->is_in_reach();
}

void forget_clicks() {
    for (double& time : ImGui::GetIO().MouseClickedTime) time = -1e9;
}

void redirect_clicks() {
    for (Target& target : clicks->targets) {
        if (!target.is_clicked()) continue;
        const bool is_meant = top_modal_takes_clicks();
        if (is_meant && !target.is_clicked_again()) {
            target.dialogs = dialogs_so_far();
        } else if (is_meant && target.is_in_reach()) {
            // This is the second click of a double click. It goes to the widget that got the first
            // one, so in this frame, that widget counts as the one under the pointer.
            GImGui->HoveredWindow = target.window;
            GImGui->HoveredId = target.widget;
        } else {
            ImGuiIO& io = ImGui::GetIO();
            io.MouseClicked[target.button] = io.MouseDoubleClicked[target.button] = false;
            io.MouseClickedCount[target.button] = 0;
            io.MouseDownDuration[target.button] = FLT_MIN;  // with 0, Dear ImGui would see a click
        }
    }
}

void note_clicks() {
    for (Target& target : clicks->targets) {
        if (!target.is_clicked() || target.is_clicked_again()) continue;
        target.window = GImGui->HoveredWindow;
        target.widget = GImGui->HoveredId;
    }
}

}  // namespace quv::ui
