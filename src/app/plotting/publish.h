#pragma once

#include <vector>

#include "app/plotting/page_preview.h"

namespace quv {

/// The dialog that writes several layouts into one PDF file.
struct PublishDialog {
    std::vector<LayoutNumber> sheets;  // layouts to publish, each on a page of its own
    std::size_t selected = 0;          // index in `sheets` of the layout that the preview shows
    double lw_mul = 1;
    bool mono = false;
    PagePreview preview;
};

namespace publish {

/// Opens the dialog for the picked layouts. If none are picked, the dialog publishes the current
/// layout. If the user is in model space, where no layout is current, it publishes all layouts.
void open_dialog(App& app, const std::vector<LayoutNumber>& picked = {});
void write(App& app, const PublishDialog& publishing);

}  // namespace publish
}  // namespace quv
