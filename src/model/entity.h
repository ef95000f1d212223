#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "model/geom_kinds.h"

namespace quv {

/// The kinds of geometry, in the order of the alternatives of `Geom`.
// clang-format off
enum class GeomKind : std::uint8_t {
    Line, Circle, Arc, Pline, Ellipse, Text, Point, Spline, Insert, Hatch, Solid, Donut, Wipeout,
    Leader, Dim, Table, Other
};
// clang-format on
inline constexpr std::size_t geom_kind_count = std::variant_size_v<Geom>;

/// The names of a kind of geometry, and its bit in filters. All parts of the program take these
/// from here.
struct GeomKindInfo {
    std::string_view name;         // as users see it, such as "Polyline"
    std::string_view record_name;  // first word of what `record_text` returns, such as "Pline"
    std::string_view native_type;  // "type" in the native file, such as "pline"
    std::uint8_t filter_bit;       // number of the kind's bit in a `KindFilter`
};
const GeomKindInfo& kind_info(GeomKind kind);

/// One object of a drawing: a geometry, and the properties that all kinds have. An empty slot of
/// the entity store is an entity whose `hidden` is `EmptySlot`.
struct Entity {
    enum Visibility : std::uint8_t { Shown = 0, Hidden = 1, EmptySlot = 2 };

    std::uint64_t id = 0;  // 0 until the entity is stored in a drawing
    Props props;
    Geom geom = Other{};
    std::uint32_t layer = 0;  // index in the drawing's list of layers
    std::int32_t dorder = 0;  // draw order: an entity with a higher number lies on top
    std::uint32_t group = 0;  // number that all entities of a group share; 0: in no group
    Color color;
    std::int16_t lw = lineweight::by_layer;  // lineweight in hundredths of a millimetre
    std::uint8_t lt = linetype::by_layer;    // number of the linetype: 0 is ByLayer, 1 is ByBlock
    std::uint8_t hidden = Shown;

    GeomKind kind() const { return static_cast<GeomKind>(geom.index()); }
    bool live() const { return hidden != EmptySlot; }

    /// Returns the geometry if it is of the kind `Kind`, else null.
    template <class Kind>
    const Kind* as() const {
        return std::get_if<Kind>(&geom);
    }
    const Hatch* hatch() const { return payload<Hatch>(); }
    const Dim* dim() const { return payload<Dim>(); }
    const Table* table() const { return payload<Table>(); }

    /// Returns the name of the object's kind for users. Distinguishes "Multiline text" from "Text",
    /// and "Array" from "Block reference".
    std::string_view display_name() const;

    /// Removes all properties except transparency, constant width and linetype scale.
    void retain_style_props();
    double linetype_scale() const;
    /// Returns the entity's own transparency in percent. Returns nothing if it has none, or if the
    /// number isn't from 0 to 90.
    std::optional<double> object_transparency() const;

    /// Returns the list of annotation scales of an annotative entity. Returns nothing for an entity
    /// that isn't annotative.
    std::optional<std::vector<double>> anno_scales() const;
    void set_anno_scales(const std::optional<std::vector<double>>& scales);

    /// Returns a new entity with this geometry, and with the properties, layer, draw order, colour,
    /// linetype and lineweight of this one. The new entity has no id, is in no group and is shown.
    Entity with_geom(Geom new_geom) const;

    /// Whether this is an endless line or a ray. Both are lines with the property
    /// "constructionRay", which is true for a ray and false for an endless line. A line whose two
    /// points are closer than 1e-12 has no direction, and is neither.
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

/// Returns a geometry as text: its kind and all its fields in a fixed order, numbers with all their
/// digits. Equal texts mean equal geometries.
std::string record_text(const Geom& geom);

}  // namespace quv
