/*
 * Sets up the program's state with the stored status bar settings, a greeting and a first drawing,
 * and adds lines to the message log. Messages, refusals and echoed input share that one log and
 * differ only in their tone. The constructor adds a drawing because `drawing()` indexes the list
 * without a check, with `current` starting at 0.
 */
#include "app/app.h"

#include "app/dialogs/calculator.h"
#include "app/drawings/tabs.h"
#include "app/files/files.h"
#include "app/files/shared_clipboard.h"
#include "app/input/command_line.h"
#include "app/input/recorder.h"
#include "app/interface/interface_options.h"
#include "app/interface/palettes.h"
#include "app/interface/start_page.h"
#include "app/layers/layer_manager.h"
#include "app/pointer/drafting_aids.h"
#include "app/pointer/pointer.h"
#include "app/properties/properties.h"
#include "base/text.h"
#include "platform/process.h"

namespace quv {

App::App() : toggles{.transparency = true} {
    interface->options = interface->kept = interface->tried = app::load_statusbar_settings();
    interface->processor_draws = !interface->is_on(interface_option::graphics_card);
    say(message("Welcome to quvCAD{} (native). Type a command like L for LINE or C for CIRCLE.",
                platform::system_suffix));
    drawings.push_back(tabs::new_drawing(*this));
}

// The feature types are complete here, while app.h only declares them.
App::~App() = default;

void App::say(std::string line) { log.push_back({std::move(line)}); }
void App::say(Failure failure) { log.push_back({std::move(failure.reason), Tone::Refusal}); }
void App::echo(std::string line) { log.push_back({std::move(line), Tone::Echo}); }

}  // namespace quv
