#include "app/sheets/page_setup.h"

#include "app/app.h"
#include "app/sheets/layout_tabs.h"
#include "app/sheets/sheets.h"
#include "app/sheets/viewport_editing.h"
#include "model/layouts/layout.h"
#include "model/layouts/layout_edits.h"
#include "model/layouts/plot_set.h"

namespace quv::page_setup {

void open(App& app) {
    sheets::viewport_edit_exit(app);
    const Drawing& on = app.drawing();
    const Layout* layout = on.current_layout();
    if (!layout && !on.model.doc.layouts.empty()) layout = &on.model.doc.layouts.front();
    if (!layout) return app.say(Failure{"There are no layouts yet. LAYOUT New makes one."});
    app.dialogs.open(PageSetup{layout->number, layout->paper, layout::is_landscape(*layout)});
}

void open_for(App& app, LayoutNumber layout) {
    sheets::activate_layout(app, layout);
    if (!app.drawing().block) open(app);
}

void apply(App& app, const PageSetup& chosen) {
    const Layout* before = layout::find_by_number(app.drawing().model.doc.layouts, chosen.layout);
    if (!before) return;
    if (before->paper == chosen.paper && layout::is_landscape(*before) == chosen.landscape) return;
    const BBox model_extents = app.drawing().model.scene.extents();
    // `is_drawn_on` looks for drawn objects in the area where viewports show the model. It must be
    // called before the sheet gets its new size: on a larger sheet, this area is larger, too, and
    // would contain a frame that was drawn along the edge of the old sheet.
    const bool drawn_on = sheets::is_drawn_on(app.drawing(), *before);
    const bool changed =
        layout_tabs::change(app, "Page setup", [&](EditContext& edit) -> Result<std::string> {
            layout::set_paper(edit, chosen.layout, chosen.paper, chosen.landscape, model_extents,
                              drawn_on);
            return std::string();
        });
    if (!changed) return;
    sheets::activate_layout(app, chosen.layout);
    sheets::show_whole_sheet(app);
}

}  // namespace quv::page_setup
