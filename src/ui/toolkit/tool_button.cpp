/*
 * Lays out, paints and reads a button that starts a tool and may open a menu. The constructor
 * first runs `lay_out`, which reserves the box, makes one or two pressable parts, paints them and
 * returns what was pressed. Only then does it create the menu from that result. Measuring and
 * drawing share `in_lines`, `has_two_lines` and `picture_width`, so a change to `width` has to
 * match `draw_large` and `draw_line`, or labels and arrows no longer fit their box.
 */
#include "ui/toolkit/tool_button.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <string>

#include "base/text.h"
#include "ui/toolkit/icons.h"
#include "ui/toolkit/inside.h"
#include "ui/toolkit/widgets.h"

namespace quv::ui {
namespace {

constexpr float arrow = 14, margin = 6, line = 15;
constexpr float picture = 40;  // the side of a large icon, with its margin

// A label after breaking. `width` is that of the wider line, and `second_width` that of the second
// line alone, because an arrow may stand beside that line. An empty `second` means that the label
// stays on one line.
struct Words {
    std::string_view first, second;
    float width, second_width;
};

/// Breaks a label into two lines if `may_be_two` is true and two lines are narrower than one.
Words in_lines(std::string_view label, bool may_be_two) {
    Words best{label, {}, text_extent(label, TextSize::Label).width, 0};
    if (!may_be_two) return best;
    // Tries each space as the place of the break. If one line takes 90 points and the breaks give
    // 70 and 55, the second break wins. A tie keeps the earlier choice, so a break that gains
    // nothing is not made.
    for (std::size_t i = label.find(' '); i != label.npos; i = label.find(' ', i + 1)) {
        const std::string_view first = label.substr(0, i), second = label.substr(i + 1);
        const float below = text_extent(second, TextSize::Label).width;
        const float width = std::max(text_extent(first, TextSize::Label).width, below);
        if (width < best.width) best = {first, second, width, below};
    }
    return best;
}

float height_of(const ToolLook& look) {
    if (look.height > 0) return look.height;
    return look.shape == ToolLook::Large ? ToolLook::large_height : ToolLook::line_height;
}
/// Returns the width of the icon in a button of one line. Without an icon, returns the margin
/// before the label.
float picture_width(const ToolLook& look) {
    return look.icon.empty() ? margin + 2 : height_of(look);
}
bool has_arrow(const ToolLook& look) { return look.only_opens || !look.more.empty(); }
// Two lines need 40 + 2 * 15 = 70 points. The usual large button of 74 has room for them, but one
// with a `height` of 60 gets a single line.
bool has_two_lines(const ToolLook& look) { return height_of(look) >= picture + 2 * line; }

// The arrow part, its tooltip and the menu of a split button all use this text, so that "Circle"
// gives "More circle options" in each place.
std::string more_label(const ToolLook& look) {
    return message("More {} options", ascii_lower(look.more));
}

Rgba arrow_color() { return is_enabled() ? theme::muted : theme::disabled; }
Rgba text_color() { return is_enabled() ? theme::text : theme::disabled; }

// Centres the icon and the lines of text as one block. The block counts two lines whenever there
// is room for them, even if the label fills only one, so icons in a row of equal buttons stand at
// the same height.
void draw_large(const ImRect& box, std::string_view label, const ToolLook& look) {
    const Words words = in_lines(label, has_two_lines(look));
    const float middle = std::round(box.GetCenter().x);
    const float lines = has_two_lines(look) ? 2 * line : line;
    const float top = std::round(box.GetCenter().y - (picture + lines) / 2);
    paint_icon(look.icon, {middle - picture / 2, top, middle + picture / 2, top + picture},
               is_enabled());
    const auto write = [&](std::string_view text, float y, float room_for_arrow) {
        const ImRect place({box.Min.x, y}, {box.Max.x - room_for_arrow, y + line});
        draw_text_in(place, text_color(), text, 0.5f);
    };
    const float first = top + picture, second = first + line;
    const bool shows_arrow = has_arrow(look);
    // A label of one line leaves the second line free, and the arrow stands there, in the middle.
    // Otherwise the arrow follows the last line of text.
    const bool arrow_is_below = words.second.empty() && has_two_lines(look);
    write(words.first, first, !has_two_lines(look) && shows_arrow ? arrow : 0);
    if (!words.second.empty()) write(words.second, second, shows_arrow ? arrow : 0);
    if (!shows_arrow) return;
    const float last = words.second.empty() ? words.width : words.second_width;
    // Beside the text, the arrow takes 14 points from the room of its line, which moves the
    // centred text 7 points to the left. The middle of the arrow is therefore 8 points behind the
    // end of the text.
    const float x = arrow_is_below ? middle : middle + last / 2 + 1;
    draw_arrow({x, (has_two_lines(look) ? second : first) + line / 2}, arrow_color());
}

void draw_line(const ImRect& box, std::string_view label, const ToolLook& look) {
    const float side = picture_width(look), left = box.Min.x + 1;
    const float end = has_arrow(look) ? box.Max.x - arrow : box.Max.x;
    paint_icon(look.icon, {left, box.Min.y, left + side, box.Max.y}, is_enabled());
    if (look.shape == ToolLook::Line)
        draw_text_in({{left + side, box.Min.y}, {end, box.Max.y}}, text_color(), label);
    if (has_arrow(look)) draw_arrow({box.Max.x - arrow / 2 - 1, box.GetCenter().y}, arrow_color());
}

}  // namespace

// A large button only needs room for the arrow where the arrow stands beside text. With lines of
// 50 and 45 points and an arrow, the second line needs 45 + 14 = 59, and the button becomes 59 + 2
// * 6 = 71 wide. It never gets narrower than 52.
float ToolButton::width(std::string_view label, const ToolLook& look) {
    const float beside = has_arrow(look) ? arrow : 0;
    const float side = picture_width(look);
    if (look.shape == ToolLook::Icon) return side + 2 + beside;
    if (look.shape == ToolLook::Line)
        return std::ceil(text_extent(label, TextSize::Label).width) + side + margin + beside;
    const Words words = in_lines(label, has_two_lines(look));
    const bool in_last_line = !has_two_lines(look) || !words.second.empty();
    const float last = words.second.empty() ? words.width : words.second_width;
    const float needed = in_last_line ? std::max(words.width, last + beside) : words.width;
    return std::max(std::ceil(needed) + 2 * margin, 52.0f);
}

ToolButton::ToolButton(std::string_view label, const ToolLook& look)
    : parts_(lay_out(label, look)) {
    // The menu of a button for several tools has an id of its own. The label of the button changes
    // with the tool that was used last, and another button with a menu may have the same label.
    if (look.only_opens) {
        menu_.emplace(label, parts_.opens);
    } else if (!look.more.empty()) {
        menu_.emplace(more_label(look), parts_.opens);
    }
}

ToolButton::Parts ToolButton::lay_out(std::string_view label, const ToolLook& look) {
    // In a window that skips its items, nothing is placed and all results are false, so no menu
    // opens either.
    if (ImGui::GetCurrentWindow()->SkipItems) return {};
    const Fonted fonted(TextSize::Label);
    const ImRect box =
        place_widget({look.width > 0 ? look.width : width(label, look), height_of(look)});
    // The arrow part is the bottom 16 points of a large button, and the right 14 points of the
    // other shapes. The two parts are only used if the button is split. Otherwise the whole box is
    // one part.
    ImRect main = box, other = box;
    if (look.shape == ToolLook::Large) {
        main.Max.y = other.Min.y = box.Max.y - line - 1;
    } else {
        main.Max.x = other.Min.x = box.Max.x - arrow;
    }
    const bool is_split = !look.more.empty();
    const bool enabled = is_enabled();
    const Pressable part(label, is_split ? main : box, enabled);
    // Has to be copied before the second `Pressable` is made, which would replace it as the last
    // item.
    ImGuiLastItemData whole = GImGui->LastItemData;
    whole.Rect = box;
    if (look.on) {
        note_widget(Widget::Toggle, label, *look.on ? "on" : "off", rect_of(part.box), enabled);
    } else {
        note_widget(Widget::Button, label, "", rect_of(part.box), enabled);
    }
    std::optional<Pressable> more;
    std::string opens_more;
    if (is_split) {
        opens_more = more_label(look);
        more.emplace(opens_more, other, enabled);
        note_widget(Widget::Button, opens_more, "", rect_of(other), enabled);
    }
    // Painting waits until both parts exist, since the pointer over either of them lights up the
    // whole box. The arrow part then gets a stronger colour on top, and the icon and text come
    // after the fills that would cover them.
    if (part.visible) {
        const bool over_arrow = more && more->hovered;
        if (part.hovered || over_arrow) fill_box(box, part.held ? theme::pressed : theme::hovered);
        if (over_arrow) fill_box(other, theme::pressed);
        look.shape == ToolLook::Large ? draw_large(box, label, look) : draw_line(box, label, look);
        if (look.on.value_or(false)) draw_frame(box, theme::accent);
        if (!enabled) {
            // Passes no text, since `tooltip_for` itself adds the reason why the button is
            // disabled.
            tooltip_for(box, {});
        } else if (is_split) {
            tooltip_for(other, opens_more);
        }
    }
    GImGui->LastItemData = whole;  // the menu and the tooltip belong to the whole button
    return {part.pressed && !look.only_opens, part.hovered,
            look.only_opens ? part.pressed : more && more->pressed};
}

}  // namespace quv::ui
