#pragma once

#include <string_view>

#include "ui/frame/frame.h"

// The command line gets what is typed while no other field has the keyboard; it
// never needs a click first.
namespace quv::ui {

/// A blank is a letter like any other.
bool asks_for_free_text(const App& app);
/// A blank at the end submits, as Enter does, unless free text is asked for.
void type_in_command_line(Frame& frame, const platform::Typed& typed);
void press_in_command_line(Frame& frame, const platform::KeyPress& press);
void let_go_of_space(Frame& frame);
/// A tap on the space bar in an empty line is Enter. It counts at the latest when the
/// next key or click comes; held down longer, the bar pans.
bool ends_space_tap(const platform::Event& event);
void end_space_tap(Frame& frame);

/// Only then the arrow keys choose one.
bool suggestions_are_shown(const Frame& frame);

/// What small windows leave free at both ends of the canvas.
inline constexpr float room_for_viewport_label = 28, room_for_command_line = 56;
/// What its window and the latest messages cover of the canvas; flat when hidden.
ScreenRect command_line_place(const Frame& frame);

}  // namespace quv::ui
