#include "app/interface/graphics_performance.h"

#include "base/numbers.h"
#include "base/text.h"
#include "ui/canvas/canvas.h"
#include "ui/dialogs/dialogs.h"
#include "ui/toolkit/layout.h"
#include "ui/toolkit/widgets.h"
#include "ui/toolkit/windows.h"

namespace quv::ui {
namespace {

std::size_t vertices_of(const SceneChunk& chunk) {
    return chunk.plain_lines->size() + chunk.fills->size() + 2 * chunk.styled_lines->size() +
           2 * chunk.markers->size();
}

}  // namespace

void show_dialog(Frame& frame, GraphicsPerformance&) {
    const Space& space = frame.app.space();
    std::size_t vertices = 0;
    for (const SceneChunk& chunk : space.scene.chunks()) vertices += vertices_of(chunk);

    const Modal modal("Graphics Performance", 380);
    {
        const Form form;
        reading("Hardware acceleration",
                frame.ui.canvas->renderer ? "On (GPU)" : "Not available on this computer");
        reading("Objects in drawing", fmt_thousands(space.doc.entities.live_count()));
        reading("Drawing tiles", fmt_thousands(space.scene.chunks().size()));
        reading("Vertices on the GPU", fmt_thousands(vertices));
        reading("Last frame", message("{} ms", format_fixed_decimals(frame.ui.frame_time, 1)));
    }
    gap();
    if (button("Close", {.style = ButtonLook::Main, .cancels = true}))
        frame.app.dialogs.close<GraphicsPerformance>();
}

}  // namespace quv::ui
