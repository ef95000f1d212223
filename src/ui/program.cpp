#include "ui/program.h"

#include <algorithm>
#include <chrono>
#include <utility>

#include "app/drawings/closing.h"
#include "app/drawings/test_drawing.h"
#include "app/files/autosave.h"
#include "app/files/files.h"
#include "app/files/recovery.h"
#include "app/files/shared_clipboard.h"
#include "app/interface/interface_options.h"
#include "app/pointer/pointer.h"
#include "platform/clock.h"
#include "ui/canvas/canvas.h"
#include "ui/command_line/command_line.h"
#include "ui/dialogs/dialogs.h"
#include "ui/toolkit/characters.h"
#include "ui/toolkit/fields.h"
#include "ui/toolkit/menus.h"
#include "ui/toolkit/widgets.h"

namespace quv::ui {
namespace {

using namespace platform;

bool is_release(const Event& event) { return std::holds_alternative<KeyRelease>(event); }

bool is_key(const Event& event) {
    return std::holds_alternative<KeyPress>(event) || std::holds_alternative<Typed>(event) ||
           is_release(event);
}

bool is_escape(const Event& event) {
    const auto* press = std::get_if<KeyPress>(&event);
    return press && press->key == Key::Escape;
}

/// Whether the key types no character, such as F1, Enter or Ctrl+S.
bool is_special(const KeyPress& press) {
    if (press.key == Key::None) return false;
    return press.mods.ctrl || press.mods.alt || (press.key < Key::A && press.key != Key::Space);
}

}  // namespace

Program::Program(Window& window, const StartOptions& options)
    : window_(window), toolkit_(window, [this] { return shared_clipboard::as_text(app_); }) {
    app_.clipboard->read = [this] { return window_.ask_clipboard(); };
    app_.clipboard->begin = [this](std::string text) { window_.begin_clipboard(std::move(text)); };
    app_.clipboard->finish = [this](std::string text) {
        window_.finish_clipboard(std::move(text));
    };
    frame();  // gives the canvas its size
    if (options.file) {
        files::open(app_, *options.file);
    } else if (options.stress) {
        stress::add_objects(app_, *options.stress);
    }
    recent_files::refresh(app_);
    recovery::offer(app_);
    if (app_.dialogs.find<RecoveryList>()->drawings.empty()) app_.dialogs.close<RecoveryList>();
    settling_ = frames_to_settle;
}
Program::~Program() = default;

bool Program::pointer_on_canvas() const { return app_.cursor->pointer || ui_.over_tile; }

void Program::take(std::vector<Event> events) {
    std::ranges::move(events, std::back_inserter(waiting_));
}

/// Closes the open text field if the next event is meant for something else, such as a click on a
/// button. Returns whether the field was closed. The program takes over the text of the field in
/// one frame, and handles the event in the next one.
bool Program::field_ends_first() {
    const ForField meaning = for_field(waiting_.front());
    if (meaning != ForField::Ends && meaning != ForField::EndsOnly) return false;
    if (meaning == ForField::EndsOnly) note_enter();
    toolkit_.leave_field();
    const auto* press = std::get_if<KeyPress>(&waiting_.front());
    const bool is_tab = press && press->key == Key::Tab && !press->mods.ctrl;
    if (is_tab) go_on_after_field(press->mods.shift ? -1 : 1);
    if (is_tab || meaning == ForField::EndsOnly) waiting_.pop_front();
    return true;
}

/// Holds back events while the user waits for a job, since they are meant for the time after the
/// job. If the job ends with a question, these events are dropped, because the user had not seen
/// the question when typing or clicking. Once the window of the job is shown, clicks and Escape go
/// to this window, where the user can cancel the job.
void Program::let_events_wait() {
    const JobInfo* job = app_.jobs.awaited();
    if (std::exchange(awaited_job_, job != nullptr) && !job) frames_until_seen_ = frames_to_settle;
    const auto drop = [this] {
        std::erase_if(held_back_, [](const Event& event) { return !is_release(event); });
    };
    if (!job || job->asks_user) {
        if (job || has_unseen_dialog(app_, seen_meanwhile_)) drop();
        waiting_.insert(waiting_.begin(), held_back_.begin(), held_back_.end());
        held_back_.clear();
        press_is_held_back_ = false;
        return;
    }
    seen_meanwhile_ = ui_.dialogs;
    for (Event& event : std::exchange(waiting_, {})) {
        const bool covers = job->seconds() >= JobInfo::patience && !press_is_held_back_;
        const bool escapes = covers && is_escape(event);
        if (escapes) drop();
        const auto* button = std::get_if<PointerButton>(&event);
        const bool clicks = button || std::holds_alternative<Wheel>(event);
        const bool waits = is_key(event) ? !escapes : clicks && !covers;
        if (button && waits) press_is_held_back_ = button->down;
        // A pointer move during a job takes effect at once. It is also repeated after the job, in
        // its order among the clicks that have waited for the end of the job. So each click hits
        // the point at which the user has clicked.
        if (waits || std::holds_alternative<PointerMove>(event)) held_back_.push_back(event);
        if (!waits) waiting_.push_back(std::move(event));
    }
}

/// Removes the next event if it is the repetition of a held key that must act only once, such as
/// Enter. Returns whether an event was removed. `goes_on_while_held` says which keys may repeat.
bool Program::drop_held_key() {
    const auto* press = std::get_if<KeyPress>(&waiting_.front());
    if (!press) return false;
    const bool commands = press->mods.ctrl || press->mods.alt;
    if (!press->repeat) {
        shortcut_ = commands ? press->key : Key::None;
        return false;
    }
    // Ctrl+S is held and Ctrl is released first: the key that is still down must not type "s".
    const bool would_type = press->key >= Key::A && press->key == shortcut_ && !commands;
    if (!would_type && goes_on_while_held(app_, *press)) return false;
    const bool types = would_type || press->key == Key::Space;
    waiting_.pop_front();
    // The character that the key types is an event of its own, which follows the key press.
    if (types && !waiting_.empty() && std::holds_alternative<Typed>(waiting_.front()))
        waiting_.pop_front();
    return true;
}

/// Whether the event may open or close a dialog or menu, or move the keyboard to another text
/// field. The events after it then wait for the next frame.
bool Program::may_change_focus(const Event& event) const {
    if (const auto* typed = std::get_if<Typed>(&event)) {
        if (toolkit_.field_has_focus()) return false;
        // The typed character may open a text field of the dialog, or close the menu.
        if (a_dialog_is_open(app_) || menu_is_open()) return true;
        return typed->text.ends_with(' ') && !asks_for_free_text(app_);
    }
    // A tap on the space bar repeats the last command, which may open a dialog. The tap ends when
    // the user releases the bar or presses the next key. So while the bar is down, every key event
    // may have this effect.
    if (is_key(event) && ui_.space == InterfaceMemory::Space::Held) return true;
    if (const auto* press = std::get_if<KeyPress>(&event)) return is_special(*press);
    return !is_release(event) && !std::holds_alternative<PointerMove>(event) &&
           !std::holds_alternative<PointerLeave>(event) && !std::holds_alternative<Wheel>(event) &&
           !std::holds_alternative<Exposed>(event);
}

/// Whether the window must show the effects of all earlier events before the next event is handled.
/// This is so for keys, clicks and turns of the wheel, since the user aims them at what the window
/// shows. Only the repetitions of a held key don't wait.
bool Program::needs_current_frame(const std::vector<Event>& heard) const {
    const Event& next = waiting_.front();
    if (const auto* press = std::get_if<KeyPress>(&next)) return !press->repeat;
    // A character that follows a key press belongs to that key.
    if (std::holds_alternative<Typed>(next))
        return heard.empty() || !std::holds_alternative<KeyPress>(heard.back());
    const auto* button = std::get_if<PointerButton>(&next);
    return (button && button->down) || std::holds_alternative<Wheel>(next);
}

/// Returns the events for the next frame. An event that may open or close a dialog or menu (see
/// `may_change_focus`) is the last one of its frame. Two more frames are laid out before the next
/// key, click or turn of the wheel is handled. Otherwise, on a busy machine, a quick click could
/// hit a window that the user has not seen yet.
std::vector<Event> Program::next_events() {
    let_events_wait();
    // A dialog has opened that no frame has laid out yet. The user hasn't seen it, so no event may
    // answer it.
    if (has_unseen_dialog(app_, ui_.dialogs)) return {};
    std::vector<Event> events;
    while (!waiting_.empty()) {
        if (drop_held_key()) continue;
        if (frames_until_seen_ > 0 && needs_current_frame(events)) break;
        const bool changes_focus = may_change_focus(waiting_.front());
        // A key or click that may open or close a dialog has to be the first event of its frame.
        // The events before it, such as typed text, must take effect first.
        const bool begins_frame = changes_focus && !std::holds_alternative<Typed>(waiting_.front());
        if (begins_frame && !events.empty()) break;
        if (!field_ends_first()) {
            events.push_back(std::move(waiting_.front()));
            waiting_.pop_front();
        }
        if (!changes_focus) continue;
        frames_until_seen_ = 1 + frames_to_settle;
        break;
    }
    return events;
}

void Program::frame() {
    const double time = seconds_now();
    const Window::Size size = window_.size();
    Frame frame{app_, ui_, window_, toolkit_, next_events(), {0, 0, size.width, size.height}};
    frame.has_news = !frame.events.empty();
    lay_out(frame);
    settling_ = frame.has_news ? frames_to_settle : std::max(settling_ - 1, 0);
    // After most keys, the next key or click waits until the window shows the effect. Pressing the
    // space bar in an empty command line has no effect until the bar is released, so nothing has to
    // wait for it.
    frames_until_seen_ =
        ui_.space == InterfaceMemory::Space::Held ? 0 : std::max(frames_until_seen_ - 1, 0);
    next_repaint_ = time + end_widgets();
    const bool is_unfinished = is_still_settling() || glyphs_are_missing();
    const bool hidden = is_unfinished && hidden_frames_ < most_hidden_frames;
    hidden_frames_ = hidden ? hidden_frames_ + 1 : 0;
    toolkit_.end_frame(!hidden);
    const double took = seconds_now() - time;
    ui_.frame_time = took * 1000;
    toolkit_.allow_for_frame(took);
    follow_acceleration();
}

/// Reopens the window if the user has switched hardware acceleration. A window is bound to the
/// graphics card or to the processor for as long as it is open.
void Program::follow_acceleration() {
    InterfaceState& interface = *app_.interface;
    const bool wanted = interface.is_on(interface_option::graphics_card);
    if (wanted != interface.processor_draws) acceleration_refused_ = false;
    if (wanted != interface.processor_draws || acceleration_refused_) return;
    ui_.canvas->renderer.reset();
    toolkit_.leave_gpu();
    const Window::Reopened reopened = window_.reopen(wanted);
    if (reopened == Window::Reopened::Never) return closing::end_at_once(app_);
    toolkit_.use_gpu();
    settling_ = frames_to_settle;
    if (reopened == Window::Reopened::Anew) {
        interface.processor_draws = !wanted;
    } else {
        acceleration_refused_ = true;
        app_.say(Failure{
            "The window could not be reopened. Restart quvCAD to change hardware acceleration."});
    }
}

bool Program::frame_is_due() const {
    return !waiting_.empty() || settling_ > 0 || frames_until_seen_ > 0 || glyphs_are_missing() ||
           seconds_now() >= next_repaint_;
}

double Program::idle_seconds() const {
    constexpr double longest = 3600;
    return frame_is_due() ? 0 : std::clamp(next_repaint_ - seconds_now(), 0.0, longest);
}

void Program::run() {
    while (!ended()) {
        take(window_.events(idle_seconds()));
        if (frame_is_due()) frame();
    }
    window_.leave([this] { shared_clipboard::finish(app_); });
}

}  // namespace quv::ui
