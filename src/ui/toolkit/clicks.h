#pragma once

#include <cstdint>

#include "platform/window.h"

// The second click of a double click, and each that follows as soon, belongs to what got the
// first one, also when something has just appeared over it. Where that is gone, or a dialog has
// opened since, it does nothing: nobody has meant what lies there by now.
namespace quv::ui {

/// Whether a click of this frame may be taken by the widget. Only who asks the GUI toolkit for
/// clicks by himself needs it.
bool may_be_clicked(std::uint32_t widget);

/// Whether a press now does nothing, as the second one of a double click whose first one has led
/// away. So it doesn't end a field that opened there, either.
bool press_does_nothing(platform::Button button);

/// The next click begins anew instead of making a double click.
void forget_clicks();

// --- for the frame -------------------------------------------------------------

void lead_clicks();  // before anything is laid out
void note_clicks();  // afterwards

}  // namespace quv::ui
