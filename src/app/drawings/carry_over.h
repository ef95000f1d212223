#pragma once

#include "model/edit.h"

namespace quv {

struct Drawing;
struct Space;

/// The changes that `carry_over` has copied, and the space that has got them.
struct CarriedOver {
    Space* to = nullptr;  // null if no sheet is open
    Changes changes;
};
/// Brings the two copies of an open sheet's objects up to date after an edit. The model's document
/// holds the whole drawing, and the open sheet has a copy of its part. Copies what is different now
/// from the edited space to the other one.
CarriedOver carry_over(Drawing& drawing, const Space& edited);

}  // namespace quv
