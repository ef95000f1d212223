#include "app/input/app_commands.h"

#include "app/app.h"
#include "app/interface/web_pages.h"
#include "base/numbers.h"
#include "base/text.h"
#include "commands/table.h"

namespace quv {
namespace {

void help(App& app) {
    std::vector<std::string> names;
    for (const commands::Row& row : commands::rows()) names.emplace_back(row.name);
    app.say(message("Commands: {}", join(names, ", ")));
}

void select_all(App& app) {
    Picks all = app.selectable();
    const std::size_t count = all.size();
    app.set_selection(std::move(all));
    app.say(message("{} objects selected.", fmt_thousands(count)));
}

void regenerate(App& app) { app.space().scene.resync_all(app.space().doc, app.toggles); }

void pan(App& app) {
    app.pan_mode = !app.pan_mode;
    if (app.pan_mode) app.say("Drag to pan. Press Esc to resume drawing.");
}

void toggle_palettes(App& app) {
    app.palettes.open = app.clean_screen || !app.palettes.open;
    app.clean_screen = false;
}

void open_page(App& app, std::string_view page) {
    open_url(app, message("https://{}/{}", web_host, page));
}

void pick_add(App& app) {
    app.pick_add = !app.pick_add;
    app.say(message("PICKADD {}", app.pick_add ? "2" : "0"));
}

void start_recording(App& app) {
    if (app.recorder.on) return;
    app.recorder = {.on = true};
    app.say("Recording completed 2D drawing commands. Use ACTSTOP to finish.");
}

void stop_recording(App& app) {
    app.recorder.on = false;
    app.say(message("Recorded {} drawing commands.", app.recorder.actions.size()));
}

void play_recording(App& app) {
    if (app.recorder.on || app.recorder.actions.empty()) {
        return app.say("Complete a recording with ACTSTOP first.");
    }
    const std::vector<ActionRecorder::Action> actions = app.recorder.actions;
    for (const ActionRecorder::Action& action : actions) {
        app.run_command(action.command);
        for (const CommandInput& input : action.inputs) app.command_input(input);
        if (app.active) {
            app.cancel_command();
            return app.say(message("Playback stopped during {}.", action.command));
        }
    }
}

struct Function {
    std::string_view command;
    commands::RunInApp run;
};
constexpr Function functions[] = {
    {"ACCOUNT", [](App& app) { open_page(app, "account"); }},
    {"ACTPLAY", play_recording},
    {"ACTRECORD", start_recording},
    {"ACTSTOP", stop_recording},
    {"CLEANSCREEN", [](App& app) { app.clean_screen = !app.clean_screen; }},
    {"DXFIN", [](App& app) { app.import_dxf_dialog(); }},
    {"EXPORTDXF", [](App& app) { app.export_dxf_dialog(); }},
    {"HELP", help},
    {"NEW", [](App& app) { app.new_drawing_tab(); }},
    {"OPEN", [](App& app) { app.open_dialog(); }},
    {"PAN", pan},
    {"PICKADD", pick_add},
    {"PROPERTIES", toggle_palettes},
    {"RECOVER", [](App& app) { app.check_autosave_recovery(); }},
    {"REDO", [](App& app) { app.redo(); }},
    {"REGEN", regenerate},
    {"SAVE", [](App& app) { app.save_drawing_as(false); }},
    {"SAVEAS", [](App& app) { app.save_drawing_as(true); }},
    {"SELECTALL", select_all},
    {"UCSICON", [](App& app) { app.axis_icon = !app.axis_icon; }},
    {"STATUS", [](App& app) { open_page(app, "status"); }},
    {"UNDO", [](App& app) { app.undo(); }},
};

}  // namespace

void put_app_commands() {
    for (const Function& function : functions) commands::run_in_app(function.command, function.run);
}

}  // namespace quv
