#include "ui/frame/frame.h"

#include <algorithm>

#include "app/files/files.h"
#include "app/files/recovery.h"
#include "app/input/command_line.h"
#include "app/interface/interface_options.h"
#include "app/interface/palettes.h"
#include "app/interface/start_page.h"
#include "app/pointer/pointer.h"
#include "app/properties/properties.h"
#include "base/text.h"
#include "ui/canvas/canvas.h"
#include "ui/dialogs/dialogs.h"
#include "ui/toolkit/fields.h"
#include "ui/toolkit/menus.h"
#include "ui/toolkit/toolkit.h"
#include "ui/toolkit/widgets.h"

namespace quv::ui {

InterfaceMemory::InterfaceMemory() : canvas(std::make_unique<CanvasState>()) {}
InterfaceMemory::~InterfaceMemory() = default;

bool InterfaceMemory::panning(const App& app) const {
    return app.cursor->pan_mode || space != Space::Up;
}

ScreenRect Frame::take_top(float height) {
    ScreenRect taken = free;
    taken.bottom = free.top = std::min(free.top + height, free.bottom);
    return taken;
}
ScreenRect Frame::take_bottom(float height) {
    ScreenRect taken = free;
    taken.top = free.bottom = std::max(free.bottom - height, free.top);
    return taken;
}
ScreenRect Frame::take_right(float width) {
    ScreenRect taken = free;
    taken.left = free.right = std::max(free.right - width, free.left);
    return taken;
}

bool Frame::take_key(platform::Key key, platform::Modifiers mods) {
    const auto found = std::ranges::find_if(events, [&](const platform::Event& event) {
        const auto* press = std::get_if<platform::KeyPress>(&event);
        return press && press->key == key && press->mods == mods;
    });
    if (found == events.end()) return false;
    events.erase(found);
    return true;
}

void Frame::start(std::string_view command, std::vector<CommandInput> answers) {
    after_layout([name = std::string(command), answers = std::move(answers)](App& app) {
        // A half-typed command name must not become input of the command that starts now.
        if (!app.active) app.command_line->clear();
        app.start(name, answers);
    });
}
void Frame::answer(CommandInput input) {
    after_layout([input = std::move(input)](App& app) { command_line::answer(app, input); });
}

namespace {

void take_job_results(Frame& frame) {
    if (frame.app.jobs.take_results(frame.app)) frame.has_news = true;
}

void begin_toolkit_frame(Frame& frame) {
    for (const platform::Event& event : frame.events) frame.toolkit.hear(event);
    frame.toolkit.begin_frame();
    if (drag_is_dropped()) frame.app.take_back(run_of_changes());
    begin_widgets(frame.keys);
}

void set_title(Frame& frame) {
    const Drawing& drawing = frame.app.drawing();
    frame.window.set_title(message("{}{} - {}", drawing.title(),
                                   drawing.has_unsaved_changes() ? "*" : "", program_title));
}

void autosave(Frame& frame) {
    if (const auto seconds = recovery::autosave_when_due(frame.app)) repaint_in(*seconds);
}

void carry_out_started(Frame& frame) {
    if (frame.started.empty()) return;
    close_menus();  // also closes the menu of a ribbon panel that was shrunk to a button
    for (const Frame::Act& act : std::exchange(frame.started, {})) act(frame.app);
}

void open_dropped_files(Frame& frame) {
    if (a_dialog_is_open(frame.app)) return;
    for (const platform::Event& event : frame.events) {
        const auto* dropped = std::get_if<platform::FilesDropped>(&event);
        if (dropped && !dropped->paths.empty()) files::open(frame.app, dropped->paths.front());
    }
}

/// Makes the small Quick Properties window show all selected objects again when the Properties
/// palette is closed. The user may have restricted both to objects of one type, and can undo this
/// only in the palette.
void show_all_without_palette(App& app) {
    if (!app.palettes->open && !app.properties->type.empty()) properties::show_type(app, "");
}

/// Opens the command line if a new message says that some input was refused, so that the user can
/// read the reason.
void show_refusals(Frame& frame) {
    const std::vector<LogLine>& log = frame.app.log;
    const std::size_t known = std::min(std::exchange(frame.ui.log_lines, log.size()), log.size());
    const std::span<const LogLine> news(log.begin() + static_cast<std::ptrdiff_t>(known),
                                        log.end());
    if (std::ranges::find(news, Tone::Refusal, &LogLine::tone) != news.end())
        frame.app.interface->command_line = true;
}

/// Lays out the open drawing with the panels and windows around it.
void workspace(Frame& frame) {
    bottom_bar(frame);
    layout_tabs_above(frame);
    if (frame.app.palettes->open && !frame.app.interface->clean_screen) palettes(frame);
    carry_out_started(frame);  // before the canvas, so that the canvas shows the results
    canvas(frame);
    viewport_label(frame);
    navigation_bar(frame);
    layer_manager(frame);
    quick_properties(frame);
    show_refusals(frame);
    if (frame.app.interface->command_line) command_line_window(frame);
}

}  // namespace

void lay_out(Frame& frame) {
    take_job_results(frame);
    answer_close_request(frame);
    follow_text_prompt(frame.app);
    for (const platform::Event& event : frame.events) note_user_input(event);
    handle_keys(frame);
    begin_toolkit_frame(frame);
    set_title(frame);
    show_all_without_palette(frame.app);

    title_row(frame);
    if (!frame.app.interface->clean_screen) {
        if (!frame.app.start_page->open) ribbon(frame);
        drawing_tabs(frame);
    }
    open_dropped_files(frame);
    frame.app.start_page->open ? start_page(frame) : workspace(frame);
    calculator(frame);
    carry_out_started(frame);
    show_dialogs(frame);
    carry_out_started(frame);
    autosave(frame);
    app::save_interface_options(frame.app);
    if (const auto seconds = frame.app.jobs.next_look()) repaint_in(*seconds);
}

}  // namespace quv::ui
