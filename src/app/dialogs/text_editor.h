#pragma once

#include <string>

namespace quv {

class App;

/// The dialog in which one writes the text that a command asks for.
struct TextEditor {
    std::string text;
    bool appears = true;  // nothing has been shown yet
};

namespace text_editor {

/// Gives the command what has been written, if the dialog is open.
void finish(App& app);

}  // namespace text_editor

}  // namespace quv
