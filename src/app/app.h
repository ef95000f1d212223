#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "app/drawing.h"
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
    int isoplane = 0;
};

struct CommandLineState {
    std::string input;
    std::vector<std::string> history;  // oldest first
    std::string query;
    std::vector<std::string_view> suggestions;
    std::optional<std::size_t> highlighted;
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
    void say(std::string line) { log.push_back(std::move(line)); }

    /// A typed or chosen command name.
    void run_command(std::string_view text);
    /// A name from menus, ribbon, shortcuts: also interface actions and macros.
    void start_command(std::string_view action);
    void cancel_command();
    /// The one road by which an input reaches the active command.
    void command_input(CommandInput input);
    void echo_prompt();
    /// One typed line: a command, an input for the active one, or a refusal.
    void parse_typed_input(std::string_view text);
    void submit_command_line();

    // --- editing outside commands: one undo step, one set of consequences ---
    void edit(std::string label, const std::function<void(EditContext&)>& change);
    void undo();
    void redo();
    void set_selection(Picks picks);
    void pick_with_groups(Picks picked, bool shift);
    /// Scene, selection and caches follow a change of the active drawing.
    void follow(const Changes& changes);

    // --- the canvas ---
    DraftingAids aids;
    DisplayToggles toggles;
    KindFilter filter = 0;
    bool pick_add = true;
    bool pan_mode = false;
    std::optional<ScreenPoint> pointer;  // over the canvas
    std::optional<P> pointer_in_drawing() const;

    // --- the interface ---
    std::set<std::string> options;  // hidden status-bar items, "@…", "qat-…"
    bool close_requested = false;
};

}  // namespace quv
