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

/// The running program: the `App`, its window, and the loop that lays out one frame after another.
/// It works the same with a real window and with one that exists only in memory.
class Program {
  public:
    explicit Program(platform::Window& window, const StartOptions& options = {});
    ~Program();

    App& app() { return app_; }

    /// Queues events for the next frames.
    void take(std::vector<platform::Event> events);
    /// Lays out one frame with as many of the queued events as fit into it.
    void frame();

    /// Whether a frame must be laid out now: events are queued, new widgets are still finding their
    /// size, or a requested repaint is due.
    bool frame_is_due() const;
    /// Seconds until the next frame is due if no event arrives. 0 if one is due now.
    double idle_seconds() const;
    bool ended() const { return app_.ended; }

    /// Lays out frames until the program ends, then closes the window.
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
    /// Events that arrive while the user waits for a job. They are handled after the job.
    std::deque<platform::Event> ahead_;
    /// `ahead_` has a press of a pointer button without its release. The release then waits, too.
    bool press_is_ahead_ = false;
    SeenDialogs seen_meanwhile_;
    /// The key that was pressed last, if Ctrl or Alt was held with it.
    platform::Key shortcut_ = platform::Key::None;
    /// Frames laid out after each change. A window that appears finds its final size in them.
    static constexpr int frames_to_settle = 2;
    int settling_ = frames_to_settle;
    /// Frames that are still to be laid out until everything shows that the last click or key has
    /// caused.
    int unseen_ = 0;
    bool awaited_job_ = false;  // the user waited for a job in the last frame
    /// Frames in a row that are laid out but not shown, since they have guessed sizes or lack
    /// glyphs.
    static constexpr int most_hidden_frames = 2;
    int hidden_frames_ = 0;
    /// The window could not be reopened after the user switched hardware acceleration. It isn't
    /// tried again until the user switches back.
    bool acceleration_refused_ = false;
    double next_repaint_ = 0;  // when the next frame is due, in seconds of the platform's clock
};

}  // namespace quv::ui
