#include "commands/view/isoplane.h"

#include "base/text.h"

namespace quv::isoplane {

std::string choose(EditContext& edit, std::string_view plane, Undo undo) {
    undo == Undo::Step ? edit.set("isoplane", plane) : edit.remember("isoplane", plane);
    return message("<Isoplane {}{}>", ascii_upper(plane.substr(0, 1)), plane.substr(1));
}

}  // namespace quv::isoplane
