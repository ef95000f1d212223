#pragma once

#include <functional>
#include <string>
#include <vector>

#include "base/result.h"
#include "model/layouts/layout_edits.h"

namespace quv {

class App;

/// The dialog that asks for another name.
struct RenameLayout {
    LayoutNumber layout = 0;
    std::string name;
    bool appears = true;
};

// What the tabs of the sheets and their menus do.
namespace layout_tabs {

/// Ctrl picks tabs beside the current one, for PUBLISH; once more lets go of them.
void pick(App& app, LayoutNumber layout);
void pick_all(App& app);
/// Those that are still there, in the order in which they were picked.
std::vector<LayoutNumber> picked(const App& app);
void show(App& app, LayoutNumber layout);

void copy(App& app, LayoutNumber layout);
void rename(App& app, LayoutNumber layout, std::string_view name);
void remove(App& app, LayoutNumber layout);
void move(App& app, LayoutNumber layout, layout::Side side);
void plot(App& app, LayoutNumber layout);

/// Changes the drawing's layouts in one step, and tells what was done or why not. While
/// a block is open nothing can be.
using Change = std::function<Result<std::string>(EditContext&)>;
bool change(App& app, std::string label, const Change& make);

}  // namespace layout_tabs
}  // namespace quv
