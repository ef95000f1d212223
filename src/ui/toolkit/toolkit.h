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

    /// Passes an input event to Dear ImGui, for the next frame. Dear ImGui only sees the last state
    /// of a mouse button in a frame, so a press and its release must not come in the same frame.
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

    /// Whether the user types in a field or drags a number. The command line doesn't count as a
    /// field.
    bool field_has_focus() const;
    /// Ends the typing in the open field when the next frame begins. With `drop`, the typed text is
    /// lost.
    void leave_field(bool drop = false);
    /// Returns the exact position of the pointer in the window. Dear ImGui rounds this position to
    /// whole screen points.
    ScreenPoint pointer() const { return pointer_; }
    /// Makes the next click a single click, even if it follows another one quickly.
    void forget_clicks();
    /// Leaves the duration of a slow frame out of Dear ImGui's clock. Otherwise, a click during
    /// this frame would be too late to be the second click of a double click.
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
