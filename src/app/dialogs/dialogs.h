#pragma once

#include "app/dialogs/dialog_list.h"

namespace quv {

struct BoundaryCreation;
struct DimStyleEditor;
struct DraftingSettings;
struct DrawingUnits;
struct FileChooser;
struct GraphicsPerformance;
struct InsertLayouts;
struct LayerFilterEditor;
struct LayerSettings;
struct LayerStatesDialog;
struct Notice;
struct PageSetup;
struct PlotDialog;
struct ProgramOptions;
struct PublishDialog;
struct QuickAccessChoice;
struct QuickSelect;
struct RecoveryList;
struct RenameLayout;
struct SaveChanges;
struct Survey;
struct TextEditor;
struct TextStyleEditor;
struct ToolSearch;
struct UpdateOffer;
struct WhatsNew;

/// All dialogs, each by the type of its state. They are laid out in this order, so a later one
/// stands in front of an earlier one, and Escape closes it first. The function that lays out a
/// dialog is in `ui/dialogs`.
// clang-format off
using AllDialogs = DialogList<
    Dialog<UpdateOffer>,  // stands behind all other dialogs, which are answered first
    Dialog<DrawingUnits, DialogRules{.escape_closes = true, .holds_drawings = true}>,
    Dialog<DraftingSettings, DialogRules{.escape_closes = true, .holds_drawings = true}>,
    Dialog<PageSetup, DialogRules{.escape_closes = true, .holds_drawings = true}>,
    Dialog<PlotDialog, DialogRules{.escape_closes = true, .holds_drawings = true}>,
    Dialog<PublishDialog, DialogRules{.escape_closes = true, .holds_drawings = true}>,
    Dialog<QuickAccessChoice, DialogRules{.escape_closes = true}>,
    Dialog<ProgramOptions, DialogRules{.escape_closes = true}>,
    Dialog<Survey, DialogRules{.escape_closes = true}>,
    Dialog<WhatsNew, DialogRules{.escape_closes = true}>,
    Dialog<BoundaryCreation, DialogRules{.escape_closes = true}>,
    Dialog<TextStyleEditor, DialogRules{.escape_closes = true, .holds_drawings = true}>,
    Dialog<DimStyleEditor, DialogRules{.escape_closes = true, .holds_drawings = true}>,
    Dialog<LayerFilterEditor, DialogRules{.escape_closes = true, .holds_drawings = true}>,
    Dialog<LayerStatesDialog, DialogRules{.escape_closes = true, .holds_drawings = true}>,
    Dialog<LayerSettings, DialogRules{.escape_closes = true}>,
    Dialog<InsertLayouts, DialogRules{.escape_closes = true, .holds_drawings = true}>,
    Dialog<GraphicsPerformance, DialogRules{.escape_closes = true}>,
    Dialog<RenameLayout, DialogRules{.escape_closes = true, .holds_drawings = true}>,
    Dialog<TextEditor, DialogRules{.escape_closes = true, .holds_drawings = true}>,
    Dialog<QuickSelect, DialogRules{.escape_closes = true, .holds_drawings = true}>,
    Dialog<ToolSearch, DialogRules{.escape_closes = true}>,
    Dialog<SaveChanges, DialogRules{.escape_closes = true, .holds_drawings = true}>,
    Dialog<RecoveryList>,
    Dialog<Notice, DialogRules{.escape_closes = true, .holds_drawings = true}>,
    Dialog<FileChooser, DialogRules{.escape_closes = true, .holds_drawings = true}>>;
// clang-format on

using Dialogs = OpenDialogs<AllDialogs>;

}  // namespace quv
