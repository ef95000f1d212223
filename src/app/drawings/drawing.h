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

/// The viewport of the open sheet through which the user edits the model.
struct EditedViewport {
    std::size_t viewport = 0;  // index among the viewports of the layout
    /// The part of the model that the viewport shows, as the drawing stores it. Zooming and panning
    /// change the stored value only when the viewport is left or the drawing is saved.
    layout::ViewportView view;
    /// The scale of the viewport without the effect of zooming: the scale when the user began to
    /// edit the viewport, or the last one that he has set by a command such as VPSCALE.
    double chosen_scale = 1;
    View model_view;  // view of model space, to be restored when the viewport is left
};

/// The space of an open sheet. Its document is a copy of the layout's objects, on which the user
/// works.
struct OpenSheet : Space {
    LayoutNumber layout = 0;
    std::optional<EditedViewport> inside;
};

/// The space of the block editor: the objects of the block that is being edited. It has undo steps
/// of its own.
struct OpenBlock : Space {
    std::string name;
    UndoStack steps;
    bool from_sheet = false;  // whether closing the editor leads back to a sheet
    /// Whether the drawing had no unsaved changes when the block editor was opened.
    bool drawing_saved = false;
};

/// Everything that belongs to one open drawing. The App holds each drawing by a pointer, so
/// choosing another tab moves no data.
struct Drawing {
    Drawing() = default;
    /// Makes an open drawing from a document, such as one that was read from a file.
    explicit Drawing(Document document);

    // --- the spaces of the drawing ---
    /// Model space. Its document always holds the whole drawing, with the objects of all sheets.
    /// Only the changes of an open block are missing until the block editor is closed.
    Space model;
    constraints::Enforcer constraints;  // between objects of the model
    std::optional<OpenSheet> sheet;
    std::optional<OpenBlock> block;
    enum class Shown : std::uint8_t { Model, Sheet, Block } shown = Shown::Model;

    /// Returns the space that the user sees and edits. While a viewport is edited, this is the
    /// model.
    Space& space();
    const Space& space() const { return const_cast<Drawing*>(this)->space(); }
    /// Returns the space whose document is the whole drawing. This is model space, whose document
    /// also holds the layouts and their objects. In the block editor, returns the open block, which
    /// is edited like a drawing of its own.
    Space& whole_drawing_space() { return shown == Shown::Block ? *block : model; }
    /// Whether the user edits a sheet itself, and not the model through one of its viewports.
    bool on_paper() const { return shown == Shown::Sheet && !sheet->inside; }
    bool in_viewport() const { return shown == Shown::Sheet && sheet->inside; }
    /// Returns the layout whose tab is chosen, also while the user edits one of its viewports or a
    /// block; null in model space.
    const Layout* current_layout() const;
    /// Returns the index of the current layout while the user edits its sheet; nothing in a
    /// viewport, in the block editor and in model space.
    std::optional<std::size_t> shown_layout() const;
    /// Returns the viewport through which the user edits the model; null if there is none.
    const Viewport* edited_viewport() const;

    /// The scenes of the model as the viewports show them, with their own layers and annotation
    /// scales.
    ViewportScenes viewport_scenes;

    /// Layouts whose tabs the user has picked in addition to the current one, in the order of the
    /// picks. PUBLISH plots them.
    std::vector<LayoutNumber> picked_layouts;

    /// The settings with which the model was plotted last, for each file format.
    std::map<PlotFormat, PlotSet> plotted;

    // --- undo steps ---
    /// The undo steps of the model and of all sheets, in the order in which they were made. An open
    /// block has a list of its own.
    UndoStack steps;
    UndoStack& shown_steps() { return shown == Shown::Block ? block->steps : steps; }
    /// The undo step of the running command. Empty between commands.
    UndoRecord open_record;
    /// Returns the space in which an undo step changes objects. If the step belongs to a sheet,
    /// this sheet must be open.
    Space& space_of(const UndoRecord& step) { return step.sheet ? *sheet : whole_drawing_space(); }
    /// Returns the number of the sheet to which new undo steps belong; nothing if they belong to
    /// the model or to an open block.
    std::optional<LayoutNumber> edited_sheet() const;

    // --- the identity of the drawing, and the state of its file ---
    /// Identifies the drawing as long as the program runs. Two drawings never have the same number.
    std::uint64_t serial = next_serial();
    /// The file of the drawing; absent until the drawing is saved.
    std::optional<std::filesystem::path> path;
    /// The DXF file or backup from which the drawing was read. A save must not replace this file,
    /// so `path` is absent. Once the drawing is saved and has a `path`, `imported_from` is ignored.
    std::filesystem::path imported_from;
    /// The number of the drawing's present state. Each change gives the drawing a new number. If an
    /// undo step has changed nothing in the end, the drawing gets its earlier number back. A job
    /// that saves the drawing compares this number at its start and at its end, to find out whether
    /// anything was edited meanwhile.
    std::uint64_t changes = 0;
    std::uint64_t saved_changes = 0;  // value of `changes` at the last save
    /// The number of the disk on which the drawing's file lies (`platform::disk_of`).
    std::optional<std::uint64_t> disk;
    /// The time of the drawing's file when this program read or wrote it last. If the file has
    /// another time now, another program has replaced it.
    std::optional<std::filesystem::file_time_type> file_time;
    /// When the drawing was opened or made. If another user has saved the file later, it may hold
    /// changes that this user has never seen.
    std::filesystem::file_time_type opened = std::filesystem::file_time_type::clock::now();

    std::shared_ptr<AutosaveFile> autosave;
    /// The autosave from which this drawing was recovered, after the program had ended without a
    /// save.
    std::optional<RecoveredFile> recovered_from;

    const std::string& name() const { return model.doc.name; }
    /// Whether the drawing was read from a backup and has not been saved since.
    bool is_opened_backup() const;
    /// Returns the name that the interface shows. For an opened backup this is the name of the
    /// backup file, since the drawing itself may be open, too.
    std::string title() const;
    /// Whether the drawing differs from its file. Zooming and panning inside of a viewport count as
    /// changes. As long as the block editor is open, the result is true.
    bool has_unsaved_changes() const;
    /// Notes that the drawing has changed: sets `changes` to a number that it has not had before.
    void note_change();
    /// Returns a copy of the whole drawing to be written to a file. It includes the changes of an
    /// open block and the present view of an edited viewport.
    Document snapshot() const;

  private:
    static std::uint64_t next_serial();
};

}  // namespace quv
