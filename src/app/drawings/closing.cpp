#include <algorithm>

#include "app/app.h"

// Whatever would lose unsaved changes asks "Save changes?" first, and goes on
// with the answer.
namespace quv {
namespace {

template <class... Cases>
struct Match : Cases... {
    using Cases::operator()...;
};

}  // namespace

std::string_view reason_phrase(const TabAction& action) {
    return std::holds_alternative<CloseWindow>(action) ? "closing" : "closing it";
}

void App::request_close() {
    if (!is_busy()) close_window({});
}

void App::close_window(const CloseWindow& closing) {
    for (std::size_t i = 0; i < drawings.size(); ++i) {
        if (!drawings[i]->has_unsaved_changes()) continue;
        if (std::ranges::count(closing.given_up, drawings[i]->serial) > 0) continue;
        switch_to_tab(i);
        dialogs.open(SaveChanges{closing});
        return;
    }
    end();
}

void App::end() {
    for (const std::unique_ptr<Drawing>& open : drawings) discard_autosave(*open);
    ended = true;
}

void App::run_tab_action(const TabAction& action) {
    std::visit(Match{[&](const CloseWindow& closing) { close_window(closing); },
                     [&](CloseDrawing) { close_current_tab(); },
                     [&](CloseOtherDrawings others) {
                         if (drawing().serial != others.kept) close_current_tab();
                         close_other_tabs(others.kept);
                     }},
               action);
}

void App::answer_save_changes(SaveChangesChoice choice) {
    std::optional<SaveChanges> asked = dialogs.take<SaveChanges>();
    if (!asked || choice == SaveChangesChoice::Cancel) return;
    TabAction& next = asked->then;
    if (choice == SaveChangesChoice::Save) return save_drawing_as(false, std::move(next));
    // The window may still stay open, when the question about another drawing is
    // cancelled. Until it closes, nothing is dropped.
    if (auto* closing = std::get_if<CloseWindow>(&next)) {
        closing->given_up.push_back(drawing().serial);
    }
    run_tab_action(next);
}

}  // namespace quv
