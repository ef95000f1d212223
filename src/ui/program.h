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
    /// Lays out one frame. The frame handles the queued events, up to the first one that has to
    /// wait for the next frame.
    void frame();

    /// Whether a frame must be laid out now: events are queued, new widgets don't have their final
    /// size yet, or a requested repaint is due.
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
    bool may_change_focus(const platform::Event& event) const;
    bool needs_current_frame(const std::vector<platform::Event>& heard) const;
    std::vector<platform::Event> next_events();
    bool field_ends_first();
    void follow_acceleration();

    platform::Window& window_;
    Toolkit toolkit_;
    App app_;
    InterfaceMemory ui_;
    std::deque<platform::Event> waiting_;
    /// Events that arrive while the user waits for a job. They are handled after the job.
    std::deque<platform::Event> held_back_;
    /// Whether the user has pressed a pointer button during a job and not released it yet. The
    /// press waits in `held_back_` for the end of the job, so the release has to wait there, too.
    bool press_is_held_back_ = false;
    SeenDialogs seen_meanwhile_;
    /// The last pressed key, if Ctrl or Alt was held at the same time; otherwise `None`.
    platform::Key shortcut_ = platform::Key::None;
    /// Number of frames that are laid out after each event. A new window needs them to find its
    /// final size.
    static constexpr int frames_to_settle = 2;
    int settling_ = frames_to_settle;
    /// Number of frames that must still be laid out until the window shows all effects of the last
    /// click or key.
    int frames_until_seen_ = 0;
    bool awaited_job_ = false;  // whether the user was waiting for a job in the last frame
    /// Largest number of successive frames that are laid out but not shown. Such frames have
    /// widgets of guessed sizes, or lack glyphs.
    static constexpr int most_hidden_frames = 2;
    int hidden_frames_ = 0;
    /// Whether the window could not be reopened after the user switched hardware acceleration. The
    /// program tries again only after the user has switched back.
    bool acceleration_refused_ = false;
    double next_repaint_ = 0;  // when the next frame is due, in seconds of the platform's clock
};

}  // namespace quv::ui
