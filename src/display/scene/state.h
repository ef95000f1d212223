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
    std::vector<std::int32_t> chunk_of;  // by slot; -1 for none
    std::size_t room = display_budget;   // for the references of one chunk
    std::size_t strokes = 0;             // for the patterns of one chunk
    double most_weight = 0;              // of one chunk
    ScratchLists scratch;                // from frame to frame, until one has nothing to draw
    bool left_out = false, told = false;
    std::atomic<bool> short_of_memory = false;
    /// False while it follows an edit. When there was no memory for that, it stays so,
    /// and the next edit, which takes that one back, builds everything anew.
    bool is_whole = true;

    /// For chunks of references that show something deeper than 0 those that show it, by step.
    std::unordered_map<std::size_t, std::vector<std::size_t>> deeper_chunks;
    /// They have the same members.
    void follow_steps();

    // --- references that show very much, each in chunks of its own ---
    PartsOfReferences parts;
    std::vector<std::size_t> spare_parts;  // chunks that show nothing now
    double weight_in_parts = 0;            // of all of these references
    void follow_parts(const Document& document, const StyleContext& styles,
                      const std::vector<EntityIndex>& slots);
    /// Their chunks follow references that have only come to lie higher.
    void raise_parts(const std::vector<EntityIndex>& slots);

    /// Large fills that are selected with all their neighbours glow as they were drawn:
    /// their chunks, without which the rest is left.
    std::vector<std::shared_ptr<const SceneChunk>> take_whole_fills(
        std::vector<EntityIndex>& selected) const;

    // --- places, by slot ---
    /// The upper bits hold the weight, as a power of two.
    enum Mark : std::uint16_t {
        Live = 1,
        Construction = 4,
        Lasting = 8,  // see SceneChunk
        Cover = 16,
        Annotative = 32,
        InParts = 64,
        WeightShift = 8,
        WeightMask = 31,
        Long = 1 << 13,      // see LongOutlines
        Center = 1 << 14,    // see Sought
        Slanting = 1 << 15,  // a plain line: a diagonal of its box
    };
    double weight(EntityIndex slot) const {
        return std::uint32_t{1} << (marks[slot] >> WeightShift & WeightMask);
    }
    RawVector<BBox> bounds;  // exactly the box under which the indices hold it
    RawVector<std::uint16_t> marks;
    BoxIndex index;
    BoxIndex centers;  // the part of the index that has some
    LongOutlines long_outlines;
    PaintOrder paint_order;
    std::set<EntityIndex> construction_lines, covers;
    std::int32_t order_above_covers = 0;

    Resolution resolution;
    double tolerance = 1;
    double overview = 1;         // the tolerance that shows everything
    std::optional<BBox> window;  // where new patterns will be looked at
    P center;
    std::uint64_t generation = 0;
    SceneLook look;              // in which it shows the drawing
    bool of_viewport = false;    // that is not the document's own
    std::uint64_t followed = 0;  // the generation of the model's scene, then
    mutable TessCache cache;
    std::uint64_t cache_version = 0;  // new whenever layers or styles have changed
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
    /// The chunk at a place of the model's scene, in another look: shared with one of these
    /// scenes, or a blank one.
    SharedChunk in_look(const State& model, std::size_t place, const SceneLook& wanted,
                        std::span<const Scene* const> relatives) const;

    /// Measures all entities and loads the indices. Returns the slots, neighbours
    /// together, those without a box at the end.
    std::vector<EntityIndex> place_all(const Document& document, const StyleContext& styles);
    /// Returns other objects that have another place in the order of painting now.
    std::vector<EntityIndex> place(const Document& document, const StyleContext& styles,
                                   const std::vector<EntityIndex>& slots);
    /// Without construction lines, unless there is nothing else.
    BBox drawing_extents() const;
    void group_all(std::vector<EntityIndex> order);
    void regroup(const Document& document, const std::vector<EntityIndex>& slots);
    /// What the members of a chunk have in common.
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
    /// Until somebody looks there, and has time for it, these chunks show as they were.
    void draw_when_seen(const Document& document, const StyleContext& styles,
                        const std::vector<SharedChunk>& some);
    /// There is no memory to draw a chunk now.
    void leave_for_later(const Document& document, SceneChunk& chunk, P origin);
    void tessellate(const Document& document, const StyleContext& styles,
                    const std::vector<SceneChunk*>& some);

    /// Follows the given slots; the tables have been dealt with.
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
    /// Long outlines take most of that, and stay as they are unless one of them has changed.
    std::vector<EntityIndex> load_indices(const Document& document, bool long_ones);
    bool sort_by_kin(std::vector<EntityIndex>& order) const;
    void show_in_parts(const Document& document, const StyleContext& styles, EntityIndex slot,
                       bool has_parts);
    std::size_t chunk_for_part();
    SceneChunk new_chunk(std::uint64_t id, ChunkKey key) const;
    void join_chunks(std::vector<EntityIndex> arrivals);
};

}  // namespace quv
