#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>
#include <set>
#include <string>
#include <variant>
#include <vector>

#include "commands/log_line.h"
#include "commands/prompt.h"
#include "formats/clipboard.h"
#include "model/edit.h"
#include "model/selection.h"
#include "model/styles/styles.h"

// What a command may use during one step. A step begins when the command gets an input, and ends
// when it asks for the next one.
namespace quv {

class Scene;

// --- actions that a step may ask of the application, which carries them out after the step ---

struct ZoomExtents {};
struct ZoomWindow {
    BBox box;
    bool margin = false;
};
struct ZoomBy {
    double factor;
};
struct RebuildScene {};
struct SetSelection {
    Picks picks;
};
struct FillWithTestObjects {
    std::uint64_t count;
};
struct OpenStyleManager {
    bool dimensions;
};
struct EditBlock {
    std::string name;
};
struct CloseBlockEditor {
    bool save;
};
/// Writes entities to a new file that the user chooses.
struct WriteDrawing {
    std::string name;  // name of the written block; empty if selected objects are written
    std::vector<Entity> entities;
};
struct SwitchSpace {
    std::optional<LayoutNumber> layout;  // the layout to show; absent for model space
};
struct RestoreView {
    P center;
    double scale;
};
struct SetDraftingToggle {
    enum class What : std::uint8_t { Grid, Snap, Isometric, Lineweights } what;
    enum class To : std::uint8_t { Off, On, Toggle } to;
};
/// Gives the Plot dialog the area that it has asked the user to pick.
struct PlotWindowPicked {
    BBox window;
};
/// Tells the user if this file, which was just read, is open in another tab with unsaved changes.
struct TellUnsaved {
    std::filesystem::path read;
};
/// Offers the new content of the clipboard to other running copies of the program.
struct PublishClipboard {};
using AppAction =
    std::variant<ZoomExtents, ZoomWindow, ZoomBy, RebuildScene, SetSelection, FillWithTestObjects,
                 OpenStyleManager, EditBlock, CloseBlockEditor, WriteDrawing, SwitchSpace,
                 RestoreView, SetDraftingToggle, PlotWindowPicked, TellUnsaved, PublishClipboard>;

/// What commands remember from one run to the next, for all open drawings together.
struct CommandMemory {
    double donut_inner = 10, donut_outer = 20;
    ClipboardContent clipboard;
    /// Drawings in which the user was already warned about text that is too small to read. An entry
    /// has the serial number of the drawing. Its second value is true for the warning about texts,
    /// and false for the one about dimensions and leaders.
    std::set<std::pair<std::uint64_t, bool>> told_of_small_letters;
};

/// What a command may read and change during one step. Valid only until the step ends.
struct StepContext {
    EditContext& edit;
    const Scene& scene;
    CommandMemory& memory;
    std::vector<LogLine>& log;
    std::vector<AppAction>& actions;
    /// Objects that the command has skipped because they are locked or hidden. The log says how
    /// many objects were skipped.
    Picks& left_out;
    /// Id of the linear dimension that was drawn last in this space (model, sheet or block). The
    /// dimension may have been erased since.
    std::optional<std::uint64_t>& last_linear_dimension;
    DisplayToggles toggles;
    std::uint64_t drawing_serial = 0;              // serial number of the drawing
    std::optional<std::filesystem::path> file;     // path of the drawing; absent before it is saved
    std::optional<std::string_view> edited_block;  // name of the block that is being edited
    std::optional<std::size_t> layout;  // index of the layout whose sheet is being edited
    double pick_tolerance = 0;          // how far a click may miss an object, in drawing units
    double scale = 1;                   // pixels per drawing unit
    BBox visible;                       // area that the canvas or the edited viewport shows
    BBox extents;
    KindFilter filter = 0;
    /// Position of the pointer at a click, before object snap or the grid corrected the point.
    std::optional<P> pointer;
    const Selection* selection = nullptr;
    /// Whether the user has selected everything at once, for example by typing ALL. The input then
    /// holds all visible objects.
    bool took_all = false;
    /// The whole drawing with all layouts. While a sheet or a block is edited, the document of
    /// `edit` usually has only the objects of this sheet or block.
    const Document* whole_drawing = nullptr;
};

}  // namespace quv
