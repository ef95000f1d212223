#pragma once

#include "ui/frame/frame.h"

// Windows that keep the user from everything else. `AllDialogs` lists them by their
// states; how each is laid out, and what its buttons do, stands in its own file.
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

/// The job that somebody waits for covers everything.
void show_job(Frame& frame);
/// Turns once a second while something runs.
void spinner(double seconds);

/// The text editor is open while a command asks for a text of several lines.
void follow_text_prompt(App& app);

bool a_dialog_is_open(const App& app);
/// One has opened that no frame has laid out yet.
bool has_unseen_dialog(const App& app, const SeenDialogs& seen);

}  // namespace quv::ui
