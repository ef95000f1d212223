#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "model/geom_kinds.h"

namespace quv {

/// The kinds of Geom, in the order of its alternatives.
// clang-format off
enum class GeomKind : std::uint8_t {
    Line, Circle, Arc, Pline, Ellipse, Text, Point, Spline, Insert, Hatch, Solid, Donut, Wipeout,
    Leader, Dim, Table, Other
};
// clang-format on
inline constexpr std::size_t geom_kind_count = std::variant_size_v<Geom>;

/// What every part of the program needs to know of a kind, in one place.
struct GeomKindInfo {
    std::string_view name;         // as users see it: "Polyline"
    std::string_view record_name;  // "Pline", as record texts begin
    std::string_view native_type;  // "type" in the native file: "pline"
    std::uint8_t filter_bit;       // of the selection filter
};
const GeomKindInfo& kind_info(GeomKind kind);

/// One object of a drawing: common properties around one geometry. An empty
/// slot of the entity store is an entity whose `hidden` says so.
struct Entity {
    enum Visibility : std::uint8_t { Shown = 0, Hidden = 1, EmptySlot = 2 };

    std::uint64_t id = 0;  // 0 until stored
    Props props;
    Geom geom = Other{};
    std::uint32_t layer = 0;
    std::int32_t dorder = 0;
    std::uint32_t group = 0;  // 0: in no group
    Color color;
    std::int16_t lw = lineweight::by_layer;
    std::uint8_t lt = linetype::by_layer;
    std::uint8_t hidden = Shown;

    GeomKind kind() const { return static_cast<GeomKind>(geom.index()); }
    bool live() const { return hidden != EmptySlot; }

    /// The geometry as this kind, or null.
    template <class Kind>
    const Kind* as() const {
        return std::get_if<Kind>(&geom);
    }
    const Hatch* hatch() const { return payload<Hatch>(); }
    const Dim* dim() const { return payload<Dim>(); }
    const Table* table() const { return payload<Table>(); }

    /// "Multiline text", "Array" … : the kind's name, told apart where users do.
    std::string_view display_name() const;

    /// Keeps only transparency, constant width and linetype scale of the properties.
    void retain_style_props();
    double linetype_scale() const;
    /// An own transparency from 0 to 90 percent.
    std::optional<double> object_transparency() const;

    /// The annotation scales when annotative, in order; absent otherwise.
    std::optional<std::vector<double>> anno_scales() const;
    void set_anno_scales(const std::optional<std::vector<double>>& scales);

    /// A new entity with this one's properties, layer, order and looks (id 0, no group, shown).
    Entity with_geom(Geom new_geom) const;

    /// A line with the boolean property "constructionRay": true for a ray, false
    /// for an endless line; its points at least 1e-12 apart.
    bool is_construction_line() const;

    friend bool operator==(const Entity&, const Entity&) = default;

  private:
    template <class Kind>
    const Kind* payload() const {
        const auto* box = std::get_if<Shared<Kind>>(&geom);
        return box ? box->get() : nullptr;
    }
};
static_assert(sizeof(Entity) <= 112, "a million entities have to stay small");

/// Every field in order, numbers in their shortest form: equal texts mean the
/// same shape.
std::string record_text(const Geom& geom);

}  // namespace quv
