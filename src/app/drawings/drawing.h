#pragma once

#include <cstdint>
#include <filesystem>
#include <memory>
#include <optional>
#include <string>

#include "app/drawings/space.h"
#include "app/files/autosave.h"
#include "model/edit.h"

namespace quv {

/// A sheet while it is open: a copy of its objects to work on.
struct OpenSheet : Space {
    std::size_t layout = 0;
};

/// A block whose definition is being edited. What is done there is undone there.
struct OpenBlock : Space {
    std::string name;
    UndoStack steps;
    bool from_sheet = false;     // where closing leads back, rather than to the model
    bool drawing_saved = false;  // the file had all of the drawing
};

/// Everything that belongs to one open drawing. The App holds each by pointer;
/// choosing another tab moves no data.
struct Drawing {
    Drawing() = default;
    /// A drawing that was read.
    explicit Drawing(Document document);

    // --- its spaces, side by side ---
    /// Its document is the drawing: the drawing's name and the id of the next new
    /// object, in whichever space, stand there.
    Space model;
    std::optional<OpenSheet> sheet;
    std::optional<OpenBlock> block;
    enum class Shown : std::uint8_t { Model, Sheet, Block } shown = Shown::Model;

    /// What is shown and edited.
    Space& space();
    const Space& space() const { return const_cast<Drawing*>(this)->space(); }
    /// The sheet that shows in place of model space.
    std::optional<std::size_t> shown_layout() const;

    // --- its steps ---
    UndoStack steps;
    UndoStack& shown_steps() { return shown == Shown::Block ? block->steps : steps; }
    /// Of the running command; empty between commands.
    UndoRecord open_record;

    // --- which drawing it is, and whether its file has all of it ---
    /// Given to one drawing of the program only.
    std::uint64_t serial = next_serial();
    std::optional<std::filesystem::path> path;
    /// The file from which it came, until it has one of its own: a DXF file.
    std::filesystem::path imported_from;
    /// Grows with every change: a job notes it at its start and knows at its end
    /// whether it wrote the present state.
    std::uint64_t changes = 0;
    std::uint64_t saved_changes = 0;
    /// When the drawing's file was written, as we know it: another program may have
    /// replaced it since.
    std::optional<std::filesystem::file_time_type> file_time;
    /// The backup holds another program's work, which our next saves leave there.
    bool backup_is_foreign = false;

    std::shared_ptr<AutosaveFile> autosave;
    /// The autosave of an ended program that this drawing came from.
    std::optional<std::filesystem::path> recovered_from;

    const std::string& name() const { return model.doc.name; }
    bool has_unsaved_changes() const { return changes != saved_changes || block; }
    /// The whole drawing with sheet and block merged back, as every file needs it.
    Document snapshot() const;

  private:
    static std::uint64_t next_serial();
};

}  // namespace quv
