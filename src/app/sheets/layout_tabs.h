#pragma once

#include <functional>
#include <string>
#include <vector>

#include "base/result.h"
#include "model/layouts/layout_edits.h"

namespace quv {

class App;

/// The dialog that renames a layout.
struct RenameLayout {
    LayoutNumber layout = 0;
    std::string name;
    bool appears = true;
};

// The actions of the layout tabs and their menus.
namespace layout_tabs {

/// Adds a tab to the picked ones or, if it is among them, removes it. A click with Ctrl does this.
/// PUBLISH then offers the picked layouts.
void pick(App& app, LayoutNumber layout);
void pick_all(App& app);
/// Returns the picked layouts that still exist, in the order in which they were picked.
std::vector<LayoutNumber> picked(const App& app);
void show(App& app, LayoutNumber layout);

void copy(App& app, LayoutNumber layout);
void rename(App& app, LayoutNumber layout, std::string_view name);
void remove(App& app, LayoutNumber layout);
void move(App& app, LayoutNumber layout, layout::Side side);
void plot(App& app, LayoutNumber layout);

/// A function that changes the drawing's layouts. It returns a message for the user, or the reason
/// why it has failed.
using Change = std::function<Result<std::string>(EditContext&)>;
bool change(App& app, std::string label, const Change& make);

}  // namespace layout_tabs
}  // namespace quv
