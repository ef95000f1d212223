#pragma once

#include <vector>

#include "app/plotting/page_preview.h"

namespace quv {

/// The dialog that writes several layouts into one PDF.
struct PublishDialog {
    std::vector<LayoutNumber> sheets;  // a page each
    std::size_t selected = 0;          // of these
    double lw_mul = 1;
    bool mono = false;
    PagePreview preview;
};

namespace publish {

/// With these layouts; without any, all of them from model space, and on a sheet
/// that one.
void open_dialog(App& app, const std::vector<LayoutNumber>& picked = {});
void write(App& app, const PublishDialog& publishing);

}  // namespace publish
}  // namespace quv
