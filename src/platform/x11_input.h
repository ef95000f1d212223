#pragma once

// Connects the window with an input method. With this program of the desktop users write Korean,
// Chinese or Japanese: it takes their key presses and gives back the characters that these compose.
// The window toolkit does a part of the work, and x11_input.cpp adds what it leaves undone.
namespace quv::platform {

/// Whether another program has destroyed our window.
bool window_is_gone();

/// Whether events of the pointer, or a new place for the composed text, wait until the input method
/// is quiet. The program must then call `settle_with_input_method` again soon.
bool awaits_input_method();
/// Passes on the events of the pointer, or tells the new place, once the input method has been
/// quiet for 0.3 seconds. To be called when all events have been read.
void settle_with_input_method();
/// Sets where the input method shows the text that it composes, in pixels of the window.
void place_composition(int x, int y);

}  // namespace quv::platform
