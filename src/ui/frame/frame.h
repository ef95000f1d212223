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

/// For each kind of dialog, the state that was last laid out, by its row in `AllDialogs`. An open
/// dialog with another state is one that the user has not seen yet.
using SeenDialogs = std::array<std::weak_ptr<const void>, AllDialogs::size>;

/// What the interface keeps from one frame to the next. Options that the user has chosen are in
/// `App::interface` instead.
struct LastFrame {
    LastFrame();
    ~LastFrame();

    double frame_time = 0;  // milliseconds that the last frame took

    // --- the command line window ---
    /// Caret, selection and undo of the text that is typed in the command line
    /// (`CommandLineState::input`).
    TextEdit line;
    /// The first visible byte of the text in the command line. A long text scrolls sideways.
    std::size_t line_start = 0;
    /// The key that was pressed last edits the text of the command line. It may still be held.
    bool key_edits_line = false;
    std::size_t log_lines = 0;  // number of lines that the message log had in the last frame

    // --- the ribbon ---
    /// The ribbon tab that appears for the current work, such as "Hatch Editor" while hatches are
    /// selected. It stands behind the permanent tabs.
    struct ContextTab {
        const RibbonTab* tab = nullptr;  // null if no such tab is needed
        bool chosen = false;             // this tab shows, not a permanent one
        std::size_t before = 0;          // the permanent tab that shows again afterwards
    } context;
    /// The hatch patterns that the ribbon shows in one row. The row scrolls to the pattern in use.
    struct HatchGallery {
        std::optional<std::size_t> chosen;
        std::size_t first = 0;
    } hatch_gallery;

    /// The space bar, pressed in an empty command line. While it is held, dragging pans the view.
    /// `Panned`: the view has moved, so releasing the bar doesn't count as Enter.
    enum class Space : std::uint8_t { Up, Held, Panned } space = Space::Up;
    platform::Instant space_pressed;
    bool panning(const App& app) const;

    SeenDialogs dialogs;

    /// The page preview that the open dialog shows.
    struct Page {
        std::shared_ptr<const Image> image;
        std::uint64_t picture = 0;  // serial number of the preview, to notice a new one
    } page;

    ScreenRect canvas_place;  // the whole canvas with all tiles of model space
    bool over_tile = false;   // the pointer is over a tile that isn't active
    std::unique_ptr<CanvasState> canvas;
};

/// One frame of the interface: everything that the steps of its layout need.
struct Frame {
    App& app;
    LastFrame& ui;
    platform::Window& window;
    Toolkit& toolkit;
    /// The events of this frame, in order. A step that handles an event removes it. The GUI toolkit
    /// gets the remaining ones.
    std::vector<platform::Event> events;
    /// The part of the window that no panel has taken yet.
    ScreenRect free;
    /// An event has arrived since the last frame, or a background job has ended.
    bool has_news = false;
    WidgetKeys keys = {};

    using Act = std::function<void(App&)>;
    /// Actions set off by clicks in panels. They run after the panels are laid out, as an action
    /// may remove an object that a panel still shows.
    std::vector<Act> started = {};
    void then(Act act) { started.push_back(std::move(act)); }
    /// Starts a command like `App::start`, but only after the panels are laid out.
    void start(std::string_view command, std::vector<CommandInput> answers = {});
    /// Answers the running command, but only after the panels are laid out.
    void answer(CommandInput input);

    ScreenRect take_top(float height);
    ScreenRect take_bottom(float height);
    ScreenRect take_right(float width);
    /// Removes the first press of this key from `events`. Returns whether there was one.
    bool take_key(platform::Key key, platform::Modifiers mods = {});
};

// --- the steps, each in the file of its subject ------------------------------

/// Handles the keys of the program and of the command line, before the GUI toolkit gets any event.
void handle_keys(Frame& frame);
/// Whether a key that is held down repeats. Keys that type, delete, move the caret or undo do. A
/// key that presses a button or starts a command acts only once.
bool goes_on_while_held(const App& app, const platform::KeyPress& press);

void answer_close_request(Frame& frame);
void title_row(Frame& frame);
void ribbon(Frame& frame);
void drawing_tabs(Frame& frame);
void bottom_bar(Frame& frame);
/// The layout tabs, if the user has docked them in a row above the status bar.
void layout_tabs_above(Frame& frame);
void palettes(Frame& frame);
/// The page of the "Start" tab: new and recent drawings. It shows in place of a drawing.
void start_page(Frame& frame);
void canvas(Frame& frame);
void navigation_bar(Frame& frame);
void viewport_label(Frame& frame);
void layer_manager(Frame& frame);
void quick_properties(Frame& frame);
void calculator(Frame& frame);
void command_line_window(Frame& frame);
void show_dialogs(Frame& frame);

/// Lays out one frame: calls all of the steps above in their order.
void lay_out(Frame& frame);

// --- parts of the title row --------------------------------------------------

void application_menu(Frame& frame);
void workspace_rows(App& app);  // the rows of the menu that changes the workspace

// --- parts of the bottom bar -------------------------------------------------

void layouts_menu(Frame& frame);
void layout_tab_strip(Frame& frame);
/// Lays out the items of the status bar in a row of at most `room` points. Items without room are
/// left out.
void status_items(Frame& frame, float room);
void space_button(Frame& frame);
bool tabs_stand_above(const App& app);

}  // namespace quv::ui
