#pragma once

#include <cmath>

#include "display/scene/box_index.h"
#include "display/scene/scene.h"
#include "display/scene/tables.h"

namespace quv {

struct Scene::State {
    // --- chunks ---
    std::vector<SceneChunk> chunks;
    std::vector<std::int32_t> chunk_of;  // by slot; -1 for none
    std::size_t room = display_budget;   // for the references of one chunk
    std::uint64_t pending_calls = 0;
    bool left_out = false, told = false;

    // --- places, by slot ---
    /// The upper bits hold the weight, as a power of two.
    enum Mark : std::uint8_t { Live = 1, Annotation = 2, Construction = 4, WeightShift = 3 };
    double weight(EntityIndex slot) const { return std::ldexp(1, marks[slot] >> WeightShift); }
    RawVector<BBox> bounds;  // exactly the box under which the indices hold it
    RawVector<std::uint8_t> marks;
    BoxIndex index;
    BoxIndex annotations;  // the part of the index that carries texts
    std::set<EntityIndex> construction_lines;

    Resolution resolution;
    double tolerance = 1;
    P center;
    std::uint64_t generation = 0;
    mutable TessCache cache;
    SceneTables tables;

    const StyleContext& styles(const Document& document, DisplayToggles toggles);

    /// Measures all entities and loads the indices. Returns the slots, neighbours
    /// together, those without a box at the end.
    std::vector<EntityIndex> place_all(const Document& document, const StyleContext& styles);
    void place(const Document& document, const StyleContext& styles,
               const std::vector<EntityIndex>& slots);
    /// Without construction lines, unless there is nothing else.
    BBox drawing_extents() const;
    void group_all(const Document& document, std::vector<EntityIndex> order);
    void regroup(const Document& document, const std::vector<EntityIndex>& slots);
    void tessellate_dirty(const Document& document, const StyleContext& styles);

    /// Follows the given slots; the tables have been dealt with.
    void follow(const Document& document, const std::vector<EntityIndex>& slots,
                DisplayToggles toggles, bool only_looks);

  private:
    struct Measured {
        BBox box;
        std::uint8_t marks;
    };
    Measured measure(const Document& document, const StyleContext& styles, EntityIndex slot) const;
    void put(EntityIndex slot, const Measured& now);
    void note_construction_line(EntityIndex slot, std::uint8_t marks_now);
    std::vector<EntityIndex> load_indices();
    void join_chunks(const Document& document, std::vector<EntityIndex> arrivals);
};

}  // namespace quv
