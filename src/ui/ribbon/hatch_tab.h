#pragma once

#include "ui/ribbon/panels.h"

namespace quv::ui {

/// Panels of the ribbon tab for hatches: the gallery of fills, and the fields for the looks of a
/// hatch.
extern const PanelControls hatch_gallery, hatch_look_fields;

}  // namespace quv::ui
