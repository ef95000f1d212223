/*
 * Fills the geometry of an entity from one DXF record. read_insert builds a reference with its
 * scales, rotation and optional grid. read_dimension first asks has_definition_points whether it
 * can build a Dim, and otherwise falls back to read_dimension_graphics, which needs a block name.
 * Both assign the geometry last, so a result of false leaves the entity unchanged.
 */
#include <algorithm>

#include "base/numbers.h"
#include "formats/dxf/entities.h"

// Reads block references and dimensions. A dimension that can't be read as such becomes a reference
// to the block with its lines and texts.
namespace quv::io_dxf {
namespace {

/// Returns a scale of a block reference. Some files write 0 for a scale that was never set, which
/// means 1.
double scale_or_one(const Record& record, std::int32_t code) {
    const double scale = record.number(code);
    // Negative scales, which mirror the block, pass unchanged. The result is never 0, so array_of
    // can divide by it.
    return std::abs(scale) > 1e-12 ? scale : 1;
}

// Needs the final scales in `insert`, because it stores the spacing in units of the unscaled
// block: a spacing of 10 at scale 2 becomes 5. A single column and row give no array.
Shared<ArrayDef> array_of(const Record& record, const Insert& insert) {
    const auto [columns, rows] = insert_counts(record);
    if (columns < 2 && rows < 2) return {};
    const double dx = record.number(44) / insert.sx;
    const double dy = record.number(45) / insert.sy;
    return Shared<ArrayDef>(ArrayDef{ArrayDef::Rect{columns, rows, dx, dy}, {}, {}});
}

bool read_dimension_graphics(const Record& record, Entity& entity) {
    if (!record.has(2)) return false;
    Insert graphics;
    graphics.name = record.name(2);
    entity.geom = graphics;
    return true;
}

// Keeps the lowest three bits, which hold the type; higher bits are flags. For example, 33 is 32 +
// 1 and gives type 1.
std::uint32_t dimension_type(const Record& record) {
    return saturate<std::uint32_t>(record.number(70)) & 7;
}

}  // namespace

// A missing count or a count of 0 becomes 1, so there is at least one column and one row.
std::pair<std::uint64_t, std::uint64_t> insert_counts(const Record& insert) {
    const auto count = [&](std::int32_t code) {
        return std::max<std::uint64_t>(saturate<std::uint64_t>(insert.number(code, 1)), 1);
    };
    return {count(70), count(71)};
}

bool read_insert(const Record& record, Entity& entity) {
    Insert insert;
    insert.name = record.name(2);
    insert.p = record.point(10);
    insert.sx = scale_or_one(record, 41);
    insert.sy = scale_or_one(record, 42);
    insert.rot = record.angle(50);
    insert.arr = array_of(record, insert);
    entity.geom = insert;
    return true;
}

// Accepts only types 0 and 1, and only if x and y of all three points are present.
bool has_definition_points(const Record& dimension) {
    constexpr std::int32_t needed[] = {10, 20, 13, 23, 14, 24};
    return dimension_type(dimension) <= 1 &&
           std::all_of(std::begin(needed), std::end(needed),
                       [&](std::int32_t code) { return dimension.has(code); });
}

bool read_dimension(const Record& record, Entity& entity) {
    if (!has_definition_points(record)) return read_dimension_graphics(record, entity);
    Dim dim;
    if (dimension_type(record) == 0) {
        dim.kind = DimKind::Horizontal;
        dim.projection = record.angle(50);
    } else {
        dim.kind = DimKind::Aligned;
    }
    dim.a = record.point(13);
    dim.b = record.point(14);
    dim.loc = record.point(10);
    const std::string override_text = plain_mtext(record.value(1));
    // An empty text or a bare "<>" stands for the measured length, so no override is stored. A
    // text such as "<> m" is kept.
    if (!override_text.empty() && override_text != "<>") dim.over = override_text;
    if (record.has(3)) dim.style = record.text(3);
    entity.geom = Shared<Dim>(dim);
    return true;
}

}  // namespace quv::io_dxf
