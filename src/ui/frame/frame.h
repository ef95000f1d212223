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

/// The dialogs that the user has already seen: for each kind of dialog in `AllDialogs`, a pointer
/// to the state of the last one. If an open dialog has a state that is not in this list, it has
/// just opened, and the user has not seen it yet.
using SeenDialogs = std::array<std::weak_ptr<const void>, AllDialogs::size>;

/// What the interface keeps from one frame to the next. Options that the user has chosen are in
/// `App::interface` instead.
struct InterfaceMemory {
    InterfaceMemory();
    ~InterfaceMemory();

    double frame_time = 0;  // milliseconds that the last frame took

    // --- the command line window ---
    /// Caret, selection and undo of the text that is typed in the command line
    /// (`CommandLineState::input`).
    TextEdit line;
    /// The first visible byte of the text in the command line. A long text scrolls sideways.
    std::size_t line_start = 0;
    /// Whether the command line contained text when the last key was pressed. If the key is still
    /// held, its repetitions edit this text. Once the command line is empty, further repetitions
    /// are ignored: holding Ctrl+Z must not go on to undo changes of the drawing.
    bool key_edits_line = false;
    std::size_t log_lines = 0;  // number of lines that the message log had in the last frame

    // --- the ribbon ---
    /// The ribbon tab that appears for the current work, such as "Hatch Editor" while hatches are
    /// selected. It stands to the right of the permanent tabs.
    struct ContextTab {
        const RibbonTab* tab = nullptr;  // null if the current work needs no context tab
        bool chosen = false;             // the context tab is open, not a permanent one
        std::size_t before = 0;          // index of the tab to open when the context tab goes
    } context;
    /// The row of hatch patterns in the ribbon: the pattern in use, and the first pattern in view.
    /// When another pattern comes into use, the row scrolls to it.
    struct HatchGallery {
        std::optional<std::size_t> chosen;
        std::size_t first = 0;
    } hatch_gallery;

    /// State of the space bar, if it was pressed in an empty command line. While the bar is held,
    /// dragging pans the view. `Panned` means that the view has moved, so releasing the bar doesn't
    /// count as Enter.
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
    InterfaceMemory& ui;
    platform::Window& window;
    Toolkit& toolkit;
    /// The events of this frame, in order. Each step of the layout removes the events that it
    /// handles. The GUI toolkit gets the remaining ones.
    std::vector<platform::Event> events;
    /// The part of the window that no panel has taken yet.
    ScreenRect free;
    /// Whether an event has arrived since the last frame, or a background job has ended.
    bool has_news = false;
    WidgetKeys keys = {};

    using Act = std::function<void(App&)>;
    /// Actions that clicks in panels have started. They run after all panels are laid out, because
    /// an action may remove an object that a panel still has to show.
    std::vector<Act> started = {};
    void after_layout(Act act) { started.push_back(std::move(act)); }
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
/// Whether a key repeats while it is held down. Keys that type, delete, move the caret or undo
/// repeat. A key that presses a button or starts a command acts only once.
bool goes_on_while_held(const App& app, const platform::KeyPress& press);

void answer_close_request(Frame& frame);
void title_row(Frame& frame);
void ribbon(Frame& frame);
void drawing_tabs(Frame& frame);
void bottom_bar(Frame& frame);
/// Lays out the layout tabs in a row above the status bar, if the user has docked them there.
void layout_tabs_above(Frame& frame);
void palettes(Frame& frame);
/// Lays out the start page in place of a drawing: buttons for new drawings, and the recent files.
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
void workspace_rows(App& app);  // lays out the menu rows for choosing the workspace

// --- parts of the bottom bar -------------------------------------------------

void layouts_menu(Frame& frame);
void layout_tab_strip(Frame& frame);
/// Lays out the items of the status bar in a row of at most `room` screen points. Leaves out the
/// items that don't fit.
void status_items(Frame& frame, float room);
void space_button(Frame& frame);
bool tabs_stand_above(const App& app);

}  // namespace quv::ui
