#include "app/dialogs/notice.h"

#include "ui/dialogs/dialogs.h"
#include "ui/toolkit/widgets.h"
#include "ui/toolkit/windows.h"

namespace quv::ui {

void show_dialog(Frame& frame, Notice& notice) {
    const Modal modal(notice.title);
    long_text(notice.text);
    const Answer answer = ok_cancel();
    if (answer == Answer::None) return;
    frame.app.dialogs.close<Notice>();
    if (answer == Answer::Ok) notice.then(frame.app);
}

}  // namespace quv::ui
