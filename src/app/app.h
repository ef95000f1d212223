#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "app/dialogs/dialogs.h"
#include "app/drawings/drawing.h"
#include "app/jobs.h"
#include "base/own.h"
#include "commands/command.h"

namespace quv {

// Each feature of the program keeps its state in one of these types. The header that defines the
// type also declares the functions of the feature, such as `files::open`. They take an `App&`.
struct ActionRecorder;    // app/input/recorder.h
struct Calculator;        // app/dialogs/calculator.h
struct CommandLineState;  // app/input/command_line.h
struct Cursor;            // app/pointer/pointer.h
struct DraftingAids;      // app/pointer/drafting_aids.h
struct FileState;         // app/files/files.h
struct InterfaceState;    // app/interface/interface_options.h
struct LayerManager;      // app/layers/layer_manager.h
struct Palettes;          // app/interface/palettes.h
struct PropertyViews;     // app/properties/properties.h
struct SharedClipboard;   // app/files/shared_clipboard.h
struct StartPage;         // app/interface/start_page.h

/// The state of the whole program without its window: the open drawings, the running command, the
/// log of messages, and the state of each feature.
class App {
  public:
    App();
    ~App();

    // --- open drawings ---
    std::vector<std::unique_ptr<Drawing>> drawings;
    std::size_t current = 0;  // index of the drawing that the user sees
    Drawing& drawing() { return *drawings[current]; }
    const Drawing& drawing() const { return *drawings[current]; }
    /// Returns the space that the user sees and edits: the model, a sheet or a block.
    Space& space() { return drawing().space(); }
    const Space& space() const { return drawing().space(); }

    // --- the running command ---
    struct ActiveCommand {
        std::string name;
        Command command;
        /// Objects that the command was given and still works with. They stay highlighted.
        SharedList<EntityIndex> held = {};
        /// Whether the command edits the whole drawing with all its layouts, and not only the space
        /// that the user sees.
        bool edits_drawing = false;
        /// The number of the last undo step that the command has closed; 0 if there is none. The
        /// step that is still open doesn't count.
        std::uint64_t last_step = 0;
        /// The point that the command was given last.
        std::optional<P> last_point = {};
        /// Whether the user was told that this command draws on a hidden layer.
        bool told_of_hidden_layer = false;
    };
    std::optional<ActiveCommand> active;
    /// Objects that the running command has left unchanged because they are locked or hidden
    /// (`StepContext::left_out`).
    Picks left_out;
    CommandMemory memory;

    /// Starts a command by its name, and gives it the answers that are already known:
    ///     app.start("PEDIT", {PickedObject{index, at}});
    /// `action` can also be a macro: the name of a command and the lines to type after it, such as
    /// "LINE|0,0|10,0|".
    void start(std::string_view action, std::vector<CommandInput> answers = {});
    /// Starts a command that has no row in the command table. `conversation` is the coroutine that
    /// asks the command's prompts and receives the user's answers.
    void start(std::string_view name, Conversation conversation);
    /// Calls `then` when the command that was started last has ended, or immediately if no command
    /// runs. If another command or a save begins first, `then` is never called.
    void when_ended(std::function<void(App&)> then);
    /// Gives the running command an input, whether the user has typed it, clicked or pressed a key.
    /// Returns whether the command has taken the input. `is_all` tells that the input holds all
    /// visible objects, because the user has chosen everything.
    bool feed(CommandInput input, bool is_all = false);
    /// Ends the running command as Escape does. Drops everything that the command has not added to
    /// the drawing yet.
    void cancel();
    /// Ends the running command as Enter does, so that everything that its preview shows is added
    /// to the drawing. To be called before the drawing is saved or left. Returns false if that has
    /// failed. The user has been told why.
    bool finish();
    /// Ends the running command because another one begins. Only what already looks finished is
    /// added to the drawing, such as the areas of a hatch (`Prompt::shows_as_drawn`).
    void end_for_next_command();

