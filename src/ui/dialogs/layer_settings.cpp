/*
 * Shows two interface options that take effect at once, which is why the dialog has only a Close
 * button and nothing to confirm or undo.
 */
#include "app/interface/interface_options.h"
#include "app/layers/layer_manager.h"
#include "ui/dialogs/dialogs.h"
#include "ui/toolkit/layout.h"
#include "ui/toolkit/widgets.h"
#include "ui/toolkit/windows.h"

namespace quv::ui {
namespace {

// `toggle` changes only the local copy. The option itself changes through `interface.turn`, and
// only in a frame in which the user flips the toggle; each frame reads the current value again.
void option_toggle(InterfaceState& interface, std::string_view label, const InterfaceOption& option,
                   std::string_view tooltip) {
    bool on = interface.is_on(option);
    if (toggle(label, on, {.tooltip = tooltip})) interface.turn(option, on);
}

}  // namespace

void show_dialog(Frame& frame, LayerSettings&) {
    InterfaceState& interface = *frame.app.interface;
    const Modal modal("Layer Settings", 360);
    option_toggle(interface, "Indicate layers in use", interface_option::layers_in_use,
                  "The status column shows which layers have objects on them");
    option_toggle(interface, "Apply layer filter to the ribbon's layer list",
                  interface_option::filtered_layer_list,
                  "The layer list on the Home tab shows only the layers in the picked filter");
    gap(8);
    if (button("Close", {.style = ButtonLook::Main, .cancels = true}))
        frame.app.dialogs.close<LayerSettings>();
}

}  // namespace quv::ui
