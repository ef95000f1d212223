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

// What a command works with while it answers one input.
namespace quv {

class Scene;

// --- what a step may ask of the application, carried out after it ----------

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
/// Into a file of their own, which the user chooses.
struct WriteDrawing {
    std::string name;  // proposed
    std::vector<Entity> entities;
};
struct SwitchSpace {
    std::optional<LayoutNumber> layout;  // absent: model space
};
struct RestoreView {
    P center;
    double scale;
};
struct SetDraftingToggle {
    enum class What : std::uint8_t { Grid, Snap, Isometric, Lineweights } what;
    enum class To : std::uint8_t { Off, On, Toggle } to;
};
/// The area that the Plot dialog has asked for.
struct PlotWindowPicked {
    BBox window;
};
/// A file was read that may be open in another tab.
struct TellUnsaved {
    std::filesystem::path read;
};
/// The clipboard has new content for other running copies of the program.
struct PublishClipboard {};
using AppAction =
    std::variant<ZoomExtents, ZoomWindow, ZoomBy, RebuildScene, SetSelection, FillWithTestObjects,
                 OpenStyleManager, EditBlock, CloseBlockEditor, WriteDrawing, SwitchSpace,
                 RestoreView, SetDraftingToggle, PlotWindowPicked, TellUnsaved, PublishClipboard>;

/// What commands remember from one run to the next; one for the program.
struct CommandMemory {
    double donut_inner = 10, donut_outer = 20;
    ClipboardContent clipboard;
    /// Drawings, by their serial numbers, and whether it was said of texts or of dimensions.
    std::set<std::pair<std::uint64_t, bool>> told_of_small_letters;
};

/// What a step works with. Valid during that step only.
struct StepContext {
    EditContext& edit;
    const Scene& scene;
    CommandMemory& memory;
    std::vector<LogLine>& log;
    std::vector<AppAction>& actions;
    /// What the command has not changed because it is locked or doesn't show, as the log tells.
    Picks& left_out;
    /// Its id, of the space. It may be gone by now.
    std::optional<std::uint64_t>& last_linear_dimension;
    DisplayToggles toggles;
    std::uint64_t drawing = 0;                     // its serial number
    std::optional<std::filesystem::path> file;     // once it has been saved
    std::optional<std::string_view> edited_block;  // while the block editor is open
    std::optional<std::size_t> layout;  // the place of the sheet that is shown and edited
    double pick_tolerance = 0;          // drawing units
    double scale = 1;                   // pixels per drawing unit
    BBox visible;                       // what the canvas or the edited viewport shows
    BBox extents;
    KindFilter filter = 0;
    std::optional<P> pointer;  // where it was itself, when a click has given the point
    const Selection* selection = nullptr;
    /// The objects of the answer are all that shows, rather than some that were chosen.
    bool took_all = false;
    /// With all sheets, also while one of them or a block is edited.
    const Document* model = nullptr;
};

}  // namespace quv