    // --- edits ---
    using Edit = std::function<void(EditContext&)>;
    /// Makes an edit that belongs to no command, such as a new colour from a palette, in the space
    /// that the user sees. The edit is an undo step of its own. But if the last step was made with
    /// the same `run`, the edit joins that step. A running command goes on after this edit, with a
    /// new step. Returns false if the edit has failed. The user has been told why.
    bool edit(std::string label, const Edit& change, std::optional<EditRun> run = {});
    /// Makes an edit that may concern the whole drawing: its list of layers, its layouts, or any of
    /// its objects. This works even if the user sees only one sheet. In the block editor, edits the
    /// open block instead. `run` and the result mean the same as for `edit`.
    bool edit_drawing(std::string label, const Edit& change, std::optional<EditRun> run = {});
    /// Calls `work`, and joins the undo steps that are made meanwhile. If `work` goes on to another
    /// sheet, its edits there are a step of their own.
    void as_one_step(const std::function<void()>& work);
    /// Takes back a series of edits as if it had never been made: REDO can't repeat it. Returns
    /// false if the series has changed nothing, or if something else was done since.
    bool take_back(EditRun run);
    /// Updates scene, selection and caches after a change in a space. Copies the change to the
    /// other spaces of the drawing.
    void update_after_change(Space& changed, const Changes& changes);

    // --- messages ---
    std::vector<LogLine> log;
    void say(std::string line);
    void say(Failure failure);
    /// Adds a prompt or the user's input to the log.
    void echo(std::string line);

    // --- features ---
    Own<ActionRecorder> recorder;
    Own<Calculator> calculator;
    Own<CommandLineState> command_line;
    Own<Cursor> cursor;
    Own<DraftingAids> aids;
    Own<FileState> files;
    Own<InterfaceState> interface;
    Own<LayerManager> layers;
    Own<Palettes> palettes;
    Own<PropertyViews> properties;
    Own<SharedClipboard> clipboard;
    Own<StartPage> start_page;
    DisplayToggles toggles;
    Dialogs dialogs;
    bool ended = false;

    /// The jobs in the background. Declared last, and so destroyed first: until the jobs have
    /// ended, the members that their results change still exist.
    Jobs jobs;
    /// Whether the user waits for a file, or answers a dialog about a drawing. Meanwhile no drawing
    /// may be opened, closed or chosen.
    bool is_busy() const { return jobs.awaited() || dialogs.hold_drawings(); }

  private:
    void run(std::string_view name);
    void begin(std::string_view name, Conversation conversation, bool edits_drawing = false);
    void end_command(bool cancelled = false);
    void echo_prompt();
    void run_awaited_task(const AwaitedTask& task);
    void follow_ended();

    bool edit_on(std::optional<LayoutNumber> sheet, std::string label, const Edit& change,
                 std::optional<EditRun> run);
    void show_changes(Space& changed, const Changes& changes);
    /// Makes an edit as a part of an undo step. Every edit goes through this function, whether of a
    /// command or not. Returns false if an object would get infinite coordinates, or if there is
    /// not enough memory. The whole step has been taken back then.
    bool make(UndoRecord& step, const Edit& change);
    /// Closes an undo step and adds it to the list of undo steps. Returns the number of the step,
    /// or 0 if it has changed nothing.
    std::uint64_t close_step(UndoRecord step);
    /// Adds a closed step to the list of undo steps. Returns the number of the step.
    std::uint64_t add_step(UndoRecord closed);

    /// Identifies the undo steps that the last call of `as_one_step` has joined.
    std::optional<EditRun> one_step_;
    bool joins_steps_ = false;  // whether `as_one_step` is running
    /// The number of commands that have begun so far. By this number, a macro notices that another
    /// command has begun in place of its own.
    std::uint64_t begun_ = 0;
    /// The function that was given to `when_ended`, until it is called.
    std::function<void(App&)> when_ended_;
};

}  // namespace quv
