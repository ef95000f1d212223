#include <algorithm>
#include <cmath>
#include <map>

#include "base/numbers.h"
#include "base/text.h"
#include "display/hatch/hatch.h"
#include "display/tess/block_table.h"
#include "display/tess/parts.h"
#include "display/tess/tess.h"
#include "display/tess/unit.h"
#include "model/geometry/geom.h"
#include "model/stored_names.h"
#include "model/styles/style_records.h"

// Explodes entities: takes them apart into simpler ones.
namespace quv::tess {
namespace {

using Pieces = std::vector<Entity>;

/// Returns the height of a text in the drawing. An annotative text stores its height on paper
/// instead.
double shown_height(const Entity& entity, const StyleContext& styles) {
    const Shown shown(entity, styles);
    return (shown ? *shown : entity).as<Text>()->h;
}

Pieces text_lines(const Entity& entity, const StyleContext& styles) {
    Pieces pieces;
    const Text& text = *entity.as<Text>();
    const P down = Text::next_line_offset(text.rot, shown_height(entity, styles));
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

/// Returns the transparency of an object in percent: its own, or else that of its layer.
double transparency_of(const Entity& entity, const Document& document) {
    const auto own = entity.object_transparency();
    const Props& layer = document.layer_of(entity).kept;
    return own ? *own : std::clamp(layer.number("transparency").value_or(0), 0.0, 90.0);
}

/// Gives a piece of an exploded block reference the same look as before the explosion. If the piece
/// took its colour, linetype, lineweight or transparency from the reference, stores them in the
/// piece.
void store_inherited_looks(Entity& piece, const Entity& reference, const Document& document) {
    const bool asks_reference = takes_reference_color(piece) && !piece.object_transparency();
    const double transparency = transparency_of(asks_reference ? reference : piece, document);
    // A piece on layer "0" moves to the layer of the reference. A piece on another layer stays
    // there. If it had its colour from the layer of the reference, it must store this colour
    // itself.
    const bool moves = piece.layer == 0;
    const bool elsewhere = !moves && piece.layer != reference.layer;
    const Layer& layer = document.layer_of(reference);
    if (takes_reference_color(piece)) {
        piece.color = elsewhere && reference.color.is_by_layer() ? layer.color : reference.color;
    }
    if (piece.lt == linetype::by_block || (moves && piece.lt == linetype::by_layer)) {
        const bool spelt_out = elsewhere && reference.lt == linetype::by_layer;
        piece.lt = spelt_out ? linetype::index_from_name(layer.linetype) : reference.lt;
    }
    if (piece.lw == lineweight::by_block || (moves && piece.lw == lineweight::by_layer)) {
        const bool spelt_out = elsewhere && reference.lw == lineweight::by_layer;
        piece.lw = spelt_out ? layer.lineweight : reference.lw;
    }
    if (const double scale = reference.linetype_scale(); scale != 1) {
        piece.props.set_number(stored::linetype_scale, piece.linetype_scale() * scale);
    }
    if (moves) piece.layer = reference.layer;
    // If the reference lies in a block and is "by block", the piece stays "by block", too.
    const bool asks_on = asks_reference && reference.color.is_by_block();
    if (!asks_on && transparency_of(piece, document) != transparency)
        piece.props.set_number(stored::object_transparency, transparency);
}

bool has_arcs(const Pline& pline) {
    for (const double bulge : pline.bulges) {
        if (std::abs(bulge) > 1e-12) return true;
    }
    return false;
}

Text placed_text(Text text, double shown_height, const Affine& placement) {
    const double growth = letter_growth(text.rot, placement);
    TextLabel label{.p = text.p, .text = text.s, .height = shown_height, .rotation = text.rot};
    label.align = text.align;
    place_label(label, placement);
    text.p = label.p;
    text.h *= growth;
    text.rot = label.rotation;
    text.align = label.align;
    text.mw *= growth;
    return text;
}

/// The x and y directions of a block reference inside another block, as they appear in the drawing.
/// `placement` transforms the outer block to the drawing.
struct PlacedAxes {
    P x, y;
    PlacedAxes(const Insert& insert, const Affine& placement)
        : x(placement.turn(at_angle(insert.rot))),
          y(placement.turn(left_of(at_angle(insert.rot)))) {}
    /// Whether the x and y directions are at right angles in the drawing. If not, the reference
    /// looks sheared. When the outer block is exploded, a sheared reference must be exploded, too.
    bool at_right_angles() const { return std::abs(dot(x, y)) <= 1e-9 * length(x) * length(y); }
};

Insert placed_reference(Insert insert, const Affine& placement) {
    const auto [x, y] = PlacedAxes(insert, placement);
    insert.p = placement(insert.p);
    insert.sx *= length(x);
    insert.sy *= std::copysign(length(y), cross(x, y));
    insert.rot = direction(x);
    return insert;
}

/// What lies around a block reference that is exploded: the drawing, and the styles of the block
/// that contains the reference, if any.
struct ReferenceContext {
    const Document& document;
    const StyleContext& styles;
    int depth;  // number of blocks around the reference
    Annotations annotations;
};
/// Returns the pieces of a block reference. Returns nothing if the block doesn't exist, or if there
/// would be too many pieces. If the reference lies in another block, `outer` is the transform that
/// places that block.
std::optional<Pieces> reference_pieces(const Entity& reference, const ReferenceContext& around,
                                       const Affine& outer = {});

Pieces shown_pieces(const Entity& entity, const StyleContext& styles, const Affine& placement);

/// Adds an object of a block to `pieces`. Some objects must be exploded for that: annotations if
/// `block.annotations` says so, and references that would look sheared. Returns whether the object
/// was exploded.
bool add_object(const Entity& object, const Affine& placement, const ReferenceContext& block,
                Pieces& pieces) {
    if (block.annotations == Annotations::Apart &&
        (object.dim() || object.as<Leader>() || object.table())) {
        std::ranges::move(shown_pieces(object, block.styles, placement),
                          std::back_inserter(pieces));
        return true;
    }
    // A hidden reference isn't exploded, because its pieces may lie on layers that are visible.
    const Insert* insert = block.styles.shows_in_block(object) ? object.as<Insert>() : nullptr;
    if (insert && !PlacedAxes(*insert, placement).at_right_angles()) {
        if (auto inner = reference_pieces(object, block, placement)) {
            std::ranges::move(*inner, std::back_inserter(pieces));
            return true;
        }
    }
    add_placed(object, placement, block.styles, pieces);
    return false;
}

/// Replaces the groups of the objects in a block by new groups, which are numbered from 1 on. An
/// array shows several copies of a block. Each copy gets groups of its own: if a block has two
/// groups, the first copy gets the groups 1 and 2, and the second copy the groups 3 and 4.
class CopiedGroups {
  public:
    void begin_copy() { of_copy_.clear(); }
    /// Gives a piece of the exploded block a new group if it has a group. If the piece comes from
    /// an object of the block that was also exploded, such as an inner block reference,
    /// `taken_apart` is that object. Otherwise, `taken_apart` is null.
    void renew(Entity& piece, const Entity* taken_apart) {
        if (piece.group == 0) return;
        const auto [group, is_new] = of_copy_.try_emplace({taken_apart, piece.group}, last_ + 1);
        if (is_new) ++last_;
        piece.group = group->second;
    }

  private:
    std::map<std::pair<const Entity*, std::uint32_t>, std::uint32_t> of_copy_;
    std::uint32_t last_ = 0;
};

/// Returns an object of a block with "by block" in place of "by layer", if the object lies on layer
/// "0". On this layer, both mean the same: the object takes the value from the block reference.
Entity with_looks_of_block(Entity object) {
    if (object.layer != 0) return object;
    if (object.color.is_by_layer()) object.color = Color::by_block();
    if (object.lt == linetype::by_layer) object.lt = linetype::by_block;
    if (object.lw == lineweight::by_layer) object.lw = lineweight::by_block;
    return object;
}

std::optional<Pieces> reference_pieces(const Entity& reference, const ReferenceContext& around,
                                       const Affine& outer) {
    const Document& document = around.document;
    const Insert& insert = *reference.as<Insert>();
    const Block* block = document.blocks.find(insert.name);
    if (!block || around.depth > deepest_reference) return std::nullopt;
    const std::vector<Affine> placements = geom::instance_transforms(insert, block->base);
    if (placements.size() * block->entities.size() > display_budget) return std::nullopt;
    const BlockStyles styles(*block, around.styles);
    const ReferenceContext inside{document, *styles, around.depth + 1, around.annotations};
    Pieces pieces;
    // The pieces get the draw order of the reference. Only a piece that is covered by others gets a
    // lower one.
    const BlockFacts& facts = *block_table(around.styles).find(insert.name.view());
    const auto order_of = [&](std::size_t i) {
        const Depth depth = facts.depth(i);
        return saturate<std::int32_t>(static_cast<double>(reference.dorder) -
                                      std::max(depth.areas, depth.lines));
    };
    CopiedGroups groups;
    for (const Affine& placement : placements) {
        groups.begin_copy();
        for (std::size_t i = 0; i < block->entities.size(); ++i) {
            const Entity& entity = block->entities[i];
            const std::size_t first = pieces.size();
            const bool taken_apart = add_object(entity, outer * placement, inside, pieces);
            const std::int32_t order = order_of(i);
            for (Entity& piece : std::span(pieces).subspan(first)) {
                piece.dorder = order;
                groups.renew(piece, taken_apart ? &entity : nullptr);
            }
        }
    }
    const double ratio = around.styles.unit_factor / inside.styles.unit_factor;
    const Entity looking = around.depth > 0 ? with_looks_of_block(reference) : reference;
    for (Entity& piece : pieces) {
        if (ratio != 1) fit_to_unit(piece, ratio);
        piece.id = 0;
        store_inherited_looks(piece, looking, document);
    }
    return pieces;
}

/// Turns everything that is drawn into new entities: lines stay lines, and triangles become solid
/// hatches.
class PieceSink : public DisplaySink {
  public:
    PieceSink(const Entity& like, bool keep_fills, const Affine& to)
        : like_(like), keep_fills_(keep_fills), to_(to) {
        patterns.pixel = 0;
    }
    Pieces pieces;

    void line(P a, P b, ColorWord) override {
        pieces.push_back(like_.with_geom(Line{to_(a), to_(b)}));
    }
    void table_line(P a, P b, const TableAxes& table, ColorWord) override {
        const Affine to = table.placed_by(to_);
        pieces.push_back(like_.with_geom(Line{to(a), to(b)}));
    }
    void mask_triangle(P, P, P) override {}
    void triangle(P a, P b, P c, ColorWord) override {
        if (!keep_fills_) return;
        Hatch fill;
        fill.loops = {{to_(a), to_(b), to_(c)}};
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
    Affine to_;
};

/// Returns the background of a hatch with a pattern as a solid hatch; nothing if there is none.
std::optional<Entity> ground_of(const Entity& entity) {
    const Hatch* hatch = entity.hatch();
    if (!hatch || !hatch::has_lines(*hatch) || !hatch->bg) return {};
    Hatch fill;
    fill.loops = hatch->loops;
    fill.htype = HatchType::Solid;
    fill.pattern = "SOLID";
    fill.transp = hatch->transp;
    Entity ground = entity.with_geom(Shared<Hatch>(std::move(fill)));
    const bool is_own = !hatch->bg->is_by_layer() && !hatch->bg->is_by_block();
    ground.color = is_own ? *hatch->bg : Color::aci(7);
    return ground;
}

/// Returns the lines, fills and texts that a hatch, leader, dimension or table shows, as entities.
/// If the entity lies in a block, `placement` is the transform that places the block.
Pieces shown_pieces(const Entity& entity, const StyleContext& styles, const Affine& placement) {
    // The pieces have their sizes at the current annotation scale, so they must not be annotative.
    Entity like = entity;
    like.set_anno_scales(std::nullopt);
    const Entity like_text = like;
    if (like.props.erase(text_style_kind.current) && like.props.empty()) like.props.reset();
    PieceSink sink(like, entity.kind() != GeomKind::Hatch, placement);
    if (auto ground = ground_of(like)) sink.pieces.push_back(std::move(*ground));
    tessellate(entity, styles, lasting_tolerance(entity, styles), sink, color_word(entity, styles));
    std::vector<TextLabel> labels;
    collect_labels(entity, styles, 0, labels);
    for (TextLabel& label : labels) {
        place_label(label, placement);
        Text text;
        text.p = label.p;
        text.h = label.height;
        text.rot = label.rotation;
        text.s = label.text;
        text.align = label.align;
        sink.pieces.push_back(like_text.with_geom(std::move(text)));
    }
    return std::move(sink.pieces);
}

}  // namespace

void add_placed(const Entity& object, const Affine& placement, const StyleContext& styles,
                std::vector<Entity>& pieces, Annotations annotations) {
    if (annotations == Annotations::Apart && (object.dim() || object.as<Leader>())) {
        std::ranges::move(shown_pieces(object, styles, placement), std::back_inserter(pieces));
        return;
    }
    const Pline* pline = object.as<Pline>();
    if (pline && has_arcs(*pline) && !geom::is_similarity(placement)) {
        for (const Entity& piece : polyline_pieces(object, *pline)) {
            add_placed(piece, placement, styles, pieces);
        }
        return;
    }
    Entity& piece = pieces.emplace_back(object);
    if (const Hatch* hatch = object.hatch(); hatch && hatch::has_lines(*hatch) && !hatch->origin) {
        // A pattern without an origin begins at the point 0,0 of the block. Storing this point as
        // its origin keeps the pattern in its place.
        std::get<Shared<Hatch>>(piece.geom).edit().origin = P{};
    }
    geom::transform_entity(piece, placement);
    if (const Text* text = object.as<Text>()) {
        piece.geom = placed_text(*text, shown_height(object, styles), placement);
    }
    if (const Insert* insert = object.as<Insert>(); insert && !geom::is_similarity(placement)) {
        piece.geom = placed_reference(*insert, placement);
    }
    if (const Dim* dim = object.dim()) {
        const double rotation = dimension_graphics(*dim, styles.dim_style(*dim)).text_angle;
        scale_annotation(piece.geom, letter_growth(rotation, placement));
    }
    if (Leader* leader = std::get_if<Leader>(&piece.geom))
        leader->h = object.as<Leader>()->h * letter_growth(0, placement);
}

std::optional<std::vector<Entity>> explode_entity(const Entity& entity, const Document& document) {
    TessCache cache;
    return explode_entity(entity, document, StyleContext::from_document(document, &cache));
}

std::optional<std::vector<Entity>> explode_entity(const Entity& entity, const Document& document,
                                                  const StyleContext& styles,
                                                  Annotations annotations) {
    if (entity.as<Pline>()) return polyline_pieces(entity, *entity.as<Pline>());
    switch (entity.kind()) {
        case GeomKind::Text:
            if (!entity.as<Text>()->multiline()) return std::nullopt;
            return text_lines(entity, styles);
        case GeomKind::Insert:
            return reference_pieces(entity, {document, styles, 0, annotations});
        case GeomKind::Hatch:
        case GeomKind::Leader:
        case GeomKind::Dim:
        case GeomKind::Table:
            return shown_pieces(entity, styles, {});
        default:
            return std::nullopt;
    }
}

}  // namespace quv::tess
