/*
 * Opens the Dear ImGui windows in which widgets stand. Each window class begins its window and a
 * layout in the constructor and ends both in the destructor, so objects have to nest like scopes.
 * Dialogs also leave an entry in a shared list while they are laid out. `put_windows_in_order`
 * then takes the last entry as the front dialog, and until its next call, questions about that
 * dialog are answered from there. A frame therefore calls `forget_windows`, lays out its windows,
 * and then calls `put_windows_in_order`.
 */
#include "ui/toolkit/windows.h"

#include <algorithm>
#include <cmath>
#include <string>
#include <unordered_map>
#include <utility>
#include <vector>

#include "platform/clock.h"
#include "ui/toolkit/inside.h"
#include "ui/toolkit/layout.h"
#include "ui/toolkit/widgets.h"

namespace quv::ui {
namespace {

// A dialog and the window as large as the screen that lies behind it. Both pointers belong to Dear
// ImGui.
struct OpenModal {
    ImGuiWindow* shade;
    ImGuiWindow* window;
    bool comes_unasked;
};

/// Where a window was put in the last frame, and whether the user has ever moved or resized it.
struct Put {
    // The position after `Begin`. If the window stands elsewhere when the next frame lays it out,
    // the user has dragged it.
    ImVec2 at;
    // Nothing resets these, so a window that closes and opens again stays where the user has put
    // it.
    bool moved = false, resized = false;
};

struct Windows {
    std::vector<OpenModal> open_modals;  // the dialogs of this frame, the front one last
    OpenModal top_modal{};               // the front dialog of the last frame
    platform::Instant top_since;         // when the front dialog came to the front
    bool dialog_is_new = false;          // the dialog that is laid out next has just opened
    std::uint64_t dialogs = 0;
    // Lets `Modal` notice that the screen has changed its size, so that it places the dialog anew.
    ImVec2 last_screen;
    std::unordered_map<ImGuiID, Put> put;
};
PerToolkit<Windows> windows;

constexpr float usual_gap = 6;
constexpr ImGuiWindowFlags fixed = ImGuiWindowFlags_NoTitleBar | ImGuiWindowFlags_NoResize |
                                   ImGuiWindowFlags_NoCollapse | ImGuiWindowFlags_NoSavedSettings |
                                   ImGuiWindowFlags_NoNav;

/// Returns the name of a window for Dear ImGui. A hash replaces the id, because Dear ImGui would
/// give a meaning to "##" in the name of a drawing.
std::string window_name(const char* kind, std::string_view id) {
    // The kind in front keeps a panel and a floating window with the same id apart.
    return kind + std::to_string(ImHashData(id.data(), id.size()));
}

Size room_in_window() {
    const ImVec2 room = ImGui::GetContentRegionAvail();
    return {room.x, room.y};
}

// Has to run between `Begin` and `End` of the dialog, because `IsWindowAppearing` asks about the
// current window. If a dialog directly follows another with the same title, Dear ImGui sees one
// window that stays open, and only `dialog_is_new` tells them apart. The exchange clears the flag,
// so it counts for one dialog.
void note_modal(const OpenModal& modal) {
    windows->open_modals.push_back(modal);
    if (!std::exchange(windows->dialog_is_new, false) && !ImGui::IsWindowAppearing()) return;
    ++windows->dialogs;
    forget_key_focus(modal.window->ID);
}

// Adds both distances and ignores up to half a point: (10, 10) and (10.3, 10.1) are 0.4 apart and
// count as equal.
bool differ(ImVec2 a, ImVec2 b) { return std::abs(a.x - b.x) + std::abs(a.y - b.y) > 0.5f; }

/// Returns where an interval of this length has to begin, so that it lies between `least` and
/// `most`. This is `from` if possible. If the interval is too long, returns `least`.
float into(float from, float length, float least, float most) {
    // With `from` 900, a length of 300 and the limits 0 and 1000, the result is 700. With a length
    // of 1200, the inner result is -200, and the outer `max` raises it to 0.
    return std::max(std::min(from, most - length), least);
}

/// Whether the user drags an edge or a corner of the window.
bool is_being_resized(ImGuiWindow* window) {
    const ImGuiID held = GImGui->ActiveId;
    // A press on an edge without any movement isn't a resize yet.
    if (!held || !ImGui::IsMouseDragging(ImGuiMouseButton_Left, 1)) return false;
    for (const ImGuiDir edge : {ImGuiDir_Left, ImGuiDir_Right, ImGuiDir_Up, ImGuiDir_Down}) {
        if (held == ImGui::GetWindowResizeBorderID(window, edge)) return true;
    }
    // Corners 0 and 1 are the lower right and the lower left one.
    return held == ImGui::GetWindowResizeCornerID(window, 0) ||
           held == ImGui::GetWindowResizeCornerID(window, 1);
}

/// Places the next window as `FloatingWindow::Look::within` describes it.
void put_within(ImGuiWindow* last, const FloatingWindow::Look& look) {
    if (last) {
        Put& put = windows->put[last->ID];
        // A resize also counts as a move. Otherwise the window would still be aligned to `place`
        // by its pivot while the user drags an edge.
        put.resized |= look.movable && is_being_resized(last);
        put.moved |= put.resized || (look.movable && differ(put.at, last->Pos));
    }
    const Put put = last ? windows->put[last->ID] : Put();
    // If Dear ImGui itself found the height of the window, the user could not resize it. So the
    // height is calculated here.
    float height = last && last->WasActive ? ImGui::CalcWindowNextAutoFitSize(last).y : 0;
    // The limit never falls below the least height: with 100 and 160, it is 160. A window that
    // wasn't active in the last frame has the height 0 here, with which Dear ImGui fits the height
    // itself.
    if (look.most_height > 0)
        height = std::min(height, std::max(look.most_height, look.least.height));
    if (!put.resized) ImGui::SetNextWindowSize({look.width, height});
    if (!put.moved)
        return ImGui::SetNextWindowPos(vec(look.place), ImGuiCond_Always, vec(look.pivot));
    // `last` can't be null here, because a new `Put` has `moved` false and has returned above.
    ImGui::SetNextWindowPos(
        {into(last->Pos.x, last->SizeFull.x, look.within->left, look.within->right),
         into(last->Pos.y, last->SizeFull.y, look.within->top, look.within->bottom)});
}

// `on_top` wins over `behind` and applies in every frame. `behind` applies only in the frame in
// which the window appears, so later clicks can change the order. The other window must already
// have been laid out in this frame.
void put_in_order(ImGuiWindow* window, const FloatingWindow::Look& look) {
    if (look.on_top) return ImGui::BringWindowToDisplayFront(window);
    if (look.behind.empty() || !ImGui::IsWindowAppearing()) return;
    ImGuiWindow* other = ImGui::FindWindowByName(window_name("floating", look.behind).c_str());
    if (other && other->Active) ImGui::BringWindowToDisplayBehind(window, other);
}

}  // namespace

Panel::Panel(std::string_view id, const ScreenRect& place, const Look& look) {
    ImGui::SetNextWindowPos({place.left, place.top});
    ImGui::SetNextWindowSize({place.width(), place.height()});
    ImGui::PushStyleVar(ImGuiStyleVar_WindowPadding, vec(look.margins));
    ImGui::PushStyleVar(ImGuiStyleVar_WindowRounding, 0);
    ImGui::PushStyleVar(ImGuiStyleVar_WindowBorderSize, 0);
    // Otherwise Dear ImGui would enlarge a panel that is smaller than the least window size of the
    // style.
    ImGui::PushStyleVar(ImGuiStyleVar_WindowMinSize, {1, 1});
    ImGui::PushStyleColor(ImGuiCol_WindowBg, look.fill);
    ImGui::Begin(window_name("panel", id).c_str(), nullptr,
                 fixed | ImGuiWindowFlags_NoMove | ImGuiWindowFlags_NoBringToFrontOnFocus |
                     ImGuiWindowFlags_NoScrollbar | ImGuiWindowFlags_NoScrollWithMouse);
    // `Begin` has read the style by now. Popping it here keeps it from windows that are opened
    // inside the panel.
    ImGui::PopStyleColor();
    ImGui::PopStyleVar(4);
    begin_places({place.width() - 2 * look.margins.width, place.height() - 2 * look.margins.height},
                 usual_gap);
}
Panel::~Panel() {
    end_places();
    ImGui::End();
}

// Dear ImGui computes the id of a window from its name with the same hash, so this also works
// before the panel is laid out.
std::uint32_t panel_window(std::string_view id) {
    return ImHashStr(window_name("panel", id).c_str());
}

// Call this while the panel is the current window. With `right` 1000 and the pointer at 700,
// `width` becomes 300, or `most` if that is less.
void Panel::let_drag_left_edge(float& width, float right, float least, float most) const {
    constexpr float grip = 4;
    const ScreenRect place = rect_of(ImGui::GetCurrentWindow()->Rect());
    const ImRect edge({place.left, place.top}, {place.left + grip, place.bottom});
    const ImGuiID id = ImGui::GetID("left edge");
    bool hovered = false, held = false;
    // No item is added for the edge, so without this call Dear ImGui would drop the drag in the
    // next frame.
    ImGui::KeepAliveID(id);
    ImGui::ButtonBehavior(edge, id, &hovered, &held);
    if (hovered || held) ImGui::SetMouseCursor(ImGuiMouseCursor_ResizeEW);
    if (held) width = std::clamp(right - ImGui::GetIO().MousePos.x, least, most);
}

FloatingWindow::FloatingWindow(std::string_view id, const Look& look) {
    const ImVec2 screen = ImGui::GetIO().DisplaySize;
    const bool has_size = look.size.width > 0;
    const std::string name = window_name("floating", id);
    // `FirstUseEver` places the window once, `Appearing` each time it opens.
    const ImGuiCond first = look.stays ? ImGuiCond_FirstUseEver : ImGuiCond_Appearing;
    ImGuiWindow* last = ImGui::FindWindowByName(name.c_str());
    if (look.within) {
        put_within(last, look);
    } else if (last && last->Pos.y < look.least_y) {
        ImGui::SetNextWindowPos({last->Pos.x, look.least_y});
    } else {
        ImGui::SetNextWindowPos(vec(look.place),
                                look.movable || look.stays ? first : ImGuiCond_Always,
                                vec(look.pivot));
    }
    ImGuiWindowFlags flags = fixed | ImGuiWindowFlags_NoFocusOnAppearing;
    const bool can_resize = look.movable && (has_size || look.within);
    if (can_resize) flags &= ~ImGuiWindowFlags_NoResize;
    if (has_size || look.within) {
        if (has_size) ImGui::SetNextWindowSize(vec(look.size), first);
        // The outer `max` keeps the upper limit from falling below the lower one on a tiny screen:
        // at a width of 250, 230 becomes 240 for the default least width.
        ImGui::SetNextWindowSizeConstraints(vec(look.least),
                                            {std::max(screen.x - 20, look.least.width),
                                             std::max(screen.y - 20, look.least.height)});
    } else {
        flags |= ImGuiWindowFlags_AlwaysAutoResize;
        if (look.width > 0) {
            // Equal limits fix the width, while the height still follows the content.
            ImGui::SetNextWindowSizeConstraints({look.width, 0}, {look.width, FLT_MAX});
        }
    }
    if (!look.movable) flags |= ImGuiWindowFlags_NoMove;
    if (look.ignores_input) flags |= ImGuiWindowFlags_NoInputs;
    ImGui::PushStyleVar(ImGuiStyleVar_WindowPadding, vec(look.margins));
    ImGui::PushStyleColor(ImGuiCol_WindowBg, look.fill);
    ImGui::PushStyleVar(ImGuiStyleVar_WindowBorderSize,
                        look.ignores_input || look.fill == 0 ? 0 : 1);
    ImGui::Begin(name.c_str(), nullptr, flags);
    ImGuiWindow* window = ImGui::GetCurrentWindow();
    // Recorded after `Begin`, which settles the position. `put_within` compares with it in the
    // next frame.
    if (look.within) windows->put[window->ID].at = window->Pos;
    put_in_order(window, look);
    ImGui::PopStyleColor();
    ImGui::PopStyleVar(2);
    const Size room = room_in_window();
    // A width of 300 with margins of 10 leaves 280. A width of 0 stays 0 instead of becoming
    // negative.
    const float width = std::max(look.width - 2 * look.margins.width, 0.0f);
    begin_places(has_size ? room : Size{look.within ? room.width : width, 0}, usual_gap);
}
FloatingWindow::~FloatingWindow() {
    end_places();
    ImGui::End();
}
ScreenRect FloatingWindow::place() const { return rect_of(ImGui::GetCurrentWindow()->Rect()); }

// In frames without a left or right click, `here` keeps its value, so the caller has to store it
// between frames.
void track_last_click(bool& here) {
    if (modal_is_open() || (!ImGui::IsMouseClicked(0) && !ImGui::IsMouseClicked(1))) return;
    // A click on a widget makes it active, which would otherwise make the window count as not
    // hovered.
    here = ImGui::IsWindowHovered(ImGuiHoveredFlags_ChildWindows |
                                  ImGuiHoveredFlags_AllowWhenBlockedByActiveItem);
}

ScrollArea::ScrollArea(std::string_view id, const ScrollLook& look) : follow_(look.follow) {
    constexpr float least = 60;
    const ImRect box = place_widget({.width = least,
                                     .height = look.height > 0 ? look.height : least,
                                     .fills = true,
                                     .grows = look.height <= 0});
    if (look.fill) fill_box(box, look.fill);
    // The id on top of the stack is the seed, so areas with the same id in different windows don't
    // share their scroll position.
    const ImGuiID child =
        ImHashData(id.data(), id.size(), ImGui::GetCurrentWindow()->IDStack.back());
    // Without `NoMove`, dragging inside the area would drag a movable window along.
    ImGui::BeginChild(child, box.GetSize(), false, ImGuiWindowFlags_NoMove);
    begin_places({room_in_window().width, 0}, look.gap);
}
ScrollArea::~ScrollArea() {
    end_places();
    // The greatest scroll position was computed from the content of the last frame. Text added in
    // this frame therefore doesn't hide that the area stood at its end.
    if (follow_ && ImGui::GetScrollY() >= ImGui::GetScrollMaxY() - 1) ImGui::SetScrollHereY(1);
    ImGui::EndChild();
}

Modal::Modal(std::string_view title, float width, const ModalLook& look) {
    // Stays pushed until the destructor, so it applies to the shade, the dialog and all its
    // content.
    ImGui::PushStyleVar(ImGuiStyleVar_Alpha, look.opacity);
    const ImVec2 screen = ImGui::GetIO().DisplaySize;
    ImGui::SetNextWindowPos({0, 0});
    ImGui::SetNextWindowSize(screen);
    ImGui::PushStyleVar(ImGuiStyleVar_WindowRounding, 0);
    ImGui::PushStyleVar(ImGuiStyleVar_WindowBorderSize, 0);
    ImGui::PushStyleColor(ImGuiCol_WindowBg, look.darkens ? theme::shade : 0);
    ImGui::Begin(window_name("shade", title).c_str(), nullptr,
                 fixed | ImGuiWindowFlags_NoMove | ImGuiWindowFlags_NoFocusOnAppearing |
                     ImGuiWindowFlags_NoBringToFrontOnFocus);
    ImGuiWindow* shade = ImGui::GetCurrentWindow();
    ImGui::End();
    ImGui::PopStyleColor();
    ImGui::PopStyleVar(2);

    const ImVec2 margins{16, 14};
    const float whole = std::min(width + 2 * margins.x, screen.x);
    // While the screen keeps its size, the dialog is placed only when it appears, so the user can
    // drag it. A new screen size places it again.
    const bool stays = screen.x == windows->last_screen.x && screen.y == windows->last_screen.y;
    const bool in_middle = look.top <= 0;
    ImGui::SetNextWindowPos({screen.x / 2, in_middle ? screen.y / 2 : look.top},
                            stays ? ImGuiCond_Appearing : ImGuiCond_Always,
                            {0.5f, in_middle ? 0.5f : 0});
    // The width is fixed. With `top` 100 on a screen 800 high, the dialog grows to at most 700.
    ImGui::SetNextWindowSizeConstraints({whole, 0}, {whole, screen.y - look.top});
    ImGui::PushStyleVar(ImGuiStyleVar_WindowPadding, margins);
    ImGui::Begin(window_name("modal", title).c_str(), nullptr,
                 fixed | ImGuiWindowFlags_AlwaysAutoResize);
    ImGui::PopStyleVar();
    note_modal({shade, ImGui::GetCurrentWindow(), look.comes_unasked});
    begin_places({whole - 2 * margins.x, 0}, usual_gap);
    text(title, {.size = TextSize::Large});
    gap(4);
}
Modal::~Modal() {
    end_places();
    ImGui::End();
    ImGui::PopStyleVar();
}

// Asks about the front dialog of the last ordering, whichever `Modal` object is used.
bool Modal::clicked_beside() const {
    return windows->top_modal.shade && GImGui->HoveredWindow == windows->top_modal.shade &&
           ImGui::IsMouseClicked(ImGuiMouseButton_Left);
}

// Compares root windows, so that widgets in a `ScrollArea` of the dialog count, too. In the first
// frame of a dialog, the result is still false.
bool in_top_modal() {
    return windows->top_modal.window &&
           ImGui::GetCurrentWindow()->RootWindow == windows->top_modal.window;
}
bool modal_is_open() { return windows->top_modal.window != nullptr; }

void begin_dialog(bool is_new) { windows->dialog_is_new = is_new; }
std::uint64_t dialogs_so_far() { return windows->dialogs; }

// Leaves `top_modal` as it is, because it is still asked for while the new frame is laid out.
void forget_windows() { windows->open_modals.clear(); }

void put_windows_in_order() {
    // Each dialog is raised right after its own shade, so with two dialogs, the second shade also
    // covers the first dialog.
    for (const OpenModal& modal : windows->open_modals) {
        ImGui::BringWindowToDisplayFront(modal.shade);
        ImGui::BringWindowToDisplayFront(modal.window);
    }
    for (const ImGuiPopupData& popup : GImGui->OpenPopupStack) {
        // A popup that was opened but not yet laid out has no window.
        if (popup.Window) ImGui::BringWindowToDisplayFront(popup.Window);
    }
    windows->last_screen = ImGui::GetIO().DisplaySize;
    const ImGuiWindow* before = windows->top_modal.window;
    windows->top_modal = windows->open_modals.empty() ? OpenModal{} : windows->open_modals.back();
    // The time starts anew whenever another dialog comes to the front, also when an earlier one
    // does because the dialog before it has closed.
    if (windows->top_modal.window != before) windows->top_since = platform::now();
}

const ImGuiWindow* top_shade() { return windows->top_modal.shade; }
std::uint32_t top_modal_id() {
    return windows->top_modal.window ? windows->top_modal.window->ID : 0;
}
// If an unasked dialog came to the front at 10.0 s, this is false at 10.4 s and true from 11.0 s
// on. Without a dialog, it is true.
bool top_modal_takes_clicks() {
    constexpr platform::Seconds to_look_up(1);
    return !windows->top_modal.comes_unasked || platform::now() - windows->top_since >= to_look_up;
}

}  // namespace quv::ui
