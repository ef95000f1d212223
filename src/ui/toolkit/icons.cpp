#include "ui/toolkit/icons.h"

namespace quv::ui {

// Nobody has drawn them yet: all widgets show their short texts.
bool paint_icon(std::string_view, const ScreenRect&, bool) { return false; }

}  // namespace quv::ui
