#include "app/files/shared_clipboard.h"
#include "app/input/command_line.h"
#include "base/text.h"
#include "model/percent_codes.h"
#include "platform/clock.h"
#include "ui/command_line/command_line.h"

// What each key does in the command line: typing, Enter, earlier input, undo, copy and paste.
namespace quv::ui {
namespace {

using platform::Key;

bool submit(Frame& frame) {
    frame.ui.line.begin_anew();
    return command_line::submit(frame.app);
}

/// Chooses the next suggested command or, if there are no suggestions, the next earlier input.
/// `step` is -1 for Up and 1 for Down. Earlier input replaces the typed text as a single change, so
/// Ctrl+Z brings the typed text back.
void browse(Frame& frame, int step) {
    CommandLineState& line = *frame.app.command_line;
    if (suggestions_are_shown(frame)) return line.highlight(step);
    const std::string before = line.input;
    step < 0 ? line.browse_older() : line.browse_newer();
    const std::string shown = std::exchange(line.input, before);
    frame.ui.line.select_all();
    frame.ui.line.paste(line.input, shown);
}

/// Undoes the last change of the typed text, or redoes it if `again`. If there is no change to
/// undo, Ctrl+Z clears the command line. It may still have text that the user hasn't typed, such as
/// a result of the calculator.
void undo_or_redo(Frame& frame, bool again) {
    std::string& line = frame.app.command_line->input;
    TextEdit& edit = frame.ui.line;
    const std::string before = line;
    again ? edit.redo(line) : edit.undo(line);
    if (!again && line == before) {
        edit.select_all();
        edit.insert(line, "");
    }
    frame.app.command_line->suggest();
}

bool asks_for_text(const App& app) { return app.active && app.active->command.prompt().takes.text; }

/// Enters pasted lines one after another, such as a list of points. The last line stays in the
/// command line until the user presses Enter. If a line is refused, pasting stops there, because
/// the list of points would have a gap.
void enter(Frame& frame, const std::vector<std::string_view>& lines) {
    App& app = frame.app;
    // An empty pasted line acts like the Enter key. But if the command asks for a text, it is an
    // empty line of this text.
    const bool is_paragraph = asks_for_text(app);
    const auto enter_line = [&] {
        if (is_paragraph && !asks_for_text(app)) return false;
        const bool is_empty = trim(app.command_line->input).empty();
        return is_paragraph && is_empty ? app.feed(std::string()) : submit(frame);
    };
    for (std::size_t i = 0; i < lines.size(); ++i) {
        frame.ui.line.insert(app.command_line->input, lines[i]);
        if (i + 1 == lines.size() || enter_line()) continue;
        const std::size_t left = lines.size() - i - lines.back().empty();
        return app.say(Failure{message("Pasting stopped at line {}: \"{}\". {} line{} not entered.",
                                       i + 1, lines[i], left, left == 1 ? " was" : "s were")});
    }
}

void paste(Frame& frame) {
    App& app = frame.app;
    const Prompt::Takes takes = app.active ? app.active->command.prompt().takes : Prompt::Takes();
    const bool is_one_answer = takes.text && !takes.lines;
    std::string pasted =
        as_typed(shared_clipboard::as_text(app), takes.drawing_text || !is_one_answer);
    // The command line shows only a single line of text. So each line break is replaced by a
    // character that looks like a blank.
    if (takes.drawing_text && is_one_answer) {
        while (pasted.ends_with('\n')) pasted.pop_back();
        pasted = replace_all(pasted, "\n", text::line_end);
    }
    if (pasted.empty()) return;
    app.as_one_step([&] { enter(frame, split(pasted, '\n')); });
    app.command_line->suggest();
}

/// Whether the input ends with a comma. The next blank then belongs to a point, as in "0, 500", and
/// doesn't submit the line.
bool is_within_point(const App& app, std::string_view typed) {
    return app.active && trim(typed).ends_with(',');
}

}  // namespace

bool asks_for_free_text(const App& app) {
    if (!app.active) return false;
    const Prompt::Takes& takes = app.active->command.prompt().takes;
    return takes.text && !takes.word;
}

void type_in_command_line(Frame& frame, const platform::Typed& event) {
    App& app = frame.app;
    std::string& line = app.command_line->input;
    const std::string_view typed =
        event.by_decimal_key && !asks_for_free_text(app) ? "." : std::string_view(event.text);
    for (std::size_t at = 0; at < typed.size();) {
        const std::size_t begin = at;
        const char32_t character = next_character(typed, at);
        const bool at_end = frame.ui.line.caret(line) == line.size();
        if (character == ' ' && frame.ui.space != InterfaceMemory::Space::Up) continue;
        const bool enters = at_end && !asks_for_free_text(app) && !is_within_point(app, line);
        if (character == ' ' && enters) {
            submit(frame);
        } else if (character >= ' ' && character != 0x7F) {
            frame.ui.line.insert(line, typed.substr(begin, at - begin));
        }
    }
    app.command_line->suggest();
}

void press_in_command_line(Frame& frame, const platform::KeyPress& press) {
    App& app = frame.app;
    std::string& line = app.command_line->input;
    if (press.key == Key::V && press.mods.ctrl) {
        const auto copied = frame.window.clipboard();
        const bool types = app.active || !line.empty() || !copied->empty();
        if (asks_for_text(app) || (types && !clipboard::holds_objects(*copied)))
            return paste(frame);
        return app.start(press.mods.shift ? "PASTEBLOCK" : "PASTECLIP");
    }
    const bool copies = press.key == Key::C || press.key == Key::X;
    if (press.mods.ctrl && copies && !frame.ui.line.selected(line).empty()) {
        frame.window.set_clipboard(std::string(frame.ui.line.selected(line)));
        if (press.key == Key::C) return;
        frame.ui.line.insert(line, "");
        return app.command_line->suggest();
    }
    if (press.mods.ctrl && press.key == Key::A) return frame.ui.line.select_all();
    if (press.mods.ctrl && (press.key == Key::Z || press.key == Key::Y))
        return undo_or_redo(frame, press.key == Key::Y || press.mods.shift);
    if (press.mods.ctrl && press.key >= Key::A) return;
    switch (press.key) {
        case Key::Enter:
            submit(frame);
            return;
        case Key::Up:
            return browse(frame, -1);
        case Key::Down:
            return browse(frame, 1);
        case Key::Tab:
            if (!command_line::lock_length(app) && suggestions_are_shown(frame))
                app.command_line->highlight(press.mods.shift ? -1 : 1);
            return;
        case Key::Space:
            if (line.empty() && !app.active) {
                frame.ui.space = InterfaceMemory::Space::Held;
                frame.ui.space_pressed = platform::now();
            }
            return;
        default:
            break;
    }
    const std::size_t length = line.size();
    frame.ui.line.press(line, press.key, press.mods);
    if (line.size() != length) app.command_line->suggest();
}

void let_go_of_space(Frame& frame) {
    constexpr platform::Seconds longest_tap{0.3};
    const auto was = std::exchange(frame.ui.space, InterfaceMemory::Space::Up);
    const bool tapped = platform::now() - frame.ui.space_pressed < longest_tap;
    if (was == InterfaceMemory::Space::Held && tapped) submit(frame);
}

bool ends_space_tap(const platform::Event& event) {
    const auto* press = std::get_if<platform::KeyPress>(&event);
    const auto* button = std::get_if<platform::PointerButton>(&event);
    return (press && press->key != Key::Space) || (button && button->down);
}

void end_space_tap(Frame& frame) {
    // If the next key or click follows the press of the space bar within this time, the bar was
    // tapped. After a longer time, the user is holding the bar to pan the view.
    constexpr platform::Seconds overlap{0.15};
    if (frame.ui.space != InterfaceMemory::Space::Held) return;
    if (platform::now() - frame.ui.space_pressed < overlap) let_go_of_space(frame);
}

}  // namespace quv::ui
