#include "ui/dialogs/dialogs.h"

#include "ui/toolkit/focus.h"

namespace quv::ui {
namespace {

template <class... Rows>
void show_open_ones(Frame& frame, DialogList<Rows...>) {
    const std::optional<std::size_t> escaped = frame.app.dialogs.row_for_escape();
    const auto show = [&]<class Row>(Row) {
        const auto state = frame.app.dialogs.find<typename Row::state>();
        if (!state) return;
        let_escape_close(escaped == DialogList<Rows...>::template row_of<typename Row::state>());
        show_dialog(frame, *state);
    };
    (show(Rows()), ...);
}

}  // namespace

bool a_dialog_is_open(const App& app) { return app.dialogs.any_open() || app.jobs.awaited(); }

void show_dialogs(Frame& frame) {
    follow_text_prompt(frame.app);
    show_open_ones(frame, AllDialogs());
    if (frame.app.jobs.awaited()) show_job(frame);
}

}  // namespace quv::ui
