#include <cmath>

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
void take_looks(Entity& piece, const Entity& reference) {
    if (takes_reference_color(piece)) piece.color = reference.color;
    if (piece.layer == 0) piece.layer = reference.layer;
    if (piece.lt == linetype::by_block) piece.lt = reference.lt;
    if (piece.lw == lineweight::by_block) piece.lw = reference.lw;
}

bool has_arcs(const Pline& pline) {
    for (const double bulge : pline.bulges) {
        if (std::abs(bulge) > 1e-12) return true;
    }
    return false;
}

std::optional<Pieces> reference_pieces(const Entity& reference, const Insert& insert,
                                       const Block& block) {
    const std::vector<Affine> placements = geom::instance_transforms(insert, block.base);
    if (placements.size() * block.entities.size() > display_budget) return std::nullopt;
    const bool uneven = std::abs(std::abs(insert.sx) - std::abs(insert.sy)) > 1e-12;
    Pieces pieces;
    for (const Affine& placement : placements) {
        const auto add = [&](Entity piece) {
            piece.id = 0;
            geom::transform_entity(piece, placement);
            take_looks(piece, reference);
            pieces.push_back(std::move(piece));
        };
        for (const Entity& entity : block.entities) {
            const Pline* pline = entity.as<Pline>();
            if (pline && uneven && has_arcs(*pline)) {
                // Its arcs become elliptical, which a polyline cannot hold.
                for (Entity& piece : polyline_pieces(entity, *pline)) add(std::move(piece));
            } else {
                add(entity);
            }
        }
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

std::optional<std::vector<Entity>> explode_entity(const Entity& entity, const Document& document) {
    switch (entity.kind()) {
        case GeomKind::Pline:
            return polyline_pieces(entity, *entity.as<Pline>());
        case GeomKind::Text: {
            const Text& text = *entity.as<Text>();
            if (!text.multiline()) return std::nullopt;
            return text_lines(entity, text);
        }
        case GeomKind::Insert: {
            const Insert& insert = *entity.as<Insert>();
            const Block* block = document.blocks.find(insert.name);
            if (!block) return std::nullopt;
            return reference_pieces(entity, insert, *block);
        }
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
