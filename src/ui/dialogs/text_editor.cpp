#include "base/text.h"
#include "ui/dialogs/dialogs.h"
#include "ui/toolkit/fields.h"
#include "ui/toolkit/widgets.h"
#include "ui/toolkit/windows.h"

namespace quv::ui {

void text_editor_window(Frame& frame) {
    App& app = frame.app;
    std::optional<std::string>& content = app.dialogs.text_editor;
    const Prompt& prompt = app.active->command.prompt();
    const bool appears = !content;
    if (appears) content = *prompt.edit_text;

    const Modal modal("Text editor", 440);
    text(prompt.shown_text(), {.color = theme::muted});
    field("Text", *content, {.take_focus = appears, .every_letter = true, .lines = 7});
    note("Enter makes a new line. Ctrl+Enter or OK finishes.");
    const Answer answer = ok_cancel();
    if (answer == Answer::Ok) {
        std::string written = *std::exchange(content, std::nullopt);
        written.resize(trim("|" + written).size() - 1);  // only at its end
        app.command_input(std::move(written));
    } else if (answer == Answer::Cancel) {
        app.cancel_command();
    }
}

}  // namespace quv::ui
