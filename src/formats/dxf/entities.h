#pragma once

#include <string>
#include <utility>
#include <vector>

#include "formats/dxf/sections.h"
#include "model/entity.h"

// Reads the records of a DXF file as entities of a drawing.
namespace quv::io_dxf {

/// How the import reads one kind of record, such as LINE.
struct EntityKind {
    std::string_view name;
    /// Reads the geometry of an object, and the properties that only this kind of object has.
    /// Returns false if the record has no usable geometry. The pointer is null for records such as
    /// VERTEX, which are read together with another record.
    bool (*read)(const Record& record, Entity& entity) = nullptr;
    /// Whether the file measures the coordinates of this kind of object relative to the object's
    /// normal. The normal usually points up, to the viewer. If it points down, the file has the
    /// object mirrored, and the import mirrors it back.
    bool mirrored = false;
};
/// Returns how the import reads a kind of record. Returns null for kinds that the import leaves
/// out.
const EntityKind* entity_kind(std::string_view name);

/// Some objects of a DXF file, before they are put into a drawing.
struct EntityBatch {
    std::vector<Entity> entities;          // `layer` is an index in `layer_names`
    std::vector<std::size_t> records;      // the index of each object's record
    std::vector<std::string> layer_names;  // names of the objects' layers
    /// The indices of objects that belong to a layout, each with the name of that layout.
    std::vector<std::pair<std::size_t, std::string>> on_layouts;
};
class DimStyles;
class Linetypes;
/// Reads the objects in a range of records, on all cores. The batches are in the order of the file.
std::vector<EntityBatch> read_entities(const DxfGroups& file, RecordRange range,
                                       const Linetypes& linetypes, DimStyles& styles);

/// Returns the name of the layout on which an object stands. Returns an empty text for model space.
std::string layout_name(const Record& record);

// Functions for `EntityKind::read`. Each reads one kind of record.
bool read_polyline(const Record& record, Entity& entity);
bool read_lwpolyline(const Record& record, Entity& entity);
bool read_spline(const Record& record, Entity& entity);
bool read_leader(const Record& record, Entity& entity);
bool read_insert(const Record& record, Entity& entity);
bool read_dimension(const Record& record, Entity& entity);
bool read_text_line(const Record& record, Entity& entity);
bool read_mtext(const Record& record, Entity& entity);
bool read_hatch(const Record& record, Entity& entity);

/// Returns the text of an MTEXT without its format codes: "Hall" for "\H5;Hall".
std::string plain_mtext(std::string_view content);
/// Returns the height of the largest number in a TEXT or MTEXT, without stacked fractions and
/// tolerances. Returns 0 if the text has no number.
double number_height(const Record& text);
inline constexpr std::u32string_view raised_digits = U"⁰¹²³⁴⁵⁶⁷⁸⁹";

/// Returns the name of a HATCH's pattern if quvCAD doesn't have it and shows ANSI31 instead.
/// Returns nothing for all other records.
std::optional<std::string> replaced_pattern(const Record& record);

/// Whether a record is a HATCH with a gradient. The import shows it in one colour, the mean of the
/// gradient's two colours.
bool is_gradient(const Record& record);

/// Returns the width that a polyline has from start to end. Returns 0 if the width changes.
double constant_width(const Record& polyline);

/// Whether a POLYLINE is a polyface mesh, which consists of faces in space. The import leaves it
/// out.
bool is_polyface_mesh(const Record& polyline);

/// Whether a DIMENSION is linear and has all points that define it. Other dimensions become
/// references to the blocks with their lines and texts.
bool has_definition_points(const Record& dimension);

/// Returns the numbers of columns and rows of an INSERT, each at least 1.
std::pair<std::uint64_t, std::uint64_t> insert_counts(const Record& insert);

/// Reads the curve of a SPLINE, or of an edge of a hatch. The curve is defined by its control
/// points or, without them, by the fit points that it runs through. Returns nothing if it has fewer
/// than two points.
std::optional<Spline> read_curve(const Groups& groups, std::uint64_t degree,
                                 std::int32_t weight_code);

/// Collects points from the groups of a record. The x of each point has the code `x_code`, and the
/// y behind it has `x_code` + 10.
class PointCollector {
  public:
    explicit PointCollector(std::int32_t x_code) : x_code_(x_code) {}
    /// Takes the next group. Returns whether this group completes a point.
    bool take(const Group& group);

    std::vector<P> points;

  private:
    std::int32_t x_code_;
    std::optional<double> x_;
};

}  // namespace quv::io_dxf
