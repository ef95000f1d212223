#pragma once

#include <span>

#include "base/text.h"
#include "model/edit.h"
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

/// Before that: a scale that was set by DIMSCALE may stand beside the styles of the source.
/// Where the target has another one, meant for another unit, it needs a record to come along.
void record_dim_scales(Props& source, const Props& target,
                       std::span<const std::span<Entity>> objects);

/// What belongs to this drawing counts in its units. For a style that came with an attached
/// drawing, this is the name of a copy that does; `growth` as in `own_dim_style`.
struct StyleForHere {
    std::string name;
    double growth = 1;
};
StyleForHere dim_style_for_here(EditContext& edit, std::string_view name);

}  // namespace quv::commands
