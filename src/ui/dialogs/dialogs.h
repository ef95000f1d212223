#pragma once

#include "ui/frame/frame.h"

// Dialogs, which cover the rest of the program until the user has answered them. Each dialog has a
// type for its state, and `AllDialogs` lists these types. The function `show_dialog` for a type
// lays out the dialog and handles its buttons.
namespace quv::ui {

void show_dialog(Frame& frame, BoundaryCreation& creation);
void show_dialog(Frame& frame, DimStyleEditor& editor);
void show_dialog(Frame& frame, DraftingSettings& settings);
void show_dialog(Frame& frame, DrawingUnits& units);
void show_dialog(Frame& frame, FileChooser& chooser);
void show_dialog(Frame& frame, GraphicsPerformance&);
void show_dialog(Frame& frame, InsertLayouts& inserting);
void show_dialog(Frame& frame, LayerFilterEditor& editor);
void show_dialog(Frame& frame, LayerSettings& settings);
void show_dialog(Frame& frame, LayerStatesDialog& dialog);
void show_dialog(Frame& frame, Notice& notice);
void show_dialog(Frame& frame, PageSetup& setup);
void show_dialog(Frame& frame, PlotDialog& dialog);
void show_dialog(Frame& frame, ProgramOptions& options);
void show_dialog(Frame& frame, PublishDialog& dialog);
void show_dialog(Frame& frame, QuickAccessChoice& choice);
void show_dialog(Frame& frame, QuickSelect& filter);
void show_dialog(Frame& frame, RecoveryList& list);
void show_dialog(Frame& frame, RenameLayout& renaming);
void show_dialog(Frame& frame, SaveChanges& asked);
void show_dialog(Frame& frame, Survey& survey);
void show_dialog(Frame& frame, TextEditor& editor);
void show_dialog(Frame& frame, TextStyleEditor& editor);
void show_dialog(Frame& frame, ToolSearch& search);
void show_dialog(Frame& frame, UpdateOffer& offer);
void show_dialog(Frame& frame, WhatsNew& news);

/// Shows the window of the job that the user waits for. It covers everything else.
void show_job(Frame& frame);
/// Shows a ring with a gap that turns once a second, as a sign that the program is working.
void spinner(double seconds);

/// Opens the text editor when a command asks for a text of several lines. Closes the editor when
/// the command has its answer.
void follow_text_prompt(App& app);

bool a_dialog_is_open(const App& app);
/// Whether a dialog has opened that no frame has laid out yet.
bool has_unseen_dialog(const App& app, const SeenDialogs& seen);

}  // namespace quv::ui
