#include "app/dialogs/text_editor.h"

#include "ui/dialogs/dialogs.h"
#include "ui/toolkit/fields.h"
#include "ui/toolkit/widgets.h"
#include "ui/toolkit/windows.h"

namespace quv::ui {

void follow_text_prompt(App& app) {
    const bool wants_text = app.active && app.active->command.prompt().edit_text;
    if (!wants_text) {
        app.dialogs.close<TextEditor>();
    } else if (!app.dialogs.find<TextEditor>()) {
        app.dialogs.open(TextEditor{*app.active->command.prompt().edit_text});
    }
}

void show_dialog(Frame& frame, TextEditor& editor) {
    App& app = frame.app;
    const Modal modal("Text editor", 440);
    const Prompt& prompt = app.active->command.prompt();
    text(prompt.edit_prompt.empty() ? prompt.shown_text() : prompt.edit_prompt,
         {.color = theme::muted});
    field("Text", editor.text,
          {.take_focus = std::exchange(editor.appears, false),
           .hears_rest = true,
           .every_letter = true,
           .lines = 7});
    note("Enter makes a new line. Ctrl+Enter or OK finishes.");
    const Answer answer = ok_cancel();
    if (answer == Answer::Cancel) return app.cancel();
    if (answer == Answer::Ok) text_editor::finish(app);
}

}  // namespace quv::ui
