#include <cmath>

#include "base/numbers.h"
#include "base/text.h"
#include "display/tess/parts.h"
#include "display/tess/tess.h"
#include "model/geometry/geom.h"

// Taking entities apart into simpler ones.
namespace quv::tess {
namespace {

using Pieces = std::vector<Entity>;

Pieces text_lines(const Entity& entity, const Text& text) {
    Pieces pieces;
    const P down = left_of(at_angle(text.rot)) * (-Text::line_pitch * text.h);
    double number = 0;
    for (const std::string_view line : split(text.s, '\n')) {
        if (!trim(line).empty()) {
            Text single = text;
            single.p = text.p + down * number;
            single.s = line;
            single.mw = 0;
            single.src = {};
            single.has_src = false;
            pieces.push_back(entity.with_geom(std::move(single)));
        }
        ++number;
    }
    return pieces;
}

Pieces polyline_pieces(const Entity& entity, const Pline& pline) {
    Pieces pieces;
    for (Geom& geom : geom::polyline_pieces(pline)) {
        pieces.push_back(entity.with_geom(std::move(geom)));
    }
    return pieces;
}

/// What an object of a block took from the reference becomes its own.
void take_looks(Entity& piece, const Entity& reference, const Document& document) {
    // On the reference's layer it may go on taking looks from there.
    const bool moves = piece.layer == 0;
    const Layer& layer = document.layer_of(reference);
    const bool by_layer = !moves && reference.layer != piece.layer;
    if (takes_reference_color(piece)) {
        piece.color = by_layer && reference.color.is_by_layer() ? layer.color : reference.color;
        if (const auto percent = reference.object_transparency()) {
            piece.props.set_number("objectTransparency", *percent);
        }
    }
    if (piece.lt == linetype::by_block || (moves && piece.lt == linetype::by_layer)) {
        piece.lt = by_layer && reference.lt == linetype::by_layer
                       ? linetype::index_from_name(layer.linetype)
                       : reference.lt;
    }
    if (piece.lw == lineweight::by_block || (moves && piece.lw == lineweight::by_layer)) {
        piece.lw =
            by_layer && reference.lw == lineweight::by_layer ? layer.lineweight : reference.lw;
    }
    if (const double scale = reference.linetype_scale(); scale != 1) {
        piece.props.set_number("linetypeScale", piece.linetype_scale() * scale);
    }
    if (moves) piece.layer = reference.layer;
}

bool has_arcs(const Pline& pline) {
    for (const double bulge : pline.bulges) {
        if (std::abs(bulge) > 1e-12) return true;
    }
    return false;
}

Text placed_text(Text text, const Affine& placement) {
    const double scale = std::hypot(placement.m01, placement.m11);
    TextLabel label{.p = text.p, .text = text.s, .height = text.h, .rotation = text.rot};
    label.align = text.align;
    place_label(label, placement, scale);
    text.p = label.p;
    text.h = label.height;
    text.rot = label.rotation;
    text.align = label.align;
    text.mw *= scale;
    return text;
}

/// Whether a reference can show its block as it appears where the reference is placed.
bool holds_image(const Insert& insert, const Affine& placement) {
    const P x = placement.turn(at_angle(insert.rot)),
            y = placement.turn(left_of(at_angle(insert.rot)));
    return std::abs(dot(x, y)) <= 1e-9 * length(x) * length(y);
}

Insert placed_reference(Insert insert, const Affine& placement) {
    const P x = placement.turn(at_angle(insert.rot)),
            y = placement.turn(left_of(at_angle(insert.rot)));
    insert.p = placement(insert.p);
    insert.sx *= length(x);
    insert.sy *= std::copysign(length(y), cross(x, y));
    insert.rot = direction(x);
    return insert;
}

std::optional<Pieces> reference_pieces(const Entity& reference, const Document& document,
                                       int depth) {
    const Insert& insert = *reference.as<Insert>();
    const Block* found = document.blocks.find(insert.name);
    if (!found || depth > deepest_reference) return std::nullopt;
    const Block& block = *found;
    const std::vector<Affine> placements = geom::instance_transforms(insert, block.base);
    if (placements.size() * block.entities.size() > display_budget) return std::nullopt;
    Pieces pieces;
    std::int64_t order = reference.dorder;
    for (const Affine& placement : placements) {
        for (const Entity& entity : block.entities) {
            const std::size_t first = pieces.size();
            const Insert* inner = entity.as<Insert>();
            const auto taken_apart = inner && !holds_image(*inner, placement)
                                         ? reference_pieces(entity, document, depth + 1)
                                         : std::nullopt;
            if (taken_apart) {
                for (const Entity& piece : *taken_apart) add_placed(piece, placement, pieces);
            } else {
                add_placed(entity, placement, pieces);
            }
            // A wipeout goes on hiding the pieces before it, and none after it.
            const bool hides = quv::covers(entity, document.blocks);
            order += hides;
            for (std::size_t i = first; i < pieces.size(); ++i) {
                pieces[i].dorder = saturate<std::int32_t>(static_cast<double>(order));
            }
            order += hides;
        }
    }
    for (Entity& piece : pieces) {
        piece.id = 0;
        take_looks(piece, reference, document);
    }
    return pieces;
}

class PieceSink : public DisplaySink {
  public:
    PieceSink(const Entity& like, bool keep_fills) : like_(like), keep_fills_(keep_fills) {}
    Pieces pieces;

