#pragma once

#include <string>

#include "app/plotting/page_preview.h"
#include "ui/frame/frame.h"
#include "ui/toolkit/theme.h"

// What the dialogs that plot have in common.
namespace quv::ui {

/// The page as it will be written, its longest side so many points long at most.
void page_picture(Frame& frame, PagePreview& preview, PageWish wish, float longest_side);

/// How large that picture will be.
Size page_picture_size(const Frame& frame, const PageWish& wish, float longest_side);

/// Paper and how it lies.
void paper_row(std::string& paper, bool& landscape);

}  // namespace quv::ui
