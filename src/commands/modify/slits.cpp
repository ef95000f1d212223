#include "commands/modify/slits.h"

#include <atomic>

#include "base/tasks.h"
#include "commands/modify/end_points.h"

// Finds the slits of an outline, which would otherwise be joined into it.
//
// The problem: a slit may end at a corner of the outline. Three lines meet there, and a chain of
// lines could go on along the slit instead of the outline.
//
// The steps:
// 1. Find the nodes, which are the points where ends of pieces touch.
// 2. From each node with only one piece, follow this piece and take it away. Go on from its other
//    end while that node has only one piece left.
//
// An example: the square a, b, c, d has a slit from b over e to f. Step 2 begins at f and takes
// away the pieces e-f and b-e. The node b still has two pieces then, so the square stays.
namespace quv::commands {
namespace {

/// A point where ends of pieces touch.
struct Node {
    std::uint32_t count = 0;  // number of ends
    /// The indices of the pieces, combined by XOR. If there is only one end, this is its piece.
    std::uint32_t pieces = 0;
};

/// Whether three ends meet anywhere. Most large drawings have no such point, and this is found out
/// by several threads.
bool has_branch(const EndPoints& points, const std::vector<EndPoints::End>& ends) {
    std::atomic<bool> found = false;
    constexpr std::size_t slice = 1024;
    const auto look = [&](std::size_t i) {
        if (!found && points.meets_others(ends[i].p, ends[i].piece, 2)) found = true;
    };
    tasks::for_each_index(ends.size(), look, slice);
    return found;
}

}  // namespace

std::vector<bool> find_slits(const std::vector<JoinPiece>& pieces) {
    std::vector<bool> is_slit(pieces.size());
    // The piece i has the ends 2 * i and 2 * i + 1. Each counts as a piece of its own in
    // `remaining`.
    std::vector<EndPoints::End> ends;
    for (const JoinPiece& piece : pieces) {
        const auto next = static_cast<std::uint32_t>(ends.size());
        ends.push_back({piece.segs.front().first(), next});
        ends.push_back({piece.segs.back().last(), next + 1});
    }
    EndPoints remaining(ends);
    if (!has_branch(remaining, ends)) return is_slit;

    // A node has the index of the first end there.
    std::vector<Node> nodes(ends.size());
    std::vector<std::uint32_t> node_of(ends.size());
    for (const EndPoints::End& end : ends) {
        while (const auto met = remaining.best_at(end.p)) {
            remaining.remove(met->piece);
            node_of[met->piece] = end.piece;
            ++nodes[end.piece].count;
            nodes[end.piece].pieces ^= met->piece / 2;
        }
    }

    for (const EndPoints::End& end : ends) {
        std::uint32_t at = node_of[end.piece];
        while (nodes[at].count == 1) {
            const std::uint32_t piece = nodes[at].pieces;
            is_slit[piece] = true;
            nodes[at].count = 0;
            at = node_of[2 * piece] == at ? node_of[2 * piece + 1] : node_of[2 * piece];
            --nodes[at].count;
            nodes[at].pieces ^= piece;
        }
    }
    return is_slit;
}

}  // namespace quv::commands