    void line(P a, P b, ColorWord) override { pieces.push_back(like_.with_geom(Line{a, b})); }
    void mask_triangle(P, P, P) override {}
    void triangle(P a, P b, P c, ColorWord) override {
        if (!keep_fills_) return;
        Hatch fill;
        fill.loops = {{a, b, c}};
        fill.htype = HatchType::Solid;
        fill.pattern = "SOLID";
        pieces.push_back(like_.with_geom(Shared<Hatch>(std::move(fill))));
    }
    void shaded_triangle(const P (&p)[3], const ColorWord (&colors)[3]) override {
        triangle(p[0], p[1], p[2], colors[0]);
    }
    void set_line_style(const LineStyle&) override {}

  private:
    const Entity& like_;
    bool keep_fills_;
};

/// Hatches, leaders, dimensions and tables fall apart into what they show.
Pieces shown_pieces(const Entity& entity, const Document& document) {
    TessCache cache;
    const StyleContext styles = StyleContext::from_document(document, &cache);
    // The pieces have the sizes of the current scale; they must not be scaled again.
    Entity like = entity;
    like.set_anno_scales(std::nullopt);
    PieceSink sink(like, entity.kind() != GeomKind::Hatch);
    tessellate(entity, styles, 0.01, sink, color_word(entity, styles));
    std::vector<TextLabel> labels;
    collect_labels(entity, styles, 0, labels);
    for (const TextLabel& label : labels) {
        Text text;
        text.p = label.p;
        text.h = label.height;
        text.rot = label.rotation;
        text.s = label.text;
        text.align = label.align;
        sink.pieces.push_back(like.with_geom(std::move(text)));
    }
    return std::move(sink.pieces);
}

}  // namespace

void add_placed(const Entity& object, const Affine& placement, std::vector<Entity>& pieces) {
    const Pline* pline = object.as<Pline>();
    if (pline && has_arcs(*pline) && !geom::is_similarity(placement)) {
        for (const Entity& piece : polyline_pieces(object, *pline)) {
            add_placed(piece, placement, pieces);
        }
        return;
    }
    Entity& piece = pieces.emplace_back(object);
    geom::transform_entity(piece, placement);
    if (const Text* text = object.as<Text>()) piece.geom = placed_text(*text, placement);
    if (const Insert* insert = object.as<Insert>(); insert && !geom::is_similarity(placement)) {
        piece.geom = placed_reference(*insert, placement);
    }
    if (piece.dim()) scale_annotation(piece.geom, geom::length_factor(placement));
}

std::optional<std::vector<Entity>> explode_entity(const Entity& entity, const Document& document) {
    switch (entity.kind()) {
        case GeomKind::Pline:
            return polyline_pieces(entity, *entity.as<Pline>());
        case GeomKind::Text: {
            const Text& text = *entity.as<Text>();
            if (!text.multiline()) return std::nullopt;
            return text_lines(entity, text);
        }
        case GeomKind::Insert:
            return reference_pieces(entity, document, 0);
        case GeomKind::Hatch:
        case GeomKind::Leader:
        case GeomKind::Dim:
        case GeomKind::Table:
            return shown_pieces(entity, document);
        default:
            return std::nullopt;
    }
}

}  // namespace quv::tess
