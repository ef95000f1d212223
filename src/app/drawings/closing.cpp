/*
 * Asks about unsaved drawings one at a time, then carries out the action that was waiting for the
 * answer. That action travels inside the `SaveChanges` dialog: `answer` takes it out and hands it
 * to the save or to `go_on`. When the window closes, `go_on` enters `close_window` again, which
 * looks for the next unsaved drawing and calls `end` when none is left.
 */
#include "app/drawings/closing.h"

#include <algorithm>

#include "app/app.h"
#include "app/dialogs/text_editor.h"
#include "app/drawings/block_editor.h"
#include "app/drawings/tabs.h"
#include "app/files/files.h"
#include "app/files/recovery.h"
#include "app/online/updater.h"

namespace quv {

std::string_view reason_phrase(const TabAction& action) {
    return std::holds_alternative<CloseWindow>(action) ? "closing" : "closing it";
}

namespace closing {
namespace {

// Joins several lambdas into one visitor for `std::visit`. A `TabAction` alternative that no
// lambda accepts is a compile error.
template <class... Cases>
struct Match : Cases... {
    using Cases::operator()...;
};
template <class... Cases>
Match(Cases...) -> Match<Cases...>;

void close_window(App& app, const CloseWindow& closing) {
    if (!app.finish()) return;
    for (std::size_t i = 0; i < app.drawings.size(); ++i) {
        if (!app.drawings[i]->has_unsaved_changes()) continue;
        // With unsaved drawings 4, 7 and 9 and `given_up` holding 4, the loop skips 4 and asks
        // about 7.
        if (std::ranges::count(closing.given_up, app.drawings[i]->serial) > 0) continue;
        // The drawing must be current before the dialog opens, because `answer` applies the choice
        // to `app.drawing()`.
        tabs::show(app, i);
        app.dialogs.open(SaveChanges{closing});
        return;
    }
    end(app);
}

}  // namespace

void request(App& app) {
    if (!app.is_busy()) close_window(app, {});
}

void answer(App& app, SaveChangesChoice choice) {
    std::optional<SaveChanges> asked = app.dialogs.take<SaveChanges>();
    if (!asked || choice == SaveChangesChoice::Cancel) return;
    TabAction& next = asked->then;
    if (choice == SaveChangesChoice::Save) {
        // The open block goes back into the drawing first. If that fails, nothing is saved and the
        // waiting action is dropped.
        if (app.drawing().block && !block_editor::close(app, {.save = true})) return;
        return files::save(app, std::move(next));
    }
    // The user may still cancel when asked about another drawing. So all changes are kept until the
    // window closes.
    if (auto* closing = std::get_if<CloseWindow>(&next)) {
        closing->given_up.push_back(app.drawing().serial);
    }
    go_on(app, next);
}

void go_on(App& app, const TabAction& action) {
    if (app.ended) return;
    std::visit(Match{[&](const CloseWindow& closing) { close_window(app, closing); },
                     [&](CloseDrawing) { tabs::close_current(app); },
                     [&](CloseOtherDrawings others) {
                         // The question was about the current drawing, so it is closed first
                         // unless it is the one to keep.
                         if (app.drawing().serial != others.kept) tabs::close_current(app);
                         tabs::close_others(app, others.kept);
                     },
                     [&](InstallUpdate) { updater::install(app); }},
               action);
}

void end(App& app) {
    for (const std::unique_ptr<Drawing>& open : app.drawings) recovery::discard_autosave(*open);
    app.ended = true;
}

void end_at_once(App& app) {
    // Text and command are finished before the autosave, so that it includes their results.
    text_editor::finish(app);
    app.finish();
    end_after_crash(app);
}

void end_without_display(App& app) {
    recovery::autosave_at_once(app);  // in case the program crashes while it ends the command
    end_at_once(app);
}

void end_after_crash(App& app) {
    recovery::autosave_at_once(app);
    app.ended = true;
    files::finish_saving(app);  // a completed save also deletes the autosave
    recovery::release_autosaves(app);
}

}  // namespace closing
}  // namespace quv
