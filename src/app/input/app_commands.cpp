/*
 * Connects the names of commands to functions that work on the whole application instead of on a
 * drawing alone. `put_app_commands` passes each pair in the table `functions` to
 * `commands::run_in_app`. The functions get everything they need through `App`: some flip a flag
 * of the interface or the pointer, others open a dialog or call the module that does the work.
 * Short ones are lambdas in the table, longer ones stand above it.
 */
#include "app/input/app_commands.h"

#include "app/app.h"
#include "app/dialogs/boundary_creation.h"
#include "app/dialogs/calculator.h"
#include "app/dialogs/drafting_settings.h"
#include "app/dialogs/drawing_units.h"
#include "app/dialogs/program_dialogs.h"
#include "app/drawings/quick_select.h"
#include "app/drawings/selecting.h"
#include "app/drawings/steps.h"
#include "app/drawings/tabs.h"
#include "app/files/check_standards.h"
#include "app/files/files.h"
#include "app/files/recovery.h"
#include "app/input/recorder.h"
#include "app/interface/interface_options.h"
#include "app/interface/palettes.h"
#include "app/interface/web_pages.h"
#include "app/layers/layer_manager.h"
#include "app/online/survey.h"
#include "app/plotting/data_extraction.h"
#include "app/plotting/plot.h"
#include "app/plotting/publish.h"
#include "app/pointer/drafting_aids.h"
#include "app/pointer/pointer.h"
#include "app/sheets/layout_tabs.h"
#include "app/sheets/page_setup.h"
#include "app/sheets/sheets.h"
#include "app/sheets/viewport_editing.h"
#include "base/numbers.h"
#include "base/text.h"
#include "commands/table.h"

namespace quv {
namespace {

// The names come from the table of all commands, so the list also has those that aren't in
// `functions` below.
void help(App& app) {
    std::vector<std::string> names;
    for (const commands::Row& row : commands::rows()) names.emplace_back(row.name);
    app.say(message("Commands: {}", join(names, ", ")));
}

void select_all(App& app) {
    Picks all = selecting::all(app);
    // Counted before the move below, after which `all` may be empty.
    const std::size_t count = all.size();
    app.space().selection.set(std::move(all));
    app.say(message("{} objects selected.", fmt_thousands(count)));
}

void regenerate(App& app) { app.space().scene.resync_all(app.space().doc, app.toggles); }

// PAN switches the mode on and, if given again, off. Only switching it on shows the hint, since
// the hint explains how to leave the mode.
void pan(App& app) {
    app.cursor->pan_mode = !app.cursor->pan_mode;
    if (app.cursor->pan_mode) app.say("Drag to pan. Press Esc to resume drawing.");
}

// `page` is given without a slash at its start, since the pattern puts one between the host and
// the page.
void open_page(App& app, std::string_view page) {
    open_url(app, message("https://{}/{}", web_host, page));
}

void pick_add(App& app) {
    // Flipped before the message is made, so that the message shows the new state: if the flag was
    // on, it is now off and the user reads "PICKADD 0".
    app.aids->pick_add = !app.aids->pick_add;
    app.say(message("PICKADD {}", app.aids->pick_add ? "2" : "0"));
}

// `command` doesn't own its text. That is enough here, since the names in the table are string
// literals, which last as long as the program.
struct Function {
    std::string_view command;
    commands::RunInApp run;
};
// The lambdas capture nothing; they supply arguments that the command implies. So PLOT, EXPORTPNG
// and EXPORTSVG share one dialog and differ only in the format, and MODEL activates a layout with
// an empty value. DSETTINGS and OSNAP open the same settings. A name must match that of the
// command exactly as `commands::run_in_app` expects it.
constexpr Function functions[] = {
    {"ACCOUNT", [](App& app) { open_page(app, "account"); }},
    {"ACTPLAY", recorder::play},
    {"ACTRECORD", recorder::start},
    {"ACTSTOP", recorder::stop},
    {"BOUNDARY", [](App& app) { app.dialogs.open(BoundaryCreation()); }},
    {"CHECKSTANDARDS", check_standards},
    {"CLEANSCREEN", [](App& app) { app.interface->clean_screen = !app.interface->clean_screen; }},
    {"CUI", [](App& app) { app.dialogs.open(QuickAccessChoice{app.interface->options}); }},
    {"DATAEXTRACTION", extract_data},
    {"DSETTINGS", drafting::open_settings},
    {"DXFIN", files::choose_and_import_dxf},
    {"EXPORTDXF", files::choose_and_export_dxf},
    {"EXPORTPNG", [](App& app) { plot::open_dialog(app, PlotFormat::Png); }},
    {"EXPORTSVG", [](App& app) { plot::open_dialog(app, PlotFormat::Svg); }},
    {"HELP", help},
    {"LAYER", layer_manager::open},
    {"MODEL", [](App& app) { sheets::activate_layout(app, {}); }},
    {"MSPACE", sheets::enter_active_viewport},
    {"NAVBAR", [](App& app) { app.interface->navigation_bar = !app.interface->navigation_bar; }},
    {"NEW", tabs::open_new},
    {"OPEN", files::choose_and_open},
    {"OPTIONS", [](App& app) { app.dialogs.open(ProgramOptions()); }},
    {"OSNAP", drafting::open_settings},
    {"PAGESETUP", page_setup::open},
    {"PAN", pan},
    {"PICKADD", pick_add},
    {"PLOT", [](App& app) { plot::open_dialog(app, PlotFormat::Pdf); }},
    {"PREVIEW", plot::open_preview},
    {"PROPERTIES", [](App& app) { palettes::toggle(app, Palettes::Properties); }},
    {"PSPACE", sheets::leave_viewport},
    {"PUBLISH", [](App& app) { publish::open_dialog(app, layout_tabs::picked(app)); }},
    {"QSELECT", quick_select::open},
    {"QUICKCALC", calculator::open},
    {"QUICKPROPERTIES", [](App& app) { app::toggle_quick_properties(*app.interface); }},
    {"RECOVER", recovery::offer},
    {"REDO", steps::redo},
    {"REGEN", regenerate},
    {"SAVE", [](App& app) { files::save(app); }},
    {"SAVEAS", [](App& app) { files::save_as(app); }},
    {"SELECTALL", select_all},
    {"SURVEY", [](App& app) { app.dialogs.open(Survey()); }},
    {"UCSICON", [](App& app) { app.interface->axis_icon = !app.interface->axis_icon; }},
    {"STATUS", [](App& app) { open_page(app, "status"); }},
    {"UNDO", steps::undo},
    {"UNITS", drawing_units::open},
    {"WHATSNEW", [](App& app) { app.dialogs.open(WhatsNew()); }},
};

}  // namespace

void put_app_commands() {
    // Each name occurs once in the table, so the order of its rows doesn't decide which function a
    // command gets.
    for (const Function& function : functions) commands::run_in_app(function.command, function.run);
}

}  // namespace quv
