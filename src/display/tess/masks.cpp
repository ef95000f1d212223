/*
 * Works out how much of a line or a frame can be seen beneath the filled triangles of a recorded
 * block. The constructor copies the hiding triangles and puts their boxes into a spatial index. A
 * query takes the higher masks near the line from it, clips the line to each triangle and sorts
 * the places where cover begins and ends. One walk along these places yields the visible pieces. A
 * frame is judged by several such lines across it.
 */
#include "display/tess/masks.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <map>

#include "display/tess/parts.h"
#include "model/geometry/spatial_order.h"

namespace quv::tess {
namespace {

BBox box_of(std::span<const P> corners) {
    BBox box;
    for (const P corner : corners) box.add(corner);
    return box;
}

/// The shares of a line between which it lies inside a triangle.
std::optional<std::pair<double, double>> covered_part(P a, P b, const std::array<P, 3>& corners) {
    const auto& [c0, c1, c2] = corners;
    // Multiplying by this signed area makes the inner side of each edge positive, whichever way
    // round the corners run.
    const double turn = cross(c1 - c0, c2 - c0);
    double from = 0, to = 1;
    for (int i = 0; i < 3; ++i) {
        const P corner = corners[i], edge = corners[(i + 1) % 3] - corner;
        const double at_a = cross(edge, a - corner) * turn, at_b = cross(edge, b - corner) * turn;
        if (at_a < 0 && at_b < 0) return {};
        // With at_a = -1 and at_b = 3, the line enters at -1 / -4 = 0.25.
        if (at_a < 0) from = std::max(from, at_a / (at_a - at_b));
        if (at_b < 0) to = std::min(to, at_a / (at_a - at_b));
    }
    // A triangle without area makes all products zero, so no edge would cut the line and it would
    // count as covered.
    if (!(from < to) || turn == 0) return {};
    return {{from, to}};
}

/// Where the part of a line begins or ends that a mask covers.
struct MaskEdge {
    double at;  // as a share of the line
    unsigned alpha;
    bool begins;
};

/// The masks over a point that runs along a line.
class MasksAbove {
  public:
    void pass(const MaskEdge& edge) {
        const auto count = counts_.try_emplace(edge.alpha).first;
        count->second += edge.begins ? 1 : -1;
        if (count->second == 0) counts_.erase(count);
    }
    unsigned seen_through() const {
        unsigned alpha = 255;
        for (const auto& [mask, count] : counts_) {
            // Each mask dims what the ones before it left: two of alpha 128 leave 255 * 127 / 255
            // = 127, then 127 * 127 / 255 = 63.
            for (int i = 0; i < count && alpha > 0; ++i) alpha = alpha * (255 - mask) / 255;
        }
        return alpha;
    }

