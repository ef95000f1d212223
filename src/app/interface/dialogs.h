/*
 * Names the state types of the dialogs and puts them into one list, `AllDialogs`, from which
 * `OpenDialogs` makes the type `Dialogs`. The place in the list and the `escape_rank` are
 * independent of each other: `FileChooser` is last and has rank 1, while `UpdateOffer` is first
 * and has none. The ranks run from 1 to 23, each used once. A new dialog needs a declaration, a
 * place in the list and, if it is to have a rank, a number that is still free.
 */
#pragma once

#include "app/interface/dialog_list.h"

namespace quv {

// The list below only names these types, so declarations are enough and this header needn't
// include a file for each dialog. Code that uses the members of a state must include its
// definition.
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

/// Every dialog by its state, in the order in which they are laid out: a later one
/// stands in front. `ui/dialogs` has a file for each.
// clang-format off
using AllDialogs = DialogList<
    Dialog<UpdateOffer>,  // behind all others: they are answered before it
    Dialog<DrawingUnits, {.escape_rank = 10, .holds_drawings = true}>,
    Dialog<DraftingSettings, {.escape_rank = 11, .holds_drawings = true}>,
    Dialog<PageSetup, {.escape_rank = 9, .holds_drawings = true}>,
    Dialog<PlotDialog, {.escape_rank = 8, .holds_drawings = true}>,
    Dialog<PublishDialog, {.escape_rank = 7, .holds_drawings = true}>,
    Dialog<QuickAccessChoice, {.escape_rank = 6}>,
    Dialog<ProgramOptions, {.escape_rank = 5}>,
    Dialog<Survey, {.escape_rank = 23}>,
    Dialog<WhatsNew, {.escape_rank = 22}>,
    Dialog<BoundaryCreation, {.escape_rank = 12}>,
    Dialog<TextStyleEditor, {.escape_rank = 13, .holds_drawings = true}>,
    Dialog<DimStyleEditor, {.escape_rank = 14, .holds_drawings = true}>,
    Dialog<LayerFilterEditor, {.escape_rank = 15, .holds_drawings = true}>,
    Dialog<LayerStatesDialog, {.escape_rank = 16, .holds_drawings = true}>,
    Dialog<LayerSettings, {.escape_rank = 17}>,
    Dialog<InsertLayouts, {.escape_rank = 18, .holds_drawings = true}>,
    Dialog<GraphicsPerformance, {.escape_rank = 21}>,
    Dialog<RenameLayout, {.escape_rank = 19, .holds_drawings = true}>,
    Dialog<TextEditor, {.escape_rank = 20, .holds_drawings = true}>,
    Dialog<QuickSelect, {.escape_rank = 3, .holds_drawings = true}>,
    Dialog<ToolSearch, {.escape_rank = 4}>,
    Dialog<SaveChanges, {.holds_drawings = true}>,
    Dialog<RecoveryList>,
    Dialog<Notice, {.escape_rank = 2, .holds_drawings = true}>,
    Dialog<FileChooser, {.escape_rank = 1, .holds_drawings = true}>>;
// clang-format on

using Dialogs = OpenDialogs<AllDialogs>;

}  // namespace quv
