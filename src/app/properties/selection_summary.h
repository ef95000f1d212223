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

/// The value of one property of several objects, if they agree.
struct CommonValue {
    /// `Missing`: an object has no such property. `Same`: all objects have this value. `Varies`:
    /// their values differ.
    enum State : std::uint8_t { Missing, Same, Varies };
    State state = Missing;
    PropertyValue value = 0.0;  // value of the first object

    bool same() const { return state == Same; }
};

/// What palettes, menus and ribbon tabs need to know about the selected objects. They all share
/// this summary, so the objects are searched only once.
struct SelectionSummary {
    struct Type {
        std::string_view name;
        std::size_t count;
        EntityIndex first;
    };
    std::vector<Type> types;  // types of the selected objects, in the order of selection
    std::size_t selected = 0;

    // --- about the objects of the chosen type, or about all selected objects ---
    Picks objects;
    std::size_t locked = 0;  // number of objects on locked layers, which can't be changed
    std::uint32_t kinds = 0;
    bool holds_compound = false;    // whether EXPLODE could take one of the objects apart
    bool can_explode = false;       // whether EXPLODE could take an unlocked object apart
    bool has_own_dim_text = false;  // whether the user has edited the text of a dimension
    bool in_groups = false;
    /// `annotations` is the number of objects that can be annotative. `annotative_ones` is the
    /// number of objects that are annotative.
    std::size_t annotations = 0, annotative_ones = 0;

    bool has(GeomKind kind) const { return kinds >> static_cast<int>(kind) & 1; }
    bool only(GeomKind kind) const { return kinds == 1u << static_cast<int>(kind); }
    bool has_annotations() const { return annotations > 0; }
    bool can_change() const { return locked < objects.size() || objects.empty(); }

    struct Annotative {
        std::size_t count = 0;
        std::string scales;  // all scales of the annotative objects, such as "1:1, 1:50"
    };
    /// The two members below are calculated when they are needed for the first time.
    mutable std::map<const Property*, CommonValue> common;
    mutable std::optional<Annotative> annotative;
};
/// Summarizes the selected objects of one type, or all of them if `type` is empty.
SelectionSummary summarize(const Document& doc, const Picks& selected, std::string_view type = {});

/// Returns the dimensions among `objects` that have a text of their own, which replaces or extends
/// the measured value. Leaves out dimensions on locked layers.
Picks with_own_dim_text(const Document& doc, const Picks& objects);

}  // namespace quv
