#pragma once

#include <string>
#include <utility>
#include <vector>

#include "formats/dxf/sections.h"
#include "model/entity.h"

// From records to objects of a drawing.
namespace quv::io_dxf {

/// What the import knows of a record by its name.
struct EntityKind {
    std::string_view name;
    /// Reads the geometry, and the properties that only this kind has; false
    /// when the record gives none. Null for records that belong to others.
    bool (*read)(const Record& record, Entity& entity) = nullptr;
    /// Coordinates are as seen against the normal, so that an object with a
    /// normal pointing down stands mirrored in the file.
    bool mirrored = false;
};
/// Null for kinds that the import leaves out.
const EntityKind* entity_kind(std::string_view name);

/// Objects of a file, not yet placed in a drawing.
struct EntityBatch {
    std::vector<Entity> entities;          // `layer` counts the names below
    std::vector<std::size_t> records;      // that of each one
    std::vector<std::string> layer_names;  // in the order of their first use
    /// Which of them stand on a sheet, and on which.
    std::vector<std::pair<std::size_t, std::string>> on_layouts;
};
class DimStyles;
class Linetypes;
/// In the order of the file.
std::vector<EntityBatch> read_entities(const DxfGroups& file, RecordRange range,
                                       const Linetypes& linetypes, DimStyles& styles);

/// The sheet on which an object stands; empty for model space.
std::string layout_name(const Record& record);

// The reading functions of the table.
bool read_polyline(const Record& record, Entity& entity);
bool read_lwpolyline(const Record& record, Entity& entity);
bool read_spline(const Record& record, Entity& entity);
bool read_leader(const Record& record, Entity& entity);
bool read_insert(const Record& record, Entity& entity);
bool read_dimension(const Record& record, Entity& entity);
bool read_text_line(const Record& record, Entity& entity);
bool read_mtext(const Record& record, Entity& entity);
bool read_hatch(const Record& record, Entity& entity);

/// A text with format codes as it reads without them.
std::string plain_mtext(std::string_view content);
/// Of a TEXT or MTEXT: how high its largest letters are with a digit among them, without stacks;
/// 0 for none.
double number_height(const Record& text);
inline constexpr std::u32string_view raised_digits = U"⁰¹²³⁴⁵⁶⁷⁸⁹";

/// The pattern of a HATCH when the drawing has to show another one instead.
std::optional<std::string> replaced_pattern(const Record& record);

/// Whether a HATCH has a gradient, which shows as one colour here.
bool is_gradient(const Record& record);

/// The width that a polyline has all along; 0 when it has none.
double constant_width(const Record& polyline);

/// Faces between numbered corners: nothing that a drawing here could hold.
bool is_polyface_mesh(const Record& polyline);

/// Whether a DIMENSION stays one; others become references to their graphics.
bool has_definition_points(const Record& dimension);

/// Columns and rows of an INSERT, each at least 1.
std::pair<std::uint64_t, std::uint64_t> insert_counts(const Record& insert);

/// The curve of a SPLINE or of a hatch's edge, by its control points or else through its fit
/// points. Nothing when it has fewer than two.
std::optional<Spline> read_curve(const Groups& groups, std::uint64_t degree,
                                 std::int32_t weight_code);

/// Collects points whose coordinates come as two groups, the first with `x_code`.
class PointCollector {
  public:
    explicit PointCollector(std::int32_t x_code) : x_code_(x_code) {}
    /// Whether the group completed a point.
    bool take(const Group& group);

    std::vector<P> points;

  private:
    std::int32_t x_code_;
    std::optional<double> x_;
};

}  // namespace quv::io_dxf
