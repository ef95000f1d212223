/*
 * Keeps completed commands as actions, each with its inputs and the number of its undo step, and
 * starts them again on playback. `end_command` turns the gathered `inputs` into an action or drops
 * them, and `follow` keeps the actions in line with undo and redo until `stop` ends the recording.
 */
#include "app/input/recorder.h"

#include <algorithm>

#include "app/app.h"
#include "app/input/command_table.h"
#include "base/text.h"

namespace quv {

std::optional<CommandInput> ActionRecorder::copy_of(const CommandInput& input,
                                                    std::string_view command,
                                                    const Prompt& prompt) const {
    const commands::Row* row = on ? commands::find(command) : nullptr;
    // Picked objects are not recorded, since another drawing doesn't have them.
    if (!row || !row->flags.recordable || std::holds_alternative<Picks>(input) ||
        std::holds_alternative<PickedObject>(input)) {
        return {};
    }
    return prompt.meaning_of(input);
}

void ActionRecorder::end_command(std::string_view command, std::uint64_t step, bool cancelled) {
    const bool by_tangents = std::ranges::any_of(inputs, [](const CommandInput& input) {
        const Option* option = std::get_if<Option>(&input);
        return option && option->keyword == "TTR";
    });
    // A circle by tangents needs picked objects. Such a circle can't be repeated, so it isn't
    // recorded.
    if (on && step != 0 && !inputs.empty() && !by_tangents) {
        actions.push_back({std::string(command), std::move(inputs), step, cancelled});
    }
    // Needed in both cases: a moved vector has unspecified content, and the inputs of a command
    // that wasn't recorded must not reach the next action.
    inputs.clear();
}

void ActionRecorder::follow(const UndoRecord& step, Half went_to) {
    if (!on) return;
    for (Action& action : actions) {
        // One undo record can span several steps: a record from 4 to 6 marks the actions with
        // steps 4, 5 and 6. They are only marked, since a redo can bring them back; `stop` removes
        // those still undone.
        if (action.step >= step.first_number && action.step <= step.number)
            action.undone = went_to == Half::Before;
    }
}

namespace recorder {

void start(App& app) {
    if (app.recorder->on) return;
    *app.recorder = {.on = true};
    app.say("Recording completed 2D drawing commands. Use ACTSTOP to finish.");
}

void stop(App& app) {
    app.recorder->on = false;
    std::erase_if(app.recorder->actions, [](const auto& action) { return action.undone; });
    app.say(message("Recorded {} drawing commands.", app.recorder->actions.size()));
}

void play(App& app) {
    if (app.recorder->on || app.recorder->actions.empty()) {
        return app.say(Failure{"Complete a recording with ACTSTOP first."});
    }
    const std::vector<ActionRecorder::Action> actions = app.recorder->actions;
    for (const ActionRecorder::Action& action : actions) {
        app.start(action.command, action.inputs);
        if (!app.active) continue;
        // The command has used up its recorded inputs and still waits. That is expected if it was
        // cancelled at this point in the recording; otherwise playback ends.
        app.cancel();
        if (action.cancelled) continue;
        return app.say(Failure{message("Playback stopped during {}.", action.command)});
    }
}

}  // namespace recorder
}  // namespace quv
