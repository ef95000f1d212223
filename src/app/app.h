#pragma once

#include <cstdint>
#include <filesystem>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "app/drawings/drawing.h"
#include "app/drawings/tab_action.h"
#include "app/files/file_chooser.h"
#include "app/input/command_line.h"
#include "app/interface/dialogs.h"
#include "app/interface/drafting_aids.h"
#include "app/interface/interface_options.h"
#include "app/interface/palettes.h"
#include "app/jobs.h"
#include "app/pointer/cursor_state.h"
#include "commands/command.h"

// The state of the whole program without its window, and what can be done with
// it. Operations stand in files by their subject: run_command.cpp,
// typed_input.cpp, files.cpp, tabs.cpp …
namespace quv {

struct ActiveCommand {
    std::string name;
    Command command;
};

/// ACTRECORD writes down what is drawn, ACTPLAY draws it again.
struct ActionRecorder {
    struct Action {
        std::string command;
        std::vector<CommandInput> inputs;
    };
    bool on = false;
    std::vector<Action> actions;
    std::vector<CommandInput> inputs;  // of the running command
};

class App {
  public:
    App();
    ~App();

    // --- open drawings ---
    std::vector<std::unique_ptr<Drawing>> drawings;
    std::size_t current = 0;
    Drawing& drawing() { return *drawings[current]; }
    const Drawing& drawing() const { return *drawings[current]; }
    /// What is shown and edited: the model, a sheet or a block.
    Space& space() { return drawing().space(); }
    const Space& space() const { return drawing().space(); }

    // --- commands and messages ---
    std::vector<std::string> log;
    std::optional<ActiveCommand> active;
    std::string last_command;
    CommandMemory memory;
    CommandLineState command_line;
    ActionRecorder recorder;
    void say(std::string line) { log.push_back(std::move(line)); }

    /// A typed or chosen command name.
    void run_command(std::string_view text);
    /// A name from menus, ribbon, shortcuts: also interface actions and macros.
    void start_command(std::string_view action);
    /// Starts a command on an object picked on the canvas.
    void start_command_with_pick(std::string_view name, PickedObject pick);
    /// Makes a conversation the active command, without an echo of its name.
    void begin_command(std::string_view name, Conversation conversation);
    void cancel_command();
    /// The one road by which an input reaches the active command.
    void command_input(CommandInput input);
    void echo_prompt();
    /// One typed line: a command, an input for the active one, or a refusal.
    void parse_typed_input(std::string_view text);
    /// Enter in the command line.
    void submit_command_line();
    /// Tab in the command line: the typed number becomes the distance of the
    /// next point. Whether it did.
    bool lock_typed_length();

    // --- edits ---
    using Edit = std::function<void(EditContext&)>;
    /// Changes what is shown, outside of commands. That is one step, which goes on as
    /// long as the edits of a run follow one another.
    void edit(std::string label, const Edit& change, std::optional<EditRun> run = {});
    /// Scene, selection and caches follow a change of what is shown.
    void follow(const Changes& changes);
    void undo();
    void redo();
    void set_selection(Picks picks);
    void pick_with_groups(Picks picked, bool shift);
    /// Every visible object that the selection filter lets through.
    Picks selectable() const;

    // --- drawings in tabs (tabs.cpp) ---
    void new_drawing_tab();
    void switch_to_tab(std::size_t index);
    /// Asks first when the drawing has unsaved changes.
    void close_tab(std::size_t index);
    /// Without asking. After the last drawing comes a new one.
    void close_current_tab();
    void close_other_tabs(std::uint64_t kept_serial);

    // --- drawings on disk (files.cpp) ---
    /// With the desktop's dialog or our own; nothing follows when the user cancels.
    void ask_for_file(platform::FileQuestion question, FileChooser::Then then);
    void open_dialog();
    /// DXFIN: likewise, for DXF files.
    void import_dxf_dialog();
    /// The drawing that is saved to this file.
    std::optional<std::size_t> tab_of(const std::filesystem::path& file) const;
    /// In the background; it replaces an untouched new drawing, else it gets a tab.
    /// A drawing that is open already is shown.
    void open_drawing(const std::filesystem::path& path);
    /// In the background. `then` follows only when everything has been saved.
    void save_drawing_as(bool save_as, std::optional<TabAction> then = {});
    void export_dxf_dialog();
    /// Writes a file while the user waits, and tells how it went.
    struct FileJob {
        std::string label;
        std::filesystem::path target;
        std::function<Outcome()> write;
        std::function<void(App&)> then;  // after a success
    };
    void start_file_job(FileJob job);

