#include "app/sheets/viewport_editing.h"
#include "ui/frame/frame.h"
#include "ui/toolkit/widgets.h"

namespace quv::ui {

/// Lays out the button that shows whether the user draws in model space or on paper. On a layout,
/// pressing it switches between the paper and the model in a viewport.
void space_button(Frame& frame) {
    const App& app = frame.app;
    const bool inside = app.drawing().in_viewport(), paper = app.drawing().on_paper();
    const std::string_view tooltip =
        inside  ? "Working inside a viewport: click to go back to the sheet (PSPACE)"
        : paper ? "Paper space: click to work on the model inside the viewport (MSPACE)"
                : "Model space";
    const bool pressed = button(paper ? "PAPER" : "MODEL",
                                {.height = 24,
                                 .size = TextSize::Label,
                                 .color = inside ? theme::rgb(255, 255, 255) : theme::text,
                                 .fill = inside ? theme::rgb(42, 108, 176) : theme::rgb(46, 53, 64),
                                 .tooltip = tooltip});
    if (!pressed) return;
    if (inside) frame.after_layout(sheets::viewport_edit_exit);
    if (paper) frame.start("MSPACE");
}

}  // namespace quv::ui