  private:
    std::map<unsigned, int, std::greater<>> counts_;  // of each alpha, opaque ones first
};

/// `colors` are those of one triangle.
unsigned alpha_of_area(const BlockRecording& recording, const BlockRecording::Run& run,
                       const ColorWord* colors) {
    if (run.kind == BlockRecording::Kind::Masks) return 255;
    if (run.kind == BlockRecording::Kind::Gradients) {
        constexpr ColorWord opaque = 0xFFFFFFFF;  // for one that takes the reference's colour
        return alpha_of(recording.gradients[*colors].placed({}, opaque).color_in_middle());
    }
    return alpha_of(colors[BlockRecording::size_of(run.kind).colors - 1]);
}

/// That of all pieces, if they are the whole line and look alike.
std::optional<unsigned> common_alpha(std::span<const Masks::Piece> pieces, double whole) {
    if (pieces.empty()) return 0;
    double seen = 0;
    for (const Masks::Piece& piece : pieces) {
        if (piece.alpha != pieces[0].alpha) return {};
        seen += distance(piece.a, piece.b);
    }
    // Hidden parts have no piece, so they show up as missing length: a line of length 10 needs
    // pieces of more than 9.99 together.
    return seen > 0.999 * whole ? std::optional(pieces[0].alpha) : std::nullopt;
}

}  // namespace

Masks::Masks(const BlockRecording& recording, std::int32_t above) {
    std::vector<BBox> boxes;
    const P* p = recording.points.data();
    const ColorWord* color = recording.colors.data();
    for (const BlockRecording::Run& run : recording.runs) {
        const BlockRecording::Size size = BlockRecording::size_of(run.kind);
        // The points and colours of the runs lie one after another, so a skipped run must still
        // move both pointers on.
        if (!run.hides || run.height <= above) {
            p += run.count * size.points;
            color += run.count * size.colors;
            continue;
        }
        highest_ = std::max(highest_, run.height);
        for (std::size_t i = 0; i < run.count; ++i, p += size.points, color += size.colors) {
            // Both lists must grow in step, because the index reports positions in `boxes` that
            // are used for `all_`.
            all_.push_back({{p[0], p[1], p[2]}, run.height, alpha_of_area(recording, run, color)});
            boxes.push_back(box_of(all_.back().corners));
        }
    }
    places_ = index_over(boxes);
}

std::vector<Masks::Piece> Masks::seen_pieces(P a, P b, std::int32_t height) const {
    if (height >= highest_) return {{a, b}};
    std::vector<MaskEdge> edges;
    const bool shows = places_.query(BBox::around(a, b), [&](std::uint32_t i) {
        const Mask& mask = all_[i];
        const auto part = mask.height > height ? covered_part(a, b, mask.corners) : std::nullopt;
        if (!part) return true;
        edges.push_back({part->first, mask.alpha, true});
        edges.push_back({part->second, mask.alpha, false});
        // An opaque triangle over the whole line stops the search, and the empty result then means
        // hidden.
        return !(mask.alpha == 255 && part->first == 0 && part->second == 1);
    });
    if (!shows) return {};
    if (edges.empty()) return {{a, b}};
    std::ranges::sort(edges, {}, &MaskEdge::at);

    std::vector<Piece> pieces;
    MasksAbove above;
    double from = 0;
    unsigned alpha = 255;
    // Less than this between two triangles of one mask is no gap.
    constexpr double seam = 1e-9;
    const auto end_piece = [&](double to) {
        const auto at = [&](double share) { return share == 1 ? b : a + (b - a) * share; };
        if (alpha > 0 && to - from > seam) pieces.push_back({at(from), at(to), alpha});
        from = to;
    };
    for (auto edge = edges.begin(); edge != edges.end();) {
        const double here = edge->at;
        // Edges at nearly one place are passed together, so the line doesn't flash up between two
        // adjoining triangles.
        for (; edge != edges.end() && edge->at - here <= seam; ++edge) above.pass(*edge);
        const unsigned next = above.seen_through();
        if (next == alpha) continue;
        // Must come before `alpha` changes, since the piece that ends here has the old one. An
        // opaque mask from 0.25 to 0.75 leaves the pieces 0 to 0.25 and 0.75 to 1.
        end_piece(here);
        alpha = next;
    }
    end_piece(1);
    return pieces;
}

bool Masks::touch(const std::array<P, 4>& frame, std::int32_t height) const {
    return height < highest_ && !places_.query(box_of(frame), [&](std::uint32_t i) {
        const Mask& mask = all_[i];
        return mask.height <= height || separates(mask.corners, frame) ||
               separates(frame, mask.corners);
    });
}

std::optional<unsigned> Masks::alpha_of_frame(const std::array<P, 4>& frame,
                                              std::int32_t height) const {
    if (!touch(frame, height)) return 255;
    std::optional<unsigned> all;
    constexpr int lines = 5;
    for (int i = 0; i <= lines; ++i) {
        const double up = static_cast<double>(i) / lines;
        const P a = frame[0] + (frame[3] - frame[0]) * up,
                b = frame[1] + (frame[2] - frame[1]) * up;
        const auto alpha = common_alpha(seen_pieces(a, b, height), distance(a, b));
        // A mask touches the frame, so a fully clear line counts as a mixed result.
        if (!alpha || *alpha == 255 || (all && all != alpha)) return {};
        all = alpha;
    }
    return all;
}

}  // namespace quv::tess
