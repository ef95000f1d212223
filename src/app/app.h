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

// The state of each feature; what can be done with it are functions over `App&` in
// the same header, such as `files::open` or `pointer::click`.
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

/// The state of the whole program without its window: the open drawings, the running
/// command, edits and messages, and what the features keep.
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

    // --- the running command ---
    struct ActiveCommand {
        std::string name;
        Command command;
        /// Objects that it was given and still works with; they stay highlighted.
        SharedList<EntityIndex> held = {};
        /// It works on the whole drawing, whatever shows (`commands::Row::Flags`).
        bool edits_drawing = false;
        /// The number of the last step that it has made so far, beside the one that is open.
        std::uint64_t last_step = 0;
        /// The point that it was given last.
        std::optional<P> last_point = {};
        /// It has heard that what it draws doesn't show.
        bool told_of_hidden_layer = false;
    };
    std::optional<ActiveCommand> active;
    /// By the command, as the log tells (`StepContext`).
    Picks left_out;
    CommandMemory memory;

    /// Starts a command by its name, and answers it with what is known already:
    ///     app.start("PEDIT", {PickedObject{index, at}});
    /// Menus, buttons and keys also know names that nobody types, such as "CLOSE", and
    /// macros that go on with typed lines: "LINE|0,0|10,0|".
    void start(std::string_view action, std::vector<CommandInput> answers = {});
    /// Starts a conversation that has no row in the command table.
    void start(std::string_view name, Conversation conversation);
    /// Follows once the command that was started last has ended, which may be now. Never, if
    /// something else begins before that.
    void when_ended(std::function<void(App&)> then);
    /// The one road by which an input reaches the running command. Whether it was taken.
    /// Objects may be all that show, rather than some that were chosen.
    bool feed(CommandInput input, bool is_all = false);
    /// Ends the command as Escape does: what it only collects is dropped.
    void cancel();
    /// Ends the command with all that it has, as Enter would: somebody saves the drawing, or
    /// leaves it. False when that could not be made, as the user has been told.
    bool finish();
    /// Ends the command because something else begins. Only what shows as if it were drawn is
    /// made first.
    void make_way();

    // --- edits ---
    using Edit = std::function<void(EditContext&)>;
    /// Changes what is shown, outside of commands. That is one step, which goes on as
    /// long as the edits of a run follow one another. Beside a running command it lies above
    /// what that has done so far, and the command goes on. False when nothing came of it, as
    /// the user has been told.
    bool edit(std::string label, const Edit& change, std::optional<EditRun> run = {});
    /// The same for the drawing as a whole, whatever shows: its layers and layouts, and what
    /// concerns objects everywhere. An open block counts as a drawing of its own.
    bool edit_drawing(std::string label, const Edit& change, std::optional<EditRun> run = {});
    /// All that is done meanwhile becomes one step, or one for each change of the sheet.
    void as_one_step(const std::function<void()>& work);
    /// Everything is again as before a run. False when it has changed nothing, or when
    /// something else has been done since.
    bool take_back(EditRun run);
    /// Scene, selection and caches follow a change, and the other open parts of the
    /// drawing take it over.
    void follow(Space& changed, const Changes& changes);

    // --- messages ---
    std::vector<LogLine> log;
    void say(std::string line);
    void say(Failure failure);
    /// Logs a prompt, or what the user typed.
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

    /// Declared last: workers end before what their results are for.
    Jobs jobs;
    /// A file is being chosen, read or written, or a dialog is about a drawing: until
    /// then drawings stay where they are.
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
    /// Every edit is made here, as a part of a step: those of commands and all others.
    /// False: it would have left objects beyond all measure, or there wasn't enough memory,
    /// so the whole step is undone.
    bool make(UndoRecord& step, const Edit& change);
    /// Returns its number; 0 when nothing has changed.
    std::uint64_t close_step(UndoRecord step);
    std::uint64_t add_step(UndoRecord closed);

    /// The last one of `as_one_step`, and whether it lasts.
    std::optional<EditRun> one_step_;
    bool gathers_ = false;
    /// Counts the commands begun, so that a macro knows whether its own still runs.
    std::uint64_t begun_ = 0;
    std::function<void(App&)> follows_;  // see `when_ended`
};

}  // namespace quv
