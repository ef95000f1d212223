#include "app/dialogs/text_editor.h"

#include "app/dialogs/notice.h"
#include "base/text.h"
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

namespace {

bool has_news(const TextEditor& editor, const Prompt& prompt) {
    return !trim(editor.text).empty() && editor.text != *prompt.edit_text;
}

/// Closes the text editor after Escape. The text that the user has written is still entered, unless
/// the prompt forbids this. Many users press Escape before each command, and don't mean to lose
/// their text.
void leave(App& app, const TextEditor& editor, const Prompt& prompt) {
    if (!has_news(editor, prompt) || prompt.escape_drops_text) return app.cancel();
    text_editor::finish(app);
    const bool was_refused = app.active && app.active->command.prompt().edit_text;
    if (!was_refused) app.say("Text kept. Ctrl+Z undoes it.");
}

/// Closes the text editor after "Cancel". If the user has written something, a dialog first asks
/// whether to discard the text, because UNDO could not bring it back.
void discard(App& app, TextEditor& editor, const Prompt& prompt) {
    if (!has_news(editor, prompt)) return app.cancel();
    editor.awaits_keys = true;
    app.dialogs.open(
        Notice{.title = "Discard text",
               .text = "The text that you typed is not in the drawing yet. Discard it for good?",
               .then = [](App& app) { app.cancel(); },
               .loses_work = true});
}

}  // namespace

void show_dialog(Frame& frame, TextEditor& editor) {
    App& app = frame.app;
    const Modal modal("Text editor", 440);
    const Prompt& prompt = app.active->command.prompt();
    text(prompt.edit_prompt.empty() ? prompt.shown_text() : prompt.edit_prompt,
         {.color = theme::muted});
    const bool takes_keys = !app.dialogs.find<Notice>() && std::exchange(editor.awaits_keys, false);
    field("Text", editor.text,
          {.take_focus = takes_keys,
           .takes_unclaimed_typing = true,
           .returns_each_change = true,
           .lines = 7});
    muted_text("Enter makes a new line. Ctrl+Enter or OK finishes.");
    const Answer answer = ok_cancel();
    if (answer == Answer::Cancel) {
        return frame.keys.escape ? leave(app, editor, prompt) : discard(app, editor, prompt);
    }
    if (answer == Answer::Ok) text_editor::finish(app);
}

}  // namespace quv::ui
