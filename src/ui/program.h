#pragma once

#include <deque>
#include <memory>
#include <vector>

#include "app/app.h"
#include "platform/window.h"
#include "ui/frame/frame.h"
#include "ui/start.h"
#include "ui/toolkit/toolkit.h"

namespace quv::ui {

/// The running program: the App, its window and the frames between them. It is
/// the same over the real window and over the one in memory.
class Program {
  public:
    explicit Program(platform::Window& window, const StartOptions& options = {});
    ~Program();

    App& app() { return app_; }

    /// Events wait here for their frame.
    void take(std::vector<platform::Event> events);
    /// Lays out one frame with the events that fit into it.
    void frame();

    /// Another frame is due at once: events wait, or the last one has set
    /// something in motion.
    bool frame_is_due() const;
    /// How long nothing will change by itself; 0 when a frame is due.
    double idle_seconds() const;
    bool ended() const { return app_.ended; }

    /// Shows frames until the window closes.
    void run();

    Toolkit& toolkit() { return toolkit_; }
    const ScreenRect& canvas_place() const { return ui_.canvas_place; }
    bool pointer_on_canvas() const;

  private:
    void let_events_wait();
    bool drop_held_key();
    bool acts(const platform::Event& event) const;
    bool needs_current_frame(const std::vector<platform::Event>& heard) const;
    std::vector<platform::Event> next_events();
    bool field_ends_first();
    void follow_acceleration();

    platform::Window& window_;
    Toolkit toolkit_;
    App app_;
    LastFrame ui_;
    std::deque<platform::Event> waiting_;
    std::deque<platform::Event> ahead_;  // while the user waits for a job
    bool press_is_ahead_ = false;        // but the button is still held
    SeenDialogs seen_meanwhile_;
    platform::Key shortcut_ = platform::Key::None;  // the key that was pressed last, with Ctrl
    /// Windows find their size in the frames after the one that shows something new.
    static constexpr int frames_to_settle = 2;
    int settling_ = frames_to_settle;
    int unseen_ = 0;            // frames until all shows that the last click or key has brought
    bool awaited_job_ = false;  // in the last frame
    /// What appears with guessed sizes or without its letters is shown in the next frame.
    static constexpr int most_hidden_frames = 2;
    int hidden_frames_ = 0;
    /// The window could not be opened anew for the present choice of what draws it.
    bool acceleration_refused_ = false;
    double next_repaint_ = 0;  // on the platform's clock
};

}  // namespace quv::ui
