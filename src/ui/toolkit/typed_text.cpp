/*
 * Shows text that is being typed, in a field of one line or of several, and turns mouse and keys
 * into calls on a `TextEdit`. Both `show_typed_line` and `show_typed_lines` let the mouse change
 * the caret first, then read the caret, scroll to it and draw, so that a frame shows its own
 * input. Broken lines are kept per widget in `shown_texts` until the text, the width or the fonts
 * change, or the widget is no longer shown. The caret that was drawn last is remembered for the
 * window.
 */
#include "ui/toolkit/typed_text.h"

#include <algorithm>
#include <cmath>
#include <unordered_map>
#include <utility>

#include "base/fonts/text_breaks.h"
#include "base/fonts/text_order.h"
#include "base/text.h"
#include "ui/toolkit/inside.h"
#include "ui/toolkit/picture.h"
#include "ui/toolkit/toolkit.h"
#include "ui/toolkit/widgets.h"

namespace quv::ui {
namespace {

constexpr float caret_width = 1.5f;

struct ShownText {
    WrappedText text;
    int frame;  // number of the last frame that has shown the text
};
PerToolkit<std::unordered_map<ImGuiID, ShownText>> shown_texts;
PerToolkit<ScreenPoint> last_caret;  // lower end of the caret that was drawn last

void draw_caret(float x, float top, float height) {
    fill_box({{x, top}, {x + caret_width, top + height}}, theme::accent, 0);
    *last_caret = {x, top + height};
}

/// Moves the caret or selects text with the mouse. `under` is where the character under the pointer
/// begins. `nearest` is the place between two characters that is nearest to the pointer.
void select_by_mouse(TextEdit& edit, const std::string& text, std::size_t nearest,
                     std::size_t under) {
    const ImGuiIO& io = ImGui::GetIO();
    constexpr float slack = 3;
    // The count is only above 0 in the frame in which the button goes down. In the later frames of
    // a held button it is 0, and the test for dragging at the end decides.
    const int clicks = io.MouseClickedCount[0];
    if (clicks == 1) return edit.go_to(nearest, held_keys().shift);
    if (clicks == 2) {
        const std::string_view word = word_at(text, under);
        // `word` has to be a view into `text`, since its place is found by subtracting the
        // pointers.
        const auto begin = static_cast<std::size_t>(word.data() - text.data());
        return edit.select(begin, begin + word.size());
    }
    if (clicks > 2) return edit.select_all();
    // A hand that trembles by up to 3 points doesn't turn a click into a selection. The value is
    // the greatest distance since the press, squared, so the drag goes on when the pointer comes
    // back to where it started.
    if (io.MouseDragMaxDistanceSqr[0] > slack * slack) edit.go_to(nearest, true);
}

/// Draws the background of the selected part of a line. If the selection continues on the next
/// line, the background extends a little beyond the end of this line.
void draw_selected(const TextLine& shown, std::string_view selected, ImVec2 at, float height) {
    const char* shown_end = shown.text.data() + shown.text.size();
    const char* selected_end = selected.data() + selected.size();
    // Compares pointers, so the line and the selection have to be views into the same string.
    const char* begin = std::max(shown.text.data(), selected.data());
    const char* end = std::min(shown_end, selected_end);
    // Equal pointers go on: a selection that begins just at the end of this line and continues on
    // the next still gets the small strip behind the line.
    if (begin > end) return;
    const auto place = [&](const char* in_line) {
        return static_cast<std::size_t>(in_line - shown.text.data());
    };
    std::vector<Stretch> parts = stretches(shown, place(begin), place(end), character_width);
    if (selected_end > shown_end) {
        const float line_end = width_of(shown.text, character_width);
        parts.push_back({line_end, line_end + 4});
    }
    for (const auto [left, right] : parts) {
        fill_box({{at.x + left, at.y}, {at.x + right, at.y + height}}, theme::accent_fill, 0);
    }
}

/// Returns the place to which Left or Right moves the caret in a text with Hebrew or Arabic. The
/// caret follows the characters as the screen shows them. Past the left or right end of a line, the
/// caret moves to another line: Left leads to the right end of that line, and Right to its left
/// end.
std::size_t place_aside(const WrappedText& text, std::size_t caret, bool to_left) {
    // Places within a `TextLine` count from the beginning of that line, but the caret counts from
    // the beginning of the text. Hence `begin` is subtracted before the call and added after it.
    const std::size_t number = text.line_of(caret), begin = text.begin(number);
    const std::size_t place = begin + place_beside(text.line(number), caret - begin, to_left);
    if (place != caret) return place;
    const bool goes_back = caret == begin || (to_left && caret != text.end(number));
    // There is no line before the first or after the last, so the caret stays where it is.
    if (goes_back ? number == 0 : number + 1 == text.count()) return caret;
    const std::size_t next = goes_back ? number - 1 : number + 1;
    return std::min(text.begin(next) + outermost_place(text.line(next), !to_left), text.end(next));
}

}  // namespace

ScreenPoint below_caret() { return *last_caret; }

void show_typed_line(const ScreenRect& place, const std::string& line, TextEdit& edit,
                     std::size_t& first, const TypingLook& look) {
    const float room = place.width() - caret_width;
    // Decided by the whole line and not by the part in sight, so the direction doesn't flip while
    // the text scrolls.
    const bool to_left = begins_leftwards(line);
    const auto in_sight = [&] {
        const std::string_view rest = std::string_view(line).substr(first);
        return TextLine(first_part(rest, room, character_width), to_left);
    };
    // The text may have become shorter since `first` was stored, and `substr` throws if it begins
    // beyond the end.
    first = std::min(first, line.size());
    if (look.held) {
        const float x = ImGui::GetIO().MousePos.x - place.left;
        const PointedAt pointed = pointed_at(in_sight(), x, character_width);
        std::size_t nearest = first + pointed.nearest;
        if (x < 0 || x > room) {  // beyond the field, each frame selects one more character
            repaint_in(0.05);
            // If the field shows the bytes 10 to 30 and the pointer is beyond the end of the text
            // in sight, the caret goes to the place after 30, and the scrolling below follows it.
            // At place 10 it goes to the one before. This works by places, so it also holds for
            // text from right to left.
            nearest = nearest == first ? letter_before(line, first) : letter_after(line, nearest);
        }
        select_by_mouse(edit, line, nearest, first + pointed.letter);
    }
    const std::size_t caret = edit.caret(line);
    first = scrolled_line(line, first, caret, room, character_width);

    // The last character in sight may extend beyond the field, and is cut off here.
    const Clip clip(place);
    const TextLine shown = in_sight();
    want_characters(shown.text);
    const float height = ImGui::GetFontSize();
    const ImVec2 at{place.left, std::round(place.center().y - height / 2)};
    if (look.has_keys) draw_selected(shown, edit.selected(line), at, height);
    // Only the drawn copy gets the sign for a line break. It takes more bytes than "\n", so places
    // have to be found in the unchanged line.
    draw_text(at, look.color, replace_all(shown.as_own_paragraph(), "\n", "↵"));
    if (!look.has_keys) return;
    // `scrolled_line` never returns a place behind the caret, so this difference can't wrap
    // around.
    const float x = caret_x(shown, caret - first, character_width);
    draw_caret(std::round(at.x + x), at.y, height);
}

// Returns the stored lines if text and width are the same as before, and breaks the text anew
// otherwise. The reference stays valid when other widgets are added to the map, but not after the
// entry is erased.
const WrappedText& wrapped(std::uint32_t widget, const std::string& text, float room) {
    const auto found = shown_texts->find(widget);
    const bool as_before = found != shown_texts->end() && found->second.text.room() == room &&
                           found->second.text.text() == text;
    if (as_before) {
        found->second.frame = ImGui::GetFrameCount();
        return found->second.text;
    }
    want_characters(text);
    ShownText anew{{text, room, character_width}, ImGui::GetFrameCount()};
    return shown_texts->insert_or_assign(widget, std::move(anew)).first->second.text;
}
void forget_wrapped_texts() {
    // A text last shown in frame 100 is kept through frame 102 and erased in frame 103.
    std::erase_if(*shown_texts, [](const auto& entry) {
        return entry.second.frame < ImGui::GetFrameCount() - 2;
    });
}
void forget_all_wrapped_texts() { shown_texts->clear(); }

void show_typed_lines(const WrappedText& text, TextEdit& edit, LineMoves& moves,
                      const TypingLook& look) {
    const ImVec2 corner = ImGui::GetCursorScreenPos();
    const ImRect sight = ImGui::GetCurrentWindow()->InnerClipRect;
    const float height = theme::line_height;
    const auto line_below = [&](float y) {
        const float number = std::floor((y - corner.y) / height);
        return static_cast<std::size_t>(
            std::clamp(number, 0.0f, static_cast<float>(text.count() - 1)));
    };
    const auto top_of = [&](std::size_t number) {
        return corner.y + static_cast<float>(number) * height;
    };
    if (look.held) {
        const ImVec2 pointer = ImGui::GetIO().MousePos;
        const std::size_t line = line_below(pointer.y);
        const float x = pointer.x - corner.x;
        select_by_mouse(edit, text.text(), text.place_at(line, x), text.letter_at(line, x));
        if (pointer.y < sight.Min.y || pointer.y > sight.Max.y) repaint_in(0.05);
        moves = {};
    }
    const std::size_t caret = edit.caret(text.text());
    const std::size_t line_of_caret = text.line_of(caret);
    // Reserves the height of all lines, although only those in sight are drawn below. The window
    // thereby knows how far it can scroll.
    ImGui::Dummy({0, static_cast<float>(text.count()) * height});
    // Scrolls once per request. Otherwise, each frame would pull the view back to the caret, and
    // the user couldn't scroll away from it.
    if (std::exchange(moves.follows_caret, false)) {
        const float top = top_of(line_of_caret);
        ImGui::ScrollToRect(ImGui::GetCurrentWindow(), {{corner.x, top}, {corner.x, top + height}});
    }

    const std::string_view selected = edit.selected(text.text());
    for (std::size_t i = line_below(sight.Min.y); i <= line_below(sight.Max.y); ++i) {
        const ImVec2 at{corner.x, top_of(i)};
        if (look.has_keys) draw_selected(text.line(i), selected, at, height);
        draw_text(at, look.color, text.line(i).as_own_paragraph());
    }
    if (look.has_keys)
        draw_caret(std::round(corner.x + text.x_of(caret)), top_of(line_of_caret), height);
}

// Returns whether the key was handled. The keys that depend on how the lines are broken or shown
// are handled here, and for the others the result is false.
bool press_in_lines(const WrappedText& text, TextEdit& edit, LineMoves& moves, platform::Key key,
                    platform::Modifiers mods, std::size_t lines_in_sight) {
    using platform::Key;
    const std::size_t caret = edit.caret(text.text());
    const std::size_t line = text.line_of(caret);
    const bool is_end = key == Key::Home || key == Key::End;
    if (is_end && !mods.ctrl) {
        edit.go_to(key == Key::Home ? text.begin(line) : text.end(line), mods.shift);
        return true;
    }
    const bool aside = key == Key::Left || key == Key::Right;
    // Without Shift, an arrow key on a selection is not a step from the caret, so it isn't handled
    // here.
    const bool leaves_selection = !mods.shift && !edit.selected(text.text()).empty();
    if (aside && !mods.ctrl && !leaves_selection && runs_leftwards(text.text())) {
        moves.column = -1;
        edit.go_to(place_aside(text, caret, key == Key::Left), mods.shift);
        return true;
    }
    const bool up = key == Key::Up || key == Key::PageUp;
    const bool down = key == Key::Down || key == Key::PageDown;
    if (!up && !down) return false;
    const bool by_page = key == Key::PageUp || key == Key::PageDown;
    // A page keeps one line of the old view: with 20 lines in sight it moves by 19. With 0 or 1
    // line in sight it still moves by 1.
    const std::size_t way = by_page ? std::max<std::size_t>(lines_in_sight, 2) - 1 : 1;
    // Remembers the x at the first move up or down. The caret then returns to this column after
    // crossing a shorter line. A negative value means that none is remembered.
    if (moves.column < 0) moves.column = text.x_of(caret);
    if (up && line == 0) {
        edit.go_to(0, mods.shift);
    } else if (down && line + 1 == text.count()) {
        edit.go_to(std::string::npos, mods.shift);
    } else {
        const std::size_t next =
            up ? line - std::min(line, way) : std::min(line + way, text.count() - 1);
        edit.go_to(text.place_at(next, moves.column), mods.shift);
    }
    return true;
}

}  // namespace quv::ui
