#pragma once

#include "commands/step.h"

namespace quv {

class App;

namespace files {

/// Writes objects as a new drawing, to a file that the user chooses.
void write_objects(App& app, const WriteDrawing& wanted);

}  // namespace files
}  // namespace quv
