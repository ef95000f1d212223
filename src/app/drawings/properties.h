#pragma once

#include <functional>
#include <optional>

#include "commands/prompt.h"
#include "model/edit.h"

namespace quv {

class App;

namespace properties {

/// Changes objects as the user asks outside of commands: the step is "Properties".
/// Those on locked layers stay as they are, and he hears how many. The changes of a
/// run are one step.
void change(App& app, const Picks& objects, const std::function<void(Entity&)>& change,
            std::optional<EditRun> run = {});

}  // namespace properties
}  // namespace quv
