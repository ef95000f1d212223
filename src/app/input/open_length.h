#pragma once

#include <string_view>

namespace quv {

class App;

// "5 1/2" is one length where a drawing shows such fractions. So a blank behind a whole
// number, which is Enter elsewhere, waits there until the next characters tell.
namespace open_length {

/// Whether a blank behind this text may belong to a length.
bool waits_behind(const App& app, std::string_view typed);
/// What is typed next goes on with the length that waits, if one does.
bool goes_on(const App& app, std::string_view typed, char next);
/// The blank was Enter after all: the number before it is entered. What stands behind it
/// stays typed.
void enter(App& app);

}  // namespace open_length
}  // namespace quv
