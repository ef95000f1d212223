/*
 * Builds menus, submenus, drop-down fields and split buttons on Dear ImGui's stack of open popups.
 * That stack remembers from frame to frame which menus are open, so the objects here are made anew
 * in each frame. A constructor opens or closes the popup if asked, looks it up, sets its place,
 * and then begins its window and a region for the rows. `shown_` tells the caller whether to lay
 * out rows, and tells the destructor whether there is anything to end. A menu beside a widget
 * reads the rectangle of the last item, so it has to be constructed right after that widget.
 */
#include "ui/toolkit/menus.h"

#include "base/text.h"
#include "ui/toolkit/icons.h"
#include "ui/toolkit/inside.h"
#include "ui/toolkit/layout.h"
#include "ui/toolkit/popups.h"

namespace quv::ui {
namespace {

constexpr float padding = 5;  // between the edge of a menu and its rows
constexpr ImGuiWindowFlags menu_flags = ImGuiWindowFlags_AlwaysAutoResize |
                                        ImGuiWindowFlags_NoTitleBar |
                                        ImGuiWindowFlags_NoSavedSettings;

/// Begins the window of a menu, whose place has been set already. Returns whether the menu is open.
bool begin_popup(ImGuiID popup, ImGuiWindowFlags flags, float least_width) {
    // Dear ImGui reads the padding when the window begins. It is taken back before the early
    // return, so that the style stack stays balanced when the menu is closed.
    ImGui::PushStyleVar(ImGuiStyleVar_WindowPadding, {padding, padding});
    const bool shown = ImGui::BeginPopupEx(popup, flags);
    ImGui::PopStyleVar();
    if (!shown) return false;
    // `least_width` includes the padding on both sides: 200 leaves 190 for the rows. A result
    // below 0 has no effect, since the measured width is larger.
    begin_places({}, 0, least_width - 2 * padding);
    if (popup_appears()) hide_first_size();
    return true;
}

/// Whether the pointer has rested on a row of the menu for 0.15 seconds. On its way to a submenu,
/// the pointer may cross other rows. These must not close the submenu.
bool pointer_rests() {
    constexpr float patience = 0.15f;
    const ImGuiContext& context = *GImGui;
    // The id comes from the previous frame, because the rows further down have not been laid out
    // yet in this one. The test for the window excludes a pointer that is inside a submenu.
    const bool is_over_row =
        context.HoveredWindow == ImGui::GetCurrentWindow() && context.HoveredIdPreviousFrame != 0;
    if (!is_over_row || !pointer_moved_last()) return false;
    const bool rests = context.HoveredIdTimer > patience;
    // A pointer that lies still may cause no new frame, so one is requested for the time when the
    // wait is over.
    if (!rests) repaint_in(patience);
    return rests;
}
bool pointer_rests_on(const Pressable& row) { return row.hovered && pointer_rests(); }
// True when the pointer rests on a different row of the same menu. While it is inside the submenu,
// `pointer_rests` returns false, so the submenu stays open.
bool pointer_has_left(const Pressable& row) {
    return pointer_rests() && GImGui->HoveredIdPreviousFrame != row.id;
}

}  // namespace

Menu::Menu(std::string_view id, bool open, At at, float least_width, float most_height) {
    const ImGuiID popup = popup_id(id);
    const bool is_beside = at == At::Widget;
    // A click on the widget of an open menu closes the menu and also presses the widget. Without
    // this check, the same click would open the menu again.
    if (open && !(is_beside && was_closed_by_click(popup))) {
        ImGui::OpenPopupEx(popup);
        if (is_beside) give_keys_to_menu();
    }
    // Looked up in each frame, since `open` is usually true just in the frame of the click, while
    // the popup stays open after it.
    const ImGuiPopupData* const opened = find_popup(popup);
    if (!opened) return;
    // The limit applies to the window, so the padding above and below is added: 300 for the rows
    // becomes 310.
    const float highest = most_height > 0 ? most_height + 2 * padding : FLT_MAX;
    if (is_beside) {
        place_popup_beside(*opened, GImGui->LastItemData.Rect, least_width, highest);
    } else {
        limit_popup(least_width, highest);
    }
    shown_ = begin_popup(popup, menu_flags, least_width);
}
// `end_places` removes the region that `begin_popup` has added. If the menu was not shown, that
// call would remove the region around it instead.
Menu::~Menu() {
    if (!shown_) return;
    end_places();
    ImGui::EndPopup();
}

bool menu_row(std::string_view label, const MenuRowLook& look) {
    if (ImGui::GetCurrentWindow()->SkipItems) return false;
    // This `padding` hides the one for the menu window: a row keeps 10 points free at its end, not
    // 5.
    constexpr float padding = 10, between = 28;
    const float mark = look.has_mark ? 28 : padding;  // room for a tick, an icon or a colour
    const float shortcut = look.shortcut.empty() ? 0 : text_extent(look.shortcut).width + between;
    const bool enabled = is_enabled(look.enabled);
    // A label of 60 points with a shortcut of 40 asks for 28 + 60 + (40 + 28) + 10 = 166 points.
    // The row still fills a wider menu.
    const ImRect box = place_widget(
        {mark + text_extent(label).width + shortcut + padding, theme::menu_row_height, true});
    const Pressable part(label, box, enabled, KeyRole::Row);
    // Acts on the row that was laid out last, so it has to follow the `Pressable`.
    if (look.checked || look.highlighted) begin_menu_here();
    note_widget(Widget::Button, label, "", rect_of(box), enabled);
    if (part.visible) {
        const bool is_lit = part.hovered || look.highlighted;
        if (is_lit) fill_box(box, theme::hovered);
        const ImVec2 at_mark{box.Min.x + 13, box.GetCenter().y};
        // A row shows one mark at most: a tick goes before a swatch, and a swatch before an icon.
        // A disabled row shows no icon.
        if (look.checked) {
            draw_tick(at_mark, theme::accent);
        } else if (look.swatch) {
            draw_swatch({{at_mark.x - 6, at_mark.y - 6}, {at_mark.x + 6, at_mark.y + 6}},
                        *look.swatch);
        } else if (enabled) {
            paint_icon(look.icon, {at_mark.x - 11, box.Min.y, at_mark.x + 11, box.Max.y});
        }
        const float end = box.Max.x - padding;
        const bool whole =
            draw_text_in({{box.Min.x + mark, box.Min.y}, {end - shortcut, box.Max.y}},
                         enabled ? theme::text : theme::disabled, label);
        draw_text_in({{end - shortcut, box.Min.y}, {end, box.Max.y}},
                     is_lit ? theme::text : theme::muted, look.shortcut, 1);
        // A label that was cut off appears in full as the tooltip, unless the row has a tooltip of
        // its own.
        tooltip(look.tooltip.empty() && !whole ? label : look.tooltip);
    }
    if (part.pressed && look.closes) ImGui::CloseCurrentPopup();
    return part.pressed;
}

SubMenu::SubMenu(std::string_view label) {
    if (ImGui::GetCurrentWindow()->SkipItems) return;
    constexpr float mark = 28, arrow = 24;
    const ImGuiID popup = popup_id(label);
    const bool is_open = find_popup(popup);
    const ImRect row =
        place_widget({mark + text_extent(label).width + arrow, theme::menu_row_height, true});
    const Pressable part(label, row, true, KeyRole::Opener);
    note_widget(Widget::Button, label, "", rect_of(row));
    // The row stays lit while its submenu is open, even when the pointer has moved into the
    // submenu.
    if (part.hovered || is_open) fill_box(row, theme::hovered);
    draw_text_in({{row.Min.x + mark, row.Min.y}, row.Max}, theme::text, label);
    draw_arrow({row.Max.x - 12, row.GetCenter().y}, theme::muted, ImGuiDir_Right);

    const bool by_keys = part.pressed && key_focus_is_shown();
    if (is_open && pointer_has_left(part)) {
        // Keeps the popups that are being laid out around this row and closes those above them. In
        // a menu that is not itself a submenu, the size is 1, so that menu stays.
        ImGui::ClosePopupToLevel(GImGui->BeginPopupStack.Size, true);
    } else if (!is_open && (part.pressed || (!pointer_is_stale() && pointer_rests_on(part)))) {
        ImGui::OpenPopupEx(popup);
        take_key_focus(part.id);
    }
    // Looked up again, because the branches above may have opened or closed the popup.
    const ImGuiPopupData* const opened = find_popup(popup);
    if (!opened) return;
    place_popup_beside_row(*opened, row);
    // `ChildMenu` links the window to the menu around it, so that `ImGui::CloseCurrentPopup` in a
    // row of the submenu closes the outer menu, too.
    shown_ = begin_popup(popup,
                         menu_flags | ImGuiWindowFlags_ChildMenu | ImGuiWindowFlags_ChildWindow |
                             ImGuiWindowFlags_NoMove | ImGuiWindowFlags_NoNavFocus,
                         200);
    if (shown_ && by_keys) enter_menu();
}
SubMenu::~SubMenu() {
    if (!shown_) return;
    end_places();
    ImGui::EndPopup();
}

bool DropDown::field_is_pressed(std::string_view label, std::string_view chosen,
                                const ChoiceLook& look) {
    if (ImGui::GetCurrentWindow()->SkipItems) return false;
    const bool enabled = is_enabled(look.enabled);
    // Without a width, the field asks for at least 100 points and takes the free space as well.
    const ImRect box = place_field(
        label, {look.width > 0 ? look.width : 100, widget_height(), look.width <= 0}, enabled);
    const Pressable part(label, box, enabled, KeyRole::List);
    note_widget(Widget::Field, label, chosen, rect_of(box), enabled);
    if (!part.visible) return part.pressed;
    // In a table, the box appears just under the pointer, so that a column of fields looks like
    // plain text.
    if (!in_table() || part.hovered) {
        fill_box(box, theme::field);
        draw_frame(box, part.hovered ? theme::muted : theme::border);
    }
    const float middle = box.GetCenter().y;
    const bool on_accent = in_chosen_row() && !part.hovered;
    draw_arrow({box.Max.x - 13, middle}, on_accent ? theme::text : theme::muted);
    // With a right edge at 200, the text may reach 178. A swatch then covers 168 to 178, and the
    // text ends at 164.
    float end = box.Max.x - 22;
    if (look.swatch) {
        draw_swatch({{end - 10, middle - 5}, {end, middle + 5}}, *look.swatch);
        end -= 14;
    }
    const Rgba color = enabled ? theme::text : theme::disabled;
    float start = box.Min.x + (in_table() ? 2 : 8);
    if (look.line > 0) {
        constexpr float length = 18;
        ImGui::GetWindowDrawList()->AddLine({start, middle}, {start + length, middle},
                                            ImGui::GetColorU32(color), look.line);
        start += length + 5;
    }
    const bool whole = draw_text_in({{start, box.Min.y}, {end, box.Max.y}}, color, chosen);
    tooltip(look.tooltip.empty() && !whole ? chosen : look.tooltip);
    return part.pressed;
}

DropDown::DropDown(std::string_view label, std::string_view chosen, const ChoiceLook& look)
    : menu_(label, field_is_pressed(label, chosen, look), Menu::At::Widget, box_width(),
            look.most_height) {
    if (menu_) mark_as_list();
}

float DropDown::box_width() { return GImGui->LastItemData.Rect.GetWidth(); }

// `parts_` is declared before `menu_`, so both buttons exist before the menu reads `parts_.arrow`.
// The arrow is laid out last, which places the menu beside it.
SplitButton::SplitButton(std::string_view label, const ButtonLook& look)
    : parts_(lay_out(label, look)), menu_(label, parts_.arrow) {}

SplitButton::Parts SplitButton::lay_out(std::string_view label, const ButtonLook& look) {
    const Row row({.gap = 1});
    const bool pressed = button(label, look);
    // Gives the arrow a label different from the main button's: "Export" leads to "More export
    // options".
    const std::string more = message("More {} options", ascii_lower(label));
    return {pressed, button(more, {.style = look.style,
                                   .width = 18,
                                   .height = look.height,
                                   .enabled = look.enabled,
                                   .shown = "▾",
                                   .tooltip = more})};
}

bool menu_is_open() { return !GImGui->OpenPopupStack.empty(); }
bool menu_opens() { return ImGui::IsWindowAppearing(); }
void close_menus() {
    // Dear ImGui requires a level below the size of the stack, so an empty stack has to be
    // excluded first.
    if (menu_is_open()) ImGui::ClosePopupToLevel(0, false);
}
void close_menu() { ImGui::CloseCurrentPopup(); }
void close_top_menu() {
    // With three popups open, the level is 2: the two lower ones stay, and the focus returns to
    // the window below.
    if (menu_is_open()) ImGui::ClosePopupToLevel(GImGui->OpenPopupStack.Size - 1, true);
}

}  // namespace quv::ui
