#pragma once

// What the toolkit leaves undone between the window and an input method, with which one writes
// Korean, Chinese or Japanese.
namespace quv::platform {

/// Another program has destroyed ours.
bool window_is_gone();

/// What the pointer does is heard after the keys before it, which an input method may still have,
/// and that learns of a new place when it has nothing else to say: then one has to look again soon.
bool awaits_input_method();
/// Goes on with that, once all events have been read.
void settle_with_input_method();
/// Where the input method shows what it composes, in pixels of the window.
void place_composition(int x, int y);

}  // namespace quv::platform
