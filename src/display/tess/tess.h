#pragma once

#include <optional>
#include <string>
#include <vector>

#include "display/sink.h"
#include "model/editable_text.h"
#include "model/styles/styles.h"

// Turns entities into what is drawn: lines, fills and texts. Also measures entities, and explodes
// them.
namespace quv {

/// A text to be drawn. It is an object of its own, or belongs to a dimension, a leader, a table or
/// a block.
struct TextLabel {
    P p;  // start, middle or end of the first baseline, as `align` says
    SharedText font;
    SharedText text;  // may have several lines, separated by line feeds
    double height = 0;
    double rotation = 0;
    std::uint8_t adaptive = adapts::never;
    ColorWord color = 0;
    bool own_transparency = false;  // whether an object of a block has its own transparency
    std::uint32_t depth = 0;        // how early the text is painted in its block (tess/depths.h)
    TextAlign align = TextAlign::Left;
    std::optional<P> table_middle;  // for the text of a table cell: the middle of the table
    /// The point to which the text is attached: for a dimension, a point on its dimension line; for
    /// a leader, the end beside the text.
    std::optional<P> anchor;
    /// How much more the text's block is stretched along the text line than across it. For example,
    /// 2 means twice as much. It is 1 unless a block reference has different scales in x and y.
    double stretched = 1;
};

/// Stores measurements of blocks, and recordings of how they were drawn. All threads that draw one
/// drawing share a cache. After an edit, only the changed blocks are measured again. Plots and
/// exports have caches of their own.
class TessCache {
  public:
    TessCache();
    ~TessCache();
    TessCache(TessCache&&) noexcept;
    TessCache& operator=(TessCache&&) noexcept;
    /// Deletes the recordings of blocks, which are the lines and triangles that blocks have drawn.
    /// Keeps the measurements of blocks. To be called after a change of layers or styles, and to
    /// free memory.
    void clear_looks();
    struct State;
    State& state() { return *state_; }

