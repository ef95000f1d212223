#pragma once

#include <string>

namespace quv {

class App;

/// The dialog "Text editor", in which the user writes the text that a command asks for.
struct TextEditor {
    std::string text;
    /// Whether the text field gets the focus as soon as no `Notice` stands in front of the dialog.
    bool awaits_keys = true;
};

namespace text_editor {

/// Closes the dialog, if it is open, and answers the running command with its text.
void finish(App& app);

}  // namespace text_editor

}  // namespace quv
