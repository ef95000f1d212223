#include "app/interface/interface_options.h"
#include "app/layers/layer_manager.h"
#include "ui/dialogs/dialogs.h"
#include "ui/toolkit/layout.h"
#include "ui/toolkit/widgets.h"
#include "ui/toolkit/windows.h"

namespace quv::ui {
namespace {

void option_toggle(InterfaceOptions& options, std::string_view label, std::string_view key,
                   bool when_present, std::string_view tooltip) {
    bool on = options.contains(std::string(key)) == when_present;
    if (!toggle(label, on, {.tooltip = tooltip})) return;
    if (on == when_present) {
        options.emplace(key);
    } else {
        options.erase(std::string(key));
    }
}

}  // namespace

void show_dialog(Frame& frame, LayerSettings&) {
    InterfaceOptions& options = frame.app.interface->options;
    const Modal modal("Layer Settings", 360);
    option_toggle(options, "Indicate layers in use", "@lay-hide-inuse", false,
                  "The status column shows which layers have objects on them");
    option_toggle(options, "Apply layer filter to the ribbon's layer list", "@lay-ribbon-filter",
                  true,
                  "The layer list on the Home tab shows only the layers in the picked filter");
    gap(8);
    if (!button("Close", {.style = ButtonLook::Main, .cancels = true})) return;
    app::save_statusbar_settings(options);
    frame.app.dialogs.close<LayerSettings>();
}

}  // namespace quv::ui
