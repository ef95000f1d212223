#pragma once

#include <string>

#include "model/document.h"

namespace quv {

class App;

/// The dialog that chooses the paper of a layout.
struct PageSetup {
    LayoutNumber layout = 0;
    std::string paper;
    bool landscape = true;
};

namespace page_setup {

/// For the sheet that shows; in model space for the first one.
void open(App& app);
void open_for(App& app, LayoutNumber layout);
/// Shows the sheet with its new paper.
void apply(App& app, const PageSetup& chosen);

}  // namespace page_setup
}  // namespace quv
