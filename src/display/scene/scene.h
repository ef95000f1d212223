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
struct ReferencePart;  // tess/block_parts.h
}

/// What of a view changes how the objects of a drawing show: a viewport hides layers of
/// its own, and annotative objects follow its scale.
struct SceneLook {
    LayerSet hidden_layers;
    double anno_scale = 1;
    bool all_anno_scales = true;  // objects show that haven't this one
    /// Each viewport shows hatch patterns as its own scale has room for their lines.
    bool through_viewport = false;
    static SceneLook of(const Document& document);
    friend bool operator==(const SceneLook&, const SceneLook&) = default;
};

/// What drawing a chunk tells of its members.
struct ChunkFacts {
    BBox bounds;              // of all members, hidden ones too, for culling
    BBox extents;             // of what shows, without construction lines, for zooming
    LayerSet layers;          // of all that its members show
    bool annotative = false;  // some of that follows the annotation scale
};

/// Up to 4096 entities of one draw order, ready for the GPU. The vertex lists
/// are immutable: a new tessellation makes new ones, so whoever still draws the
/// old ones may go on.
struct SceneChunk : ChunkFacts {
    /// Ascending; one list for all looks of a drawing.
    Shared<std::vector<EntityIndex>> members{std::vector<EntityIndex>()};
    /// Instead of members: a part of a reference that shows very much.
    std::shared_ptr<const tess::ReferencePart> part;
    EntityIndex reference = 0;
    std::shared_ptr<const VertexBuffer<PlainVertex>> plain_lines;
    std::shared_ptr<const VertexBuffer<PlainVertex>> fills;
    std::shared_ptr<const VertexBuffer<StyledLine>> styled_lines;
    std::shared_ptr<const VertexBuffer<MarkerLine>> markers;
    std::uint64_t id = 0;       // never changes
    std::uint64_t version = 0;  // new after every tessellation
    /// New only when members, their looks or the origin may have changed, not for
    /// another resolution: texts, which have no resolution, follow this one.
    std::uint64_t content_version = 0;
    /// New after every edit of what its members show. Scenes of one drawing in several
    /// looks tell by it whether their chunks still show the same objects.
    std::uint64_t state = 0;
    P origin;  // what the vertex positions are relative to
    double tolerance = 1;
    SceneLook look;           // in which they were drawn, as far as it matters to them
    PatternDetail patterns;   // as they were drawn
    std::size_t strokes = 0;  // that its patterns may have
    double weight = 0;        // about how many lines its members draw
    PaintPlace place;
    std::uint32_t step = 0;    // that it shows of its members
    tess::Depth depth;         // of what it shows, in its reference
    bool follows_zoom = true;  // large fills have chunks whose triangles serve every zoom
    bool for_parts = false;    // takes no members
    bool dirty = true;         // has to be drawn anew after an edit
    bool blank = false;        // will be drawn when somebody looks there
    bool merged = false;       // specks of its lines have been merged for this resolution
    double too_fine = 0;       // a tolerance for which there was not enough memory

    /// When one of its layers is painted. Lines and texts lie on all areas of their level, wide and
    /// dashed lines under thin ones, but for what is covered in a reference: that lies among them.
    enum class Layer : std::uint8_t { Fills, Styled, Lines, Texts };
    auto painted_at(Layer layer) const {
        const bool is_area = layer == Layer::Fills;
        const std::uint32_t own_depth = is_area ? depth.areas : depth.lines;
        const bool lies_on_areas = !is_area && own_depth == 0;
        return std::tuple(place.level, lies_on_areas, lies_on_areas ? 0 : place.coat, ~own_depth,
                          layer);
    }

    static constexpr std::size_t most_members = 4096;
    /// What matters to the members.
    SceneLook part_of(const SceneLook& whole) const {
        const bool follows_scale = annotative || (whole.through_viewport && patterns.any());
        return {layers.common(whole.hidden_layers), follows_scale ? whole.anno_scale : 0,
                !annotative || whole.all_anno_scales};
    }
    /// Lines and triangles.
    std::size_t primitives() const {
        return plain_lines->size() / 2 + fills->size() / 3 + styled_lines->size() + markers->size();
    }

    /// A chunk takes no more members once it is so heavy, since every edit of
    /// one draws all of them; in a very large drawing it takes more.
    static constexpr double usual_weight = 8 * 4096;
};

/// Lines and translucent triangles over selected entities.
struct Highlight {
    static constexpr ColorWord line_color = 0xFFFFA046, fill_color = 0x8CFFA046;
    RawVector<PlainVertex> lines;
    RawVector<PlainVertex> fills;
    RawVector<MarkerLine> markers;
    /// Whose fills glow as they were drawn, all of them.
    std::vector<std::shared_ptr<const SceneChunk>> whole_fills;
};

/// The chunks of a scene, which other scenes may show as well.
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

/// The display list of one drawing, kept in step with it by `apply`.
class Scene {
  public:
    Scene();
    ~Scene();
    Scene(Scene&&) noexcept;
    Scene& operator=(Scene&&) noexcept;

