#pragma once

#include <string_view>

#include "ui/frame/frame.h"

// The input of the command line. It gets everything that is typed while no text field has the
// keyboard, so the user never has to click it first.
//
// A tap on the space bar in an empty command line counts as Enter. If the bar is held longer,
// dragging pans the view.
namespace quv::ui {

/// Whether the running command asks for a text that may have blanks. Otherwise a blank at the end
/// of the input submits it, as Enter does.
bool asks_for_free_text(const App& app);
/// Inserts typed characters into the command line, or submits it if a blank at its end means Enter.
void type_in_command_line(Frame& frame, const platform::Typed& typed);
void press_in_command_line(Frame& frame, const platform::KeyPress& press);
void let_go_of_space(Frame& frame);
/// Whether the event ends a tap on the space bar although the bar isn't released yet. Another key
/// or a click does: fast typists press the next key early.
bool ends_space_tap(const platform::Event& event);
/// Counts the space bar as tapped, which means Enter, if it was pressed just before.
void end_space_tap(Frame& frame);

/// Whether the list of suggested commands is open. Up and Down then move through it instead of
/// through earlier input.
bool suggestions_are_shown(const Frame& frame);

/// Heights in points that windows over the canvas leave free: for the viewport label at the top,
/// and for the command line at the bottom.
inline constexpr float room_for_viewport_label = 28, room_for_command_line = 56;
/// Returns the part of the canvas that is covered by the command line and the latest messages. Its
/// height is 0 while the command line is hidden.
ScreenRect command_line_place(const Frame& frame);

}  // namespace quv::ui
