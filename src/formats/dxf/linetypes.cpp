#include "formats/dxf/linetypes.h"

#include <algorithm>

#include "base/text.h"

namespace quv::io_dxf {
namespace {

/// Returns the name of a linetype without its size, and without the name of the attached drawing
/// that it came from: "HIDDEN" for "plan$0$HIDDENX2".
std::string_view bare_name(std::string_view name) {
    for (const std::string_view end_of_drawing : {"$0$", "|"}) {
        const std::size_t at = name.rfind(end_of_drawing);
        if (at != name.npos) name.remove_prefix(at + end_of_drawing.size());
    }
    if (!name.ends_with('2')) return name;
    name.remove_suffix(1);
    if (name.ends_with('X') || name.ends_with('x')) name.remove_suffix(1);
    return name;
}

/// Returns the built-in linetype with this name, or nothing if none has it.
std::optional<std::uint8_t> built_in(std::string_view name) {
    const std::uint8_t index = linetype::index_from_name(name);
    const bool known = index != linetype::continuous ||
                       equal_ignoring_case(name, linetype::name(linetype::continuous));
    return known ? std::optional(index) : std::nullopt;
}

/// Returns the built-in linetype with this name or a similar one: "Hidden" for "HIDDEN2".
std::optional<std::uint8_t> called_after(std::string_view name) {
    if (const auto index = built_in(name)) return index;
    const auto index = built_in(bare_name(name));
    return index >= linetype::continuous ? index : std::nullopt;
}

/// Returns the name of the built-in linetype with the most similar dashes.
std::string_view nearest(const Record& linetype) {
    constexpr std::int32_t element = 49;  // length of a dash; 0 for a dot, below 0 for a gap
    std::vector<double> dashes;
    bool has_gaps = false;
    for (const Group& group : linetype) {
        if (group.code != element) continue;
        const double length = number_or_zero(group.value());
        has_gaps |= length < 0;
        if (length >= 0) dashes.push_back(length);
    }
    if (!has_gaps || dashes.empty()) return "Continuous";
    const double longest = std::ranges::max(dashes);
    if (longest == 0) return "Dot";
    const auto short_ones =
        std::ranges::count_if(dashes, [&](double length) { return length <= longest / 2; });
    return short_ones == 0 ? "Dashed" : short_ones == 1 ? "Center" : "Phantom";
}

}  // namespace

Linetypes::Linetypes(const DxfGroups& file, RecordRange tables) {
    for (std::size_t i = tables.first; i < tables.last; ++i) {
        const Record record(file, i);
        if (record.name() != "LTYPE") continue;
        const std::string name = record.name(2);
        if (called_after(name)) continue;
        names_.add(name, static_cast<std::uint32_t>(looks_.size()));
        looks_.push_back({linetype::index_from_name(nearest(record)), record.has(49)});
    }
}

Linetypes::Look Linetypes::look_of(std::string_view name) const {
    if (const auto index = called_after(name)) return {*index, false};
    const auto* known = names_.find(name);
    return known ? looks_[known->second] : Look{linetype::continuous, false};
}

}  // namespace quv::io_dxf
