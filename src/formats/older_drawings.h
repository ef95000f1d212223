#pragma once

#include "model/document.h"

namespace quv {

/// Drawings from elsewhere and from older versions leave open what the program relies on: every
/// object names its style, and every block and style says in which unit it counts. Here they are
/// told, so that all looks as before.
void tell_what_is_missing(Document& drawing);

}  // namespace quv
