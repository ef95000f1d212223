#include "ui/frame.h"

#include <algorithm>

#include "base/text.h"
#include "ui/canvas.h"
#include "ui/toolkit.h"
#include "ui/widgets.h"
#include "ui/windows.h"

namespace quv::ui {

Interface::Interface() : canvas(std::make_unique<CanvasState>()) {}
Interface::~Interface() = default;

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

namespace {

void take_job_results(Frame& frame) { frame.app.jobs.take_results(frame.app); }

void begin_toolkit_frame(Frame& frame) {
    const bool enter = modal_is_open() && frame.take_key(platform::Key::Enter);
    for (const platform::Event& event : frame.events) frame.toolkit.hear(event);
    frame.toolkit.begin_frame();
    begin_widgets(enter);
}

void set_title(Frame& frame) {
    const Document& doc = frame.app.drawing().doc;
    frame.window.set_title(message("{}{} - quvCAD 2027", doc.name, doc.modified ? "*" : ""));
}

void run_chosen_command(Frame& frame) {
    const std::string name = std::exchange(frame.ui.chosen_command, {});
    if (!name.empty()) frame.app.start_command(name);
}

}  // namespace

void lay_out(Frame& frame) {
    take_job_results(frame);
    answer_close_request(frame);
    handle_keys(frame);
    begin_toolkit_frame(frame);
    set_title(frame);

    title_row(frame);
    if (!frame.ui.clean_screen) drawing_tabs(frame);
    layout_strip(frame);
    run_chosen_command(frame);
    canvas(frame);
    if (frame.ui.command_line_shown) command_line_window(frame);
    if (frame.app.jobs.running()) repaint_in(0.05);
}

}  // namespace quv::ui
