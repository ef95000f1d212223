#pragma once

#include <span>

#include "model/entity.h"

namespace quv::commands {

/// Brings the text and dimension styles that objects name into another drawing's
/// settings. A style that differs from one of the same name comes as
/// "name$paste1", and the objects follow. Whether anything was added.
bool merge_named_styles(Props& target, const Props& source,
                        std::span<const std::span<Entity>> objects);

}  // namespace quv::commands
