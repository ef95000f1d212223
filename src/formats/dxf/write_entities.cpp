#include <algorithm>
#include <cmath>

#include "base/fonts/fonts.h"
#include "base/text.h"
#include "display/hatch/hatch.h"
#include "display/tess/block.h"
#include "display/tess/curves.h"
#include "formats/dxf/export_blocks.h"
#include "formats/dxf/write.h"
#include "model/geometry/clip.h"
#include "model/geometry/geom.h"
#include "model/stored_names.h"

// Writes the entities of a drawing as records of a DXF file.
namespace quv::io_dxf {
namespace {

constexpr double degrees_per_radian = 57.29577951308232;

/// Collects the lines and filled triangles that an object shows. Gradients and the backgrounds of
/// hatches are left out here, because they are written separately, on the level `Level::Fills`.
class ExportSink : public DisplaySink {
  public:
    struct Triangle {
        P a, b, c;
    };
    ExportSink() { patterns.pixel = 0; }
    std::vector<std::pair<P, P>> lines;
    std::vector<Triangle> triangles;

    void line(P a, P b, ColorWord) override { lines.emplace_back(a, b); }
    void triangle(P a, P b, P c, ColorWord) override { triangles.push_back({a, b, c}); }
    void shaded_triangle(const P (&)[3], const ColorWord (&)[3]) override {}
    /// Leaves out masks. A mask only hides what lies below it, but a solid in the file would show
    /// in the object's colour.
    void mask_triangle(P, P, P) override {}
    void set_line_style(const LineStyle&) override {}
};

bool is_too_large(const WriteContext& context, const Entity& hatch) {
    const double largest = context.styles.largest_pattern;
    return std::isfinite(largest) && tess::stroke_count(hatch, context.styles) > largest;
}

/// Returns a line of a text as the file has it. "^" becomes "^ ", since "^J" would be a line feed.
/// The minus sign becomes a hyphen, since few programs can read its code.
std::string as_written(std::string_view line) {
    return replace_all(replace_all(line, "^", "^ "), "−", "-");
}

/// Returns the part of a construction line that lies in a box. If the line misses the box, returns
/// a part beside the box. In its full length, the line would make the drawing tiny in programs that
/// fit the whole file into the view. Lines of all other objects are returned unchanged.
Line cut(const Entity& entity, BBox box) {
    const Line& whole = *entity.as<Line>();
    if (!box.valid() || !entity.is_construction_line()) return whole;
    if (!geom::clip_construction_line(entity, box))
        box.add(geom::nearest_on_segment(box.center(), whole.a, whole.b));
    const double size = std::max(box.width(), box.height());
    if (size == 0) return whole;
    box = box.grown(0.05 * size);
    const auto near = geom::clip_construction_line(entity, box);
    const auto part = near ? geom::clip_line(near->first, near->second, box) : near;
    return part ? Line{part->first, part->second} : whole;
}

/// Writes the records of one entity. A hatch with lines and a background is written in two parts,
/// and `level` tells which of the two to write.
class EntityWriter {
  public:
    EntityWriter(const WriteContext& context, const Entity& entity, Level level,
                 GroupWriter& writer)
        : context_(context),
          entity_(entity),
          color_(entity.color),
          linetype_(entity.lt),
          layer_(context.names.of_layer(entity.layer)),
          level_(level),
          writer_(writer) {
        // An object on layer "0" of a block may have a colour or linetype "by layer". In quvCAD it
        // then looks like the block reference. In other programs it would look like the layer of
        // the reference, so the file says "by block".
        if (context.in_block && entity.layer == 0) {
            if (color_.is_by_layer()) color_ = Color::by_block();
            if (linetype_ == linetype::by_layer) linetype_ = linetype::by_block;
        }
        const bool is_fill = level == Level::Fills && !entity.as<Wipeout>();
        if (is_fill) color_ = fill_color(entity, color_, context.styles);
    }

    void operator()(const Line&) { write_line(cut(entity_, context_.reach)); }

    void operator()(const Circle& circle) {
        begin("CIRCLE");
        writer_.point(10, circle.c);
        writer_.group(40, circle.r);
    }

    void operator()(const Arc& arc) {
        begin("ARC");
        writer_.point(10, arc.c);
        writer_.group(40, arc.r);
        writer_.group(50, arc.a1 * degrees_per_radian);
        writer_.group(51, arc.a2 * degrees_per_radian);
    }

    void operator()(const Pline& pline) {
        write_polyline(pline, entity_.props.number(stored::constant_width));
    }

