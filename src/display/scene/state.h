#pragma once

#include <atomic>
#include <cmath>

#include "display/scene/chunk.h"
#include "display/scene/paint_order.h"
#include "display/scene/scene.h"
#include "display/scene/tables.h"
#include "display/tess/long_outlines.h"
#include "model/geometry/box_index.h"

namespace quv {

struct Scene::State {
    // --- chunks ---
    std::vector<SharedChunk> chunks;
    /// For each entity of the document, the index of its chunk in `chunks`; -1 if it has no chunk.
    std::vector<std::int32_t> chunk_of;
    /// The limit for the lines and triangles that block references draw in one chunk, a group of
    /// entities that are drawn together.
    std::size_t reference_budget = display_budget;
    std::size_t pattern_budget = 0;  // limit for the lines of hatch patterns in one chunk
    double full_weight = 0;  // a chunk that draws about this many lines gets no more entities
    ScratchLists scratch;    // vertex lists for tessellation; freed when no chunk is waiting
    bool left_out = false, told = false;
    std::atomic<bool> short_of_memory = false;
    /// False while the scene is being brought up to date. If memory runs out during that, the flag
    /// stays false, and the next `apply` builds the whole scene anew.
    bool is_whole = true;

    /// The chunk with the index `i` draws block references, but without the objects that are
    /// covered by other objects of their block. `deeper_chunks[i]` has the indices of the chunks
    /// that draw these covered objects.
    std::unordered_map<std::size_t, std::vector<std::size_t>> deeper_chunks;
    /// Updates `deeper_chunks`, the chunks for covered objects of blocks, after block references
    /// have changed.
    void follow_inner_depths();

    // --- references with very large blocks, each drawn in several chunks ---
    PartsOfReferences parts;
    /// Unused chunks, which once showed parts of references.
    std::vector<std::size_t> spare_parts;
    double weight_in_parts = 0;  // about how many lines the references in `parts` draw
    void follow_parts(const Document& document, const StyleContext& styles,
                      const std::vector<EntityIndex>& slots);
    /// Updates the order of painting for references that are drawn in several chunks. `slots` has
    /// the indices of the objects whose place in this order has changed.
    void raise_parts(const std::vector<EntityIndex>& slots);

    /// Returns the chunks that consist only of selected large hatches, and removes these hatches
    /// from `selected`. The highlight uses the triangles that such a chunk has already.
    std::vector<std::shared_ptr<const SceneChunk>> take_whole_fills(
        std::vector<EntityIndex>& selected) const;

    // --- what is known of the entity in each slot, and the indices that find entities by place ---

    /// The properties of an entity, as bits. The five bits from `WeightShift` on have an estimate
    /// of the number of lines that the entity draws, as an exponent of 2: 3 means 8 lines.
    enum Mark : std::uint16_t {
        Live = 1,
        Construction = 4,
        ServesEveryZoom = 8,  // a large solid hatch, whose triangles look right at every zoom
        HasWipeout = 16,
        Annotative = 32,
        InParts = 64,
        WeightShift = 8,
        WeightMask = 31,
        Long = 1 << 13,      // a polyline or spline of many points (`LongOutlines`)
        Center = 1 << 14,    // has a centre or an insertion point (`Sought::Centers`)
        Slanting = 1 << 15,  // a line that is neither horizontal nor vertical
    };
    double weight(EntityIndex slot) const {
        return std::uint32_t{1} << (marks[slot] >> WeightShift & WeightMask);
    }
    RawVector<BBox> bounds;  // the box of each entity, exactly as in `index`
    RawVector<std::uint16_t> marks;
    BoxIndex index;
    BoxIndex centers;  // only the entities that have a centre or an insertion point
    LongOutlines long_outlines;
    PaintOrder paint_order;
    std::set<EntityIndex> construction_lines, wipeouts;
    std::int32_t order_above_wipeouts = 0;

    Resolution resolution;
    double tolerance = 1;
    double overview = 1;         // the tolerance for a view of the whole drawing
    std::optional<BBox> window;  // the part of the drawing in view, where hatch patterns are drawn
    P center;
    std::uint64_t generation = 0;
    SceneLook look;            // the hidden layers, the annotation scale and so on
    bool of_viewport = false;  // whether `look` belongs to a viewport, not to the document
    /// The `generation` of the scene from which `show_as` has last taken the chunks. It shows
    /// whether that scene has changed since then.
    std::uint64_t followed = 0;
    mutable TessCache cache;
    std::uint64_t cache_version = 0;  // changes whenever layers or styles have changed
    SceneTables tables;

