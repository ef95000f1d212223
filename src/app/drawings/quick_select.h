#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "app/properties/property.h"

namespace quv {

class App;

namespace quick_select {

/// What an object may be chosen by; it has either numbers or texts. Objects without such
/// a value have nothing.
struct Property {
    std::string_view name;
    std::optional<double> (*number)(const Entity&) = nullptr;
    std::optional<std::string_view> (*text)(const Document&, const Entity&,
                                            std::string& room) = nullptr;
    quv::Property::Kind kind = quv::Property::Kind::Number;
    /// Names are given by users: a typed one as the drawing spells it.
    std::string (*spelling)(const Document&, std::string_view typed) = nullptr;

    /// "=", "<", "Contains" …
    std::span<const std::string_view> comparisons() const;
};
std::span<const Property> properties();

inline constexpr std::string_view every_type = "Multiple", every_value = "Select all";

}  // namespace quick_select

/// The dialog of QSELECT: objects of one type whose property compares to a value.
struct QuickSelect {
    std::vector<std::string_view> types;  // of the objects that there are
    std::string_view type = quick_select::every_type;
    const quick_select::Property* property = &quick_select::properties().front();
    std::string_view comparison = "=";
    std::string value;
    bool in_selection = false;  // looks only there
    bool excludes = false;      // takes all others
    bool appends = false;       // what is selected stays so
    std::string_view refusal = {};

    void choose(const quick_select::Property& other);
};

namespace quick_select {

void open(App& app);
/// Selects the objects; false when the value can't be understood.
bool apply(App& app, QuickSelect& filter);

}  // namespace quick_select
}  // namespace quv
