#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "app/view/view.h"
#include "platform/window.h"
#include "ui/toolkit/theme.h"

struct ImGuiContext;

namespace quv::ui {

/// The GUI toolkit behind the interface: its context, its fonts, what it hears
/// of the input, and how its draw lists reach the window.
class Toolkit {
  public:
    /// `copied` is what fields paste.
    Toolkit(platform::Window& window, std::function<std::string()> copied);
    ~Toolkit();
    Toolkit(const Toolkit&) = delete;
    Toolkit& operator=(const Toolkit&) = delete;

    /// Events for the next frame that the program has left over. Of one frame
    /// the toolkit only sees the last state of a button, so a press and its
    /// release must not stand in one list.
    void hear(const platform::Event& event);
    void begin_frame();
    /// Draws the frame, where there is something to draw on. One that only finds
    /// the sizes of what has appeared isn't shown.
    void end_frame(bool shown = true);

    bool has_gpu() const { return has_gpu_; }
    /// Before the window opens anew, and afterwards.
    void leave_gpu();
    void use_gpu();

    /// A text field of the interface has the keyboard. (The command line is no
    /// such field: it takes what is left.)
    bool field_has_focus() const;
    /// The field gives back its text, unless that is dropped, and the keyboard.
    void leave_field(bool drop = false);
    /// Where the pointer is, unrounded; the toolkit itself knows whole points only.
    ScreenPoint pointer() const { return pointer_; }
    /// The next press begins anew instead of making a double click.
    void forget_clicks();
    /// The clock stands still while a frame takes long: what is pressed meanwhile is heard after
    /// it, and makes a double click all the same.
    void allow_for_frame(double seconds);

  private:
    /// Puts all characters and icons into the one texture that most of the interface
    /// is drawn with.
    void bake(float pixels_per_point);
    void choose_cursor();

    platform::Window& window_;
    ImGuiContext* context_;
    bool has_gpu_ = false;
    bool leaves_field_ = false, drops_text_ = false;
    ScreenPoint pointer_;
    double last_time_;
    float baked_scale_ = 0;
    std::function<std::string()> copied_;
    std::string pasted_;
};

}  // namespace quv::ui