  private:
    std::unique_ptr<State> state_;
};

namespace tess {

/// The largest number of block references that may lie inside each other. Deeper ones aren't drawn.
inline constexpr int deepest_reference = 8;

LineStyle resolve_line_style(const Entity& entity, std::span<const Layer> layers,
                             bool inside_block);
std::uint8_t transparency_alpha(const Entity& entity, const Layer& layer);
/// Returns the colour of an entity that lies in no block.
ColorWord color_word(const Entity& entity, const StyleContext& styles);

/// Draws one entity into a sink. The sink must already have the entity's line style. `tolerance` is
/// the largest distance between a curve and its chords, and `depth` the number of blocks around the
/// entity.
void tessellate(const Entity& entity, const StyleContext& styles, double tolerance,
                DisplaySink& sink, ColorWord color, int depth = 0);
/// Draws one entity with its own line style and colour.
void show(const Entity& entity, const StyleContext& styles, double tolerance, DisplaySink& sink);

/// Returns the bounding box of an entity, also if its layer is hidden. The box is empty if the
/// entity doesn't show at the current annotation scale.
BBox bounds(const Entity& entity, const StyleContext& styles);
/// Returns the box around everything that an entity shows, for views of the whole drawing. The box
/// is empty for construction lines. Objects that are hidden only in a viewport count as visible, so
/// all views of a drawing have the same extents. `known` is the box around other entities that the
/// caller has measured already. If a curve lies inside `known`, the result may be empty: the curve
/// can't make the caller's box larger, and measuring the curve takes long.
BBox extents(const Entity& entity, const StyleContext& styles, const BBox& known = {});
void collect_labels(const Entity& entity, const StyleContext& styles, ColorWord color,
                    std::vector<TextLabel>& labels);

/// An outline as a chain of chords, without the width of its line.
struct Chords {
    std::vector<P> points;
    bool closed = false;
    bool is_wipeout = false;         // whether this is a wipeout, which hides what lies below
    std::optional<TableAxes> table;  // for a grid line of a table: the table's middle and direction
};
/// Returns the outlines of an entity: one for most kinds, several for tables and block references,
/// none for texts.
std::vector<Chords> outlines(const Entity& entity, const StyleContext& styles, double tolerance);
/// Returns the outlines of an entity that may bound an area to be hatched. Annotations and hatches
/// have no such outlines. `rectangle` is the region that is searched. If the entity is a block
/// reference, objects of its block that lie outside of this region are left out.
std::vector<Chords> bounding_outlines(const Entity& entity, const StyleContext& styles,
                                      double tolerance, const BBox& rectangle);
/// Returns the outline of a circle, donut, ellipse, closed polyline or closed spline, or the box of
/// a text. Returns nothing for other objects. The distance between the curve and its chords depends
/// on the size of the object, not on the zoom.
std::optional<std::vector<P>> closed_outline(const Entity& entity, const StyleContext& styles);
/// Whether an object has a `closed_outline`. This depends on its kind. Some curves must also end
/// where they begin.
bool may_enclose(const Entity& entity);

/// Whether an entity fills an area, and so may cover other objects. This is so for a block
/// reference if any object of its block fills an area.
bool fills_area(const Entity& entity, const StyleContext& styles);
/// Returns the tolerance for curves that are replaced by lines permanently, for instance by
/// EXPLODE. It depends on the size of the object, not on the zoom.
double lasting_tolerance(const Entity& entity, const StyleContext& styles);
/// Estimates how many strokes (lines, dashes and dots) the pattern of a hatch has. `window` is a
/// rectangle of the drawing: if it is given, only strokes inside it count. Returns 0 for all other
/// entities.
double stroke_count(const Entity& entity, const StyleContext& styles, double pixel = 0,
                    const std::optional<BBox>& window = {});

/// The place on an entity that is nearest to a given point.
struct Nearest {
    /// The distance between the given point and `at`. Infinite if the entity shows nothing.
    double distance = std::numeric_limits<double>::infinity();
    P at;
};
/// Returns the place on an entity that is nearest to a point. If the point lies inside a text or a
/// filled area, returns the point itself.
Nearest nearest_to(const Entity& entity, const StyleContext& styles, P point, double tolerance);
/// Returns the distance from a point to an entity. It is 0 inside texts, filled areas and tables.
double distance_to(const Entity& entity, const StyleContext& styles, P point, double tolerance);
/// The area that an object fills, or that a table frames.
struct Area {
    double width;  // smallest width of the area; infinite for hatches and wipeouts
    bool opaque;
};
std::optional<Area> area_of(const Entity& entity, const StyleContext& styles);
/// Whether an entity reaches into a box. For a hatch, the whole area counts, even where the pattern
/// has no lines.
bool meets(const Entity& entity, const StyleContext& styles, const BBox& box, double tolerance);

/// The lines, arcs, arrowheads and text that a dimension shows.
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
    P line_middle;  // the point of the dimension line beside which the text stands
    P text_at;      // a point at half the height of the first text line
    double text_angle = 0;
    double text_height = 0;
    TextAlign text_align = TextAlign::Center;
};
/// Returns the direction in which a linear dimension measures. Its dimension line runs in this
/// direction.
P measuring_direction(const Dim& dim);
DimGraphics dimension_graphics(const Dim& dim, const DimStyle& style);
/// Returns the text of a dimension. `dimension_graphics` may break it into more lines where there
/// is little room.
std::string dimension_text(const Dim& dim, const DimStyle& style);
/// Returns a measured length as text. If the style has tolerances or an alternate unit, adds the
/// tolerances and the length in that unit.
std::string dimension_value_text(const DimStyle& style, double length);
/// Whether two dimensions of one kind show the same number in this style. Rounding errors in the
/// measured lengths don't matter.
bool show_same_number(const Dim& one, const Dim& other, const DimStyle& style);

/// What happens to the dimensions, leaders and tables of a block when a reference to it is
/// exploded. `Whole` keeps them as objects. A dimension then measures the length at the scale of
/// the reference, so it may show another number. `Apart` replaces them by lines and texts that look
/// the same as before.
enum class Annotations : std::uint8_t { Whole, Apart };
/// Adds an object of a block to `pieces`, transformed by `placement`. Divides a polyline into its
/// segments if the transform turns its arcs into elliptical ones. `styles` are the styles for
/// objects of the block. `annotations` says whether dimensions and leaders are replaced by lines
/// and texts. Tables never are.
void add_placed(const Entity& object, const Affine& placement, const StyleContext& styles,
                std::vector<Entity>& pieces, Annotations annotations = Annotations::Whole);
/// Returns the pieces of an exploded entity; nothing if it can't be exploded. If the objects of a
/// block are grouped, the pieces are grouped in the same way. Their new groups are numbered from 1
/// on, and copies of a block don't share groups. `styles` must have a cache. The overload without
/// `styles` makes a new cache for each call, which takes long for many entities.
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
