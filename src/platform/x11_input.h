#pragma once

// Connects the window with the input method. This is a program of the desktop for writing Korean,
// Chinese or Japanese. It receives the user's key presses and returns the composed characters. The
// window toolkit does a part of the work, and x11_input.cpp does the rest.
namespace quv::platform {

/// Whether another program has destroyed our window.
bool window_is_gone();

/// Whether something waits until the input method is quiet: events of the pointer, or a new
/// position for the composed text. The program must then call `settle_with_input_method` again
/// soon.
bool awaits_input_method();
/// Releases the pointer events that were held back. If there are none, tells the input method the
/// new position of the composed text. Does nothing until the input method has been quiet for 0.3
/// seconds. To be called when all events have been read.
void settle_with_input_method();
/// Sets where the input method shows the text that it composes, in pixels of the window.
void place_composition(int x, int y);

}  // namespace quv::platform