    void operator()(const Ellipse& ellipse) {
        write_chords(tess::ellipse_chords(ellipse, tolerance()));
    }
    void operator()(const Spline& spline) {
        write_chords(tess::spline_chords(spline, tolerance()));
    }

    void operator()(const Donut& donut) {
        linetype_ = linetype::continuous;  // a donut never has dashes, so its polyline gets none
        const P to_middle{(donut.ri + donut.ro) / 2, 0};
        const Pline circle{{donut.c - to_middle, donut.c + to_middle}, {1.0, 1.0}, true};
        write_polyline(circle, std::abs(donut.ro - donut.ri));
    }

    void operator()(const Text& text) {
        lines_of_text(text.s, text.p, text.h, text.rot, text.align);
    }

    void operator()(const Point& point) {
        begin("POINT");
        writer_.point(10, point.p);
    }

    void operator()(const Insert& insert) {
        // A reference without a name shows nothing, and would be invalid in a file.
        if (insert.name.view().empty()) return;
        for (const ExportBlocks::WrittenReference& reference :
             context_.export_blocks.written_references(insert, context_.styles)) {
            begin("INSERT");
            writer_.group(2, reference.block);
            writer_.point(10, reference.p);
            writer_.group(41, reference.sx);
            writer_.group(42, reference.sy);
            writer_.group(50, reference.rot * degrees_per_radian);
        }
    }

    void operator()(const Solid& solid) {
        if (solid.pts.size() < 3) return converted();
        write_solid(solid.pts[0], solid.pts[1], solid.pts[2],
                    solid.pts[solid.pts.size() > 3 ? 3 : 2]);
    }

    void operator()(const Shared<Hatch>& hatch) {
        if (level_ != Level::Fills) return converted();
        for (const auto& [a, b, c] : hatch::triangulate_fill(hatch->loops)) write_solid(a, b, c, c);
    }

    template <class Kind>
    void operator()(const Kind&) {
        converted();
    }

  private:
    /// Begins a record of the entity, and writes what all its records share, such as the layer.
    void begin(std::string_view record) {
        writer_.group(0, record);
        const double scale = entity_.props.number(stored::linetype_scale).value_or(1);
        if (std::isfinite(scale) && scale > 0 && scale != 1) writer_.group(48, scale);
        if (entity_.props.is_true("dxfInvisible")) writer_.group(60, 1);
        writer_.group(8, layer_);
        if (linetype_ != linetype::by_layer) writer_.group(6, linetype_record_name(linetype_));
        switch (color_.kind()) {
            case Color::Kind::ByLayer:
                break;
            case Color::Kind::ByBlock:
                writer_.group(62, 0);
                break;
            case Color::Kind::Aci:
                writer_.group(62, color_.index());
                break;
            case Color::Kind::Rgb:
                writer_.group(62, nearest_aci(color_));
                break;
        }
    }

    /// Begins a record that belongs to the polyline before it, such as a vertex.
    void begin_part(std::string_view record) {
        writer_.group(0, record);
        writer_.group(8, layer_);
    }

    void write_line(const Line& line) {
        begin("LINE");
        writer_.point(10, line.a);
        writer_.point(11, line.b);
    }

    void write_polyline(const Pline& pline, std::optional<double> width) {
        begin("POLYLINE");
        if (width) {
            writer_.group(40, *width);
            writer_.group(41, *width);
        }
        writer_.group(66, 1);
        // Flags of a polyline. With `dashes_run_on`, the dashes don't begin anew at each vertex.
        constexpr int closed = 1, dashes_run_on = 128;
        writer_.group(70, (pline.closed ? closed : 0) + (has_dashes() ? dashes_run_on : 0));
        for (std::size_t i = 0; i < pline.pts.size(); ++i) {
            begin_part("VERTEX");
            writer_.point(10, pline.pts[i]);
            if (pline.bulge(i) != 0) writer_.group(42, pline.bulge(i));
        }
        begin_part("SEQEND");
    }

    /// Whether the linetype of the object or of its layer has dashes. A linetype from the block
    /// reference doesn't count.
    bool has_dashes() const {
        const std::string& of_layer = context_.document.layer_of(entity_).linetype;
        return (linetype_ == linetype::by_layer ? linetype::index_from_name(of_layer) : linetype_) >
               linetype::continuous;
    }

    void write_chords(std::vector<P> points) {
        const bool closed = points.size() > 3 && geom::is_one_place(points.front(), points.back());
        if (closed) points.pop_back();
        if (points.size() > 1) write_polyline({points, {}, closed}, {});
    }

