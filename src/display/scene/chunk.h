#pragma once

#include <atomic>
#include <mutex>
#include <unordered_map>

#include "display/scene/scene.h"
#include "display/scene/scene_sink.h"

// Tessellates the members of a chunk into its vertex lists.
namespace quv {

/// How many lines and triangles references may show in all chunks of a scene together. They take
/// some gigabytes.
inline constexpr std::size_t whole_budget = 150'000'000;

/// The chunks that show a reference with a very large block, each a part of it (parts.cpp).
struct PartsOfReference {
    std::vector<std::size_t> chunks;
    double weight = 0;
};
using PartsOfReferences = std::unordered_map<EntityIndex, PartsOfReference>;

/// Vertex lists that are used for one chunk after another. A chunk is drawn into them and then
/// copied to lists of the right size. Soon they are large enough and need no new memory.
class ScratchLists {
  public:
    /// Returns empty vertex lists, which may have memory from an earlier use. That counts as a new
    /// request for memory: if so much isn't free, it throws a `std::bad_alloc`.
    SceneSink::Lists take();
    void give_back(SceneSink::Lists lists);
    void let_go() { spare_.clear(); }

  private:
    std::mutex mutex_;
    std::vector<SceneSink::Lists> spare_;
};

/// What the tessellations of several chunks have in common.
struct ChunkPass {
    ChunkPass(const Document& document, SceneLook look, const StyleContext& styles,
              std::span<const BBox> bounds, std::size_t room, const PartsOfReferences& in_parts,
              ScratchLists& scratch)
        : document(document),
          look(std::move(look)),
          styles(styles),
          bounds(bounds),
          room(room),
          in_parts(in_parts),
          scratch(scratch) {}

    const Document& document;
    SceneLook look;
    const StyleContext& styles;
    std::span<const BBox> bounds;  // for each slot; if empty, the entities are measured
    std::size_t room;              // how many lines and triangles references may add to one chunk
    const PartsOfReferences& in_parts;
    ScratchLists& scratch;
    std::atomic<bool> left_out = false;
};

/// Returns how many lines the hatch patterns of one chunk may have if so many chunks are in view.
inline std::size_t strokes_for_each(std::size_t chunks) {
    return 2 * display_budget / std::max<std::size_t>(chunks, 1);
}

/// Draws a chunk into its vertex lists, with positions relative to `origin`. Afterwards it isn't
/// dirty.
void tessellate_chunk(SceneChunk& chunk, ChunkPass& pass, double tolerance, P origin);
/// Returns an origin for the positions of a chunk: the middle of one of its members. The middle of
/// all members would lie far from most of them if a single one is far away.
P origin_amid(const std::vector<EntityIndex>& members, std::span<const BBox> bounds);

/// Empties the vertex lists of a chunk. It will be tessellated when it comes into view.
void make_blank(SceneChunk& chunk);
/// The bounds of a chunk that hasn't been measured yet. So every view takes it for visible.
inline constexpr BBox everywhere{{-1e300, -1e300}, {1e300, 1e300}};

}  // namespace quv