    /// Builds everything anew. Without a fixed tolerance it follows from the
    /// drawing's extents and the size of the view in pixels.
    struct Resolution {
        std::optional<double> fixed_tolerance;
        double view_size = 1600;
    };
    void rebuild(const Document& document, Resolution resolution, DisplayToggles toggles = {});
    /// Follows an edit, an undo, a redo.
    void apply(const Document& document, const Changes& changes, DisplayToggles toggles = {});
    void sync(const Document& document, const std::vector<EntityIndex>& slots,
              DisplayToggles toggles = {});
    void resync_all(const Document& document, DisplayToggles toggles = {});
    /// A part of the scene that a view shows, and how fine.
    struct SeenArea {
        BBox box;
        double tolerance;
    };
    /// Brings what the views show, and somewhat more around it, to their resolution
    /// for as long as it may take; whether something is still waiting. All views of a
    /// scene have to come together, since they share its chunks.
    bool tessellate_pending(const Document& document, std::span<const SeenArea> areas,
                            platform::Seconds time, DisplayToggles toggles = {});
    /// The same for all scenes of a drawing together.
    struct Seen {
        Scene* scene;
        std::vector<SeenArea> areas;
    };
    static bool tessellate_pending(const Document& document, std::span<const Seen> scenes,
                                   platform::Seconds time, DisplayToggles toggles = {});

    SceneChunks chunks() const;
    /// The texts of a chunk, which have no resolution.
    std::vector<TextLabel> labels(const SceneChunk& chunk, const Document& document,
                                  DisplayToggles toggles = {}) const;
    /// Of what shows but for construction lines; of everything where that is nothing.
    BBox extents() const;
    /// The same for what is plotted.
    BBox plotted_extents(const Document& document) const;
    BBox bounds(std::size_t index) const;  // empty for none
    double tolerance() const;
    /// New whenever something else may be shown, not for another resolution.
    std::uint64_t generation() const;
    TessCache& cache() const;
    /// The drawing's styles, resolved anew only after its settings have changed.
    const StyleContext& styles(const Document& document, DisplayToggles toggles = {}) const;
    // --- the same drawing in several looks, as viewports show it ---

    /// Shows what `model` shows, in another look, and follows it when called again.
    /// Chunks that look alike are shared with it, or with one of the relatives.
    void show_as(const Scene& model, const SceneLook& look,
                 std::span<const Scene* const> relatives = {});
    const SceneLook& look() const;
    /// Follows other hidden layers or another annotation scale of the document, as
    /// `apply` does, with the chunks that relatives have in that look.
    void change_look(const Document& document, std::span<const Scene* const> relatives,
                     DisplayToggles toggles = {});
    /// Whether all chunks are the same ones.
    bool shares_all_with(const Scene& other) const;

    /// What the user should know of the last tessellations; given out once.
    std::optional<std::string> take_message();

    /// Positions are relative to `origin`; at most 400,000 entities are shown, and
    /// patterns only as far as the window shows them.
    Highlight tessellate_highlight(const Document& document, std::span<const EntityIndex> indices,
                                   double tolerance, P origin,
                                   const std::optional<BBox>& window = {}) const;
    /// The same over several frames, for very many entities. It follows no edits: each needs a new
    /// beginning.
    struct HighlightWork;
    std::shared_ptr<HighlightWork> begin_highlight(std::span<const EntityIndex> indices,
                                                   double tolerance, P origin,
                                                   const std::optional<BBox>& window = {}) const;
    /// Works for as long as it may take. Gives the highlight once all of it is there.
    std::optional<Highlight> go_on(const Document& document, HighlightWork& work,
                                   std::optional<platform::Seconds> time) const;

    // --- queries: candidates by box; the caller tests them exactly ---

    /// Every entity that is sought in the rectangle, and every construction line;
    /// `visit` returns false to stop.
    using Visit = std::function<bool(EntityIndex)>;
    void query(const BBox& rectangle, const Visit& visit, Sought sought = Sought::Boxes) const;
    /// Only live, visible, unfiltered ones.
    void query_visible(const Document& document, KindFilter filter, const BBox& rectangle,
                       const Visit& visit, Sought sought = Sought::Boxes) const;
    const std::set<EntityIndex>& construction_lines() const;
    /// What hides others: wipeouts, and references that show some.
    const std::set<EntityIndex>& covers() const;
    /// The draw order in which new entities show on all wipeouts; 0 without one.
    std::int32_t order_above_covers() const;

    /// Lies among the objects of another scene, of which it shows what is to come.
    void lie_among(const Document& document, const Scene& others);

  private:
    using SharedChunk = SceneChunks::Pointer;

    struct State;
    std::unique_ptr<State> state_;
};

/// One value never handed out twice in a process: chunk ids, versions, generations.
std::uint64_t next_render_serial(std::uint64_t count = 1);

}  // namespace quv
