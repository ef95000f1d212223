/*
 * Shows three dialogs that share one course: the rows edit the dialog's own object, and
 * `ok_cancel` returns `None` until the user answers. Then the dialog closes, and only OK passes
 * the object on to the code that changes the layouts.
 */
#include <algorithm>

#include "app/sheets/insert_layouts.h"
#include "app/sheets/layout_tabs.h"
#include "app/sheets/page_setup.h"
#include "base/text.h"
#include "model/layouts/layout.h"
#include "ui/dialogs/dialogs.h"
#include "ui/dialogs/page.h"
#include "ui/toolkit/fields.h"
#include "ui/toolkit/layout.h"
#include "ui/toolkit/widgets.h"
#include "ui/toolkit/windows.h"

// The dialogs that set up the page of a layout, rename a layout, and insert layouts from a file.
namespace quv::ui {
namespace {

// Returns a view into the layout's own name, so don't keep it across a change of the layouts. If
// no layout has this number, the view is empty.
std::string_view name_of(const App& app, LayoutNumber layout) {
    const Layout* found = layout::find_by_number(app.drawing().model.doc.layouts, layout);
    return found ? std::string_view(found->name) : "";
}

// Grows with the number of rows up to eight: 3 rows get the height of 3, and 20 rows get the
// height of 8 and scroll.
float list_height(std::size_t rows) {
    constexpr std::size_t most_rows = 8;
    constexpr float gap = 6;
    return static_cast<float>(std::min(rows, most_rows)) * (theme::row_height + gap);
}

}  // namespace

void show_dialog(Frame& frame, PageSetup& setup) {
    App& app = frame.app;
    const Modal modal(message("Page setup: {}", name_of(app, setup.layout)));
    {
        const Form form;
        paper_row(setup.paper, setup.landscape);
    }
    muted_text(
        "A viewport that fills the sheet follows its size. Other viewport positions, locks, clips "
        "and frozen layers are preserved. Check the preview after resizing.");
    const Answer answer = ok_cancel();
    if (answer == Answer::None) return;
    app.dialogs.close<PageSetup>();
    if (answer == Answer::Ok) page_setup::apply(app, setup);
}

void show_dialog(Frame& frame, RenameLayout& renaming) {
    App& app = frame.app;
    const Modal modal("Rename Layout", 300);
    // `exchange` asks for the focus in the first frame only; asking each time would pull it back
    // from the buttons.
    field("Name", renaming.name,
          {.take_focus = std::exchange(renaming.appears, false), .returns_each_change = true});
    const Answer answer = ok_cancel();
    if (answer == Answer::None) return;
    app.dialogs.close<RenameLayout>();
    const std::string_view name = trim(renaming.name);
    // The trimmed name is compared, so adding spaces around the old name changes nothing. An empty
    // name also closes the dialog without renaming.
    if (answer == Answer::Cancel || name.empty() || name == name_of(app, renaming.layout)) return;
    layout_tabs::rename(app, renaming.layout, name);
}

void show_dialog(Frame& frame, InsertLayouts& inserting) {
    App& app = frame.app;
    const Modal modal("Insert Layout(s)", 340);
    text(message("Layouts in {}:", inserting.from.name));
    bool any = false;
    {
        const ScrollArea list("layouts", {.height = list_height(inserting.choices.size())});
        for (InsertLayouts::Choice& choice : inserting.choices) {
            toggle(choice.name, choice.picked);
            // Collected anew each frame, right after the toggle, so `ok_cancel` below knows
            // whether at least one layout is picked.
            any |= choice.picked;
        }
    }
    const Answer answer = ok_cancel("OK", any);
    if (answer == Answer::None) return;
    app.dialogs.close<InsertLayouts>();
    if (answer == Answer::Ok) insert_layouts::insert(app, inserting);
}

}  // namespace quv::ui
