#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>

#include "app/view.h"
#include "display/scene.h"
#include "model/edit.h"
#include "model/selection.h"

namespace quv {

/// Everything that belongs to one open drawing. The App holds each by pointer;
/// choosing another tab moves no data.
struct Drawing {
    Document doc;
    Scene scene;
    UndoStack undo;
    /// Of the running command; empty between commands.
    UndoRecord open_record;
    Selection selection;
    View view;
    /// The sheet that shows in place of model space.
    std::optional<std::size_t> layout;
    /// The block whose definition is being edited.
    std::optional<std::string> edited_block;
    /// Grows with every change of the document: a job notes it at its start and
    /// knows at its end whether it wrote the present state.
    std::uint64_t changes = 0;
};

}  // namespace quv
