/*
 * Lays out the open dialogs by going through the types in `AllDialogs` and calling the matching
 * `show_dialog` for each one that has a state. A type's row in that list also indexes the record
 * of dialogs already shown, from which `has_unseen_dialog` tells new ones.
 */
#include "ui/dialogs/dialogs.h"

#include "ui/toolkit/focus.h"
#include "ui/toolkit/windows.h"

namespace quv::ui {
namespace {

template <class Row>
constexpr std::size_t number_of = AllDialogs::row_of<typename Row::state>();

template <class... Rows>
void show_open_ones(Frame& frame, DialogList<Rows...>) {
    // Escape closes no dialog while the window of a job stands in front of all dialogs.
    const std::optional<std::size_t> escaped =
        frame.app.jobs.awaited() ? std::nullopt : frame.app.dialogs.row_for_escape();
    const auto show = [&]<class Row>(Row) {
        const auto state = frame.app.dialogs.find<typename Row::state>();
        if (!state) return;
        let_escape_close(escaped == number_of<Row>);
        // The record holds weak pointers, so it doesn't keep closed dialogs alive; an expired one
        // never equals the open state.
        begin_dialog(std::exchange(frame.ui.dialogs[number_of<Row>], state).lock() != state);
        show_dialog(frame, *state);
    };
    (show(Rows()), ...);
}

template <class... Rows>
bool has_unseen_dialog(const App& app, const SeenDialogs& seen, DialogList<Rows...>) {
    const auto is_unseen = [&]<class Row>(Row) {
        const auto state = app.dialogs.find<typename Row::state>();
        return state && seen[number_of<Row>].lock() != state;
    };
    return (is_unseen(Rows()) || ...);
}

}  // namespace

bool has_unseen_dialog(const App& app, const SeenDialogs& seen) {
    return has_unseen_dialog(app, seen, AllDialogs());
}

bool a_dialog_is_open(const App& app) { return app.dialogs.any_open() || app.jobs.awaited(); }

void show_dialogs(Frame& frame) {
    // Comes first, so that a text editor opened here is laid out in this same frame.
    follow_text_prompt(frame.app);
    show_open_ones(frame, AllDialogs());
    if (frame.app.jobs.awaited()) show_job(frame);
}

}  // namespace quv::ui
