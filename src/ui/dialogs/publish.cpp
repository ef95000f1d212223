/*
 * Lets the user order the sheets to publish and preview one of them, then hands the dialog's state
 * to publish::write. Sheets are kept as layout numbers, and the list, the order buttons and the
 * preview share one index into them. That index has to stay below the number of sheets, because
 * the preview reads the sheet there without a check.
 */
#include "app/plotting/publish.h"

#include <algorithm>

#include "base/numbers.h"
#include "base/text.h"
#include "model/layouts/layout.h"
#include "ui/dialogs/dialogs.h"
#include "ui/dialogs/page.h"
#include "ui/toolkit/fields.h"
#include "ui/toolkit/layout.h"
#include "ui/toolkit/menus.h"
#include "ui/toolkit/widgets.h"
#include "ui/toolkit/windows.h"

namespace quv::ui {
namespace {

std::string paper_of(const Layout& layout) {
    const auto [width, height] = sheet_size(layout);
    return message("{}   {} × {} mm", layout.paper, format_fixed_decimals(width, 1),
                   format_fixed_decimals(height, 1));
}

void list_of_sheets(PublishDialog& dialog, const std::vector<Layout>& layouts) {
    text("Sheet order");
    const ScrollArea area("sheets", {.height = 200, .fill = theme::field, .gap = 0});
    for (std::size_t i = 0; i < dialog.sheets.size(); ++i) {
        const bool selected = i == dialog.selected;
        // Dereferenced without a test, because show_dialog closes the dialog before drawing if a
        // number has no layout.
        const Layout& layout = *layout::find_by_number(layouts, dialog.sheets[i]);
        if (menu_row(message("{}. {}", i + 1, layout.name),
                     {.shortcut = paper_of(layout), .highlighted = selected})) {
            dialog.selected = i;
        }
    }
}

void order_buttons(PublishDialog& dialog) {
    std::vector<LayoutNumber>& sheets = dialog.sheets;
    std::size_t& selected = dialog.selected;
    const Row row;
    // The index moves with the sheet, so the same sheet stays selected. With sheets 4, 7, 9 and
    // index 1, the order becomes 7, 4, 9 and the index 0.
    if (button("Move Up", {.enabled = selected > 0})) {
        std::swap(sheets[selected], sheets[selected - 1]);
        --selected;
    }
    if (button("Move Down", {.enabled = selected + 1 < sheets.size()})) {
        std::swap(sheets[selected], sheets[selected + 1]);
        ++selected;
    }
    // One sheet has to remain, or there would be no valid index for the preview.
    if (button("Remove", {.enabled = sheets.size() > 1})) {
        sheets.erase(sheets.begin() + static_cast<std::ptrdiff_t>(selected));
        // Removing the last of three sheets turns index 2 into min(2, 1) = 1. Otherwise the index
        // stays and now means the sheet that followed.
        selected = std::min(selected, sheets.size() - 1);
    }
}

PageRequest request_of(const PublishDialog& dialog) {
    PageRequest request{.sheet = dialog.sheets[dialog.selected]};
    request.settings.area = PlotArea::Layout;
    request.settings.lw_mul = dialog.lw_mul;
    request.settings.mono = dialog.mono;
    return request;
}

}  // namespace

void show_dialog(Frame& frame, PublishDialog& dialog) {
    App& app = frame.app;
    const std::vector<Layout>& layouts = app.drawing().model.doc.layouts;
    const auto is_gone = [&](LayoutNumber sheet) {
        return !layout::find_by_number(layouts, sheet);
    };
    // A single missing layout closes the whole dialog, before any control is drawn.
    if (std::ranges::any_of(dialog.sheets, is_gone)) return app.dialogs.close<PublishDialog>();

    constexpr float preview_side = 300, width = 790;
    const Modal modal("Publish", width);
    {
        const Row columns;
        {
            const Column settings;
            list_of_sheets(dialog, layouts);
            order_buttons(dialog);
            const Form form;
            toggle("Monochrome", dialog.mono);
            number("Lineweight factor", dialog.lw_mul,
                   {.least = 0.1, .most = 5, .drag = 0.02, .scale = true});
        }
        const Column preview({.width = preview_side + 8});
        page_picture(frame, dialog.preview, request_of(dialog), preview_side);
    }
    gap();
    const Row row;
    // The button comes first in the condition so that it is drawn even while some input is
    // invalid.
    const bool publishes =
        button("Publish PDF…", {.style = ButtonLook::Main}) && all_input_is_valid();
    const bool cancelled = button("Cancel", {.cancels = true});
    if (publishes || cancelled) app.dialogs.close<PublishDialog>();
    if (publishes) publish::write(app, dialog);
}

}  // namespace quv::ui
