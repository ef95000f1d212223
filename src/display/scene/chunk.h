#pragma once

#include <atomic>
#include <mutex>
#include <unordered_map>

#include "display/scene/scene.h"
#include "display/scene/scene_sink.h"

// Tessellates chunks: turns the entities of a chunk into its vertex lists.
namespace quv {

/// The largest number of lines and triangles that block references may draw in all chunks of a
/// scene together. They take some gigabytes of memory.
inline constexpr std::size_t whole_budget = 150'000'000;

/// The chunks that show one reference to a very large block. Each chunk shows a part of the block
/// (parts.cpp).
struct PartsOfReference {
    std::vector<std::size_t> chunks;
    double weight = 0;
};
using PartsOfReferences = std::unordered_map<EntityIndex, PartsOfReference>;

/// Vertex lists that are used again for one chunk after another. Each chunk is first drawn into
/// such lists, and then copied to lists of exactly the right size. After a few chunks, the reused
/// lists are large enough for any chunk and need no new memory.
class ScratchLists {
  public:
    /// Returns empty vertex lists, which may still have the memory of an earlier use. If the
    /// present work has a limit for its memory (`platform::MemoryLimit`), this memory counts like
    /// newly requested memory. Throws a `std::bad_alloc` if the limit doesn't allow so much.
    SceneSink::Lists take();
    void give_back(SceneSink::Lists lists);
    void let_go() { spare_.clear(); }

  private:
    std::mutex mutex_;
    std::vector<SceneSink::Lists> spare_;
};

/// The document, the styles, the limits and the buffers for tessellating chunks. Several chunks
/// share them.
struct ChunkPass {
    ChunkPass(const Document& document, SceneLook look, const StyleContext& styles,
              std::span<const BBox> bounds, std::size_t reference_budget,
              const PartsOfReferences& in_parts, ScratchLists& scratch)
        : document(document),
          look(std::move(look)),
          styles(styles),
          bounds(bounds),
          reference_budget(reference_budget),
          in_parts(in_parts),
          scratch(scratch) {}

    const Document& document;
    SceneLook look;
    const StyleContext& styles;
    std::span<const BBox> bounds;  // bounding boxes of all entities; if empty, they are measured
    std::size_t reference_budget;  // limit for the lines and triangles of references in a chunk
    const PartsOfReferences& in_parts;
    ScratchLists& scratch;
    std::atomic<bool> left_out = false;
};

/// Returns the limit for the lines in the hatch patterns of one chunk, if `chunks` chunks are in
/// view.
inline std::size_t pattern_budget_for(std::size_t chunks) {
    return 2 * display_budget / std::max<std::size_t>(chunks, 1);
}

/// Draws a chunk into its vertex lists, with positions relative to `origin`. Then the chunk is up
/// to date and no longer `dirty`.
void tessellate_chunk(SceneChunk& chunk, ChunkPass& pass, double tolerance, P origin);
/// Returns a point that suits as the `origin` of a chunk, to which all its vertex positions are
/// relative. This is the middle of one entity in the chunk. The middle of all its entities would be
/// a bad choice if one of them lies far away from the others.
P origin_amid(const std::vector<EntityIndex>& members, std::span<const BBox> bounds);

/// Empties the vertex lists of a chunk. It will be tessellated when it comes into view.
void make_blank(SceneChunk& chunk);
/// The bounds of a chunk that hasn't been measured yet. They are so large that each view
/// tessellates the chunk.
inline constexpr BBox everywhere{{-1e300, -1e300}, {1e300, 1e300}};

}  // namespace quv
