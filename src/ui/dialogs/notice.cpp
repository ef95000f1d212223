#include "app/dialogs/notice.h"

#include "ui/dialogs/dialogs.h"
#include "ui/toolkit/layout.h"
#include "ui/toolkit/widgets.h"
#include "ui/toolkit/windows.h"

namespace quv::ui {
namespace {

/// Lays out the buttons "OK" and "Cancel". Unlike in `ok_cancel`, Enter presses "Cancel".
Answer careful_ok_cancel() {
    gap();
    const Row row;
    const bool pressed = button("OK");
    if (button("Cancel", {.style = ButtonLook::Main, .cancels = true})) return Answer::Cancel;
    return pressed ? Answer::Ok : Answer::None;
}

}  // namespace

void show_dialog(Frame& frame, Notice& notice) {
    const Modal modal(notice.title);
    long_text(notice.text);
    const Answer answer = notice.loses_work ? careful_ok_cancel() : ok_cancel();
    if (answer == Answer::None) return;
    frame.app.dialogs.close<Notice>();
    if (answer == Answer::Ok) notice.then(frame.app);
}

}  // namespace quv::ui
