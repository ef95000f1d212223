#pragma once

#include <atomic>
#include <mutex>
#include <unordered_map>

#include "display/scene/scene.h"
#include "display/scene/scene_sink.h"

// From the members of a chunk to its vertex lists.
namespace quv {

/// What the references of all chunks together may show: some gigabytes.
inline constexpr std::size_t whole_budget = 150'000'000;

/// The chunks that show the parts of a reference (parts.cpp).
struct PartsOfReference {
    std::vector<std::size_t> chunks;
    double weight = 0;
};
using PartsOfReferences = std::unordered_map<EntityIndex, PartsOfReference>;

/// Lists to draw chunks into, one after another: after the first ones they are big enough.
class ScratchLists {
  public:
    /// Counts as a request for their memory: where that is short, nothing becomes finer.
    SceneSink::Lists take();
    void give_back(SceneSink::Lists lists);
    void let_go() { spare_.clear(); }

  private:
    std::mutex mutex_;
    std::vector<SceneSink::Lists> spare_;
};

/// What the tessellation of several chunks has in common.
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
    std::span<const BBox> bounds;  // by slot; without them every object is measured
    std::size_t room;              // for the references of one chunk
    const PartsOfReferences& in_parts;
    ScratchLists& scratch;
    std::atomic<bool> left_out = false;
};

/// What the patterns of each of so many chunks in view may draw.
inline std::size_t strokes_for_each(std::size_t chunks) {
    return 2 * display_budget / std::max<std::size_t>(chunks, 1);
}

/// Positions become relative to `origin`; the chunk is no longer dirty.
void tessellate_chunk(SceneChunk& chunk, ChunkPass& pass, double tolerance, P origin);
/// An origin for members of which one may lie far away.
P origin_amid(const std::vector<EntityIndex>& members, std::span<const BBox> bounds);

/// Leaves a chunk to be drawn when somebody looks there.
void make_blank(SceneChunk& chunk);
/// The bounds of one that nobody has measured.
inline constexpr BBox everywhere{{-1e300, -1e300}, {1e300, 1e300}};

}  // namespace quv
