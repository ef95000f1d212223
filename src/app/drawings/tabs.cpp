#include "app/drawings/tabs.h"

#include <algorithm>

#include "app/app.h"
#include "app/drawings/closing.h"
#include "app/files/recovery.h"
#include "app/interface/start_page.h"
#include "app/pointer/pointer.h"
#include "app/sheets/sheets.h"
#include "app/sheets/viewport_editing.h"
#include "app/view/tiles.h"
#include "base/json.h"
#include "base/tasks.h"
#include "base/text.h"
#include "model/layouts/layout.h"
#include "platform/memory.h"

namespace quv::tabs {
namespace {

/// Whether a drawing is new and empty. Such a drawing is replaced when another one is opened.
bool is_untouched(const Drawing& drawing) {
    const Document& doc = drawing.model.doc;
    return drawing.changes == 0 && !drawing.has_unsaved_changes() && !drawing.path &&
           doc.entities.size() == 0 && doc.blocks.empty();
}

/// Makes another drawing the current one. `before` is the view of the previous drawing. The view of
/// the new one gets the same area of the window.
void change_to(App& app, std::size_t index, const View& before) {
    app.current = index;
    app.space().view.take_canvas_of(before);
    // Only the position of the pointer is kept. Everything else in the cursor refers to objects of
    // the previous drawing.
    *app.cursor = {.pointer = app.cursor->pointer};
}

/// Ends the running command and leaves an edited viewport. To be called before another drawing is
/// shown. The command may add objects to the present drawing when it ends, so `is_untouched` must
/// be called after this function.
void leave(App& app) {
    app.finish();
    sheets::viewport_edit_exit(app);
}

/// Shows a drawing in a new tab. `leave` has to be called before.
void add(App& app, std::unique_ptr<Drawing> added) {
    app.start_page->open = false;
    const View before = app.space().view;
    app.drawings.push_back(std::move(added));
    change_to(app, app.drawings.size() - 1, before);
}

}  // namespace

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

void open_new(App& app) {
    if (app.is_busy()) return;
    leave(app);
    add(app, new_drawing(app));
}

namespace {

/// Shows the layout that was shown when the drawing was saved.
void show_stored_space(App& app) {
    const Document& doc = app.drawing().model.doc;
    const Json* space = doc.kept.find("space");
    if (!space || !space->is_number_unsigned()) return;
    const auto place = space->get<std::uint64_t>();
    if (place < doc.layouts.size()) sheets::activate_layout(app, doc.layouts[place].number);
}

/// Replaces the current drawing by another one. `leave` has to be called before.
void exchange(App& app, std::unique_ptr<Drawing> read) {
    const View before = app.space().view;
    std::swap(app.drawings[app.current], read);
    change_to(app, app.current, before);
    tasks::discard(std::move(read), platform::return_memory);
}

}  // namespace

void open(App& app, std::unique_ptr<Drawing> read) {
    leave(app);
    if (is_untouched(app.drawing())) {
        exchange(app, std::move(read));
    } else {
        add(app, std::move(read));
    }
    place_view(app.drawing(), app.space().view.canvas);
    app.space().view.zoom_box(app.space().scene.extents());
    show_stored_space(app);
}

void renew(App& app, std::unique_ptr<Drawing> read) {
    leave(app);
    const Layout* sheet = app.drawing().current_layout();
    const std::string shown = sheet ? sheet->name : "";
    read->model.view = app.drawing().model.view;
    recovery::discard_autosave(app.drawing());
    exchange(app, std::move(read));
    place_view(app.drawing(), app.space().view.canvas);
    for (const Layout& layout : app.drawing().model.doc.layouts) {
        if (layout.name == shown) return sheets::activate_layout(app, layout.number);
    }
}

void show(App& app, std::size_t index) {
    if (index >= app.drawings.size() || app.is_busy()) return;
    app.start_page->open = false;
    if (index == app.current) return;
    leave(app);
    change_to(app, index, app.space().view);
}

void close(App& app, std::size_t index) {
    if (index >= app.drawings.size() || app.is_busy()) return;
    show(app, index);
    if (!app.finish()) return;
    if (app.drawing().has_unsaved_changes()) {
        app.dialogs.open(SaveChanges{CloseDrawing{}});
    } else {
        close_current(app);
    }
}

void close_current(App& app) {
    app.cancel();
    recovery::discard_autosave(app.drawing());
    const View before = app.space().view;
    std::unique_ptr<Drawing> closed = std::move(app.drawings[app.current]);
    app.drawings.erase(app.drawings.begin() + static_cast<std::ptrdiff_t>(app.current));
    if (app.drawings.empty()) app.drawings.push_back(new_drawing(app));
    change_to(app, std::min(app.current, app.drawings.size() - 1), before);
    tasks::discard(std::move(closed), platform::return_memory);
}

void close_others(App& app, std::uint64_t kept_serial) {
    const auto is_kept = [&](const auto& drawing) { return drawing->serial == kept_serial; };
    if (app.is_busy() || std::ranges::none_of(app.drawings, is_kept) || !app.finish()) return;
    while (app.drawings.size() > 1) {
        show(app, app.drawings.size() - (is_kept(app.drawings.back()) ? 2 : 1));
        if (app.drawing().has_unsaved_changes()) {
            app.dialogs.open(SaveChanges{CloseOtherDrawings{kept_serial}});
            return;
        }
        close_current(app);
    }
}

}  // namespace quv::tabs
