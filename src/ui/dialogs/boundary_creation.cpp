/*
 * Lays out the dialog for BOUNDARY and starts the command once the user picks points or confirms.
 * Only island detection can be changed; the other settings are drawn disabled and never reach the
 * command. The dialog is laid out anew in each frame, so its state holds the choice until an
 * answer comes.
 */
#include "app/dialogs/boundary_creation.h"

#include <array>

#include "app/app.h"
#include "commands/conversations.h"
#include "ui/dialogs/dialogs.h"
#include "ui/toolkit/layout.h"
#include "ui/toolkit/menus.h"
#include "ui/toolkit/widgets.h"
#include "ui/toolkit/windows.h"

namespace quv::ui {
namespace {

constexpr std::array<std::string_view, 0> no_others{};

bool pick_points() {
    const Row row;
    const bool pressed = button("Pick Points", {.width = 34,
                                                .height = 30,
                                                .icon = "boundary",
                                                .shown = "+",
                                                .tooltip = "Pick inside closed areas"});
    text("Pick Points");
    // The caption counts as part of the button. This call names no widget, so it must directly
    // follow the text it tests.
    return is_clicked(platform::Button::Left) || pressed;
}

/// Shows the settings that the user can't change, since they have only one value.
void fixed_settings() {
    caption("Boundary retention");
    bool retained = true;
    toggle("Retain boundaries", retained, {.enabled = false});
    {
        const Form form;
        choice("Object type:", "Polyline", no_others,
               {.enabled = false, .tooltip = "Boundaries are made as closed polylines."});
    }
    caption("Boundary set");
    const Row row;
    choice("Boundary set", "Current viewport", no_others, {.width = 180, .enabled = false});
    button("New",
           {.enabled = false, .tooltip = "Everything visible is used to find the boundary."});
}

}  // namespace

void show_dialog(Frame& frame, BoundaryCreation& creation) {
    const Modal modal("Boundary Creation", 330);
    bool picks = pick_points();
    toggle("Island detection", creation.island_detection,
           {.tooltip = "Also outline closed areas inside the one you pick"});
    fixed_settings();
    gap();
    const Answer answer = ok_cancel("OK", true, "Pick points");
    picks |= answer == Answer::Ok;
    if (!picks && answer != Answer::Cancel) return;
    // `creation` is still read after this call. That works because `show_open_ones` holds its own
    // pointer to the state until `show_dialog` returns. After Cancel, nothing more happens.
    frame.app.dialogs.close<BoundaryCreation>();
    if (picks) {
        frame.app.start("BOUNDARY", commands::outline_areas(creation.island_detection));
    }
}

}  // namespace quv::ui
