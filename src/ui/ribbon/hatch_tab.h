#pragma once

#include "ui/ribbon/panels.h"

namespace quv::ui {

/// The larger panels of the tabs for hatches, each in a file of its own: the fills to
/// choose from, and how they look.
extern const PanelControls hatch_gallery, hatch_look_fields;

}  // namespace quv::ui
