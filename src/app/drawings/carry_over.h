#pragma once

#include "model/edit.h"

namespace quv {

struct Drawing;
struct Space;

/// The model's document is the whole drawing, and an open sheet a copy of a part of it.
/// When one of them has been edited, the other takes over what is different now.
struct CarriedOver {
    Space* to = nullptr;  // none without an open sheet
    Changes changes;
};
CarriedOver carry_over(Drawing& drawing, const Space& edited);

}  // namespace quv
