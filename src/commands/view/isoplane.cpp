/*
 * Stores the plane, with `undo` choosing between `set` and `remember`, and words the message.
 */
#include "commands/view/isoplane.h"

#include "base/text.h"
#include "model/settings.h"

namespace quv::isoplane {

std::string choose(EditContext& edit, std::string_view plane, Undo undo) {
    undo == Undo::Step ? setting::set(edit, "isoplane", plane)
                       : setting::remember(edit, "isoplane", plane);
    // "left" becomes "<Isoplane Left>"; the plane must not be empty, or `substr(1)` throws.
    return message("<Isoplane {}{}>", ascii_upper(plane.substr(0, 1)), plane.substr(1));
}

}  // namespace quv::isoplane
