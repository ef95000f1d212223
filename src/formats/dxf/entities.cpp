#include "formats/dxf/entities.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <map>

#include "base/tasks.h"
#include "base/text.h"
#include "display/hatch/hatch.h"
#include "formats/dxf/dim_styles.h"
#include "formats/dxf/linetypes.h"
#include "model/geometry/geom.h"
#include "model/stored_names.h"

namespace quv::io_dxf {
namespace {

// --- simple kinds ----------------------------------------------------------

bool read_line(const Record& record, Entity& entity) {
    entity.geom = Line{record.point(10), record.point(11)};
    return true;
}

bool read_point(const Record& record, Entity& entity) {
    entity.geom = Point{record.point(10)};
    return true;
}

bool read_circle(const Record& record, Entity& entity) {
    entity.geom = Circle{record.point(10), std::abs(record.number(40))};
    return true;
}

bool read_arc(const Record& record, Entity& entity) {
    const double radius = record.number(40);
    // An arc with a negative radius lies on the other side of its centre.
    const double turn = radius < 0 ? pi : 0;
    entity.geom =
        Arc{record.point(10), std::abs(radius), record.angle(50) + turn, record.angle(51) + turn};
    return true;
}

Points corners(const Record& record) {
    return {record.point(10), record.point(11), record.point(12), record.point(13)};
}

bool read_solid(const Record& record, Entity& entity) {
    entity.geom = Solid{corners(record)};
    return true;
}

bool read_face(const Record& record, Entity& entity) {
    entity.geom = Pline{corners(record), {}, true};
    return true;
}

bool read_ellipse(const Record& record, Entity& entity) {
    const P major = record.point(11);
    const double rx = length(major);
    double start = record.number(41);
    double end = record.number(42, 2 * pi);
    Ellipse ellipse{record.point(10), rx, rx * record.number(40, 1), direction(major), {}, {}};
    const bool whole = std::abs(end - start - 2 * pi) < 1e-9 || (start == 0 && end == 0);
    if (!whole) {
        // In the file, the arc runs counter-clockwise around the normal of the ellipse. In the
        // drawing, this is clockwise if the normal points down.
        if (record.number(230) < 0) std::tie(start, end) = std::pair(-end, -start);
        ellipse.a1 = start;
        ellipse.a2 = end;
    }
    entity.geom = ellipse;
    return true;
}

constexpr std::array kinds{
    EntityKind{"LINE", read_line},
    EntityKind{"POINT", read_point},
    EntityKind{"CIRCLE", read_circle, true},
    EntityKind{"ARC", read_arc, true},
    EntityKind{"LWPOLYLINE", read_lwpolyline, true},
    EntityKind{"VERTEX"},
    EntityKind{"SEQEND"},
    EntityKind{"POLYLINE", read_polyline, true},
    EntityKind{"TEXT", read_text_line, true},
    EntityKind{"MTEXT", read_mtext, true},
    EntityKind{"INSERT", read_insert, true},
    EntityKind{"HATCH", read_hatch, true},
    EntityKind{"SOLID", read_solid, true},
    EntityKind{"TRACE", read_solid, true},
    EntityKind{"3DFACE", read_face},
    EntityKind{"ELLIPSE", read_ellipse},
    EntityKind{"SPLINE", read_spline},
    EntityKind{"DIMENSION", read_dimension},
    EntityKind{"LEADER", read_leader},
    EntityKind{"BLOCK"},
    EntityKind{"ENDBLK"},
};

// --- common properties -----------------------------------------------------

Color color_from_index(std::string_view value) {
    const std::int64_t index = read_integer(value).value_or(256);
    if (index == 0) return Color::by_block();
    if (index == 256) return Color::by_layer();
    return Color::aci(static_cast<std::uint16_t>(std::min<std::int64_t>(std::abs(index), 255)));
}

std::int16_t lineweight_of(std::string_view value) {
    const std::int32_t weight = read_integer(value).value_or(lineweight::by_layer);
    if (weight < 0 && weight >= lineweight::standard) return static_cast<std::int16_t>(weight);
    return static_cast<std::int16_t>(std::clamp(weight, 0, 211));
}

/// Returns the linetype scale of an object, limited to a range from 0.5 to 2. In files of other
/// programs the scale is made for dashes whose lengths differ from ours. A very large or very small
/// scale could turn our linetype into a line without gaps.
double dash_scale(const Record& record) {
    const double scale = record.number(48);
    if (scale <= 0) return 1;
    return record.is_in_own_export() ? scale : std::clamp(scale, 0.5, 2.0);
}

/// Reads the properties that all kinds of objects have, such as the colour. Returns the name of the
/// object's layer as the file has it.
std::string_view read_common(const Record& record, const Linetypes& linetypes, Entity& entity) {
    std::string_view layer = "0";
    for (const Group& group : record) {
        switch (group.code) {
            case 8:
                layer = trim(group.value());
                break;
            case 6:
                entity.lt = linetypes.look_of(read_text(trim(group.value()))).index;
                break;
            case 62:
                entity.color = color_from_index(group.value());
                break;
            case 420:
                entity.color = read_true_color(group.value()).value_or(Color::rgb(255, 255, 255));
                break;
            case 370:
                entity.lw = lineweight_of(group.value());
                break;
            case 440:
                if (const auto percent = read_transparency(group.value())) {
                    entity.props.set_number(stored::object_transparency, *percent);
                }
                break;
        }
    }
    if (record.number(60) == 1) entity.props.set_flag("dxfInvisible", true);
    if (const double scale = dash_scale(record); scale != 1) {
        entity.props.set_number(stored::linetype_scale, scale);
    }
    return layer;
}

/// Whether an object is a fill in another colour than black. Such a fill keeps its colour, since a
/// white one may cover what lies below. A black fill becomes colour 7, or it would be invisible on
/// a black screen.
bool is_colored_fill(const Entity& entity) {
    const Hatch* hatch = entity.hatch();
    const bool is_fill = entity.as<Solid>() || (hatch && !hatch::has_lines(*hatch));
    return is_fill && entity.color != Color::rgb(0, 0, 0);
}

/// Collects the names of the layers in a batch of objects, and gives each name an index.
class LayerNames {
  public:
    explicit LayerNames(std::vector<std::string>& names) : names_(names) {}

