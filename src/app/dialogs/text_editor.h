#pragma once

#include <string>

namespace quv {

class App;

/// The dialog in which one writes the text that a command asks for.
struct TextEditor {
    std::string text;
    bool awaits_keys = true;  // one goes on writing as soon as nothing stands in front
};

namespace text_editor {

/// Gives the command what has been written, if the dialog is open.
void finish(App& app);

}  // namespace text_editor

}  // namespace quv
