#pragma once

#include "commands/step.h"

namespace quv {

class App;

namespace files {

/// Objects become a drawing of their own, in a file that the user chooses.
void write_objects(App& app, const WriteDrawing& wanted);

}  // namespace files
}  // namespace quv
