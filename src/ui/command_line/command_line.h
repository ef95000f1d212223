#pragma once

#include <string_view>

#include "ui/frame/frame.h"

// The input of the command line. It gets everything that is typed while no text field has the
// keyboard, so the user never has to click it first.
//
// A tap on the space bar in an empty command line counts as Enter. If the bar is held longer,
// dragging pans the view.
namespace quv::ui {

/// Whether the running command asks for a text that may contain blanks. Otherwise, typing a blank
/// at the end of the input submits the input, as Enter does.
bool asks_for_free_text(const App& app);
/// Inserts typed characters into the command line. Submits the line if a typed blank counts as
/// Enter.
void type_in_command_line(Frame& frame, const platform::Typed& typed);
void press_in_command_line(Frame& frame, const platform::KeyPress& press);
void let_go_of_space(Frame& frame);
/// Whether the event presses a pointer button or a key other than the space bar. If the space bar
/// is still down at this moment, its tap counts as finished, because fast typists press the next
/// key early.
bool ends_space_tap(const platform::Event& event);
/// Submits the command line if the space bar is still held, but went down less than 0.15 seconds
/// ago. After a longer time, the user is holding the bar to pan the view. Must be called before the
/// press of another key or of a pointer button is handled.
void end_space_tap(Frame& frame);

/// Whether the list of suggested commands is open. Up and Down then choose a suggestion instead of
/// earlier input.
bool suggestions_are_shown(const Frame& frame);

/// Heights in screen points that windows over the canvas leave free: for the viewport label at the
/// top, and for the command line at the bottom.
inline constexpr float room_for_viewport_label = 28, room_for_command_line = 56;
/// Returns the part of the canvas that is covered by the command line and the latest messages. Its
/// height is 0 while the command line is hidden.
ScreenRect command_line_place(const Frame& frame);

}  // namespace quv::ui
