/*
 * Lays out the drafting settings in two columns: grid, points and text sizes on the left, object
 * snaps on the right. The widgets write straight into `settings`, which lasts from frame to frame
 * while the dialog is open. Only OK hands these values to the app, through `drafting::apply`;
 * Cancel closes the dialog without it.
 */
#include "app/dialogs/drafting_settings.h"

#include "app/app.h"
#include "app/input/shortcuts.h"
#include "app/pointer/object_snap.h"
#include "model/chosen_lengths.h"
#include "ui/dialogs/dialogs.h"
#include "ui/toolkit/fields.h"
#include "ui/toolkit/layout.h"
#include "ui/toolkit/widgets.h"
#include "ui/toolkit/windows.h"

namespace quv::ui {
namespace {

// The result points to `lengths` instead of copying it, so `lengths` must outlive the use of the
// look. The least value, 0.000001, is the smallest above zero that six decimals can show.
NumberLook look_of(const ChosenLengths& lengths) {
    return {.least = 1e-6, .most = 1e9, .drag = 0.1, .decimals = 6, .length = &lengths};
}

/// All forms in this dialog have labels of this width, so that their fields are in line.
constexpr FormLook fields{.labels = 216};

void snap_and_grid(DraftingSettings& settings, const ChosenLengths& lengths) {
    caption("Snap and grid");
    toggle(shortcuts::written_in("Snap on ({SNAP})"), settings.snap);
    {
        const Form form(fields);
        number("Snap spacing", settings.snap_spacing, look_of(lengths));
    }
    toggle(shortcuts::written_in("Grid on ({GRID})"), settings.grid);
    {
        const Form form(fields);
        number("Grid spacing", settings.grid_spacing, look_of(lengths));
    }
    toggle(shortcuts::written_in("Ortho ({ortho})"), settings.ortho);
}

void points(DraftingSettings& settings) {
    caption("Points (PTYPE)");
    {
        const Row row;
        for (std::size_t style = 0; style < point_style_names.size(); ++style) {
            // The index is cast to `PointStyle`, so `point_style_names` must keep the order of the
            // enum's values.
            option(point_style_names[style], settings.point_style, PointStyle(style));
        }
    }
    const Form form(fields);
    number("Size (pixels)", settings.point_size, {.least = 2, .most = 60, .drag = 1});
}

void object_snaps(DraftingSettings& settings) {
    toggle(shortcuts::written_in("Object snap on ({object snap})"), settings.object_snap);
    SnapModes every = 0;
    for (const SnapMode& mode : object_snap_modes) {
        every |= mode.bit();
        bool on = (settings.snap_modes & mode.bit()) != 0;
        // `on` is only a copy, so a change has to be carried over to the bit itself. With modes 5
        // and bit 4, the XOR gives 1 and leaves the other modes alone.
        if (toggle(mode.label, on)) settings.snap_modes ^= mode.bit();
    }
    const Row row;
    // `every` was gathered from the toggles above, so it covers exactly the modes listed there.
    if (button("Select all")) settings.snap_modes = every;
    if (button("Clear all")) settings.snap_modes = 0;
}

}  // namespace

void show_dialog(Frame& frame, DraftingSettings& settings) {
    const Modal modal("Drafting settings", 660);
    const ChosenLengths lengths = chosen_lengths(frame.app.space().doc);
    {
        const Row row({.gap = 24});
        {
            const Column column;
            snap_and_grid(settings, lengths);
            gap();
            points(settings);
            gap();
            const Form form(fields);
            NumberLook text_height = look_of(lengths);
            text_height.drag = 0.05;
            text_height.above_zero = true;
            number("Text height", settings.text_height, text_height);
            number("Autosave every (minutes, 0 off)", settings.autosave_minutes,
                   {.least = 0, .most = 240, .drag = 1});
        }
        const Column column;
        object_snaps(settings);
    }
    const Answer answer = ok_cancel();
    if (answer == Answer::None) return;
    frame.app.dialogs.close<DraftingSettings>();
    if (answer == Answer::Ok) drafting::apply(frame.app, settings);
}

}  // namespace quv::ui
