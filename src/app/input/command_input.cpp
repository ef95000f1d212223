#include <algorithm>
#include <cmath>
#include <utility>

#include "app/app.h"
#include "app/input/actions.h"
#include "app/input/command_line.h"
#include "app/input/recorder.h"
#include "app/pointer/drafting_aids.h"
#include "app/pointer/pointer.h"

// Gives the running command its inputs, shows its prompts, and ends it.
namespace quv {
namespace {

constexpr double pick_aperture = 5;  // pixels by which a click may miss an object

/// Whether the numbers of an input are finite. Very long typed distances can give infinite
/// coordinates.
bool is_finite(const CommandInput& input) {
    if (const P* point = std::get_if<P>(&input)) return finite(*point);
    if (const double* number = std::get_if<double>(&input)) return std::isfinite(*number);
    return true;
}

/// Returns the objects that are highlighted after an answer, because the command still works with
/// them:
/// - If the user has selected objects, or clicked an object that the command has not changed yet:
///   these objects.
/// - If the command has changed a clicked object immediately: the objects that were highlighted
///   before (`held`). So TRIM still shows its cutting edges after it has trimmed a line.
/// - If a clicked point has changed the drawing, and the command asks for another object: none.
/// - After any other answer: the objects that were highlighted before.
SharedList<EntityIndex> held_after(const CommandInput& given, SharedList<EntityIndex> held,
                                   bool changed, const Prompt& next) {
    if (const auto* picks = std::get_if<Picks>(&given)) return SharedList<EntityIndex>(*picks);
    if (std::holds_alternative<P>(given) && changed && next.takes.object) return {};
    const auto* picked = std::get_if<PickedObject>(&given);
    if (!picked || changed) return held;
    return SharedList<EntityIndex>(Picks{picked->index});
}

/// Whether an action selects objects. Such an action leaves out hidden objects and tells the user
/// their number, so a second message about a hidden layer is not needed.
bool selects_objects(const AppAction& action) {
    return std::holds_alternative<SetSelection>(action);
}

StepContext context_of(App& app, EditContext& edit, std::vector<AppAction>& actions) {
    Drawing& on = app.drawing();
    Space& space = on.space();
    const Scene& scene = app.active->edits_drawing ? on.whole_drawing_space().scene : space.scene;
    std::optional<std::string_view> edited_block;
    if (on.block) edited_block = on.block->name;
    return {.edit = edit,
            .scene = scene,
            .memory = app.memory,
            .log = app.log,
            .actions = actions,
            .left_out = app.left_out,
            .last_linear_dimension = space.last_linear_dimension,
            .toggles = app.toggles,
            .drawing_serial = on.serial,
            .file = on.path,
            .edited_block = edited_block,
            .layout = on.shown_layout(),
            .pick_tolerance = space.view.pixels(pick_aperture),
            .scale = space.view.scale,
            .visible = space.view.seen(),
            .extents = scene.extents(),
            .filter = app.aids->filter,
            .pointer = app.cursor->clicked,
            .selection = &space.selection,
            .whole_drawing = &on.model.doc};
}

}  // namespace

bool App::feed(CommandInput input, bool is_all) {
    if (std::holds_alternative<P>(input)) aids->snap_override.reset();
    aids->locked_length.reset();
    if (!active) return false;
    if (!is_finite(input)) {
        say(Failure{std::string(bad_input)});
        echo_prompt();
        return false;
    }
    const Prompt& prompt = active->command.prompt();
    std::optional<CommandInput> recorded = recorder->copy_of(input, active->name, prompt);
    const bool asked_for_objects = prompt.takes.objects;

    const CommandInput given = input;
    const std::uint64_t changes = drawing().changes;

    std::vector<AppAction> actions;
    Command::StepOutcome outcome;
    const bool made = make(drawing().open_record, [&](EditContext& edit) {
        StepContext here = context_of(*this, edit, actions);
        here.took_all = is_all;
        outcome = active->command.step(here, std::move(input));
        active->told_of_hidden_layer |= std::ranges::any_of(actions, selects_objects);
    });
    if (!made) {  // the edit has failed, and its step was taken back
        recorder->inputs.clear();
        active.reset();
        follow_ended();
        return false;
    }
    if (!outcome.refusal.empty()) {
        say(Failure{outcome.refusal});
    } else {
        if (recorded) recorder->inputs.push_back(std::move(*recorded));
        if (!outcome.done) {
            if (const P* point = std::get_if<P>(&given)) active->last_point = *point;
            active->held = held_after(given, std::move(active->held), drawing().changes != changes,
                                      active->command.prompt());
        }
    }

    // If objects are still selected when the command comes to a prompt for objects, they are its
    // answer.
    const bool hands_over = !outcome.done && !asked_for_objects && !space().selection.empty() &&
                            active->command.prompt().takes.objects;
    if (outcome.done) {
        end_command();
        follow_ended();
    } else if (!hands_over) {
        echo_prompt();
    }
    for (const AppAction& action : actions) carry_out(*this, action);
    if (hands_over && active) feed(space().selection.indices(), space().selection.is_all());
    return outcome.refusal.empty();
}

void App::echo_prompt() {
    if (!active) return;
    const Prompt& prompt = active->command.prompt();
    if (prompt.awaited_task) return run_awaited_task(*prompt.awaited_task);
    std::string line = prompt.shown_text();
    for (std::size_t i = 0; i < prompt.options.size(); ++i) {
        line += i == 0 ? " [" : "/";
        line += prompt.options[i];
    }
    if (!prompt.options.empty()) line += "]";
    echo(std::move(line));
}

void App::end_command(bool cancelled) {
    UndoRecord step = std::exchange(drawing().open_record, {});
    const bool drew = !step.before.empty();
    const std::uint64_t step_before = active->last_step;
    const std::string name = std::move(active->name);
    aids->snap_override.reset();
    active.reset();
    const std::uint64_t number = close_step(std::move(step));
    left_out.clear();
    recorder->end_command(name, drew ? number : step_before, cancelled);
}

void App::when_ended(std::function<void(App&)> then) {
    when_ended_ = std::move(then);
    follow_ended();
}

void App::follow_ended() {
    if (active || !when_ended_) return;
    std::exchange(when_ended_, {})(*this);
}

void App::cancel() {
    cursor->pan_mode = false;
    aids->snap_override.reset();
    aids->locked_length.reset();
    if (!active) return;
    echo("*Cancel*");
    if (active->command.prompt().escape_is_enter) {
        feed(Enter{});
        return;
    }
    end_command(true);
    follow_ended();
}

namespace {

/// Whether the user has typed a text for the running command, and only needs to press Enter to add
/// it to the drawing.
bool writes_text(const App& app) {
    const Prompt& prompt = app.active->command.prompt();
    return prompt.takes.text && prompt.enter_adds_preview && !app.command_line->input.empty();
}

}  // namespace

bool App::finish() {
    when_ended_ = {};
    bool made = true;
    // Perhaps the first Enter only answers a question about an option, and adds nothing to the
    // drawing yet. So Enter is repeated until everything that the preview shows has been added.
    while (made && active && active->command.prompt().enter_adds_preview) {
        // If the user has typed a text, this round of the loop submits the text. If the command
        // refuses the text, the text is dropped. If the command still runs afterwards, the next
        // round presses Enter, which adds the objects that the preview shows.
        made =
            writes_text(*this) ? command_line::submit(*this) || active : command_line::enter(*this);
    }
    cancel();
    return made;
}

void App::end_for_next_command() {
    when_ended_ = {};
    const bool has_made = active && (active->command.prompt().shows_as_drawn || writes_text(*this));
    has_made ? void(finish()) : cancel();
}

}  // namespace quv
