#pragma once

#include <algorithm>
#include <cmath>

#include "formats/native/record.h"
#include "model/document.h"

// The fields of all records in the native file, with each key in one place only. The file record.h
// explains how one function serves for reading and for writing.
namespace quv::io_json {

// --- rules of single fields --------------------------------------------------

struct LinetypeText {
    static void write(std::string& out, std::uint8_t index) {
        write_value(out, linetype::name(index));
    }
    static void read(RawJson raw, std::uint8_t& index) {
        std::string name;
        read_value(raw, name);
        index = name.empty() ? linetype::by_layer : linetype::index_from_name(name);
    }
};
struct LineweightText {
    static void write(std::string& out, std::int16_t weight) {
        write_value(out, lineweight::to_json(weight));
    }
    static void read(RawJson raw, std::int16_t& weight) {
        const Json json = json_of(raw);
        weight = lineweight::from_json(&json, weight);
    }
};
/// A whole number of 32 bits. Of a larger number in a file only the lower 32 bits are read:
/// 4294967297 gives 1.
struct Low32Bits {
    template <class Number>
    static void write(std::string& out, Number value) {
        out += std::to_string(value);
    }
    static void read(RawJson raw, std::int32_t& value);
    static void read(RawJson raw, std::uint32_t& value);
};
struct HiddenFlag {
    static void write(std::string& out, std::uint8_t) { out += "true"; }
    static void read(RawJson raw, std::uint8_t& hidden) {
        hidden = raw == "true" ? Entity::Hidden : Entity::Shown;
    }
};

// --- every object --------------------------------------------------------------

/// Lists the fields that all kinds of objects have. `layers` converts the index of a layer to its
/// name and back.
void common_fields(auto& file, Is<Entity> auto&& entity, const auto& layers) {
    file("color", entity.color, ColorText{});
    file.when(entity.dorder != 0, "dorder", entity.dorder, Low32Bits{});
    file.when(entity.group != 0, "group", entity.group, Low32Bits{});
    file.when(entity.hidden == Entity::Hidden, "hidden", entity.hidden, HiddenFlag{});
    file("id", entity.id);
    file("layer", entity.layer, layers);
    file("lt", entity.lt, LinetypeText{});
    file("lw", entity.lw, LineweightText{});
}

// --- kinds of objects ------------------------------------------------------------

void fields(auto& file, Is<Line> auto&& line) {
    file("x1", line.a.x);
    file("x2", line.b.x);
    file("y1", line.a.y);
    file("y2", line.b.y);
}

void fields(auto& file, Is<Circle> auto&& circle) {
    file("cx", circle.c.x);
    file("cy", circle.c.y);
    file("r", circle.r);
}

void fields(auto& file, Is<Arc> auto&& arc) {
    file("a1", arc.a1);
    file("a2", arc.a2);
    file("cx", arc.c.x);
    file("cy", arc.c.y);
    file("r", arc.r);
}

void fields(auto& file, Is<Pline> auto&& pline) {
    const bool curved = std::any_of(pline.bulges.begin(), pline.bulges.end(),
                                    [](double bulge) { return bulge != 0; });
    file.when(curved, "bulges", pline.bulges, NumberList{0});
    file("closed", pline.closed);
    file("pts", pline.pts);
}

void fields(auto& file, Is<Ellipse> auto&& ellipse) {
    file.when(!ellipse.full(), "a1", ellipse.a1);
    file.when(!ellipse.full(), "a2", ellipse.a2);
    file("cx", ellipse.c.x);
    file("cy", ellipse.c.y);
    file("rot", ellipse.rot);
    file("rx", ellipse.rx);
    file("ry", ellipse.ry);
}

/// The field "raw" of a multiline text: the text as the user typed it, before it was wrapped to the
/// width. If the typed text is unknown, the field has the wrapped one.
struct SourceText {
    static void write(std::string& out, const Text& text) {
        write_value(out, text.has_src ? text.src : text.s);
    }
    static void read(RawJson raw, Text& text) {
        text.has_src = is_text(raw);
        read_value(raw, text.src);
    }
};
inline constexpr Names<TextAlign, 3> text_aligns{{"left", "center", "right"}};

void fields(auto& file, Is<Text> auto&& text) {
    const bool multiline = text.multiline() && std::isfinite(text.mw);
    file("align", text.align, text_aligns);
    file("h", text.h);
    file.when(multiline, "mw", text.mw);
    file.unreserved(multiline, "raw", text, SourceText{});
    file("rot", text.rot);
    file("str", text.s);
    file("x", text.p.x);
    file("y", text.p.y);
}

void fields(auto& file, Is<Point> auto&& point) {
    file("x", point.p.x);
    file("y", point.p.y);
}

void fields(auto& file, Is<Spline> auto&& spline) {
    file("degree", spline.degree, Truncated{});
    file.when(!spline.knots.empty(), "knots", spline.knots, NumberList{});
    file("pts", spline.pts);
    file.when(!spline.weights.empty(), "weights", spline.weights, NumberList{1});
}

/// The scales of a block reference as they are in a native file. The reference has the scale s * sx
/// along x, and s * sy along y. If `mx` is true, the scale along x is negative, so the reference is
/// mirrored.
struct InsertScales {
    double s = 1;
    std::optional<double> sx, sy;
    bool mx = false;
};
struct ArrayObject {
    static void write(std::string& out, const Shared<ArrayDef>& array);
    static void read(RawJson raw, Shared<ArrayDef>& array);
};

void fields(auto& file, Is<Insert> auto&& insert, Is<InsertScales> auto&& scales) {
    file.when(static_cast<bool>(insert.arr), "arr", insert.arr, ArrayObject{});
    file("mx", scales.mx);
    file("name", insert.name);
    file("rot", insert.rot);
    file("s", scales.s);
    file("sx", scales.sx);
    file("sy", scales.sy);
    file("x", insert.p.x);
    file("y", insert.p.y);
}

inline constexpr Names<HatchType, 4> hatch_types{{"solid", "pattern", "user", "gradient"}};
/// The field "pattern" of a hatch. This is the name of the pattern or of the gradient. Solid
/// hatches have "SOLID" here, and user-defined ones "_USER".
struct PatternName {
    static void write(std::string& out, const Hatch& hatch);
    static void read(RawJson raw, Hatch& hatch) { read_value(raw, hatch.pattern); }
};
struct GradObject {
    static void write(std::string& out, const Grad& grad);
    static void read(RawJson raw, Grad& grad);
};

void fields(auto& file, Is<Hatch> auto&& hatch) {
    const bool user = hatch.htype == HatchType::User;
    file("angle", hatch.angle);
    file.when(hatch.bg.has_value(), "bg", hatch.bg, OptionalColorText{});
    file.when(user, "double", hatch.double_);
    file.when(hatch.htype == HatchType::Gradient, "grad", hatch.grad, GradObject{});
    file("htype", hatch.htype, hatch_types);
    file("loops", hatch.loops);
    file.when(hatch.origin.has_value(), "origin", hatch.origin);
    file("pattern", hatch, PatternName{});
    file("scale", hatch.scale, Positive{});
    file.when(user, "spacing", hatch.spacing);
    file.unreserved(hatch.transp > 0, "transp", hatch.transp);
}

void fields(auto& file, Is<Grad> auto&& grad) {
    file("angle", grad.angle);
    file("c1", grad.c1, OptionalColorText{});
    file("c2", grad.c2, OptionalColorText{});
    file("centered", grad.centered);
    file("name", grad.name);
    file("one", grad.one);
    file("tint", grad.tint);
}

void fields(auto& file, Is<Solid> auto&& solid) { file("pts", solid.pts); }

void fields(auto& file, Is<Donut> auto&& donut) {
    file("cx", donut.c.x);
    file("cy", donut.c.y);
    file("ri", donut.ri);
    file("ro", donut.ro);
}

void fields(auto& file, Is<Wipeout> auto&& wipeout) { file("pts", wipeout.pts); }

void fields(auto& file, Is<Leader> auto&& leader) {
    file("h", leader.h);
    file("pts", leader.pts);
    file("str", leader.s);
}

/// The field "kind" of a dimension. Horizontal and vertical dimensions are both called "linear";
/// the field "horiz" tells them apart.
struct DimKindText {
    static constexpr Names<DimKind, 7> names{
        {"linear", "linear", "aligned", "radius", "diameter", "angular", "ordinate"}};
    static void write(std::string& out, DimKind kind) { names.write(out, kind); }
    static void read(RawJson, DimKind&) {}  // `read_geometry` has already read this kind
};
struct HorizontalFlag {
    static void write(std::string& out, DimKind kind) {
        write_value(out, kind == DimKind::Horizontal);
    }
    static void read(RawJson, DimKind&) {}
};
struct JogFlag {
    static void write(std::string& out, const std::optional<P>&) { out += "true"; }
    static void read(RawJson raw, std::optional<P>& jog) {
        if (raw == "true") jog.emplace();
    }
};
struct TextUnlessEmpty {
    static void write(std::string& out, const std::optional<SharedText>& text) {
        write_value(out, text);
    }
    static void read(RawJson raw, std::optional<SharedText>& text) {
        read_value(raw, text);
        if (text && text->empty()) text.reset();
    }
};
inline constexpr FlagNames axis_names{{"X", "Y"}};

void fields(auto& file, Is<Dim> auto&& dim) {
    const bool linear = dim.kind == DimKind::Horizontal || dim.kind == DimKind::Vertical;
    const bool round = dim.kind == DimKind::Radius || dim.kind == DimKind::Diameter;
    const bool angular = dim.kind == DimKind::Angular;
    const bool ordinate = dim.kind == DimKind::Ordinate;
    const bool straight = !round && !angular;

    file.when(angular, "a1", dim.a1);
    file.when(angular, "a2", dim.a2);
    file("annoFactor", dim.k, Positive{});
    file.when(angular && dim.arclen, "ar", dim.ar);
    file.when(angular && dim.arclen, "arclen", dim.arclen);
    file.when(ordinate, "axis", dim.axis_y, axis_names);
    file.when(!straight, "cx", dim.c.x);
    file.when(!straight, "cy", dim.c.y);
    file.when(dim.style.has_value(), "dimStyle", dim.style);
    if (!round) {
        file.when(straight, "dx", dim.loc.x);
        file.when(straight, "dy", dim.loc.y);
    }
    file.when(linear, "horiz", dim.kind, HorizontalFlag{});
    file.when(round && dim.jog, "jog", dim.jog, JogFlag{});
    if (dim.jog) {
        file.when(round, "jx", dim.jog->x);
        file.when(round, "jy", dim.jog->y);
    }
    file("kind", dim.kind, DimKindText{});
    file.when(angular, "l1", dim.l1);
    file.when(angular, "l2", dim.l2);
    file.when(dim.over.has_value(), "override", dim.over, TextUnlessEmpty{});
    if (linear) file.unreserved(true, "projectionRad", dim.projection);
    file.when(!straight, "r", dim.r);
    file.when(dim.text_h.has_value(), "th", dim.text_h);
    if (round) {
        file("tx", dim.loc.x);
        file("ty", dim.loc.y);
    }
    file.when(straight, "x1", dim.a.x);
    file.when(straight, "x2", dim.b.x);
    file.when(straight, "y1", dim.a.y);
    file.when(straight, "y2", dim.b.y);
}

/// The texts of a table's cells. If the file has another value than a text for a cell, the cell
/// shows the JSON of this value: the number 3 becomes "3". Only null gives an empty cell.
struct CellTexts {
    static void write(std::string& out, const std::vector<std::vector<std::string>>& rows);
    static void read(RawJson raw, std::vector<std::vector<std::string>>& rows);
};

void fields(auto& file, Is<Table> auto&& table) {
    file("cells", table.cells, CellTexts{});
    file("cols", table.cols, NumberList{1});
    file("rot", table.rot);
    file("rows", table.rows, NumberList{1});
    file("s", table.s);
    file("th", table.th);
    file("title", table.title);
    file("x", table.p.x);
    file("y", table.p.y);
}

// --- arrays of block references ------------------------------------------------

inline constexpr std::array<std::string_view, 3> array_kinds{"rect", "polar", "path"};
struct ArrayKindText {
    static void write(std::string& out, const ArrayDef& array) {
        write_value(out, array_kinds[array.k.index()]);
    }
    static void read(RawJson, ArrayDef&) {}  // `ArrayObject` has already read the kind of the array
};
inline constexpr FlagNames path_methods{{"measure", "divide"}};

void array_offset(auto& file, auto& array) {
    const bool moved = array.o.x != 0 || array.o.y != 0;
    file.when(moved, "ox", array.o.x);
    file.when(moved, "oy", array.o.y);
}

void fields(auto& file, Is<ArrayDef> auto&& array, Is<ArrayDef::Rect> auto&& rect) {
    file("cols", rect.cols, Count{});
    file("dx", rect.dx);
    file("dy", rect.dy);
    file("k", array, ArrayKindText{});
    array_offset(file, array);
    file("rows", rect.rows, Count{});
}

void fields(auto& file, Is<ArrayDef> auto&& array, Is<ArrayDef::Polar> auto&& polar) {
    file("bx", polar.b.x);
    file("by", polar.b.y);
    file("fill", polar.fill);
    file("k", array, ArrayKindText{});
    file("n", polar.n, Count{});
    array_offset(file, array);
    file("rotItems", polar.rot_items);
}

void fields(auto& file, Is<ArrayDef> auto&& array, Is<ArrayDef::Path> auto&& path) {
    file("align", path.align);
    file("closed", path.closed);
    file("k", array, ArrayKindText{});
    file("method", path.divide, path_methods);
    file("n", path.n, Count{});
    array_offset(file, array);
    file.when(path.path_id.has_value(), "pathId", path.path_id);
    file("pts", path.pts);
    file("sp", path.sp);
}

// --- layers ----------------------------------------------------------------------

/// The colour of a layer. "ByLayer" and "ByBlock" make no sense for a layer, so they are read as
/// the colour of new layers.
struct LayerColor {
    static void write(std::string& out, Color color) { ColorText::write(out, color); }
    static void read(RawJson raw, Color& color) {
        ColorText::read(raw, color);
        if (color.is_by_layer() || color.is_by_block()) color = Layer().color;
    }
};
/// A flag that is set only by `true`. Any other value in a file clears it.
struct TrueOnly {
    static void write(std::string& out, bool value) { write_value(out, value); }
    static void read(RawJson raw, bool& value) { value = raw == "true"; }
};

void fields(auto& file, Is<Layer> auto&& layer) {
    file("color", layer.color, LayerColor{});
    file.when(false, "frozen", layer.frozen);  // read in older files, but never written
    file("frz", layer.frozen, TrueOnly{});
    file("lock", layer.locked);
    file("lt", layer.linetype);
    file("lw", layer.lineweight, LineweightText{});
    file("name", layer.name);
    file("on", layer.on);
    file.when(!layer.plot, "plot", layer.plot);
}

// --- blocks --------------------------------------------------------------------------

/// Lists the fields of a block definition, for reading and for writing (record.h). `entities` is
/// the rule by which `file` reads or writes the objects of the block.
void fields(auto& file, Is<Block> auto&& block, const auto& entities) {
    file("base", block.base);
    file("ents", block.entities, entities);
}

// --- layouts -----------------------------------------------------------------------

/// The polygon that clips a viewport. A polygon of fewer than three points is ignored.
struct ClipOutline {
    static void write(std::string& out, const std::optional<std::vector<P>>& clip) {
        write_value(out, clip);
    }
    static void read(RawJson raw, std::optional<std::vector<P>>& clip) {
        read_value(raw, clip.emplace());
        if (clip->size() < 3) clip.reset();
    }
};

void fields(auto& file, Is<Viewport> auto&& viewport) {
    file.when(viewport.clip.has_value(), "clip", viewport.clip, ClipOutline{});
    file("cx", viewport.cx);
    file("cy", viewport.cy);
    file("fit", viewport.fit);
    file.when(viewport.fitted_to_nothing, "fittedToNothing", viewport.fitted_to_nothing);
    file("frozenLayers", viewport.frozen_layers);
    file("locked", viewport.locked);
    file("scale", viewport.scale);
    file("x1", viewport.x1);
    file("x2", viewport.x2);
    file("y1", viewport.y1);
    file("y2", viewport.y2);
}

/// Writes a viewport as a JSON object and reads it. If the JSON object has members that are unknown
/// to this program, the `Viewport` keeps them, and they are written again.
struct ViewportObject {
    static void write(std::string& out, const Viewport& viewport);
    static void read(RawJson raw, Viewport& viewport);
};
struct ViewportList {
    static void write(std::string& out, const std::vector<Viewport>& viewports);
    static void read(RawJson raw, std::vector<Viewport>& viewports);
};
/// The field "vp": a copy of the layout's first viewport, for older programs that know only one
/// viewport in each layout. It is written and never read.
struct FirstViewport {
    static void write(std::string& out, const std::vector<Viewport>& viewports) {
        viewports.empty() ? void(out += "null") : ViewportObject::write(out, viewports.front());
    }
    static void read(RawJson, const std::vector<Viewport>&) {}
};
struct OrientationText {
    static void write(std::string& out, bool landscape) {
        write_value(out, std::string_view(landscape ? "landscape" : "portrait"));
    }
    static void read(RawJson raw, bool& landscape) {
        std::string orientation;
        read_value(raw, orientation);
        landscape = !is_text(raw) || orientation == "landscape";
    }
};

void fields(auto& file, Is<Layout> auto&& layout, const auto& entities) {
    file("activeVp", layout.active_viewport);
    file("ents", layout.entities, entities);
    file("name", layout.name);
    file("orient", layout.landscape, OrientationText{});
    file("paper", layout.paper);
    if (layout.custom_size) {
        file("paperHeight", layout.custom_size->second);
        file("paperWidth", layout.custom_size->first);
    }
    file("viewports", layout.viewports, ViewportList{});
    file("vp", layout.viewports, FirstViewport{});
}

}  // namespace quv::io_json
