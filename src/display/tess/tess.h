#pragma once

#include <optional>
#include <string>
#include <vector>

#include "display/sink.h"
#include "model/editable_text.h"
#include "model/styles/styles.h"

// From entities to what is drawn: lines, fills, text labels, boxes.
namespace quv {

struct TextLabel {
    P p;  // left end, middle or right end of the first baseline
    SharedText font;
    SharedText text;  // line feeds separate lines; see Text::line_pitch
    double height = 0;
    double rotation = 0;
    std::uint8_t adaptive = adapts::never;
    ColorWord color = 0;
    bool own_transparency = false;  // in a block: see `given_by`
    std::uint32_t depth = 0;        // in a reference; see tess/depths.h
    TextAlign align = TextAlign::Left;
    std::optional<P> table_middle;  // for the text of a cell
    std::optional<P> anchor;        // on the line of its dimension, or the end of its leader
    double stretched = 1;           // in a block: how much more along its line than across
};

/// What is known and drawn of the blocks, shared by all threads that draw one
/// drawing. It notices changed blocks, and keeps what it knows of the others. Outputs have a
/// cache of their own.
class TessCache {
  public:
    TessCache();
    ~TessCache();
    TessCache(TessCache&&) noexcept;
    TessCache& operator=(TessCache&&) noexcept;
    /// After a change of layers or styles, or to give memory back.
    void clear_looks();
    struct State;
    State& state() { return *state_; }

  private:
    std::unique_ptr<State> state_;
};

namespace tess {

/// References nested deeper than this are not drawn.
inline constexpr int deepest_reference = 8;

LineStyle resolve_line_style(const Entity& entity, std::span<const Layer> layers,
                             bool inside_block);
std::uint8_t transparency_alpha(const Entity& entity, const Layer& layer);
/// The colour of a top-level entity.
ColorWord color_word(const Entity& entity, const StyleContext& styles);

/// Emits one entity; the sink's line style must be set to the entity's own.
/// `tolerance` is the largest distance between a curve and its chords; `depth`
/// counts the blocks around the entity.
void tessellate(const Entity& entity, const StyleContext& styles, double tolerance,
                DisplaySink& sink, ColorWord color, int depth = 0);
/// Sets the line style, then tessellates with the entity's own colour.
void show(const Entity& entity, const StyleContext& styles, double tolerance, DisplaySink& sink);

BBox bounds(const Entity& entity, const StyleContext& styles);
/// The same without construction lines, also those in blocks; empty where it doesn't show.
/// What only a viewport hides counts: all views of a drawing have the same extents. A curve that
/// can't reach beyond `known` isn't measured.
BBox extents(const Entity& entity, const StyleContext& styles, const BBox& known = {});
void collect_labels(const Entity& entity, const StyleContext& styles, ColorWord color,
                    std::vector<TextLabel>& labels);

/// An outline as chords, without display width.
struct Chords {
    std::vector<P> points;
    bool closed = false;
    bool covers = false;             // a wipeout: it hides what was drawn before
    std::optional<TableAxes> table;  // to which it belongs
};
/// The outlines of an entity's geometry: one for most kinds, several for tables
/// and blocks, none for texts.
std::vector<Chords> outlines(const Entity& entity, const StyleContext& styles, double tolerance);
/// Those that may bound an area: not the ones of annotations and hatches. What lies
/// in a block is left out unless it reaches into the rectangle.
std::vector<Chords> bounding_outlines(const Entity& entity, const StyleContext& styles,
                                      double tolerance, const BBox& rectangle);
/// The area that an object bounds: a circle, a donut, an ellipse, a closed polyline or spline,
/// or a text with its box. As fine as its own size asks for, whatever the zoom.
std::optional<std::vector<P>> closed_outline(const Entity& entity, const StyleContext& styles);
/// Whether an object of this kind, with these ends, can have such an area.
bool may_enclose(const Entity& entity);

/// Whether it fills an area, which may cover others; a reference when its block does.
bool fills_area(const Entity& entity, const StyleContext& styles);
/// For curves that become lines for good: as fine as the object's own size asks for.
double lasting_tolerance(const Entity& entity, const StyleContext& styles);
/// `hatch::stroke_count` of a hatch as it shows; 0 for other kinds.
double stroke_count(const Entity& entity, const StyleContext& styles, double pixel = 0,
                    const std::optional<BBox>& window = {});

/// The place of what an entity shows that is nearest to a point.
struct Nearest {
    double away = std::numeric_limits<double>::infinity();  // without any
    P at;
};
/// 0 away inside of texts and of what is filled.
Nearest nearest_to(const Entity& entity, const StyleContext& styles, P point, double tolerance);
/// The same distance, but 0 anywhere in the box of a table.
double distance_to(const Entity& entity, const StyleContext& styles, P point, double tolerance);
/// The area that an object fills, or frames as a table does.
struct Area {
    double width;  // where it is narrowest; a hatch or wipeout counts as wide
    bool opaque;
};
std::optional<Area> area_of(const Entity& entity, const StyleContext& styles);
/// Whether what is shown reaches into a box; an area counts without its pattern.
bool meets(const Entity& entity, const StyleContext& styles, const BBox& box, double tolerance);

struct DimGraphics {
    struct Arc {
        P c;
        double r, start, end;
    };
    struct Arrow {
        P tip;
        double angle;
    };
    std::vector<std::pair<P, P>> lines;
    std::vector<Arc> arcs;
    std::vector<Arrow> arrows;
    std::optional<std::string> text;
    P line_middle;  // to which the text belongs
    P text_at;
    double text_angle = 0;
    double text_height = 0;
    TextAlign text_align = TextAlign::Center;
};
/// Along which a linear dimension measures, and its line runs.
P measuring_direction(const Dim& dim);
DimGraphics dimension_graphics(const Dim& dim, const DimStyle& style);
/// The text of a dimension, before the drawing breaks it into more lines.
std::string dimension_text(const Dim& dim, const DimStyle& style);
std::string dimension_value_text(const DimStyle& style, double length);
/// Whether two dimensions of a style and a kind say the same number of what they measure. Rounding
/// makes no other number.
bool show_same_number(const Dim& one, const Dim& other, const DimStyle& style);

/// Dimensions, leaders and tables of a block may fall apart into what a reference shows: whole ones
/// measure anew what it has made longer, and their letters run otherwise in a turned block.
enum class Annotations : std::uint8_t { Whole, Apart };
/// Adds an object of a block as it shows where the block is placed; a polyline whose
/// arcs become elliptical there, in pieces. `styles` are those inside the block. Tables stay whole.
void add_placed(const Entity& object, const Affine& placement, const StyleContext& styles,
                std::vector<Entity>& pieces, Annotations annotations = Annotations::Whole);
/// Pieces of an exploded entity: absent for kinds that cannot be taken apart. Those of a
/// reference have new groups for each copy of the block, numbered from 1. Who takes many apart
/// gives the drawing's styles with a cache, or all its blocks are measured for each of them.
std::optional<std::vector<Entity>> explode_entity(const Entity& entity, const Document& document,
                                                  const StyleContext& styles,
                                                  Annotations annotations = Annotations::Whole);
std::optional<std::vector<Entity>> explode_entity(const Entity& entity, const Document& document);

}  // namespace tess

namespace text {

std::array<P, 4> rotated_box(std::string_view font, P p, double height, double rotation,
                             std::string_view text, TextAlign align);

}  // namespace text

namespace table {

std::vector<std::pair<P, P>> grid_lines(const Table& table);
std::optional<Cell> cell_at(const Table& table, P point);

}  // namespace table
}  // namespace quv
