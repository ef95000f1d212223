#pragma once

#include "ui/frame/frame.h"

// The contents of the palettes at the right of the canvas, and of two small windows over the
// canvas: Quick Properties and the calculator.
namespace quv::ui {

/// Lays out the first row of the Properties palette. It has a list of object types, and buttons for
/// selecting objects, such as "Quick Select". If the user chooses a type, the palette shows only
/// the selected objects of this type.
void selection_toolbar(Frame& frame);
void properties_palette(Frame& frame);
/// Shows why the last typed value was refused. The message has a fixed place below the list of
/// properties, so the rows don't move when it appears.
void refused_value(App& app);
void layer_list(Frame& frame);
/// Shows in Quick Properties why the last typed value was refused.
void property_message(App& app);
/// Returns the x coordinate at which both Quick Properties and the calculator have their right edge
/// when they open. The user may move these windows afterwards.
float end_of_small_windows(const App& app, const ScreenRect& canvas);

}  // namespace quv::ui