    SceneLook look_at(const Document& document) const {
        return of_viewport ? look : SceneLook::of(document);
    }
    const StyleContext& styles(const Document& document, DisplayToggles toggles);
    void clear_looks() {
        cache.clear_looks();
        cache_version = next_render_serial();
    }
    void take_look(const Document& document, std::span<const Scene* const> relatives,
                   DisplayToggles toggles);
    /// Returns a chunk that shows the same entities as `model.chunks[place]`, but with the settings
    /// `wanted`. If another scene of the drawing already has such a chunk, both scenes share it.
    /// This function looks for it in `model`, in this scene and in the `relatives`, which are
    /// further scenes of the drawing. If there is none, returns a new chunk, which will be
    /// tessellated when it comes into view.
    SharedChunk in_look(const State& model, std::size_t place, const SceneLook& wanted,
                        std::span<const Scene* const> relatives) const;

    /// Measures all entities, and adds them to the search indices, which find entities by place.
    /// Returns the slots of the entities, which are their indices in the document. They are sorted
    /// so that neighbours in the drawing are neighbours in the list. Entities without a bounding
    /// box come last.
    std::vector<EntityIndex> place_all(const Document& document, const StyleContext& styles);
    /// Measures some entities again after an edit. `slots` has their indices in the document. Other
    /// entities may now have another place in the order of painting, for instance areas that lie on
    /// an edited one. Returns the slots of these other entities.
    std::vector<EntityIndex> place(const Document& document, const StyleContext& styles,
                                   const std::vector<EntityIndex>& slots);
    /// Returns the box around all entities except construction lines. If the drawing has only
    /// construction lines, returns the box around them.
    BBox drawing_extents() const;
    void group_all(std::vector<EntityIndex> order);
    void regroup(const Document& document, const std::vector<EntityIndex>& slots);
    /// What all entities of a chunk have in common. Entities with different keys can't share a
    /// chunk.
    struct ChunkKey {
        PaintPlace place;
        bool depends_on_zoom = true;
        friend auto operator<=>(const ChunkKey&, const ChunkKey&) = default;
    };
    ChunkKey key(EntityIndex slot) const {
        const PaintPlace place = paint_order.place(slot);
        return {place, !(marks[slot] & ServesEveryZoom) || place.goes_by_order()};
    }
    static ChunkKey key_of(const SceneChunk& chunk) { return {chunk.place, chunk.depends_on_zoom}; }
    void tessellate_dirty(const Document& document, const StyleContext& styles);
    /// Marks chunks that will be tessellated when they come into view and there is time. Until
    /// then, they keep their old lines and triangles.
    void draw_when_seen(const Document& document, const StyleContext& styles,
                        const std::vector<SharedChunk>& some);
    /// Empties a chunk, because there is not enough memory to tessellate it now. When the chunk
    /// comes into view, it will be tried again.
    void leave_for_later(const Document& document, SceneChunk& chunk, P origin);
    void tessellate(const Document& document, const StyleContext& styles,
                    const std::vector<SceneChunk*>& some);

    /// Brings the scene up to date after a change of the entities in `slots`. The caller has
    /// already dealt with changed layers, styles and blocks.
    void follow(const Document& document, const std::vector<EntityIndex>& slots,
                DisplayToggles toggles, bool only_looks);

  private:
    struct Measured {
        BBox box;
        std::uint16_t marks;
        PaintOrder::Object painted;
    };
    Measured measure(const Document& document, const StyleContext& styles, EntityIndex slot) const;
    void put(const Document& document, EntityIndex slot, const Measured& now);
    void note_marks(EntityIndex slot, std::uint16_t marks_now);
    void find_order_above_wipeouts(const Document& document);
    /// Fills the search indices anew, which find entities by place. Returns the slots of all
    /// entities (their indices in the document), sorted by their place in the drawing. Fills
    /// `long_outlines` only if `long_ones` is true. That takes most of the time, and is needed only
    /// if a long polyline or spline has changed.
    std::vector<EntityIndex> load_indices(const Document& document, bool long_ones);
    bool sort_by_key(std::vector<EntityIndex>& order) const;
    void show_in_parts(const Document& document, const StyleContext& styles, EntityIndex slot,
                       bool has_parts);
    std::size_t chunk_for_part();
    SceneChunk new_chunk(std::uint64_t id, ChunkKey key) const;
    void join_chunks(std::vector<EntityIndex> arrivals);
};

}  // namespace quv
