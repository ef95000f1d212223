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
    /// For each slot, the index of its chunk in `chunks`; -1 without one.
    std::vector<std::int32_t> chunk_of;
    /// How many lines and triangles references may add to one chunk.
    std::size_t room = display_budget;
    std::size_t strokes = 0;  // how many lines hatch patterns may add to one chunk
    double most_weight = 0;   // the weight at which a chunk gets no more members
    ScratchLists scratch;     // vertex lists whose memory is kept until a frame has nothing to draw
    bool left_out = false, told = false;
    std::atomic<bool> short_of_memory = false;
    /// False while the scene is being brought up to date. If memory runs out meanwhile, this stays
    /// false, and the next `apply` builds the whole scene anew.
    bool is_whole = true;

    /// Chunks that show greater depths of block references (tess/depths.h). The key is the index of
    /// the chunk that shows depth 0. The value has the indices of those for depth 1, 2 and so on.
    std::unordered_map<std::size_t, std::vector<std::size_t>> deeper_chunks;
    /// Brings `deeper_chunks` up to date: they get the same members as the chunk that shows depth
    /// 0, if that is dirty.
    void follow_steps();

    // --- references with very large blocks, each drawn in several chunks ---
    PartsOfReferences parts;
    /// Chunks that showed parts of references and are free again.
    std::vector<std::size_t> spare_parts;
    double weight_in_parts = 0;  // total weight of the references in `parts`
    void follow_parts(const Document& document, const StyleContext& styles,
                      const std::vector<EntityIndex>& slots);
    /// Moves the chunks of references to their new places in the painting order, after other
    /// objects have been edited.
    void raise_parts(const std::vector<EntityIndex>& slots);

    /// Returns the chunks of large fills whose members are all selected, and removes these members
    /// from `selected`. The highlight uses the triangles that such a chunk has already.
    std::vector<std::shared_ptr<const SceneChunk>> take_whole_fills(
        std::vector<EntityIndex>& selected) const;

    // --- what is known of the entity in each slot, and the indices that find entities by place ---

    /// Bits that describe an entity. The five bits from `WeightShift` on hold its weight, as a
    /// power of two.
    enum Mark : std::uint16_t {
        Live = 1,
        Construction = 4,
        Lasting = 8,  // a large solid hatch, whose triangles serve every zoom
        Cover = 16,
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
    RawVector<BBox> bounds;  // bounding boxes, exactly as the indices have them
    RawVector<std::uint16_t> marks;
    BoxIndex index;
    BoxIndex centers;  // only the entities marked `Center`
    LongOutlines long_outlines;
    PaintOrder paint_order;
    std::set<EntityIndex> construction_lines, covers;
    std::int32_t order_above_covers = 0;

    Resolution resolution;
    double tolerance = 1;
    double overview = 1;         // the tolerance for a view of the whole drawing
    std::optional<BBox> window;  // the part in view; new chunks draw their hatch patterns there
    P center;
    std::uint64_t generation = 0;
    SceneLook look;            // the look in which the scene shows the drawing
    bool of_viewport = false;  // whether `look` belongs to a viewport, not to the document
    /// The `generation` of the model's scene when `show_as` last took over its chunks.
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
    /// Returns the chunk at index `place` of the model's scene in another look. If `model`, this
    /// scene or one of the `relatives` has such a chunk, it is shared. Otherwise it is new and
    /// blank.
    SharedChunk in_look(const State& model, std::size_t place, const SceneLook& wanted,
                        std::span<const Scene* const> relatives) const;

    /// Measures all entities and fills the indices. Returns their slots, sorted so that neighbours
    /// in the drawing are neighbours in the list. Entities without a bounding box come last.
    std::vector<EntityIndex> place_all(const Document& document, const StyleContext& styles);
    /// Measures some entities again after an edit. Returns the slots of other entities whose place
    /// in the painting order has changed with that.
    std::vector<EntityIndex> place(const Document& document, const StyleContext& styles,
                                   const std::vector<EntityIndex>& slots);
    /// Returns the box around all entities except construction lines. If there is nothing else, it
    /// is the box around these.
    BBox drawing_extents() const;
    void group_all(std::vector<EntityIndex> order);
    void regroup(const Document& document, const std::vector<EntityIndex>& slots);
    /// What all members of a chunk have in common. Entities with different keys can't share a
    /// chunk.
    struct ChunkKey {
        PaintPlace place;
        bool follows_zoom = true;
        friend auto operator<=>(const ChunkKey&, const ChunkKey&) = default;
    };
    ChunkKey key(EntityIndex slot) const {
        const PaintPlace place = paint_order.place(slot);
        return {place, !(marks[slot] & Lasting) || place.goes_by_order()};
    }
    static ChunkKey key_of(const SceneChunk& chunk) { return {chunk.place, chunk.follows_zoom}; }
    void tessellate_dirty(const Document& document, const StyleContext& styles);
    /// Marks chunks to be tessellated when they come into view and there is time. Until then they
    /// show what they showed before.
    void draw_when_seen(const Document& document, const StyleContext& styles,
                        const std::vector<SharedChunk>& some);
    /// Empties a chunk, because there is not enough memory to tessellate it now. It is tried again
    /// when it comes into view.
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
    void find_order_above_covers(const Document& document);
    /// Fills the indices anew. Returns the slots of all entities, sorted by place. `long_ones` says
    /// whether `long_outlines` is filled, too: that takes most of the time, and is needed only if a
    /// long outline has changed.
    std::vector<EntityIndex> load_indices(const Document& document, bool long_ones);
    bool sort_by_kin(std::vector<EntityIndex>& order) const;
    void show_in_parts(const Document& document, const StyleContext& styles, EntityIndex slot,
                       bool has_parts);
    std::size_t chunk_for_part();
    SceneChunk new_chunk(std::uint64_t id, ChunkKey key) const;
    void join_chunks(std::vector<EntityIndex> arrivals);
};

}  // namespace quv