    double tolerance() const { return tess::lasting_tolerance(entity_, context_.styles); }

    void write_solid(P a, P b, P c, P d) {
        begin("SOLID");
        writer_.point(10, a);
        writer_.point(11, b);
        writer_.point(12, c);
        writer_.point(13, d);
    }

    /// Writes a TEXT record for each line of a text. A line feed at the end of the text begins no
    /// new line.
    void lines_of_text(std::string_view text, P p, double height, double rotation,
                       TextAlign align) {
        if (text.ends_with('\n'))
            text.remove_suffix(1);
        else if (text.empty())
            return;
        const P down = Text::next_line_offset(rotation, height);
        for (std::string_view line : split(text, '\n')) {
            if (line.ends_with('\r')) line.remove_suffix(1);
            write_text(line, p, height, rotation, align);
            p = p + down;
        }
    }

    /// Writes a line of a text. If the text is centred or right-aligned, the record has two points:
    /// `p`, by which the text is aligned, and the left end of the line. Some programs ignore the
    /// alignment and begin every text at the second of these points.
    void write_text(std::string_view line, P p, double height, double rotation, TextAlign align) {
        P start = p;
        if (align != TextAlign::Left) {
            const SharedText font = context_.styles.text_font(entity_);
            const double width = fonts::line_width(font.view(), line, height);
            start = p - at_angle(rotation) * (align == TextAlign::Center ? width / 2 : width);
        }
        begin("TEXT");
        writer_.point(10, start);
        writer_.group(40, height);
        writer_.group(1, as_written(line));
        writer_.group(50, rotation * degrees_per_radian);
        if (align == TextAlign::Left) return;
        writer_.group(72, static_cast<int>(align));
        writer_.point(11, p);
    }

    /// Writes the lines, areas and texts that the entity shows on the screen, as the records LINE,
    /// SOLID and TEXT.
    void converted() {
        constexpr ColorWord any_color = 0xFFFFFFFF;
        ExportSink sink;
        tess::tessellate(entity_, context_.styles, tolerance(), sink, any_color);
        for (const auto& [a, b] : sink.lines) write_line({a, b});
        for (const auto& [a, b, c] : sink.triangles) write_solid(a, b, c, c);
        std::vector<TextLabel> labels;
        tess::collect_labels(entity_, context_.styles, any_color, labels);
        for (const TextLabel& label : labels) {
            lines_of_text(label.text, label.p, label.height, label.rotation, label.align);
        }
    }

    const WriteContext& context_;
    const Entity& entity_;
    Color color_;
    std::uint8_t linetype_;
    const std::string& layer_;
    Level level_;
    GroupWriter& writer_;
};

/// Whether an object has a part that the file stacks on `level`. A hatch may have two parts: a
/// background on the level `Fills`, and lines above it on the level `Others`.
bool has_level(const WriteContext& context, const Entity& entity, Level level) {
    if (const Hatch* hatch = entity.hatch(); hatch && hatch::has_lines(*hatch)) {
        const bool has_strokes = !is_too_large(context, entity);
        return level == Level::Others  ? has_strokes
               : level == Level::Fills ? hatch->bg || !has_strokes
                                       : false;
    }
    if (!tess::fills_area(entity, context.styles)) return level == Level::Others;
    return level == (entity.as<Insert>() ? Level::FilledBlocks : Level::Fills);
}

}  // namespace

void add_parts(const WriteContext& context, const Entity& entity, std::int32_t order,
               EntityIndex index, std::vector<LevelPart>& parts) {
    for (const Level level : {Level::Fills, Level::FilledBlocks, Level::Others}) {
        if (has_level(context, entity, level)) parts.push_back({order, level, index});
    }
}

void write_entity(const WriteContext& context, const Entity& entity, Level level,
                  GroupWriter& writer) {
    const auto write = [&](const Entity& shown) {
        std::visit(EntityWriter(context, shown, level, writer), shown.geom);
    };
    StyleContext::Variant variant;
    context.styles.annotative_variant(entity, variant);
    if (variant.entity) return write(*variant.entity);
    // The object doesn't show at the current annotation scale. Texts and block references are then
    // written as invisible objects, and all other objects are left out.
    if (!entity.as<Text>() && !entity.as<Insert>()) return;
    Entity hidden = entity;
    hidden.props.set_flag("dxfInvisible", true);
    hidden.set_anno_scales(std::vector{context.styles.anno_scale});
    context.styles.annotative_variant(hidden, variant);
    write(*variant.entity);
}

}  // namespace quv::io_dxf
