#pragma once

#include <atomic>
#include <deque>
#include <filesystem>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/clock.h"
#include "platform/file_dialog.h"
#include "platform/memory_window.h"
#include "ui/program.h"
#include "ui/toolkit/widget_notes.h"

namespace quv::session {

/// Why a script can't go on, as a sentence.
struct ScriptError {
    std::string reason;
};

struct Click {
    platform::Button button = platform::Button::Left;
    platform::Modifiers mods;
    bool twice = false;
    /// Takes "right", "middle", "double", "ctrl" and "shift".
    bool take(std::string_view word);
};

/// The program over a window in memory, driven by the lines of a script.
class Session {
  public:
    using Print = std::function<void(std::string_view line)>;

    Session(const std::vector<std::string>& arguments, Print print);
    ~Session();

    /// Carries out one line of the script and prints what it brought. Throws a
    /// ScriptError.
    void run(std::string_view line);
    bool ended() const { return program_->ended(); }

    /// All events since the last call, and whether there was nothing but events: no answer to a
    /// question for a file, no time that has passed.
    std::vector<platform::Event> take_heard();
    bool only_heard() const { return only_heard_; }
    /// The same events again, all at once.
    void hear(const std::vector<platform::Event>& events);

    App& app() { return program_->app(); }
    void click_widget(const ui::Widget& widget, const Click& click = {});

  private:
    using Words = std::vector<std::string_view>;
    struct Verb {
        std::string_view name;
        void (Session::*act)(std::string_view rest);
    };
    static const std::vector<Verb> verbs;

    void type(std::string_view text);
    void press_key(std::string_view rest);
    void move(std::string_view rest);
    void click(std::string_view rest);
    void drag(std::string_view rest);
    void move_px(std::string_view rest);
    void click_px(std::string_view rest);
    void drag_px(std::string_view rest);
    void wheel(std::string_view rest);
    void wait(std::string_view rest);
    void press_widget(std::string_view rest);
    void set_field(std::string_view rest);
    void choose_file(std::string_view rest);
    void drop_file(std::string_view rest);
    void close_window(std::string_view rest);
    void clipboard(std::string_view rest);
    void print_widgets(std::string_view rest);
    void print_entities(std::string_view rest);
    void print_title(std::string_view rest);
    void comment(std::string_view) {}

    /// Where the numbers of a script line stand: in the drawing, or in points
    /// from the middle of the canvas.
    using Place = ScreenPoint (Session::*)(P) const;
    ScreenPoint in_drawing(P at) const;
    ScreenPoint in_points(P at) const;
    void click_at(std::string_view rest, Place place);
    void drag_along(std::string_view rest, Place place);
    /// Moves the pointer there; it must reach the canvas.
    void point_at(ScreenPoint at);

    void push(const platform::Event& event);
    void press_and_release(const Click& click);
    void key(platform::Key key, platform::Modifiers mods, std::string_view typed = {},
             int repeats = 0);
    ui::Widget find_widget(std::string_view label, std::size_t number, bool only_fields);

    /// Shows frames until nothing is pending, then prints the new messages.
    void settle();
    void print_messages();

    Print print_;
    platform::ManualClock clock_;
    std::deque<platform::FileAnswer> answers_;  // to file dialogs
    platform::AutomaticAnswers answering_;
    /// High enough for a canvas of 1440 × 805 points, in which transcripts point.
    platform::MemoryWindow window_{{1440, 1026}};
    std::unique_ptr<ui::Program> program_;
    std::size_t printed_ = 0;  // messages
    std::vector<platform::Event> heard_;
    std::atomic<bool> only_heard_ = true;
};

}  // namespace quv::session
