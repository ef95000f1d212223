#pragma once

#include <cstddef>
#include <optional>

namespace quv {

class App;
struct Drawing;

// Autosaves unsaved drawings at regular intervals. If the program has ended without a save, offers
// these drawings at the next start.
namespace recovery {

/// Autosaves all unsaved drawings if the next autosave is due. Returns the number of seconds until
/// it will be due; nothing if that isn't known yet.
std::optional<double> autosave_when_due(App& app);
/// Autosaves all unsaved drawings and waits until they are written. To be called before the program
/// ends without asking "Save changes?", for example after a crash.
void autosave_at_once(App& app);
/// Releases the locks of all autosaves at the end of the program, so that other running copies can
/// offer the drawings. Without this, a disk that doesn't answer could keep the process and its
/// locks for long.
void release_autosaves(App& app);
/// Autosaves the n-th open drawing after a crash that may have damaged it. Writes a new file, so
/// that no earlier autosave is replaced. To be called in a new process for each drawing. Returns
/// false if there is no n-th drawing.
bool rescue(const App& app, std::size_t n);
/// Deletes the autosaves of a drawing after it was saved, or after the user has discarded its
/// changes.
void discard_autosave(Drawing& of);

/// Opens the dialog that lists the unsaved drawings of earlier runs of quvCAD.
void offer(App& app);
/// Opens the drawing in a row of the recovery dialog.
void open(App& app, std::size_t row);
/// Deletes the drawing in a row of the recovery dialog. Asks first, since the drawing can't be
/// brought back.
void remove(App& app, std::size_t row);

}  // namespace recovery
}  // namespace quv
