/*
 * Takes the name of an action to a running command. `App::start` carries out interface actions
 * directly and splits other texts into a macro, whose first part goes to `run`. `run` looks up the
 * table row, deals with the command that is still running, applies the flags of the row, and then
 * either calls a function of the application or passes a conversation to `begin`, which fills
 * `active`. Answers reach the command through `feed`. The counter `begun_` lets `start` see
 * whether its own command is still the running one.
 */
#include <algorithm>
#include <iterator>

#include "app/app.h"
#include "app/drawings/block_editor.h"
#include "app/drawings/closing.h"
#include "app/drawings/tabs.h"
#include "app/files/shared_clipboard.h"
#include "app/input/command_line.h"
#include "app/input/command_table.h"
#include "app/input/recorder.h"
#include "app/interface/start_page.h"
#include "app/pointer/pointer.h"
#include "app/sheets/sheets.h"
#include "app/sheets/viewport_editing.h"
#include "base/text.h"
#include "model/annotation.h"

// Starts commands and macros by their names.
namespace quv {
namespace {

struct InterfaceAction {
    std::string_view name;
    void (*run)(App&);
};
/// Actions that menus, the ribbon and shortcuts start by these names. They can't be typed.
constexpr InterfaceAction interface_actions[] = {
    {"CLOSE",
     [](App& app) {
         app.start_page->open = false;  // the user sees the drawing that he closes
         tabs::close(app, app.current);
     }},
    {"EXIT", closing::request},
    {"LAYOUT_NEW", [](App& app) { app.start("LAYOUT|New|"); }},
    {"ZOOM_E", sheets::zoom_extents},
    {"ZOOM_I", [](App& app) { app.space().view.zoom_by(2); }},
    {"ZOOM_O", [](App& app) { app.space().view.zoom_by(0.5); }},
};

}  // namespace

void App::start(std::string_view action, std::vector<CommandInput> answers) {
    for (const InterfaceAction& known : interface_actions) {
        if (known.name == action) return known.run(*this);
    }
    const std::vector<std::string_view> macro = split(action, '|');
    const std::uint64_t before = begun_;
    run(macro.front());
    // The rest of the macro answers the prompts of the command that has just begun. If this command
    // has ended already, the rest is dropped, since its texts would be taken for names of commands.
    const std::uint64_t own = begun_;
    // `own != before` fails if `run` began nothing, for example because the command was refused.
    // The answers then don't go to another command that is still active. If `begun_` was 7 before
    // `run` and 8 after it, a 9 means that a further command has begun, and the rest is dropped
    // too.
    const auto still_runs = [&] { return active && begun_ == own && own != before; };
    for (std::size_t i = 1; i < macro.size() && still_runs(); ++i) {
        command_line::type(*this, macro[i]);
    }
    for (std::size_t i = 0; i < answers.size() && still_runs(); ++i) feed(std::move(answers[i]));
}

void App::start(std::string_view name, Conversation conversation) {
    end_for_next_command();
    begin(name, std::move(conversation));
    if (active->command.begins_at_once()) {
        feed(Enter{});
    } else {
        echo_prompt();
    }
}

void App::run(std::string_view name) {
    const auto known = commands::resolve_name(name);
    if (!known) return say(Failure{commands::unknown_name(name)});
    const commands::Row& row = *commands::find(*known);
    const bool asked_for_objects = active && active->command.prompt().takes.objects;
    // The running command must not be ended here, since SELECTALL answers its prompt.
    if (row.name == "SELECTALL" && asked_for_objects) {
        command_line::type(*this, "ALL");
        return;
    }
    // A transparent command leaves the running command, the typed text and `last_command` as they
    // are.
    if (!row.flags.transparent) {
        if (row.flags.finishes_running_command) {
            finish();
        } else if (!row.flags.ends_running_command_itself || pointer::holds_grip(*this)) {
            end_for_next_command();
        }
        command_line->clear();
        echo(message("Command: {}", row.name));
        command_line->last_command = row.name;
    }
    const bool refused =
        row.flags.refused_in_block_editor && block_editor::has_to_close_first(*this);
    if (refused || !row.flags.needs_no_drawing) start_page->open = false;
    if (refused) return;
    if (row.flags.only_in_block_editor && block_editor::is_not_open(*this)) return;
    // Commands of this kind end here, so the flags read further down affect only conversations.
    if (const auto* function = std::get_if<commands::RunInApp>(&row.start)) {
        return (*function)(*this);
    }
    const auto conversation = std::get<commands::StartConversation>(row.start);

    // Comes before `space()` is asked for the document and the selection, so that both are read
    // after the viewport has been left.
    if (row.flags.leaves_viewport) sheets::viewport_edit_exit(*this);
    if (row.flags.pastes && !shared_clipboard::read_objects(*this)) {
        return say(
            Failure{"The program you copied from is not responding. Paste again in a moment."});
    }
    if (row.flags.checks_everything && drawing().shown == Drawing::Shown::Sheet) {
        say(message("{} checks the model and every layout.", row.name));
    }
    const bool whole = row.flags.edits_drawing;
    const Document& document = whole ? drawing().whole_drawing_space().doc : space().doc;
    begin(row.name, conversation({row.name, document, memory}), whole);
    if (active->command.begins_at_once()) {
        feed(Enter{});
        return;
    }
    const Prompt& prompt = active->command.prompt();
    const bool takes_selection = !row.flags.keeps_selection || row.flags.reads_selection;
    // Read before the selection is cleared, since these objects may answer the first prompt below.
    Picks selected = space().selection.indices();
    const bool is_all = space().selection.is_all();
    if (!row.flags.keeps_selection) space().selection.clear();
    if (!takes_selection || !prompt.takes.objects || selected.empty()) return echo_prompt();
    // Locked objects count only if the prompt wants editable ones. If 2 of 3 selected objects are
    // locked, all 3 are fed; if all 3 are locked, none is.
    const std::size_t locked = prompt.editable_only ? space().doc.count_locked(selected) : 0;
    if (locked < selected.size()) return void(feed(std::move(selected), is_all));
    say(Failure{annotate::left_locked_message(locked)});
    echo_prompt();  // asks for other objects, as all selected ones are locked
}

// Replaces whatever is in `active` without ending it, so that is up to the caller. The undo record
// starts afresh under the name of the command, and takes the edited sheet only if the command
// doesn't edit the whole drawing.
void App::begin(std::string_view name, Conversation conversation, bool edits_drawing) {
    ++begun_;
    left_out.clear();
    start_page->open = false;  // the command needs the canvas
    drawing().open_record = {.label = std::string(name)};
    if (!edits_drawing) drawing().open_record.sheet = drawing().edited_sheet();
    recorder->inputs.clear();
    cursor->tracking.clear();  // removes the points of the previous command
    cursor->cycling.reset();
    active.emplace(ActiveCommand{.name = std::string(name),
                                 .command = Command(std::move(conversation)),
                                 .edits_drawing = edits_drawing});
}

}  // namespace quv
