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

/// Connects Dear ImGui, with which the interface is built, to the window: passes on input, loads
/// fonts, and draws each frame.
class Toolkit {
  public:
    /// `copied` returns the text that fields paste.
    Toolkit(platform::Window& window, std::function<std::string()> copied);
    ~Toolkit();
    Toolkit(const Toolkit&) = delete;
    Toolkit& operator=(const Toolkit&) = delete;

    /// Passes on an input event for the next frame. Dear ImGui only sees the last state of a mouse
    /// button in a frame, so a press and its release must not come in the same frame.
    void hear(const platform::Event& event);
    void begin_frame();
    /// Ends the frame, and draws it if there is a graphics context. With `shown` false nothing is
    /// drawn: such a frame only finds the sizes of widgets that have just appeared.
    void end_frame(bool shown = true);

    bool has_gpu() const { return has_gpu_; }
    /// Frees what belongs to the window's graphics context, before the window opens anew. `use_gpu`
    /// then sets up the new context.
    void leave_gpu();
    void use_gpu();

    /// Whether a field is open or a number is dragged. The command line is no such field: it takes
    /// the keys that nothing else uses.
    bool field_has_focus() const;
    /// Ends the open field when the next frame begins. With `drop`, what was typed is lost.
    void leave_field(bool drop = false);
    /// Returns the position of the pointer with its fractions, which Dear ImGui cuts off.
    ScreenPoint pointer() const { return pointer_; }
    /// Makes the next click a single click, even if it follows another one quickly.
    void forget_clicks();
    /// Leaves the time of a slow frame out of Dear ImGui's clock. A click that comes during the
    /// frame is heard late, and can still be the second of a double click.
    void allow_for_frame(double seconds);

  private:
    /// Builds the texture of all characters and icons, with which most of the interface is drawn.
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
