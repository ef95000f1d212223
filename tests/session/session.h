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

/// Thrown if a line of the script can't be carried out. `reason` is a sentence for the author of
/// the script.
struct ScriptError {
    std::string reason;
};

struct Click {
    platform::Button button = platform::Button::Left;
    platform::Modifiers mods;
    bool twice = false;
    /// Adds a word of the script to this click: "right", "middle", "double", "ctrl" or "shift".
    /// Returns false for any other word.
    bool take(std::string_view word);
};

/// Runs the whole program with a window that exists only in memory. A script controls the program.
/// Most lines are typed into the command line and followed by Enter, such as "LINE". Lines that
/// begin with "!" do other things: "!click 10 20" clicks on a point of the drawing. The table
/// `verbs` lists them.
class ScriptSession {
  public:
    using Print = std::function<void(std::string_view line)>;

    ScriptSession(const std::vector<std::string>& arguments, Print print);
    ~ScriptSession();

    /// Carries out one line of the script and prints the messages that the program gives. Throws a
    /// ScriptError if the line can't be carried out.
    void run(std::string_view line);
    bool ended() const { return program_->ended(); }

    /// Returns all events that the program has received since the last call. `got_only_events`
    /// tells whether it has received nothing else since then, such as an answer to a file dialog or
    /// the passing of time.
    std::vector<platform::Event> take_events();
    bool got_only_events() const { return got_only_events_; }
    /// Gives the program all these events at once, as if they had queued up while it was busy.
    void repeat_events(const std::vector<platform::Event>& events);

    App& app() { return program_->app(); }
    void click_widget(const ui::Widget& widget, const Click& click = {});

  private:
    using Words = std::vector<std::string_view>;
    struct Verb {
        std::string_view name;
        void (ScriptSession::*act)(std::string_view rest);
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

    /// A function that converts the two numbers of a script line to a point of the window.
    /// `in_drawing` takes the numbers as coordinates of the drawing. `in_points` takes them as
    /// distances in pixels from the middle of the canvas.
    using Place = ScreenPoint (ScriptSession::*)(P) const;
    ScreenPoint in_drawing(P at) const;
    ScreenPoint in_points(P at) const;
    void click_at(std::string_view rest, Place place);
    void drag_along(std::string_view rest, Place place);
    /// Moves the pointer to a point of the window. Throws a ScriptError if the point is not on the
    /// canvas, or if a widget covers it.
    void point_at(ScreenPoint at);

    void push(const platform::Event& event);
    void press_and_release(const Click& click);
    void key(platform::Key key, platform::Modifiers mods, std::string_view typed = {},
             int repeats = 0);
    ui::Widget find_widget(std::string_view label, std::size_t number, bool only_fields);

    /// Lays out frames until the program has nothing left to do and all jobs have ended. Then
    /// prints the new messages.
    void settle();
    void print_messages();

    Print print_;
    platform::ManualClock clock_;
    std::deque<platform::FileAnswer> answers_;  // answers for the next file dialogs
    platform::AutomaticAnswers answering_;
    /// The window is high enough for a canvas of 1440 × 805 pixels, which the transcripts expect.
    platform::MemoryWindow window_{{1440, 1026}};
    std::unique_ptr<ui::Program> program_;
    std::size_t printed_ = 0;  // number of messages in the log that are already printed
    std::vector<platform::Event> events_;
    std::atomic<bool> got_only_events_ = true;
};

}  // namespace quv::session
