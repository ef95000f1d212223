#pragma once

#include <string_view>

namespace quv {

class App;

// "5 1/2" is one length where a drawing shows such fractions, and "5' 6" everywhere. So a blank
// behind "5" or "5'", which is Enter elsewhere, waits there until the next characters tell.
namespace open_length {

/// Whether a blank behind this text may belong to a length.
bool waits_behind(const App& app, std::string_view typed);
/// The blank was Enter after all, unless `next` goes on with the length: then what stands
/// before it is entered, and what stands behind it stays typed. Whatever a person does but
/// typing or moving the view comes here first. Whether something was entered.
bool enter(App& app, char next = ' ');

}  // namespace open_length
}  // namespace quv
