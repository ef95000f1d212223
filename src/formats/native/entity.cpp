/*
 * Converts single objects between JSON records and `Entity` values. For most kinds `fields` does
 * this in both directions, and overloads of `write_geometry` and `read_geometry` handle the kinds
 * that need more. A reader must settle the kind first, because the kind decides which fields are
 * read. Members that no kind knows are kept as properties and written again. `LayerNames` gives
 * layer names provisional indices while threads read, and `LayerIndex` holds the final ones.
 */
#include "formats/native/entity.h"

#include <cmath>

#include "base/numbers.h"
#include "base/text.h"
#include "display/hatch/hatch.h"
#include "display/tess/tess.h"
#include "formats/native/fields.h"

namespace quv::io_json {
namespace {

// --- kinds that need more than their fields -----------------------------------

void write_geometry(RecordWriter& file, const auto& geometry) { fields(file, geometry); }
void write_geometry(RecordWriter&, const Other&) {}
template <class Payload>
void write_geometry(RecordWriter& file, const Shared<Payload>& payload) {
    // An empty payload is written as a default one, so the record still has its fields.
    fields(file, payload ? *payload : Payload{});
}
void write_geometry(RecordWriter& file, const Insert& insert) {
    // The sign of `sx` goes into `mx`, and `s` is 1: the scales -2 and 3 are written as s 1, sx 2,
    // sy 3 and mx true.
    fields(file, insert, InsertScales{1, std::abs(insert.sx), insert.sy, insert.sx < 0});
}

void read_geometry(RecordReader& file, auto& geometry) { fields(file, geometry); }
void read_geometry(RecordReader&, Other&) {}
void read_geometry(RecordReader& file, Shared<Table>& table) { fields(file, table.edit()); }

void read_geometry(RecordReader& file, Text& text) {
    fields(file, text);
    // A file of another program may have only the text as the user typed it. This text is then
    // wrapped here.
    if (text.s.empty() && text.has_src && text.multiline()) {
        text.s = text::wrap_to_width(text.src, text.h, text.mw);
    }
}

void read_geometry(RecordReader& file, Insert& insert) {
    InsertScales scales;
    fields(file, insert, scales);
    // A missing scale counts as 1: with s 2 and sy 3 alone, the results are 2 and 6. `mx` then
    // turns the sign of the scale along x.
    insert.sx = scales.sx.value_or(1) * scales.s;
    insert.sy = scales.sy.value_or(1) * scales.s;
    if (scales.mx) insert.sx = -insert.sx;
}

// Expects the name in upper case. A name that is neither empty, "SOLID" nor a gradient, such as
// "ANSI31", means a pattern.
HatchType type_by_pattern(std::string_view upper_case) {
    if (upper_case.empty() || upper_case == "SOLID") return HatchType::Solid;
    if (upper_case == "GRADIENT" || hatch::find_gradient(upper_case)) return HatchType::Gradient;
    return HatchType::Pattern;
}

void read_geometry(RecordReader& file, Shared<Hatch>& payload) {
    Hatch& hatch = payload.edit();
    // Set before the fields are read, so that a record without "pattern" gives a solid hatch.
    hatch.pattern = "SOLID";
    fields(file, hatch);
    const std::string pattern = ascii_upper(hatch.pattern);
    // Without a valid "htype", the kind follows from the record's "type" or from the pattern's
    // name.
    if (!hatch_types.find(file.find("htype"), hatch.htype)) {
        hatch.htype =
            file.find("type") == "\"gradient\"" ? HatchType::Gradient : type_by_pattern(pattern);
    }
    // Without a "grad" object, the name of the gradient is known only from "pattern". An existing
    // object takes precedence.
    if (hatch.htype == HatchType::Gradient && !is_object(file.find("grad")) &&
        hatch::find_gradient(pattern)) {
        hatch.grad.name = pattern;
    }
}

void read_geometry(RecordReader& file, Shared<Dim>& payload) {
    Dim& dim = payload.edit();
    // The kind has to be complete before `fields` runs, since `fields` chooses the members by it.
    // "horiz" decides first, and a more specific "kind" such as "aligned" replaces the result. A
    // kind found as `Horizontal` is just "linear", so it leaves the choice of "horiz" alone.
    dim.kind = file.find("horiz") == "true" ? DimKind::Horizontal : DimKind::Vertical;
    const RawJson kind = file.find("kind");
    if (kind == "\"radial\"") dim.kind = DimKind::Radius;
    DimKind named = DimKind::Horizontal;
    if (DimKindText::names.find(kind, named) && named != DimKind::Horizontal) dim.kind = named;
    fields(file, dim);
}

// --- kinds by their names --------------------------------------------------------

template <std::size_t index = 0>
void become(Geom& geom, GeomKind kind) {
    // Turns a kind known only at run time into the compile-time index that `emplace` needs. This
    // requires that the values of `GeomKind` follow the order of the alternatives in `Geom`. The
    // old geometry is replaced by a default one.
    if constexpr (index < geom_kind_count) {
        if (static_cast<std::size_t>(kind) == index) {
            geom.emplace<index>();
        } else {
            become<index + 1>(geom, kind);
        }
    }
}

GeomKind kind_by_type(std::string_view type) {
    for (std::size_t i = 0; i < geom_kind_count; ++i) {
        const auto kind = static_cast<GeomKind>(i);
        if (kind != GeomKind::Other && kind_info(kind).native_type == type) return kind;
    }
    // A record of type "gradient" is a hatch too; `read_geometry` looks at the same member again
    // to set the type of the hatch.
    return type == "gradient" ? GeomKind::Hatch : GeomKind::Other;
}

void collect_fields(KeyCollector& keys, const auto& geometry) { fields(keys, geometry); }
void collect_fields(KeyCollector&, const Other&) {}
void collect_fields(KeyCollector& keys, const Insert& insert) {
    fields(keys, insert, InsertScales{});
}
// The argument only selects the overload. The keys come from a default value, so the payload isn't
// touched.
void collect_fields(KeyCollector& keys, const Shared<Hatch>&) { fields(keys, Hatch{}); }
void collect_fields(KeyCollector& keys, const Shared<Table>&) { fields(keys, Table{}); }
void collect_fields(KeyCollector& keys, const Shared<Dim>&) {
    fields(keys, Dim{});
    // `fields` has "jx" and "jy" inside `if (dim.jog)`, so a dimension without a jog would not
    // yield these keys.
    Dim jogged;
    jogged.kind = DimKind::Radius;
    jogged.jog = P{};
    fields(keys, jogged);
}

/// Returns the keys of the fields of all kinds of objects, such as "bulges" for polylines. When an
/// object is read, all other members of its record are kept as properties. A member with one of
/// these keys is not kept, even if the object's own kind has no such field: a line that was a
/// polyline before must not keep the polyline's bulges.
const Keys& entity_keys() {
    // Built once, at the first call. C++ makes this initialization safe when several threads read
    // objects.
    static const Keys keys = [] {
        Keys all{"type"};
        KeyCollector collector(all);
        common_fields(collector, Entity{}, Plain{});
        for (std::size_t i = 0; i < geom_kind_count; ++i) {
            Geom geom;
            become(geom, static_cast<GeomKind>(i));
            std::visit([&](const auto& kind) { collect_fields(collector, kind); }, geom);
        }
        return all;
    }();
    return keys;
}

}  // namespace

// --- rules that need whole records -------------------------------------------------

void Low32Bits::read(RawJson raw, std::int32_t& value) {
    const Json json = is_number(raw) ? json_of(raw) : Json();
    if (!json.is_number_integer()) return;
    // Numbers beyond the signed 64-bit range leave `value` as it is, as do fractions and values
    // that are no numbers. Of the others the low bits count: 4294967295 gives -1.
    if (json.is_number_unsigned() && json.get<std::uint64_t>() > INT64_MAX) return;
    value = static_cast<std::int32_t>(json.get<std::int64_t>());
}
void Low32Bits::read(RawJson raw, std::uint32_t& value) {
    // Starts at 0, so input that `read_value` doesn't accept gives 0 and not the old value.
    std::uint64_t whole = 0;
    read_value(raw, whole);
    value = static_cast<std::uint32_t>(whole);
}

// Only a pattern hatch writes its own `pattern`. Reading puts any of these names into
// `hatch.pattern`, so a gradient hatch has the gradient's name there after loading.
void PatternName::write(std::string& out, const Hatch& hatch) {
    switch (hatch.htype) {
        case HatchType::Solid:
            return write_value(out, std::string_view("SOLID"));
        case HatchType::Pattern:
            return write_value(out, hatch.pattern);
        case HatchType::User:
            return write_value(out, std::string_view("_USER"));
        case HatchType::Gradient:
            return write_value(out, hatch.grad.name);
    }
}

void GradObject::write(std::string& out, const Grad& grad) {
    write_record(out, {}, [&](RecordWriter& file) { fields(file, grad); });
}
void GradObject::read(RawJson raw, Grad& grad) {
    if (!is_object(raw)) return;
    RecordReader file(raw);
    fields(file, grad);
}

// `array` must not be empty here; `fields` for `Insert` writes "arr" only if there is an array.
void ArrayObject::write(std::string& out, const Shared<ArrayDef>& array) {
    RecordParts kept;
    kept.add_kept(array->extra);
    write_record(out, kept, [&](RecordWriter& file) {
        std::visit([&](const auto& kind) { fields(file, *array, kind); }, array->k);
    });
}
void ArrayObject::read(RawJson raw, Shared<ArrayDef>& array) {
    // Has the keys of all three kinds, so a rectangular array doesn't keep a stray "fill" of a
    // polar one in `extra`.
    static const Keys keys = [] {
        Keys all;
        KeyCollector collector(all);
        fields(collector, ArrayDef{}, ArrayDef::Rect{});
        fields(collector, ArrayDef{}, ArrayDef::Polar{});
        fields(collector, ArrayDef{}, ArrayDef::Path{});
        return all;
    }();
    if (!is_object(raw)) return;
    RecordReader file(raw);
    std::string unescaped;
    const std::string_view kind = text_of(file.find("k"), unescaped);
    ArrayDef found;
    // The order of `array_kinds` must match the alternatives of `ArrayDef::k`, because writing
    // picks the name by `k.index()`.
    if (kind == array_kinds[0]) {
        fields(file, found, found.k.emplace<ArrayDef::Rect>());
    } else if (kind == array_kinds[1]) {
        fields(file, found, found.k.emplace<ArrayDef::Polar>());
    } else if (kind == array_kinds[2]) {
        fields(file, found, found.k.emplace<ArrayDef::Path>());
    } else {
        // An unknown kind leaves `array` unchanged.
        return;
    }
    found.extra = file.rest(keys);
    array = Shared<ArrayDef>(std::move(found));
}

void CellTexts::write(std::string& out, const std::vector<std::vector<std::string>>& rows) {
    write_list(out, rows, [&](const std::vector<std::string>& row) { write_value(out, row); });
}
void CellTexts::read(RawJson raw, std::vector<std::vector<std::string>>& rows) {
    for_each_element(raw, [&](RawJson row) {
        std::vector<std::string>& cells = rows.emplace_back();
        for_each_element(row, [&](RawJson cell) {
            // The cell is added before its value is examined, so null still takes up a place and
            // later cells keep their columns.
            std::string& text = cells.emplace_back();
            if (is_text(cell)) {
                read_value(cell, text);
            } else if (cell != "null") {
                text = json_text(json_of(cell));
            }
        });
    });
}

// --- layers ---------------------------------------------------------------------------

LayerTexts::LayerTexts(const std::vector<Layer>& layers) {
    for (const Layer& layer : layers) write_value(names_.emplace_back(), layer.name);
}

LayerIndex::LayerIndex(std::vector<Layer>& layers) : layers_(layers) {
    // `emplace` keeps an existing entry: for layers "A", "B", "A" the name "A" stays at 0.
    for (std::uint32_t i = 0; i < layers.size(); ++i) indices_.emplace(layers[i].name, i);
}
const std::uint32_t* LayerIndex::find(std::string_view name) const {
    const auto found = indices_.find(name);
    return found == indices_.end() ? nullptr : &found->second;
}
std::uint32_t LayerIndex::find_or_add(std::string_view name) {
    if (const std::uint32_t* known = find(name)) return *known;
    // Taken before the layer is added, when the count equals the new index. The list and the map
    // must grow together, so nothing else may add layers while this object is in use.
    const std::uint32_t index = size();
    layers_.emplace_back().name = name;
    indices_.emplace(name, index);
    return index;
}

LayerNames::LayerNames(const LayerIndex& known, std::string_view unnamed)
    : known_(known), unnamed_(unnamed), first_new_(known.size()) {}

std::uint32_t LayerNames::of(std::string_view name) {
    // Neighbouring objects often share a layer, and this saves them the lookup.
    if (last_ && name == last_name_) return *last_;
    last_name_ = name;
    if (const std::uint32_t* known = known_.find(name)) return *(last_ = *known);
    // With 5 known layers, the new names "X" and "Y" get 5 and 6. A repeated name keeps its first
    // number, and `new_names_` stays in the order of the numbers.
    const auto [place, added] = new_indices_.try_emplace(
        last_name_, first_new_ + static_cast<std::uint32_t>(new_names_.size()));
    if (added) new_names_.push_back(last_name_);
    return *(last_ = place->second);
}

std::vector<std::uint32_t> LayerNames::add_to(LayerIndex& layers) const {
    std::vector<std::uint32_t> indices;
    // Another piece may have added the same name already. If the first piece added "X" as 5, a
    // second piece with "Y" and "X" gets {6, 5}.
    for (const std::string& name : new_names_) indices.push_back(layers.find_or_add(name));
    return indices;
}

void LayerNames::Rule::read(RawJson raw, std::uint32_t& index) const {
    std::string unescaped;
    // Any value but a text leaves `index` alone, which `EntityReader::read` treats as a missing
    // layer.
    if (is_text(raw)) index = names.of(json_string_content(raw, unescaped));
}

// --- whole objects ----------------------------------------------------------------------

void EntityWriter::write(const Entity& entity, std::string& out) {
    parts_.clear();
    common_fields(parts_, entity, layers_);
    // An object of kind `Other` has its original "type" among its properties.
    if (entity.kind() != GeomKind::Other) parts_("type", kind_info(entity.kind()).native_type);
    parts_.add_kept(entity.props);
    write_record(out, parts_, [&](RecordWriter& file) {
        std::visit([&](const auto& geometry) { write_geometry(file, geometry); }, entity.geom);
    });
}

void EntityReader::read(JsonCursor& json, Entity& entity) {
    record_.read(json);
    if (!json.ok()) return;

    constexpr auto no_layer = static_cast<std::uint32_t>(-1);
    // This marker shows whether the record named a layer. `unnamed()` is called only if it didn't,
    // because that call may register a new layer.
    entity.layer = no_layer;
    common_fields(record_, entity, LayerNames::Rule{layers_});
    if (entity.layer == no_layer) entity.layer = layers_.unnamed();

    std::string unescaped;
    // Must come before `read_geometry`, whose overload is chosen by the kind that `geom` holds.
    become(entity.geom, kind_by_type(text_of(record_.find("type"), unescaped)));
    std::visit([&](auto& geometry) { read_geometry(record_, geometry); }, entity.geom);
    if (entity.kind() == GeomKind::Other) {
        // An object of an unknown type keeps all members of its record as properties, so that they
        // are saved again. Three of them are left out, because `Entity` has variables for them, and
        // saves each variable only if it is set. If the user clears such a variable, the old value
        // must not be saved from the properties.
        entity.props = record_.everything_but({"dorder", "group", "hidden"});
    } else {
        entity.props = record_.rest(entity_keys());
    }
}

}  // namespace quv::io_json
