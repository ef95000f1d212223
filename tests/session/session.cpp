/*
 * Drives the program from lines of text. `run` types a line into the program or finds the verb of
 * a "!" line in `verbs`. Most verbs turn their words into events, which `push` hands to the window
 * in memory and also records. `settle` then lays out frames until the program is idle and prints
 * the new messages. A caller can fetch the recorded events with `take_events` and give them to
 * another session with `repeat_events`. `got_only_events_` becomes false when a step acts on the
 * program in a way that such a repetition can't reproduce.
 */
#include "session/session.h"

#include <algorithm>
#include <array>
#include <chrono>
#include <functional>
#include <thread>

#include "app/drawings/closing.h"
#include "base/numbers.h"
#include "base/text.h"
#include "formats/native/entity.h"
#include "session/keys.h"
#include "ui/toolkit/windows.h"

namespace quv::session {

using namespace platform;

// The names stand here without the "!", and `run` compares them exactly. A verb gets the text
// after its name and need not settle at its end, because `run` does so.
const std::vector<ScriptSession::Verb> ScriptSession::verbs{
    {"type", &ScriptSession::type},          {"key", &ScriptSession::press_key},
    {"move", &ScriptSession::move},          {"click", &ScriptSession::click},
    {"drag", &ScriptSession::drag},          {"movepx", &ScriptSession::move_px},
    {"clickpx", &ScriptSession::click_px},   {"dragpx", &ScriptSession::drag_px},
    {"wheel", &ScriptSession::wheel},        {"wait", &ScriptSession::wait},
    {"press", &ScriptSession::press_widget}, {"set", &ScriptSession::set_field},
    {"choose", &ScriptSession::choose_file}, {"drop", &ScriptSession::drop_file},
    {"close", &ScriptSession::close_window}, {"clipboard", &ScriptSession::clipboard},
    {"ui", &ScriptSession::print_widgets},   {"ents", &ScriptSession::print_entities},
    {"title", &ScriptSession::print_title},  {"#", &ScriptSession::comment},
};

namespace {

std::vector<std::string_view> words_of(std::string_view text) {
    std::vector<std::string_view> words = split(text, ' ');
    std::erase(words, std::string_view());
    return words;
}

/// Removes the first `count` words from `words` and returns them as numbers. Throws a ScriptError
/// if one of them is no number.
template <std::size_t count>
std::array<double, count> take_numbers(std::vector<std::string_view>& words) {
    std::array<double, count> numbers{};
    for (double& number : numbers) {
        const auto read = words.empty() ? std::nullopt : parse_number(words.front());
        // Missing words and words that are no numbers end here alike. The message names the count
        // that the verb needs, not the word that failed.
        if (!read) throw ScriptError{message("Here belong {} numbers.", count)};
        number = *read;
        words.erase(words.begin());
    }
    return numbers;
}

bool stands_in_ribbon(const ui::Widget& widget) {
    return widget.window == ui::panel_window("ribbon") ||
           widget.window == ui::panel_window("ribbon-tabs");
}

// Removes every occurrence, so a repeated word counts once. The return value tells whether there
// was one.
bool take_word(std::vector<std::string_view>& words, std::string_view word) {
    return std::erase(words, word) > 0;
}

}  // namespace

// If the word is unknown, the click stays unchanged. `press_widget` relies on the false to find
// the end of a label. Of several buttons, the one taken last wins.
bool Click::take(std::string_view word) {
    if (word == "right") {
        button = Button::Right;
    } else if (word == "middle") {
        button = Button::Middle;
    } else if (word == "double") {
        twice = true;
    } else if (word == "ctrl") {
        mods.ctrl = true;
    } else if (word == "shift") {
        mods.shift = true;
    } else {
        return false;
    }
    return true;
}

ScriptSession::ScriptSession(const std::vector<std::string>& arguments, Print print)
    : print_(std::move(print)),
      answering_([this](const FileQuestion&) -> FileAnswer {
          // An answer comes from the script and not from an event, so repeating the events alone
          // would not bring it back.
          got_only_events_ = false;
          // If the script has prepared no answer, the dialog gets an empty one instead of waiting.
          if (answers_.empty()) return {};
          const auto answer = answers_.front();
          answers_.pop_front();
          return answer;
      }),
      program_(std::make_unique<ui::Program>(window_, ui::parse_arguments(arguments))) {
    // Lets the program finish its start, so that the first line of the script meets an idle
    // program and the messages of the start are printed before it.
    settle();
}

// The body runs before the members are destroyed, so the program, its window and its clock still
// exist here.
ScriptSession::~ScriptSession() { closing::end(program_->app()); }

void ScriptSession::run(std::string_view line) {
    if (!line.starts_with('!')) {
        // An empty line types nothing and presses just Enter.
        type(line);
        key(Key::Enter, {});
        return settle();
    }
    // In "!click 10 20", `end` is 6, the name is "click" and the rest is "10 20". In "!ui" there
    // is no blank, so `end` is the size, 3, and the rest is empty. A comment needs no blank after
    // "!#".
    const std::size_t end = line.starts_with("!#") ? 2 : std::min(line.find(' '), line.size());
    const std::string_view name = line.substr(1, end - 1);
    const auto verb = std::ranges::find(verbs, name, &Verb::name);
    if (verb == verbs.end()) throw ScriptError{message("There is no \"!{}\".", name)};
    (this->*verb->act)(line.substr(std::min(end + 1, line.size())));
    settle();
}

void ScriptSession::settle() {
    using namespace std::chrono_literals;
    constexpr Seconds frame_time(1.0 / 60);
    const Jobs& jobs = program_->app().jobs;
    while (!ended()) {
        program_->take(window_.events(0));
        if (!program_->frame_is_due()) {
            // The loop ends here only if no frame is due and no job runs. While a job runs, frames
            // go on even if none is due, with a short sleep so that the loop doesn't keep the
            // processor busy.
            if (!jobs.running()) break;
            std::this_thread::sleep_for(100us);
        }
        program_->frame();
        // The clock stops while a job runs. Otherwise, messages such as "in 0.00 s" would depend on
        // the speed of the machine.
        if (!jobs.running()) clock_.advance(frame_time);
    }
    print_messages();
}

void ScriptSession::print_messages() {
    const std::vector<LogLine>& log = program_->app().log;
    // The log can be shorter than at the last call. If 10 lines were printed and 4 are left,
    // `printed_` falls to 4. The index stays valid, and the remaining lines are not printed again.
    for (printed_ = std::min(printed_, log.size()); printed_ < log.size(); ++printed_) {
        print_(log[printed_].text);
    }
}

// Every event for the window must pass through here. One that went to the window directly would be
// absent from `take_events` and so from a repetition.
void ScriptSession::push(const Event& event) {
    window_.push(event);
    events_.push_back(event);
}

std::vector<Event> ScriptSession::take_events() {
    // This resets the flag for the next step, so a caller must read `got_only_events` before it
    // calls `take_events`.
    got_only_events_ = true;
    return std::exchange(events_, {});
}

void ScriptSession::repeat_events(const std::vector<Event>& events) {
    // Otherwise the first click of the events could form a double click with one from before.
    program_->toolkit().forget_clicks();
    // All events are queued before the program sees the first of them. In `run`, by contrast, many
    // verbs settle between their events.
    for (const Event& event : events) push(event);
    settle();
}

// --- keys and pointer --------------------------------------------------------

void ScriptSession::type(std::string_view text) {
    // `key` passes an empty text for keys that type no character, and these must not cause an
    // event.
    if (!text.empty()) push(Typed{std::string(text)});
}

/// Presses and releases a key. The release has no modifiers, so the program knows that Ctrl, Alt
/// and Shift are released, too.
void ScriptSession::key(Key key, Modifiers mods, std::string_view typed, int repeats) {
    // The first press is no repetition, so `repeats` = 5 gives six presses, the last five marked
    // as repeated, and one release.
    for (int i = 0; i <= repeats; ++i) {
        push(KeyPress{key, mods, i > 0});
        type(typed);
    }
    push(KeyRelease{key, {}});
}

/// Presses a key, such as "Ctrl+Z". If the word "held" follows the name, the key repeats five
/// times.
void ScriptSession::press_key(std::string_view rest) {
    constexpr int repeats = 5;
    auto words = words_of(rest);
    const bool is_held = take_word(words, "held");
    // Exactly one word must be left. A blank can't name a key here, since `words_of` drops it; the
    // script has to say "Space".
    const auto pressed = words.size() == 1 ? parse_key(words[0]) : std::nullopt;
    if (!pressed) throw ScriptError{message("There is no key \"{}\".", rest)};
    key(pressed->key, pressed->mods, pressed->typed, is_held ? repeats : 0);
}

ScreenPoint ScriptSession::in_drawing(P at) const {
    return program_->app().space().view.world_to_screen(at);
}

ScreenPoint ScriptSession::in_points(P at) const {
    const ScreenPoint middle = program_->canvas_place().center();
    // Window coordinates grow downwards, but the script counts upwards. If the middle is at (720,
    // 500), the numbers 10 and 20 give (730, 480).
    return {middle.x + static_cast<float>(at.x), middle.y - static_cast<float>(at.y)};
}

void ScriptSession::point_at(ScreenPoint at) {
    if (!program_->canvas_place().contains(at))
        throw ScriptError{"That point is outside the canvas."};
    push(PointerMove{at.x, at.y});
    // The program learns about the new place of the pointer in a frame, so the check for a
    // covering widget makes sense only after this.
    settle();
    if (!program_->pointer_on_canvas()) throw ScriptError{"That point of the canvas is covered."};
}

void ScriptSession::press_and_release(const Click& click) {
    // Two clicks of a script in quick succession must not become a double click. Only "double"
    // sends two presses without this call between them.
    program_->toolkit().forget_clicks();
    for (int i = 0; i < (click.twice ? 2 : 1); ++i) {
        push(PointerButton{click.button, true, click.mods});
        push(PointerButton{click.button, false, click.mods});
    }
    // The click may have carried Ctrl or Shift. A release without modifiers tells the program that
    // they are up again.
    push(KeyRelease{Key::None, {}});
}

void ScriptSession::click_at(std::string_view rest, Place place) {
    auto words = words_of(rest);
    const auto [x, y] = take_numbers<2>(words);
    Click click;
    // Drops the words that the click accepts and keeps the others for the error message. All words
    // are checked before the pointer moves, so a faulty line sends no event.
    std::erase_if(words, [&](std::string_view word) { return click.take(word); });
    if (!words.empty()) throw ScriptError{message("A click knows no \"{}\".", words.front())};
    point_at((this->*place)({x, y}));
    press_and_release(click);
}

void ScriptSession::drag_along(std::string_view rest, Place place) {
    auto words = words_of(rest);
    const auto [x1, y1, x2, y2] = take_numbers<4>(words);
    // Both ends are converted before the drag starts, so the target stays the same even if the
    // drag moves the view.
    const ScreenPoint from = (this->*place)({x1, y1}), to = (this->*place)({x2, y2});
    const Modifiers mods{.ctrl = take_word(words, "ctrl"), .shift = take_word(words, "shift")};
    const Button button = take_word(words, "middle") ? Button::Middle : Button::Left;
    // The target is checked before the button goes down, so that an error can't leave a drag half
    // done.
    if (!program_->canvas_place().contains(to))
        throw ScriptError{"That point is outside the canvas."};
    point_at(from);
    program_->toolkit().forget_clicks();
    push(PointerButton{button, true, mods});
    settle();
    // The pointer stops halfway, and each stage gets its own frames, so the program sees a
    // movement and not a jump. From (100, 100) to (300, 200), it passes (200, 150).
    push(PointerMove{(from.x + to.x) / 2, (from.y + to.y) / 2});
    settle();
    push(PointerMove{to.x, to.y});
    settle();
    push(PointerButton{button, false, mods});
    push(KeyRelease{Key::None, {}});
}

void ScriptSession::move(std::string_view rest) {
    auto words = words_of(rest);
    const auto [x, y] = take_numbers<2>(words);
    point_at(in_drawing({x, y}));
}
void ScriptSession::move_px(std::string_view rest) {
    auto words = words_of(rest);
    const auto [x, y] = take_numbers<2>(words);
    point_at(in_points({x, y}));
}
void ScriptSession::click(std::string_view rest) { click_at(rest, &ScriptSession::in_drawing); }
void ScriptSession::click_px(std::string_view rest) { click_at(rest, &ScriptSession::in_points); }
void ScriptSession::drag(std::string_view rest) { drag_along(rest, &ScriptSession::in_drawing); }
void ScriptSession::drag_px(std::string_view rest) { drag_along(rest, &ScriptSession::in_points); }

void ScriptSession::wheel(std::string_view rest) {
    auto words = words_of(rest);
    push(Wheel{0, static_cast<float>(take_numbers<1>(words)[0]), {}});
}

void ScriptSession::wait(std::string_view rest) {
    got_only_events_ = false;
    auto words = words_of(rest);
    // The number is in milliseconds: 500 advances the clock by half a second. The script itself
    // doesn't wait in real time.
    clock_.advance(Seconds(take_numbers<1>(words)[0] / 1000));
}

// --- widgets -----------------------------------------------------------------

ui::Widget ScriptSession::find_widget(std::string_view label, std::size_t number,
                                      bool only_fields) {
    const auto find = [&]() -> std::optional<ui::Widget> {
        std::vector<ui::Widget> all = ui::visible_widgets();
        // Widgets outside of the ribbon are found first, since a tool of the ribbon may have the
        // same label.
        std::stable_partition(all.begin(), all.end(), std::not_fn(stands_in_ribbon));
        // `number` counts from 1. The count goes on from the first pass to the second, in which
        // plain texts have their turn. If one button and one text are labelled "Delete", number 2
        // is the text.
        std::size_t left = number;
        for (const bool texts : {false, true}) {
            for (const ui::Widget& widget : all) {
                const bool fits = only_fields ? widget.kind == ui::Widget::Field
                                              : (widget.kind == ui::Widget::Text) == texts;
                if (fits && widget.label == label && --left == 0) return widget;
            }
        }
        return {};
    };
    auto found = find();
    if (!found || found->hidden) {  // tables lay out only the rows that are in view
        got_only_events_ = false;
        ui::scroll_to_widget(std::string(label));
        // `settle` may return without a frame if none is due, so one is laid out here in any case.
        program_->frame();
        settle();
        // The widget found before is a copy with its old place, so the search has to be repeated.
        found = find();
    }
    if (!found || found->hidden)
        throw ScriptError{message("There is no \"{}\" to be seen.", label)};
    return *found;
}

void ScriptSession::click_widget(const ui::Widget& widget, const Click& click) {
    const ScreenPoint at = widget.place.center();
    push(PointerMove{at.x, at.y});
    // The program gets frames with the pointer on the widget before the button goes down.
    settle();
    press_and_release(click);
    settle();
}

/// Clicks on a widget, which the script names by its label. For example, "Delete #2 right shift"
/// clicks on the second widget with the label "Delete", with the right button and Shift.
void ScriptSession::press_widget(std::string_view rest) {
    Click click;
    std::size_t number = 1;
    for (;;) {
        // The words are read from the end, because a label may contain blanks. In "Save all #2
        // right", "right" and "#2" are taken, "all" stops the loop, and "Save all" is the label. A
        // single word is a label even if it is "right".
        const std::size_t blank = rest.rfind(' ');
        if (blank == std::string_view::npos) break;
        const std::string_view word = rest.substr(blank + 1);
        const auto counted = word.starts_with('#') ? parse_number(word.substr(1)) : std::nullopt;
        if (!counted && !click.take(word)) break;
        // "#0" counts as "#1", since `find_widget` needs at least 1.
        if (counted) number = std::max<std::size_t>(saturate<std::size_t>(*counted), 1);
        rest = rest.substr(0, blank);
    }
    click_widget(find_widget(rest, number, false), click);
}

void ScriptSession::set_field(std::string_view rest) {
    // The first "=" separates the two parts, so the text may contain further ones but the label
    // can't.
    const std::size_t equals = rest.find('=');
    if (equals == std::string_view::npos) throw ScriptError{"Here belongs LABEL=TEXT."};
    const std::string_view content = rest.substr(equals + 1);
    click_widget(find_widget(rest.substr(0, equals), 1, true));
    // If the label belongs to a list of choices, the click has opened this list. The next click
    // then chooses from it.
    if (!program_->toolkit().field_has_focus()) {
        return click_widget(find_widget(content, 1, false));
    }
    // Selects and deletes the old text, so that the new one replaces it. An empty text leaves the
    // field empty.
    key(Key::A, {.ctrl = true});
    key(Key::Delete, {});
    type(content);
    // The field must have received the text before it loses the focus.
    settle();
    got_only_events_ = false;
    program_->toolkit().leave_field();
    // This event makes the program lay out more frames, in which it takes over the text of the
    // field.
    push(KeyRelease{Key::None, {}});
}

/// Prints all widgets that are in view. "!ui ribbon" prints those of the ribbon, and "!ui" all
/// others.
void ScriptSession::print_widgets(std::string_view rest) {
    const bool only_ribbon = rest == "ribbon";
    for (const ui::Widget& widget : ui::visible_widgets()) {
        if (!widget.hidden && stands_in_ribbon(widget) == only_ribbon) print_(ui::describe(widget));
    }
}

// --- files, window, drawing ----------------------------------------------------

void ScriptSession::choose_file(std::string_view rest) {
    got_only_events_ = false;
    // This line must precede the one that opens the dialog. Several answers are used in their
    // order, and a line without a path stores an empty answer.
    answers_.push_back(rest.empty() ? std::nullopt : std::optional<std::filesystem::path>(rest));
}
void ScriptSession::drop_file(std::string_view rest) {
    push(FilesDropped{{std::filesystem::path(rest)}});
}
// This is just a request. Whether the program has ended shows in `ended` after the frames that
// follow.
void ScriptSession::close_window(std::string_view) { push(CloseRequest{}); }

void ScriptSession::clipboard(std::string_view rest) {
    got_only_events_ = false;
    if (!rest.empty()) return window_.set_clipboard(std::string(rest));
    print_(*window_.clipboard());
}

void ScriptSession::print_title(std::string_view) { print_(window_.title()); }

void ScriptSession::print_entities(std::string_view) {
    const Document& doc = program_->app().space().doc;
    // Built anew for each call, so that changes to the layers by earlier lines are taken into
    // account.
    const io_json::LayerTexts layers(doc.layers);
    io_json::EntityWriter writer(layers);
    doc.entities.for_each([&](EntityIndex, const Entity& entity) {
        std::string record;
        writer.write(entity, record);
        print_(record);
    });
}

}  // namespace quv::session
