/*
 * Asks whether to save before the action in asked.then, and leaves what follows to
 * closing::answer, since nothing here closes the dialog.
 */
#include "app/app.h"
#include "app/drawings/closing.h"
#include "base/text.h"
#include "ui/dialogs/dialogs.h"
#include "ui/toolkit/layout.h"
#include "ui/toolkit/widgets.h"
#include "ui/toolkit/windows.h"

namespace quv::ui {

void show_dialog(Frame& frame, SaveChanges& asked) {
    App& app = frame.app;
    const Modal modal("Save changes?");
    text(
        message("Save changes to {} before {}?", app.drawing().title(), reason_phrase(asked.then)));
    text("Your changes are lost if you don't save them.", {.color = theme::muted});
    gap();
    const Row row;
    // The returns make sure that one frame gives at most one answer.
    if (button("Save", {.style = ButtonLook::Main}))
        return closing::answer(app, SaveChangesChoice::Save);
    if (button("Don't save")) return closing::answer(app, SaveChangesChoice::DontSave);
    if (button("Cancel", {.cancels = true})) closing::answer(app, SaveChangesChoice::Cancel);
}

}  // namespace quv::ui
