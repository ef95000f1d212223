#pragma once

namespace quv {

class App;

// UNDO and REDO, which end a running command first.
namespace steps {

void undo(App& app);
void redo(App& app);

}  // namespace steps
}  // namespace quv
