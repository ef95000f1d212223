/*
 * Hands the finished text to the command line, without the blanks at its end; without an open
 * editor nothing happens.
 */
#include "app/dialogs/text_editor.h"

#include "app/app.h"
#include "app/input/command_line.h"
#include "base/text.h"

namespace quv::text_editor {

void finish(App& app) {
    const auto editor = app.dialogs.take<TextEditor>();
    if (editor) command_line::answer(app, std::string(trim_end(editor->text)));
}

}  // namespace quv::text_editor