    /// Returns the index of a layer's name. Neighbouring objects mostly share their layer, so
    /// `name` is first compared with the last one.
    std::uint32_t number_of(std::string_view name) {
        if (names_.empty() || name != last_) {
            last_ = name;
            const auto [place, added] =
                numbers_.try_emplace(read_text(name), static_cast<std::uint32_t>(names_.size()));
            if (added) names_.push_back(place->first);
            last_number_ = place->second;
        }
        return last_number_;
    }

  private:
    std::vector<std::string>& names_;
    std::map<std::string, std::uint32_t> numbers_;
    std::string_view last_;
    std::uint32_t last_number_ = 0;
};

EntityBatch read_batch(const DxfGroups& file, RecordRange range, const Linetypes& linetypes,
                       DimStyles& styles) {
    EntityBatch batch;
    batch.entities.reserve(range.size());
    LayerNames layers(batch.layer_names);
    for (std::size_t i = range.first; i < range.last; ++i) {
        const Record record(file, i);
        const EntityKind* kind = entity_kind(record.name());
        if (!kind || !kind->read) continue;
        Entity entity;
        const std::string_view layer = read_common(record, linetypes, entity);
        if (!kind->read(record, entity) || !geom::all_finite(entity.geom)) continue;
        if (means_color_7(record) && !is_colored_fill(entity)) entity.color = Color::aci(7);
        styles.fit_to_file(record, entity);
        if (kind->mirrored && record.number(230) < 0) {
            geom::transform_entity(entity, Affine{-1, 0, 0, 1, 0, 0});
        }
        entity.layer = layers.number_of(layer);
        if (std::string sheet = layout_name(record); !sheet.empty()) {
            batch.on_layouts.emplace_back(batch.entities.size(), std::move(sheet));
        }
        batch.entities.push_back(std::move(entity));
        batch.records.push_back(i);
    }
    return batch;
}

}  // namespace

const EntityKind* entity_kind(std::string_view name) {
    const auto* kind = std::find_if(kinds.begin(), kinds.end(),
                                    [&](const EntityKind& row) { return row.name == name; });
    return kind == kinds.end() ? nullptr : kind;
}

std::string layout_name(const Record& record) {
    const std::string name = record.name(410);
    if (record.number(67) == 1) return name.empty() ? "Layout1" : name;
    return equal_ignoring_case(name, "Model") ? std::string() : name;
}

std::vector<EntityBatch> read_entities(const DxfGroups& file, RecordRange range,
                                       const Linetypes& linetypes, DimStyles& styles) {
    constexpr std::size_t batch_size = 4096, usual_groups = 64;
    const auto starts = tasks::cut_by_weight(
        range.size(), batch_size, batch_size * usual_groups, [&](std::size_t i) {
            const std::size_t next = range.first + i + 1;
            return (next < file.records.size() ? file.records[next] : file.count) -
                   file.records[next - 1];
        });
    std::vector<EntityBatch> batches(starts.size() - 1);
    tasks::for_each_index(batches.size(), [&](std::size_t i) {
        batches[i] = read_batch(file, {range.first + starts[i], range.first + starts[i + 1]},
                                linetypes, styles);
    });
    return batches;
}

}  // namespace quv::io_dxf
