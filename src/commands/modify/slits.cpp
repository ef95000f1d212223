#include "commands/modify/slits.h"

#include <atomic>
#include <numeric>

#include "base/tasks.h"
#include "commands/modify/end_points.h"

// Finds slits, so that JOIN doesn't join them with an outline. A slit is a line or a chain of lines
// that begins at a closed outline and has a free end, like a cut into a sheet of cardboard.
//
// The problem: a slit may begin at a corner of the outline. Three lines meet there, and a chain of
// lines could go on along the slit instead of the outline.
//
// The steps:
// 1. Find the nodes, which are the points where ends of pieces touch.
// 2. At each node with only one piece, remove this piece, which belongs to a slit. Continue at the
//    other end of the piece while only one piece is left there.
//
// An example: the square a, b, c, d has a slit from b over e to f. Step 2 begins at f and removes
// the pieces e-f and b-e. Two pieces are still left at the node b then, so the square stays.
namespace quv::commands {
namespace {

/// A point where ends of pieces touch. A piece is a line or another open path.
struct Node {
    std::uint32_t count = 0;  // number of pieces that end at this point
    /// The indices of all pieces that end at this point, combined by XOR. When all pieces but one
    /// have been removed, this is the index of the last piece.
    std::uint32_t pieces = 0;
};

/// Whether three or more lines or open paths end at the same point. Without such a point, no slit
/// can begin at an outline. Works on all cores.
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
    // Numbers the ends of all pieces: the piece i has the ends 2 * i and 2 * i + 1. `End::piece`
    // has the number of the end here, not of the piece.
    std::vector<EndPoints::End> ends;
    for (const JoinPiece& piece : pieces) {
        const auto next = static_cast<std::uint32_t>(ends.size());
        ends.push_back({piece.segs.front().first(), next});
        ends.push_back({piece.segs.back().last(), next + 1});
    }
    EndPoints remaining(ends);
    if (!has_branch(remaining, ends)) return is_slit;

    // A node is a point where pieces end. `nodes` has as many elements as `ends`, but only some are
    // used: if the ends 3 and 7 touch, `nodes[3]` is the node of both.
    std::vector<Node> nodes(ends.size());
    std::vector<std::uint32_t> node_of(ends.size());
    std::iota(node_of.begin(), node_of.end(), 0U);
    for (const EndPoints::End& end : ends) {
        if (!remaining.has(end.piece)) continue;
        remaining.take_all_at(end.p, [&](std::uint32_t met) {
            node_of[met] = end.piece;
            ++nodes[end.piece].count;
            nodes[end.piece].pieces ^= met / 2;
        });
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
