#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string_view>
#include <utility>
#include <vector>

#include "app/app.h"
#include "app/properties/properties.h"
#include "platform/window.h"
#include "ui/toolkit/focus.h"
#include "ui/toolkit/text_edit.h"

namespace quv::ui {

inline constexpr std::string_view program_title = "quvCAD 2027";

class Toolkit;
class CanvasState;
struct Image;
struct RibbonTab;

/// The states of those that were laid out, by their rows.
using SeenDialogs = std::array<std::weak_ptr<const void>, AllDialogs::size>;

/// What a frame needs from the last one. What the user has chosen of the interface stands in
/// `App::interface`.
struct LastFrame {
    LastFrame();
    ~LastFrame();

    double frame_time = 0;  // that it took, in milliseconds

    // --- the command line window ---
    TextEdit line;                // of App::command_line.input
    std::size_t line_start = 0;   // from where on it is shown
    bool key_edits_line = false;  // the one that went down last, which may be held
    std::size_t log_lines = 0;    // that the log had

    // --- the ribbon ---
    /// The tab that the work at hand brings with it, after the others.
    struct ContextTab {
        const RibbonTab* tab = nullptr;  // null: there is none now
        bool chosen = false;             // rather than one of the others
        std::size_t before = 0;          // the tab that was chosen when it came
    } context;
    /// The row of fills that the tab for hatches shows; it follows the chosen one.
    struct HatchGallery {
        std::optional<std::size_t> chosen;
        std::size_t first = 0;
    } hatch_gallery;

    /// The space bar is held on an empty line: the pointer pans.
    enum class Space : std::uint8_t { Up, Held, Panned } space = Space::Up;
    platform::Instant space_pressed;
    bool panning(const App& app) const;

    SeenDialogs dialogs;

    /// The page in the dialog that is open.
    struct Page {
        std::shared_ptr<const Image> image;
        std::uint64_t picture = 0;  // which one it is
    } page;

    ScreenRect canvas_place;  // of all its tiles
    bool over_tile = false;   // the pointer is over one that is not active
    std::unique_ptr<CanvasState> canvas;
};

/// What every step of one frame works with.
struct Frame {
    App& app;
    LastFrame& ui;
    platform::Window& window;
    Toolkit& toolkit;
    /// Of this frame, in order. Who uses one takes it out; the toolkit hears the rest.
    std::vector<platform::Event> events;
    /// What no panel has taken yet of the window.
    ScreenRect free;
    /// Something has happened, by an event or by the end of a job.
    bool has_news = false;
    WidgetKeys keys = {};

    using Act = std::function<void(App&)>;
    /// What a click in a panel sets off waits here until all panels are laid out: it may take
    /// away what they show.
    std::vector<Act> started = {};
    void then(Act act) { started.push_back(std::move(act)); }
    /// The same for a command, as `App::start` knows it.
    void start(std::string_view command, std::vector<CommandInput> answers = {});
    /// … and for what the running command asks.
    void answer(CommandInput input);

    ScreenRect take_top(float height);
    ScreenRect take_bottom(float height);
    ScreenRect take_right(float width);
    /// Takes a pressed key out of the events; whether there was one.
    bool take_key(platform::Key key, platform::Modifiers mods = {});
};

// --- the steps, each in the file of its subject ------------------------------

void handle_keys(Frame& frame);  // before the toolkit hears anything
/// A held key goes on typing, moving and undoing. It presses no button, and starts or repeats
/// no command.
bool goes_on_while_held(const App& app, const platform::KeyPress& press);

void answer_close_request(Frame& frame);
void title_row(Frame& frame);
void ribbon(Frame& frame);
void drawing_tabs(Frame& frame);
void bottom_bar(Frame& frame);
void layout_tabs_above(Frame& frame);  // if they have a place of their own
void palettes(Frame& frame);
/// In place of the drawing and all that stands around it.
void start_page(Frame& frame);
void canvas(Frame& frame);
void navigation_bar(Frame& frame);
void viewport_label(Frame& frame);
void layer_manager(Frame& frame);
void quick_properties(Frame& frame);
void calculator(Frame& frame);
void command_line_window(Frame& frame);
void show_dialogs(Frame& frame);

/// All of them in their order.
void lay_out(Frame& frame);

// --- parts of the title row --------------------------------------------------

void application_menu(Frame& frame);
void workspace_rows(App& app);  // of a menu

// --- parts of the bottom bar -------------------------------------------------

void layouts_menu(Frame& frame);
void layout_tab_strip(Frame& frame);
/// In a row of this width at most.
void status_items(Frame& frame, float room);
void space_button(Frame& frame);
bool tabs_stand_above(const App& app);

}  // namespace quv::ui
