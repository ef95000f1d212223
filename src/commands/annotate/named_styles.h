#pragma once

#include <span>

#include "base/text.h"
#include "model/entity.h"

namespace quv::commands {

/// "name", or the first of "name$paste1", "name$paste2" … that is free.
template <class IsTaken>
std::string pasted_name(const std::string& name, const IsTaken& is_taken) {
    return is_taken(name) ? next_free_name(name + "$paste", is_taken) : name;
}

/// Brings the text and dimension styles that objects name into another drawing's
/// settings. A style that differs from one of the same name comes as
/// "name$paste1", and the objects follow. Whether anything was added.
bool merge_named_styles(Props& target, const Props& source,
                        std::span<const std::span<Entity>> objects);

}  // namespace quv::commands
