#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <set>
#include <span>
#include <tuple>
#include <vector>

#include "display/scene/paint_place.h"
#include "display/scene/sought.h"
#include "display/scene/vertex.h"
#include "display/scene/vertex_buffer.h"
#include "display/tess/depths.h"
#include "display/tess/tess.h"
#include "model/edit.h"
#include "model/geometry/raw_vector.h"
#include "model/layers/layer_set.h"
#include "model/selection.h"
#include "platform/clock.h"

namespace quv {

namespace tess {
struct ReferencePart;  // defined in tess/block_parts.h
}

/// The settings of a view that change how a drawing looks. The user can hide different layers in
/// each viewport of a layout. The scale of the viewport determines the size of annotative objects.
struct SceneLook {
    LayerSet hidden_layers;
    double anno_scale = 1;
    bool all_anno_scales = true;  // whether objects without the scale `anno_scale` are shown
    /// Whether a viewport of a layout shows the drawing. The scale of a viewport also decides which
    /// hatch patterns are so dense that they become fills. So viewports with different scales can't
    /// share chunks that have hatch patterns.
    bool through_viewport = false;
    static SceneLook of(const Document& document);
    friend bool operator==(const SceneLook&, const SceneLook&) = default;
};

/// Facts about the entities of a chunk, found out while the chunk is tessellated.
struct ChunkFacts {
    BBox bounds;              // box around all entities of the chunk, also hidden ones
    BBox extents;             // box around what the chunk shows, without construction lines
    LayerSet layers;          // layers of all its entities, and of the objects in their blocks
    bool annotative = false;  // whether the annotation scale changes an entity of the chunk
};

/// A chunk is a group of up to 4096 neighbouring entities, called its members. They are
/// tessellated, sent to the GPU and painted together. If anything else still uses the vertex lists
/// of a chunk when it is tessellated again, the chunk gets new lists, and the old ones don't
/// change.
struct SceneChunk : ChunkFacts {
    /// The slots of the chunk's members: the indices of these entities in the document, in
    /// ascending order. Chunks that show the same entities, but with other settings (`SceneLook`),
    /// share this list.
    Shared<std::vector<EntityIndex>> members{std::vector<EntityIndex>()};
    /// If set, the chunk has no entities of its own. Instead, it shows a part of the block
    /// reference `reference`, whose block is so large that several chunks have to draw it.
    std::shared_ptr<const tess::ReferencePart> part;
    EntityIndex reference = 0;
    std::shared_ptr<const VertexBuffer<PlainVertex>> plain_lines;
    std::shared_ptr<const VertexBuffer<PlainVertex>> fills;
    std::shared_ptr<const VertexBuffer<StyledLine>> styled_lines;
    std::shared_ptr<const VertexBuffer<MarkerLine>> markers;
    std::uint64_t id = 0;       // identifies the chunk and never changes
    std::uint64_t version = 0;  // changes with every tessellation
    /// Changes when the chunk's entities, the way they look or the origin may have changed. Doesn't
    /// change when the chunk only gets finer or coarser curves. Texts don't depend on that, so they
    /// are laid out anew only when this number changes.
    std::uint64_t content_version = 0;
    /// Changes whenever an edit changes what the chunk's entities show. Several scenes can show one
    /// drawing, for instance with different hidden layers. They compare this number, to find out
    /// whether two chunks show the same entities in the same state.
    std::uint64_t state = 0;
    P origin;  // point of the drawing to which the vertex positions are relative
    double tolerance = 1;
    SceneLook look;          // settings of the view, but only those that affect the entities
    PatternDetail patterns;  // how the chunk's hatch patterns were drawn
    std::size_t pattern_budget = 0;  // limit for the lines in the chunk's hatch patterns
    double weight = 0;               // about how many lines the chunk's entities draw
    PaintPlace place;
    /// The chunk draws only those objects of blocks that have this depth. The depth says how early
    /// an object is painted (tess/depths.h). If one object of a block covers another one, the
    /// covered object has the greater depth, and is painted first. If the objects of a block have
    /// several depths, each depth has a chunk of its own.
    std::uint32_t inner_depth = 0;
    /// How early the chunk is painted among the chunks with the same `place` (tess/depths.h). Depth
    /// 0 is the usual order: first the areas of all chunks, then their lines, then their texts. A
    /// greater depth is for objects that are covered by other objects of their block. Their lines
    /// and texts are painted earlier than usual, among the areas of all chunks. So the covering
    /// objects can hide them.
    tess::Depth depth;
    bool depends_on_zoom = true;  // false for large solid hatches, which look right at every zoom
    /// Whether the chunk is reserved for parts of very large block references. Then it never gets
    /// any other entities.
    bool for_parts = false;
    bool dirty = true;   // whether an edit has changed something that the chunk shows
    bool blank = false;  // whether the chunk waits to be tessellated until it comes into view
    /// Whether many tiny lines were replaced by a few longer ones (`merge_specks`).
    bool merged = false;
    double too_fine = 0;  // a tolerance that needed too much memory; 0 if none did

