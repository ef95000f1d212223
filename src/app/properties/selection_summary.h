#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "app/properties/property.h"
#include "commands/prompt.h"
#include "model/document.h"

namespace quv {

/// What several objects have of one property.
struct CommonValue {
    enum State : std::uint8_t { Missing, Same, Varies };  // some have none; all agree; they don't
    State state = Missing;
    PropertyValue value = 0.0;  // of the first one

    bool same() const { return state == Same; }
};

/// The selected objects as palettes, menus and tabs need to know them: looked through once.
struct SelectionSummary {
    struct Type {
        std::string_view name;
        std::size_t count;
        EntityIndex first;
    };
    std::vector<Type> types;  // in the order in which they were selected
    std::size_t selected = 0;

    // --- of the chosen type ---
    Picks objects;
    std::size_t locked = 0;  // stay as they are
    std::uint32_t kinds = 0;
    bool holds_compound = false;    // an object that EXPLODE can take apart
    bool can_explode = false;       // … and one on an unlocked layer
    bool has_own_dim_text = false;  // in place of what was measured
    bool in_groups = false;
    /// What may be annotative, and what is.
    std::size_t annotations = 0, annotative_ones = 0;

    bool has(GeomKind kind) const { return kinds >> static_cast<int>(kind) & 1; }
    bool only(GeomKind kind) const { return kinds == 1u << static_cast<int>(kind); }
    bool has_annotations() const { return annotations > 0; }
    bool can_change() const { return locked < objects.size() || objects.empty(); }

    struct Annotative {
        std::size_t count = 0;
        std::string scales;  // "1:1, 1:50"
    };
    /// Found when somebody asks for them.
    mutable std::map<const Property*, CommonValue> common;
    mutable std::optional<Annotative> annotative;
};
/// Of a type, or of all.
SelectionSummary summarize(const Document& doc, const Picks& selected, std::string_view type = {});

/// The dimensions among them whose text was typed, where it can be taken back.
Picks with_own_dim_text(const Document& doc, const Picks& objects);

}  // namespace quv
