#pragma once

#include <atomic>

#include "display/scene/scene.h"

// From the members of a chunk to its vertex lists.
namespace quv {

/// Curves keep within this part of a pixel.
inline constexpr double pixel_share = 0.2;

/// What the tessellation of several chunks has in common.
struct ChunkPass {
    const Document& document;
    const StyleContext& styles;
    std::span<const BBox> bounds;  // by slot
    std::size_t room;              // for the references of one chunk
    std::atomic<bool> left_out = false;
};

/// Positions become relative to `origin`; the chunk is no longer dirty.
void tessellate_chunk(SceneChunk& chunk, ChunkPass& pass, double tolerance, P origin);
/// An origin for members of which one may lie far away.
P origin_amid(const std::vector<EntityIndex>& members, std::span<const BBox> bounds);

}  // namespace quv
