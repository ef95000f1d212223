#pragma once

#include <string>

#include "app/plotting/page_preview.h"
#include "ui/frame/frame.h"
#include "ui/toolkit/theme.h"

// Parts of the dialogs Plot, Publish and Page Setup: the preview of a page, and the choice of
// paper.
namespace quv::ui {

/// Shows how the plotted page will look. The longest side of the picture has at most `longest_side`
/// points.
void page_picture(Frame& frame, PagePreview& preview, PageRequest request, float longest_side);

/// Returns the size of the picture that `page_picture` shows.
Size page_picture_size(const Frame& frame, const PageRequest& request, float longest_side);

/// Lays out the choices of paper size and orientation.
void paper_row(std::string& paper, bool& landscape);

}  // namespace quv::ui
