#pragma once

#include <optional>

#include "display/tess/block_table.h"
#include "model/geometry/box_index.h"

namespace quv::tess {

/// The triangles of a block that hide lines and texts of lower objects.
class Masks {
  public:
    /// Those above objects of this height.
    Masks(const BlockRecording& recording, std::int32_t above);
    bool none() const { return all_.empty(); }

    /// A part of a line, and how much of it is seen through translucent fills.
    struct Piece {
        P a, b;
        unsigned alpha = 255;
    };
    std::vector<Piece> seen_pieces(P a, P b, std::int32_t height) const;
    /// The same for a whole frame: 255 where nothing hides it, 0 where it is hidden. Absent
    /// when not all of it shows alike.
    std::optional<unsigned> alpha_of_frame(const std::array<P, 4>& frame,
                                           std::int32_t height) const;

  private:
    struct Mask {
        std::array<P, 3> corners;
        std::int32_t height;
        unsigned alpha;
    };
    bool touch(const std::array<P, 4>& frame, std::int32_t height) const;

    std::vector<Mask> all_;
    std::int32_t highest_ = std::numeric_limits<std::int32_t>::min();
    BoxIndex places_;
};

}  // namespace quv::tess
