#include <algorithm>

#include "app/app.h"
#include "base/tasks.h"
#include "base/text.h"
#include "model/layout.h"

// Several drawings side by side. Each keeps all that belongs to it, so that
// choosing another one moves nothing.
namespace quv {
namespace {

std::unique_ptr<Drawing> new_drawing(const App& app) {
    auto made = std::make_unique<Drawing>();
    Document& doc = made->model.doc;
    doc.name = next_free_name("Drawing", [&](const std::string& name) {
        return std::ranges::any_of(app.drawings,
                                   [&](const auto& other) { return other->name() == name; });
    });
    layout::default_layouts(doc);
    made->model.scene.rebuild(doc, {.fixed_tolerance = 0.1}, app.toggles);
    return made;
}

}  // namespace

void App::new_drawing_tab() {
    if (is_busy()) return;
    add_tab(new_drawing(*this));
}

void App::add_tab(std::unique_ptr<Drawing> added) {
    cancel_command();
    drawings.push_back(std::move(added));
    show(drawings.size() - 1, space().view);
}

void App::show(std::size_t index, const View& before) {
    current = index;
    space().view.stand_where(before);
    // Both are about objects of the drawing that was shown before.
    cursor = {};
    cycling.reset();
}

void App::switch_to_tab(std::size_t index) {
    if (index == current || index >= drawings.size() || is_busy()) return;
    cancel_command();
    show(index, space().view);
}

void App::close_tab(std::size_t index) {
    if (index >= drawings.size() || is_busy()) return;
    switch_to_tab(index);
    if (drawing().has_unsaved_changes()) {
        dialogs.open(SaveChanges{CloseDrawing{}});
    } else {
        close_current_tab();
    }
}

void App::close_current_tab() {
    cancel_command();
    discard_autosave(drawing());
    const View before = space().view;
    std::unique_ptr<Drawing> closed = std::move(drawings[current]);
    drawings.erase(drawings.begin() + static_cast<std::ptrdiff_t>(current));
    if (drawings.empty()) drawings.push_back(new_drawing(*this));
    show(std::min(current, drawings.size() - 1), before);
    tasks::discard(std::move(closed));
}

void App::close_other_tabs(std::uint64_t kept_serial) {
    const auto is_kept = [&](const auto& drawing) { return drawing->serial == kept_serial; };
    if (is_busy() || std::ranges::none_of(drawings, is_kept)) return;
    while (drawings.size() > 1) {
        switch_to_tab(drawings.size() - (is_kept(drawings.back()) ? 2 : 1));
        if (drawing().has_unsaved_changes()) {
            dialogs.open(SaveChanges{CloseOtherDrawings{kept_serial}});
            return;
        }
        close_current_tab();
    }
}

}  // namespace quv
