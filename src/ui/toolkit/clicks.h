#pragma once

#include <cstdint>

#include "platform/window.h"

// Gives the second click of a double click to the widget that got the first one, even if a window
// has appeared over the widget in between. If the widget has gone, or a dialog has opened, the
// second click does nothing: the user can't have meant what lies there now. A third click is
// treated like a second one.
namespace quv::ui {

/// Whether a widget may react to a click of this frame. Only needed by code that asks Dear ImGui
/// for clicks directly.
bool may_be_clicked(std::uint32_t widget);

/// Whether pressing a mouse button has no effect now. This is so for the second click of a double
/// click if the first click has closed its window or opened a dialog. Such a press doesn't end an
/// open field either.
bool press_does_nothing(platform::Button button);

/// Makes the next click a single click, even if it follows another one quickly.
void forget_clicks();

// --- for the frame -------------------------------------------------------------

/// Sends the second click of a double click to the widget that got the first one, even if another
/// widget is under the pointer now. To be called before the widgets of a frame are laid out.
void redirect_clicks();
/// Stores which widget was clicked, for the second click of a double click. To be called after the
/// widgets of a frame were laid out.
void note_clicks();

}  // namespace quv::ui
