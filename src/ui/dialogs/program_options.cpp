/*
 * Each call of show_dialog draws one frame of its dialog and acts on what the controls report in
 * that frame. The options dialog applies its switches at once, so it offers nothing to accept or
 * undo. The toolbar dialog instead edits the options held in its own state, and copies them to the
 * interface settings when the user presses OK.
 */
#include "app/dialogs/graphics_performance.h"
#include "app/dialogs/program_dialogs.h"
#include "app/pointer/drafting_aids.h"
#include "ui/dialogs/dialogs.h"
#include "ui/frame/quick_access.h"
#include "ui/toolkit/layout.h"
#include "ui/toolkit/widgets.h"
#include "ui/toolkit/windows.h"

// The dialog "Options", and the dialog "Customize User Interface", in which the user chooses the
// buttons of the quick access toolbar.
namespace quv::ui {
namespace {

struct Way {
    std::string_view label;
    void (*open)(App&);
};
constexpr Way other_settings[]{
    {"Drafting Settings…", [](App& app) { app.start("DSETTINGS"); }},
    {"Drawing Units…", [](App& app) { app.start("UNITS"); }},
    {"Quick Access Toolbar…", [](App& app) { app.start("CUI"); }},
    {"Graphics Performance…", [](App& app) { app.dialogs.open(GraphicsPerformance()); }},
};

void display_switches(App& app) {
    caption("Display");
    toggle("Show UCS icon", app.interface->axis_icon);
    toggle("Show navigation bar", app.interface->navigation_bar);
    // The grid has no variable here that the toggle could write to, so the toggle changes a local
    // copy and drafting::set applies it.
    bool grid = drafting::is_on(app, &DraftingAids::grid);
    if (toggle("Display grid", grid)) drafting::set(app, &DraftingAids::grid, grid);
}

}  // namespace

void show_dialog(Frame& frame, ProgramOptions&) {
    App& app = frame.app;
    const Modal modal("Options", 300);
    display_switches(app);
    separator();
    caption("Drawing and interface settings");
    // A press is remembered until the remaining buttons are drawn. The pointer leads into a
    // constant table, so it stays valid after the dialog is closed.
    const Way* chosen = nullptr;
    for (const Way& way : other_settings) {
        if (button(way.label, {.fills = true})) chosen = &way;
    }
    gap();
    const bool closed = button("Close", {.style = ButtonLook::Main, .cancels = true});
    if (!closed && !chosen) return;
    app.dialogs.close<ProgramOptions>();
    if (chosen) chosen->open(app);
}

void show_dialog(Frame& frame, QuickAccessChoice& choice) {
    App& app = frame.app;
    const Modal modal("Customize User Interface", 300);
    caption("Quick Access Toolbar");
    for (const QuickButton& quick : quick_access) {
        bool shown = choice.options.is_on(quick.option);
        if (toggle(quick.label, shown)) choice.options.turn(quick.option, shown);
    }
    gap();
    const Row row;
    const bool accepted = button("OK", {.style = ButtonLook::Main});
    // Changes the dialog's own options, so Cancel still discards a reset.
    if (button("Reset", {.tooltip = "Show all buttons"})) app::drop_qat_memory_keys(choice.options);
    const bool cancelled = button("Cancel", {.cancels = true});
    if (accepted) app.interface->options = choice.options;
    if (accepted || cancelled) app.dialogs.close<QuickAccessChoice>();
}

}  // namespace quv::ui
