#pragma once

#include <cstdint>
#include <filesystem>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "app/drawings/space.h"
#include "app/files/autosave.h"
#include "display/scene/viewport_scenes.h"
#include "model/constraints/constraint_solver.h"
#include "model/edit.h"
#include "model/layouts/layout.h"
#include "model/layouts/plot_set.h"

namespace quv {

/// The model is worked on through a viewport of the sheet that is open.
struct EditedViewport {
    std::size_t viewport = 0;
    /// As the drawing has it; zooming and panning go into it when the viewport is left.
    layout::ViewportView view;
    double chosen_scale = 1;  // the last one that didn't come from zooming in there
    View model_view;          // which the model gets back
};

/// A sheet while it is open: a copy of its objects to work on.
struct OpenSheet : Space {
    LayoutNumber layout = 0;
    std::optional<EditedViewport> inside;
};

/// A block whose definition is being edited. What is done there is undone there.
struct OpenBlock : Space {
    std::string name;
    std::uint64_t first_id = 0;  // of its objects, which were numbered when it was opened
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
    /// Its document is the whole drawing at every moment, with the objects of all sheets;
    /// only an open block waits until it is closed.
    Space model;
    constraints::Keeper constraints;  // of the model
    std::optional<OpenSheet> sheet;
    std::optional<OpenBlock> block;
    enum class Shown : std::uint8_t { Model, Sheet, Block } shown = Shown::Model;

    /// What is shown and edited. Inside a viewport that is the model.
    Space& space();
    const Space& space() const { return const_cast<Drawing*>(this)->space(); }
    /// Whose document has every object and the layouts, whatever shows; an open block has
    /// its own.
    Space& whole() { return shown == Shown::Block ? *block : model; }
    /// Paper is shown and edited, not the model through one of its viewports.
    bool on_paper() const { return shown == Shown::Sheet && !sheet->inside; }
    bool in_viewport() const { return shown == Shown::Sheet && sheet->inside; }
    /// The layout whose tab is chosen, also inside of its viewports and while a block is
    /// edited from there; null in model space.
    const Layout* current_layout() const;
    /// Its place, while the sheet itself is edited.
    std::optional<std::size_t> shown_layout() const;
    /// Null outside of viewports.
    const Viewport* edited_viewport() const;

    /// How the viewports of the sheets show the model.
    ViewportScenes viewport_scenes;

    /// Tabs picked beside the current one, for PUBLISH, in the order in which they were.
    std::vector<LayoutNumber> picked_layouts;

    /// How the model was plotted last in each format.
    std::map<PlotFormat, PlotSet> plotted;

    // --- its steps ---
    /// In the order in which they were made, wherever that was. Only a block has its own.
    UndoStack steps;
    UndoStack& shown_steps() { return shown == Shown::Block ? block->steps : steps; }
    /// Of the running command; empty between commands.
    UndoRecord open_record;
    /// Where a step is made.
    Space& space_of(const UndoRecord& step) { return step.sheet ? *sheet : whole(); }
    /// The sheet on which steps are made now, if one shows.
    std::optional<LayoutNumber> edited_sheet() const;

    // --- which drawing it is, and whether its file has all of it ---
    /// Given to one drawing of the program only.
    std::uint64_t serial = next_serial();
    std::optional<std::filesystem::path> path;
    /// The file from which it came, until it has one of its own: a DXF file or a backup.
    std::filesystem::path imported_from;
    /// The number of its present state: a job notes it at its start and knows at its end
    /// whether it wrote the present state. Each change leads to a new one, and a step that
    /// comes out as it began back to the one before.
    std::uint64_t changes = 0;
    std::uint64_t saved_changes = 0;
    /// Where its file lies (`platform::disk_of`).
    std::optional<std::uint64_t> disk;
    /// When the drawing's file was written, as we know it: another program may have
    /// replaced it since.
    std::optional<std::filesystem::file_time_type> file_time;
    /// When it came here. What others have saved since nobody has seen here.
    std::filesystem::file_time_type opened = std::filesystem::file_time_type::clock::now();

    std::shared_ptr<AutosaveFile> autosave;
    /// The autosave of an ended program that this drawing came from.
    std::optional<RecoveredFile> recovered_from;

    const std::string& name() const { return model.doc.name; }
    /// Until it is saved.
    bool is_opened_backup() const;
    /// How the interface calls it: an opened backup by its file, as the drawing itself may be open,
    /// too.
    std::string title() const;
    /// Zooming and panning inside of a viewport change it too.
    bool has_unsaved_changes() const;
    void note_change();
    /// The whole drawing with sheet and block merged back, as every file needs it.
    Document snapshot() const;

  private:
    static std::uint64_t next_serial();
};

}  // namespace quv
