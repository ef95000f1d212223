#pragma once

#include "ui/frame/frame.h"

// What the panel at the right of the canvas shows.
namespace quv::ui {

/// Which of the selected objects are shown, and how others are selected.
void selection_toolbar(Frame& frame);
void properties_palette(Frame& frame);
/// Why the last value was refused. It has a place of its own below the properties, so that
/// these stay where they are.
void refused_value(App& app);
void layer_list(Frame& frame);
/// Also in Quick Properties.
void property_message(App& app);
/// The right edge of Quick Properties and the calculator until somebody moves them.
float end_of_small_windows(const App& app, const ScreenRect& canvas);

}  // namespace quv::ui
