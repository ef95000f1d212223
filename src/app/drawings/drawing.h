#pragma once

#include <cstdint>
#include <filesystem>
#include <memory>
#include <optional>
#include <string>

#include "app/files/autosave.h"
#include "app/view/view.h"
#include "display/scene/scene.h"
#include "model/edit.h"
#include "model/selection.h"

namespace quv {

/// What waits while a sheet or a block of it is edited in its place.
struct SetAside {
    Document doc;
    Scene scene;
    UndoStack undo;
    P center;
    double scale = 1;
};

/// Everything that belongs to one open drawing. The App holds each by pointer;
/// choosing another tab moves no data.
struct Drawing {
    /// What is edited: the model, else a sheet or a block on its own.
    Document doc;
    Scene scene;
    UndoStack undo;
    /// Of the running command; empty between commands.
    UndoRecord open_record;
    Selection selection;
    View view;
    /// The sheet that shows in place of model space.
    std::optional<std::size_t> layout;
    std::unique_ptr<SetAside> behind_layout;
    /// The block whose definition is being edited, of the model or of a sheet.
    std::optional<std::string> edited_block;
    std::unique_ptr<SetAside> behind_block;
    /// Grows with every change of the document: a job notes it at its start and
    /// knows at its end whether it wrote the present state.
    std::uint64_t changes = 0;

    /// When the drawing's file was written, as we know it: another program may have
    /// replaced it since.
    std::optional<std::filesystem::file_time_type> file_time;
    /// The backup holds another program's work, which our next saves leave there.
    bool backup_is_foreign = false;

    std::shared_ptr<AutosaveFile> autosave;
    /// The autosave of an ended program that this drawing came from.
    std::optional<std::filesystem::path> recovered_from;

    /// What shows and what of it is selected, for whatever is made from that: no two
    /// states of any drawings are the same.
    struct Moment {
        std::uint64_t scene = 0, selection = 0;
        friend bool operator==(const Moment&, const Moment&) = default;
    };
    Moment moment() const { return {scene.generation(), selection.version()}; }

    /// The document with the drawing's name, file and serial number.
    Document& own() {
        return behind_layout ? behind_layout->doc : behind_block ? behind_block->doc : doc;
    }
    const Document& own() const { return const_cast<Drawing*>(this)->own(); }
    bool has_unsaved_changes() const;
    /// The whole drawing with sheet and block merged back, as every file needs it.
    Document snapshot() const;
    void mark_saved();
};

}  // namespace quv
