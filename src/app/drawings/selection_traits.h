#pragma once

#include <cstddef>
#include <optional>

#include "model/document.h"

namespace quv {

/// What menus need to know of several objects before they offer what can be done with them.
struct SelectionTraits {
    std::size_t count = 0, locked = 0;
    std::optional<EntityIndex> first;
    bool one_type = true;  // as users tell them apart

    bool holds_compound = false;    // an object that EXPLODE can take apart
    bool can_explode = false;       // … and one on an unlocked layer
    bool is_grouped = false;        // so that UNGROUP finds something
    bool has_own_dim_text = false;  // in place of what was measured

    std::size_t annotations = 0, annotative = 0;
    bool all_annotative() const { return annotative == annotations; }

    bool can_change() const { return locked < count; }
};
SelectionTraits traits_of(const Document& doc, const std::vector<EntityIndex>& objects);

/// The dimensions among them whose text was typed, where it can be taken back.
std::vector<EntityIndex> with_own_dim_text(const Document& doc,
                                           const std::vector<EntityIndex>& objects);

}  // namespace quv
