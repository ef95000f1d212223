#include "ui/dialogs/dialogs.h"

#include <algorithm>

namespace quv::ui {
namespace {

template <auto state>
bool is_set(const App& app) {
    return (app.dialogs.*state).has_value();
}
template <auto state>
void drop(App& app) {
    (app.dialogs.*state).reset();
}

bool wants_text(const App& app) { return app.active && app.active->command.prompt().edit_text; }

/// In the order in which they are laid out: a later one stands in front.
constexpr Dialog dialogs[]{
    {wants_text, text_editor_window, [](App& app) { app.cancel_command(); }, 1},
    {is_set<&Dialogs::save_changes>, save_changes_window},
    {is_set<&Dialogs::recovery>, recovery_window},
    {is_set<&Dialogs::notice>, notice_window, drop<&Dialogs::notice>, 2},
    {is_set<&Dialogs::file_chooser>, file_chooser_window, drop<&Dialogs::file_chooser>, 3},
    // The last one, so that it also covers what has started the job.
    {[](const App& app) { return app.jobs.awaited() != nullptr; }, job_window},
};

}  // namespace

bool a_dialog_is_open(const App& app) {
    return std::ranges::any_of(dialogs, [&](const Dialog& dialog) { return dialog.is_open(app); });
}

void escape_dialog(App& app) {
    const Dialog* first = nullptr;
    for (const Dialog& dialog : dialogs) {
        const bool closes = dialog.escape && dialog.is_open(app);
        if (closes && (!first || dialog.escape_rank < first->escape_rank)) first = &dialog;
    }
    if (first) first->escape(app);
}

void show_dialogs(Frame& frame) {
    if (!wants_text(frame.app)) frame.app.dialogs.text_editor.reset();
    for (const Dialog& dialog : dialogs) {
        if (dialog.is_open(frame.app)) dialog.draw(frame);
    }
}

}  // namespace quv::ui