    /// The kinds of graphics in a chunk, in the order in which they are painted. `Styled` stands
    /// for wide and dashed lines.
    enum class Layer : std::uint8_t { Fills, Styled, Lines, Texts };
    /// Returns a key by which the graphics of all chunks are sorted for painting. Objects with a
    /// lower level, which follows from their draw order, come first. Within a level, all areas come
    /// first, then all lines, then all texts. There is one exception: if a line or text of a block
    /// is covered by another object of the block, it is painted among the areas.
    auto painted_at(Layer layer) const {
        const bool is_area = layer == Layer::Fills;
        const std::uint32_t own_depth = is_area ? depth.areas : depth.lines;
        const bool lies_on_areas = !is_area && own_depth == 0;
        return std::tuple(place.level, lies_on_areas, lies_on_areas ? 0 : place.coat, ~own_depth,
                          layer);
    }

    static constexpr std::size_t most_members = 4096;
    /// Returns only those settings of a view that affect the chunk's entities. If these settings
    /// are equal in two views, both can use the same chunk.
    SceneLook part_of(const SceneLook& whole) const {
        const bool follows_scale = annotative || (whole.through_viewport && patterns.any());
        return {layers.common(whole.hidden_layers), follows_scale ? whole.anno_scale : 0,
                !annotative || whole.all_anno_scales};
    }
    /// Returns the number of lines and triangles.
    std::size_t primitives() const {
        return plain_lines->size() / 2 + fills->size() / 3 + styled_lines->size() + markers->size();
    }

    /// The usual limit for the weight of a chunk, which is about the number of lines that its
    /// entities draw. A chunk of this weight is full and gets no more entities. A limit is needed
    /// because an edit of one entity tessellates the whole chunk anew. In very large drawings, the
    /// limit is higher.
    static constexpr double usual_full_weight = 8 * 4096;
};

/// The highlight of selected entities: lines and translucent triangles that are painted over them.
struct Highlight {
    static constexpr ColorWord line_color = 0xFFFFA046, fill_color = 0x8CFFA046;
    RawVector<PlainVertex> lines;
    RawVector<PlainVertex> fills;
    RawVector<MarkerLine> markers;
    /// Chunks that consist of large solid hatches, all of which are selected. Their triangles are
    /// not copied, but painted a second time in the colour of the highlight.
    std::vector<std::shared_ptr<const SceneChunk>> whole_fills;
};

/// A read-only list of the chunks of a scene. Other scenes may contain the same chunks.
class SceneChunks {
  public:
    using Pointer = std::shared_ptr<SceneChunk>;
    explicit SceneChunks(std::span<const Pointer> all) : all_(all) {}

    struct Iterator {
        const Pointer* at;
        const SceneChunk& operator*() const { return **at; }
        Iterator& operator++() {
            ++at;
            return *this;
        }
        friend bool operator==(Iterator, Iterator) = default;
    };
    Iterator begin() const { return {all_.data()}; }
    Iterator end() const { return {all_.data() + all_.size()}; }
    std::size_t size() const { return all_.size(); }
    const SceneChunk& operator[](std::size_t place) const { return *all_[place]; }

  private:
    std::span<const Pointer> all_;
};

/// What a drawing shows, as vertex lists for the GPU, and an index that finds objects by their
/// place. `apply` brings a scene up to date after an edit.
class Scene {
  public:
    Scene();
    ~Scene();
    Scene(Scene&&) noexcept;
    Scene& operator=(Scene&&) noexcept;

    /// How finely `rebuild` tessellates curves. Without a fixed tolerance, they are fine enough for
    /// a view of `view_size` pixels that shows the whole drawing.
    struct Resolution {
        std::optional<double> fixed_tolerance;
        double view_size = 1600;
    };
    void rebuild(const Document& document, Resolution resolution, DisplayToggles toggles = {});
    /// Brings the scene up to date after an edit, an undo or a redo.
    void apply(const Document& document, const Changes& changes, DisplayToggles toggles = {});
    /// Brings the scene up to date after a change of the entities in `slots`, which has their
    /// indices in the document. Layers, styles and blocks must be the same as before.
    void sync(const Document& document, const std::vector<EntityIndex>& slots,
              DisplayToggles toggles = {});
    /// Tessellates everything anew, but leaves most entities in their present chunks.
    void resync_all(const Document& document, DisplayToggles toggles = {});
    /// The part of the drawing that a view shows, and the tolerance that curves need at its zoom.
    struct SeenArea {
        BBox box;
        double tolerance;
    };
    /// Tessellates the chunks that are in view, or a little outside, as finely as the views need.
    /// Stops after about `time`, and returns whether chunks are still waiting. The call must name
    /// all views of the scene, since they share its chunks.
    bool tessellate_pending(const Document& document, std::span<const SeenArea> areas,
                            platform::Seconds time, DisplayToggles toggles = {});
    /// A scene, and the areas that its views show.
    struct Seen {
        Scene* scene;
        std::vector<SeenArea> areas;
    };
    /// Tessellates the chunks that are in view, for several scenes at once. Stops after about
    /// `time`, and returns whether chunks are still waiting. The scenes show one drawing with
    /// different settings (`SceneLook`), and may share chunks.
    static bool tessellate_pending(const Document& document, std::span<const Seen> scenes,
                                   platform::Seconds time, DisplayToggles toggles = {});

