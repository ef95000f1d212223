/*
 * Starts the program, runs it and ends it in a fixed order. The arguments go first to the PDF
 * import, which may answer them itself, and then a benchmark may take over; both end the process
 * before there is a window. Otherwise the window, the task pool and the program are made in this
 * order, the jobs for the start are begun, and `run` holds control until it returns. The later
 * steps share the App that `program.app()` gives them.
 */
#include <cstdio>
#include <cstdlib>
#include <string>
#include <vector>

#include "app/drawings/benchmark.h"
#include "app/drawings/closing.h"
#include "app/files/autosave.h"
#include "app/files/files.h"
#include "app/files/recovery.h"
#include "app/interface/interface_options.h"
#include "app/online/updater.h"
#include "base/fonts/system_fonts.h"
#include "base/logging.h"
#include "base/task_pool.h"
#include "formats/pdf_import/pdf_import.h"
#include "platform/breakdown.h"
#include "platform/web.h"
#include "platform/window.h"
#include "ui/program.h"
#include "ui/start.h"
#include "ui/toolkit/window_icon.h"

int main(int count, char** values) {
    using namespace quv;
    const std::vector<std::string> arguments(values + 1, values + count);
    // Tests whether there is a status, not its value, so a status of 0 also ends the process here.
    if (const auto status = pdf_import::serve(arguments)) return *status;
    logging::set_up();
    const ui::StartOptions options = ui::parse_arguments(arguments);
    if (options.benchmark) return run_benchmark(*options.benchmark);
    std::string why;
    // The canvas does its own antialiasing, so the window needs no multisampling.
    const auto window = platform::open_window(
        {.title = std::string(ui::program_title),
         .samples = 0,
         .on_graphics_card = app::load_statusbar_settings().is_on(interface_option::graphics_card),
         .icons = {ui::window_icon(16), ui::window_icon(32), ui::window_icon(48),
                   ui::window_icon(128)}},
        why);
    if (!window) {
        std::fprintf(stderr, "%s\n", why.c_str());
        return 1;
    }
    tasks::begin_pool();
    ui::Program program(*window, options);
    // The functions hold `program` by reference, so they can be set only once it exists.
    platform::when_program_breaks_down(
        {.leave = [&] { closing::end_without_display(program.app()); },
         .end = [&] { closing::end_after_crash(program.app()); },
         .rescue = [&](std::size_t n) { return recovery::rescue(program.app(), n); },
         .trace = autosave::trace_file()});
    // The empty function at the end drops the result of the job.
    program.app().jobs.start<bool>({.label = "Looking for fonts"}, fonts::look_for_system_fonts,
                                   [](App&, std::optional<bool>) {});
    files::look_for_dialog(program.app());
    updater::remove_previous_program();
    updater::look_for_update(program.app());
    program.run();
    platform::end_web_requests();
    // A job may still run when the system ends the program: a file dialog that nobody answers, or a
    // disk that doesn't respond. The program then exits without waiting for that job.
    if (!program.app().jobs.finish_all()) std::_Exit(0);
}
