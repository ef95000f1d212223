#include <algorithm>
#include <cmath>

#include "app/app.h"
#include "base/text.h"
#include "commands/table.h"

namespace quv {
namespace {

constexpr double pick_aperture = 5;  // pixels

/// Infinite coordinates come from typed distances beyond all measure.
bool usable(const CommandInput& input) {
    if (const P* point = std::get_if<P>(&input)) return finite(*point);
    if (const double* number = std::get_if<double>(&input)) return std::isfinite(*number);
    return true;
}

bool recordable(std::string_view command, const CommandInput& input) {
    const commands::Row* row = commands::find(command);
    return row && row->flags.recordable && !std::holds_alternative<Picks>(input) &&
           !std::holds_alternative<PickedObject>(input);
}

}  // namespace

void App::command_input(CommandInput input) {
    if (std::holds_alternative<P>(input)) aids.snap_override.reset();
    if (!active) return;
    if (!usable(input)) {
        say(std::string(bad_input));
        return echo_prompt();
    }
    std::optional<CommandInput> kept;
    const Prompt& prompt = active->command.prompt();
    if (recorder.on && recordable(active->name, input)) kept = prompt.meaning_of(input);
    const bool asked_for_objects = prompt.takes.objects;

    std::vector<AppAction> actions;
    Command::StepOutcome outcome;
    make(drawing().open_record, [&](EditContext& edit) {
        const Drawing& on = drawing();
        const Space& space = on.space();
        StepContext here{.edit = edit,
                         .scene = space.scene,
                         .memory = memory,
                         .log = log,
                         .actions = actions,
                         .toggles = toggles,
                         .drawing = on.serial,
                         .block_editor = on.block.has_value(),
                         .layout = on.shown_layout(),
                         .pick_tolerance = space.view.pixels(pick_aperture),
                         .visible = space.view.visible(),
                         .extents = space.scene.extents(),
                         .filter = filter,
                         .selection = &space.selection};
        outcome = active->command.step(here, std::move(input));
    });
    if (!outcome.refusal.empty()) {
        say(outcome.refusal);
    } else if (kept) {
        recorder.inputs.push_back(std::move(*kept));
    }

    // A command that kept the selection for later gets it when it asks for objects.
    const bool hands_over = !outcome.done && !asked_for_objects && !space().selection.empty() &&
                            active->command.prompt().takes.objects;
    if (outcome.done) {
        end_command();
    } else if (!hands_over) {
        echo_prompt();
    }
    for (const AppAction& action : actions) carry_out(action);
    if (hands_over && active) command_input(space().selection.indices());
}

void App::echo_prompt() {
    if (!active) return;
    const Prompt& prompt = active->command.prompt();
    std::string line = prompt.shown_text();
    for (std::size_t i = 0; i < prompt.options.size(); ++i) {
        line += i == 0 ? " [" : "/";
        line += prompt.options[i];
    }
    if (!prompt.options.empty()) line += "]";
    say(std::move(line));
}

void App::end_command() {
    UndoRecord record = std::exchange(drawing().open_record, {});
    const bool drew = !record.before.empty();
    const bool by_tangents = std::ranges::any_of(recorder.inputs, [](const CommandInput& input) {
        const Option* option = std::get_if<Option>(&input);
        return option && option->keyword == "TTR";
    });
    // Picked objects are not recorded, so a circle by tangents can't be drawn again.
    if (recorder.on && drew && !recorder.inputs.empty() && !by_tangents) {
        recorder.actions.push_back({active->name, std::move(recorder.inputs)});
    }
    recorder.inputs.clear();
    aids.snap_override.reset();
    active.reset();
    close_step(std::move(record));
}

void App::cancel_command() {
    pan_mode = false;
    aids.snap_override.reset();
    aids.locked_length.reset();
    if (!active) return;
    say("*Cancel*");
    recorder.inputs.clear();
    active.reset();
    close_step(std::exchange(drawing().open_record, {}));
}

}  // namespace quv
