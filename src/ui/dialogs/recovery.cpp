/*
 * Lists the autosaved drawings with buttons to open or delete each one. Drawing the list merely
 * records which buttons were pressed, and show_dialog acts on them once the table is finished, so
 * the list of drawings isn't changed while the table runs through it.
 */
#include <algorithm>
#include <numeric>

#include "app/files/autosave.h"
#include "app/files/recovery.h"
#include "ui/dialogs/dialogs.h"
#include "ui/toolkit/layout.h"
#include "ui/toolkit/table.h"
#include "ui/toolkit/widgets.h"
#include "ui/toolkit/windows.h"

namespace quv::ui {
namespace {

constexpr TableColumn columns[]{{.title = "Drawing"},
                                {.title = "Saved", .width = 90, .fixed = true},
                                {.title = "", .width = 150, .fixed = true}};

// Positions in the list of drawings, not row numbers on the screen. Both stay empty in a frame
// without a press.
struct Wishes {
    std::optional<std::size_t> opened, deleted;
};

Wishes list_of_drawings(const std::vector<RecoveryEntry>& drawings) {
    constexpr std::size_t most_rows = 10;
    constexpr float row = 30;
    std::vector<std::size_t> rows(drawings.size());
    // Rows keep the order of the list: three drawings give 0, 1, 2.
    std::iota(rows.begin(), rows.end(), 0);
    // The table grows up to ten rows: 3 drawings make it 90 high, and 25 make it 10 × 30 = 300.
    const auto shown = static_cast<float>(std::min(drawings.size(), most_rows));
    DataTable table("drawings", columns, rows,
                    {.height = shown * row, .row_height = row, .titles = false});
    Wishes wishes;
    while (const auto i = table.next()) {
        text(autosave::shown_name(drawings[*i].file));
        text(autosave::age(platform::today() - drawings[*i].time), {.color = theme::muted});
        const Row buttons;
        if (button("Open")) wishes.opened = *i;
        if (button("Delete")) wishes.deleted = *i;
    }
    return wishes;
}

}  // namespace

void show_dialog(Frame& frame, RecoveryList& list) {
    App& app = frame.app;
    const Modal modal("Recover drawings", 530);
    Wishes wishes;
    if (list.drawings.empty()) {
        text("There are no autosaved drawings to recover.");
    } else {
        text("quvCAD closed without saving these drawings. Open one to get your work back:");
        wishes = list_of_drawings(list.drawings);
    }
    gap();
    const bool closed = button("Close");
    if (wishes.deleted) recovery::remove(app, *wishes.deleted);
    if (wishes.opened) recovery::open(app, *wishes.opened);
    if (closed) app.dialogs.close<RecoveryList>();
}

}  // namespace quv::ui