    // --- never losing work (closing.cpp, recovery.cpp) ---
    /// A file is being chosen, read or written, a question waits for its answer, or
    /// the text editor is open: until then drawings stay where they are.
    bool is_busy() const { return jobs.awaited() || dialogs.hold_drawings(); }
    /// The window closes once no drawing has unsaved changes that somebody wants.
    void request_close();
    void run_tab_action(const TabAction& action);
    void answer_save_changes(SaveChangesChoice choice);
    /// The program ends; what is not saved is given up.
    void end();
    /// The system ends the program: what is not saved is offered at the next start.
    void end_at_once();
    /// Writes unsaved drawings aside when it is time; after how many seconds that
    /// may be so.
    std::optional<double> autosave_when_due();
    void discard_autosave(Drawing& of);
    /// Lists what ended programs have left.
    void check_autosave_recovery();
    void open_recovered(std::size_t row);
    /// Asks first: nothing brings the drawing back.
    void delete_recovered(std::size_t row);

    /// For measuring; zooms to them and tells how long they took.
    void add_test_objects(std::uint64_t count);

    // --- the clipboard of the system, shared with other running copies ---
    /// Asks the window; paste commands begin with what other programs put there.
    std::function<std::string()> system_clipboard = [] { return std::string(); };
    bool copied = false;  // objects, since the system heard of it
    /// What stands for the copied objects there; once for each copy. Written in the
    /// background, since it may take a second.
    std::optional<std::string> take_copied_text();

    // --- the canvas ---
    DraftingAids aids;
    DisplayToggles toggles;
    KindFilter filter = 0;
    bool pick_add = true;
    bool pan_mode = false;
    bool axis_icon = true;
    std::optional<ScreenPoint> pointer;  // over the canvas
    std::optional<P> pointer_in_drawing() const;
    PointerTask pointer_task() const;
    DraftingAxes drafting_axes() const;
    /// A point moved onto the ortho or isometric axes through `base`.
    P on_drafting_axes(P point, P base) const;

    Cursor cursor;
    /// Finds once a frame where the pointer leads. After how many seconds that
    /// may change although nothing moves.
    std::optional<double> follow_pointer();
    /// A click of the main button at the pointer.
    void click(bool shift);
    /// Dragged to the left the window also takes what it only touches.
    void select_in_window(P from, P to, bool shift);
    /// Begins to move the grip under the pointer; whether there is one.
    bool take_grip();
    /// A double click: starts the command that edits this kind of object.
    void edit_at_pointer();
    std::optional<EntityIndex> hover_pick(P at);

    std::optional<SelectionCycling> cycling;
    /// Opens the list when several objects lie there; whether it did.
    bool cycle_candidates(P at, bool shift);
    void choose_cycled(EntityIndex chosen);

    // --- the interface ---
    InterfaceOptions options;
    Dialogs dialogs;
    Palettes palettes;
    bool clean_screen = false;          // only the drawing shows
    std::filesystem::path last_folder;  // of a file dialog
    double autosave_minutes = 10;       // 0: never
    bool ended = false;

    /// Declared last: workers end before what their results are for.
    Jobs jobs;

  private:
    void install(std::string_view name, Conversation conversation);
    void end_command();
    /// Objects that another running copy has put there; other text changes nothing.
    void hear_system_clipboard();
    /// The hash of the system's text for which `memory.clipboard` stands.
    std::optional<std::size_t> known_clipboard_;

    /// Puts the drawing into a tab of its own and shows it.
    void add_tab(std::unique_ptr<Drawing> added);
    void show(std::size_t index, const View& before);
    void install_drawing(std::unique_ptr<Drawing> opened);

    void carry_out(const AppAction& action);
    /// Every edit is made here, as a part of a step: those of commands and all others.
    void make(UndoRecord& step, const Edit& change);
    void close_step(UndoRecord step);
    void save_to(const std::filesystem::path& target, const std::optional<TabAction>& then);
    void export_dxf(const std::filesystem::path& target);
    void start_opening(const std::filesystem::path& path, bool recovered);
    void close_window(const CloseWindow& closing);
    void start_autosave();

    /// Counts the commands begun, so that a macro knows whether its own still runs.
    std::uint64_t begun_ = 0;
    std::uint64_t copies_ = 0;
    std::optional<std::string> copied_text_;
    platform::Instant last_autosave_ = platform::now();
};

}  // namespace quv
