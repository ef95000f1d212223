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

/// Opens the dialog for the sheet that is shown. In model space, opens it for the first sheet.
void open(App& app);
void open_for(App& app, LayoutNumber layout);
/// Gives the layout its new paper, and shows the whole sheet.
void apply(App& app, const PageSetup& chosen);

}  // namespace page_setup
}  // namespace quv
