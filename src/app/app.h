#pragma once

#include <cstdint>
#include <filesystem>
#include <functional>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "app/command_line.h"
#include "app/drawing.h"
#include "app/jobs.h"
#include "commands/command.h"

// The state of the whole program without its window, and what can be done with
// it. Operations stand in files by their subject: run_command.cpp, input.cpp,
// typed_input.cpp, files.cpp, tabs.cpp …
namespace quv {

struct ActiveCommand {
    std::string name;
    Command command;
};

/// Toggles of the status bar and their values.
struct DraftingAids {
    bool grid = true, snap = false, ortho = false, isometric = false;
    bool object_snap = true, polar = true, tracking = true;
    bool dynamic_input = true, selection_cycling = false;
    bool lineweights = true;
    double polar_increment = 90;  // degrees
    std::uint16_t snap_modes = 127;
    /// For the next point only; "none" is an override too.
    std::optional<std::uint16_t> snap_override;
    /// The distance of the next point, fixed with Tab.
    std::optional<double> locked_length;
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

    // --- editing outside commands: one undo step, one set of consequences ---
    void edit(std::string label, const std::function<void(EditContext&)>& change);
    void undo();
    void redo();
    void set_selection(Picks picks);
    void pick_with_groups(Picks picked, bool shift);
    /// Every visible object that the selection filter lets through.
    Picks selectable() const;
    /// Scene, selection and caches follow a change of the active drawing.
    void follow(const Changes& changes);

    // --- drawings on disk and in tabs ---
    /// Asks for a file and opens it.
    void open_dialog();
    /// In the background; it replaces an untouched new drawing, else it gets a tab.
    void open_drawing(const std::filesystem::path& path);
    void install_drawing(std::unique_ptr<Drawing> opened);
    /// In the background; asks for a name when it has none yet.
    void save_drawing(bool ask_for_name);
    void save_drawing_to(const std::filesystem::path& target);
    void new_drawing();
    void switch_to_drawing(std::size_t index);
    /// For measuring; zooms to them and tells how long they took.
    void add_test_objects(std::uint64_t count);

    // --- the canvas ---
    DraftingAids aids;
    DisplayToggles toggles;
    KindFilter filter = 0;
    bool pick_add = true;
    bool pan_mode = false;
    std::optional<ScreenPoint> pointer;  // over the canvas
    std::optional<P> pointer_in_drawing() const;
    /// A point moved onto the ortho or isometric axes through `base`.
    P on_drafting_axes(P point, P base) const;

    // --- the interface ---
    std::set<std::string> options;  // hidden status-bar items, "@…", "qat-…"
    bool close_requested = false;

    /// Declared last: workers end before what their results are for.
    Jobs jobs;

  private:
    void install(std::string_view name, Conversation conversation);
    void end_command();
    void carry_out(const AppAction& action);
    void close_step(UndoRecord record);

    /// Counts the commands begun, so that a macro knows whether its own still runs.
    std::uint64_t begun_ = 0;
};

}  // namespace quv
