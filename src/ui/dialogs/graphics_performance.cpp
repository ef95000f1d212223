#include "app/dialogs/graphics_performance.h"

#include "app/interface/interface_options.h"
#include "base/numbers.h"
#include "base/text.h"
#include "ui/canvas/gl.h"
#include "ui/dialogs/dialogs.h"
#include "ui/toolkit/layout.h"
#include "ui/toolkit/toolkit.h"
#include "ui/toolkit/widgets.h"
#include "ui/toolkit/windows.h"

namespace quv::ui {
namespace {

std::size_t vertices_of(const SceneChunk& chunk) {
    return chunk.plain_lines->size() + chunk.fills->size() + 2 * chunk.styled_lines->size() +
           2 * chunk.markers->size();
}

bool can_accelerate(const Frame& frame) {
    // While the processor draws by the user's choice, the program can't find out whether there is a
    // graphics card. So the toggle for hardware acceleration stays enabled.
    return frame.app.interface->processor_draws ||
           (frame.toolkit.has_gpu() && gl::on_graphics_card());
}

/// Shows the toggle for hardware acceleration. If the window could not be reopened with the user's
/// choice, a note says that the choice takes effect at the next start.
void choose_acceleration(InterfaceState& interface, bool possible) {
    bool on = interface.is_on(interface_option::graphics_card);
    const ToggleLook look{
        .enabled = possible,
        .tooltip = "Off draws with the CPU, which can help with display problems"};
    if (toggle("Use hardware acceleration", on, look))
        interface.turn(interface_option::graphics_card, on);
    if (on == interface.processor_draws) muted_text("Restart quvCAD to apply this change.");
}

}  // namespace

void show_dialog(Frame& frame, GraphicsPerformance&) {
    const Space& space = frame.app.space();
    std::size_t vertices = 0;
    for (const SceneChunk& chunk : space.scene.chunks()) vertices += vertices_of(chunk);

    InterfaceState& interface = *frame.app.interface;
    const bool possible = can_accelerate(frame);
    const Modal modal("Graphics Performance", 380);
    {
        const Form form;
        read_only_value("Hardware acceleration", !possible ? "Not available on this computer"
                                                 : interface.processor_draws ? "Off"
                                                                             : "On (GPU)");
        read_only_value("Objects in drawing", fmt_thousands(space.doc.entities.live_count()));
        read_only_value("Drawing tiles", fmt_thousands(space.scene.chunks().size()));
        read_only_value("Vertices on the GPU", fmt_thousands(vertices));
        read_only_value("Last frame",
                        message("{} ms", format_fixed_decimals(frame.ui.frame_time, 1)));
    }
    gap();
    choose_acceleration(interface, possible);
    gap();
    if (button("Close", {.style = ButtonLook::Main, .cancels = true}))
        frame.app.dialogs.close<GraphicsPerformance>();
}

}  // namespace quv::ui