    SceneChunks chunks() const;
    /// Returns the texts that a chunk shows. They don't depend on the zoom.
    std::vector<TextLabel> labels(const SceneChunk& chunk, const Document& document,
                                  DisplayToggles toggles = {}) const;
    /// Returns the box around all visible objects except construction lines. If there are none,
    /// returns the box around the hidden objects. If the drawing has only construction lines,
    /// returns the box around these.
    BBox extents() const;
    /// Returns the box around everything that a plot of the drawing shows, except construction
    /// lines.
    BBox plotted_extents(const Document& document) const;
    BBox bounds(std::size_t index) const;  // empty if there is no such entity
    double tolerance() const;
    /// Returns a number that changes whenever the scene may show something else. It doesn't change
    /// when curves only get finer or coarser.
    std::uint64_t generation() const;
    TessCache& cache() const;
    /// Returns the styles of the drawing. Calculates them again only after a change of the
    /// drawing's settings.
    const StyleContext& styles(const Document& document, DisplayToggles toggles = {}) const;
    // --- the same drawing in several looks, as viewports show it ---

    /// Makes this scene show the drawing of the scene `model` with other settings, such as other
    /// hidden layers. The call must be repeated after each edit of the drawing. Chunks that look
    /// the same are shared with `model`, or with one of the `relatives`, which are further scenes
    /// of the drawing.
    void show_as(const Scene& model, const SceneLook& look,
                 std::span<const Scene* const> relatives = {});
    const SceneLook& look() const;
    /// Brings the scene up to date after the hidden layers or the annotation scale of its document
    /// have changed. `relatives` are other scenes of the same drawing. If they already have a chunk
    /// that looks as needed, it is shared.
    void change_look(const Document& document, std::span<const Scene* const> relatives,
                     DisplayToggles toggles = {});
    /// Whether both scenes consist of the same chunks.
    bool shares_all_with(const Scene& other) const;

    /// Returns what the user should be told after a tessellation, such as that there is not enough
    /// memory to show everything. Returns each message only once.
    std::optional<std::string> take_message();

    /// Returns the highlight of some entities. Positions are relative to `origin`. Highlights at
    /// most 400,000 entities. If there is a `window`, may leave out hatch patterns outside of it.
    Highlight tessellate_highlight(const Document& document, std::span<const EntityIndex> indices,
                                   double tolerance, P origin,
                                   const std::optional<BBox>& window = {}) const;
    /// A highlight of very many entities, whose calculation takes several frames. `begin_highlight`
    /// begins the calculation, and `go_on` continues it. After an edit, the calculation must begin
    /// again.
    struct HighlightWork;
    std::shared_ptr<HighlightWork> begin_highlight(std::span<const EntityIndex> indices,
                                                   double tolerance, P origin,
                                                   const std::optional<BBox>& window = {}) const;
    /// Continues the calculation of a highlight for about `time`, or until it is complete if no
    /// time is given. Returns the highlight once it is complete.
    std::optional<Highlight> go_on(const Document& document, HighlightWork& work,
                                   std::optional<platform::Seconds> time) const;

    // --- queries: they find entities by their bounding boxes, and the caller tests them exactly
    // ---

    /// Receives the slot of an entity, its index in the document. Returns false to stop the query.
    using Visit = std::function<bool(EntityIndex)>;
    /// Visits the entities that may lie in the rectangle. `sought` says which of them are wanted.
    /// Also visits all construction lines, wherever they are, unless `sought` is `Sought::Centers`.
    void query(const BBox& rectangle, const Visit& visit, Sought sought = Sought::Boxes) const;
    /// Visits the entities that `query` finds, if they are visible and `filter` doesn't exclude
    /// them.
    void query_visible(const Document& document, KindFilter filter, const BBox& rectangle,
                       const Visit& visit, Sought sought = Sought::Boxes) const;
    const std::set<EntityIndex>& construction_lines() const;
    /// Returns the slots (indices in the document) of all entities that hide others: wipeouts, and
    /// references whose blocks contain wipeouts.
    const std::set<EntityIndex>& wipeouts() const;
    /// Returns the lowest draw order at which new entities lie above all wipeouts. Returns 0 if
    /// there are no wipeouts.
    std::int32_t order_above_wipeouts() const;

    /// Sorts the objects of this scene into the order of painting of another scene, by their draw
    /// orders. This is for the preview of a command, which is a scene of its own. So the preview
    /// already shows which objects of the drawing will hide the new ones, and which the new ones
    /// will hide.
    void lie_among(const Document& document, const Scene& others);

  private:
    using SharedChunk = SceneChunks::Pointer;

    struct State;
    std::unique_ptr<State> state_;
};

/// Returns a number that no call in this process has returned before, for ids, versions and
/// generations. With `count`, reserves that many successive numbers, and returns the first one.
std::uint64_t next_render_serial(std::uint64_t count = 1);

}  // namespace quv
