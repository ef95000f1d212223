#pragma once

#include <cstddef>
#include <optional>

namespace quv {

class App;
struct Drawing;

// Unsaved drawings are written aside now and then, and offered again when the
// program that held them has ended.
namespace recovery {

/// Writes them when it is time; after how many seconds that may be so.
std::optional<double> autosave_when_due(App& app);
/// Before the program ends without a question.
void autosave_at_once(App& app);
/// The program has ended, and others may offer them. A disk that doesn't answer would keep its
/// process for long, with all that it has locked.
void release_autosaves(App& app);
/// After a breakdown that may have damaged the drawings: writes the n-th one where it
/// replaces no earlier autosave. For a process of its own; false when there are no more.
bool rescue(const App& app, std::size_t n);
/// Once a drawing is saved or given up.
void discard_autosave(Drawing& of);

/// Lists what ended programs have left.
void offer(App& app);
void open(App& app, std::size_t row);
/// Asks first: nothing brings the drawing back.
void remove(App& app, std::size_t row);

}  // namespace recovery
}  // namespace quv
