#pragma once

#include "model/edit.h"

namespace quv {

struct Drawing;
struct Space;

/// The result of `carry_over`: the model or sheet that it has updated, and the changes there.
struct CarriedOver {
    Space* to = nullptr;  // the model or sheet that got the changes; null if none did
    Changes changes;
};
/// Brings the two copies of an open sheet's objects up to date after an edit. One copy is in the
/// document of the model, which holds the whole drawing. The other one is in the document of the
/// open sheet. Copies the changes from the edited space to the other one.
CarriedOver carry_over(Drawing& drawing, const Space& edited);

}  // namespace quv
