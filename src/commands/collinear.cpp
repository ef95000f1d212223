/*
 * Merges straight pieces that lie on one line and overlap or touch into longer ones. `LineIndex`
 * finds candidates by their boxes, and `Growing` decides exactly whether they fit and holds the
 * shape reached so far. A parallel pass first marks the lines that have any partner, then the
 * merge goes through these in order. A line takes in later pieces only, so the result keeps the
 * place of the earliest one. Indices into the pieces must stay valid throughout, so pieces that
 * were taken in are emptied at first and erased at the end.
 */
#include "commands/collinear.h"

#include <algorithm>

#include "base/tasks.h"
#include "display/box_index.h"
#include "display/spatial_order.h"

namespace quv::commands {
namespace {

/// A line that takes others in and grows, but never turns.
struct Growing {
    P origin, way;  // of length 1
    double length;

    explicit Growing(const Line& line)
        : origin(line.a), way(unit_towards(line.a, line.b)), length(distance(line.a, line.b)) {}

    // Without a set tolerance, it grows with the line: a line of length 99 gets 100 * 1e-6 =
    // 0.0001.
    double tolerance(const CollinearRule& rule) const {
        return rule.tolerance.value_or((length + 1) * 1e-6);
    }
    bool joins(const Line& other, const CollinearRule& rule) const {
        const double near = tolerance(rule);
        if (std::abs(cross(way, other.a - origin)) > near) return false;
        if (std::abs(cross(way, other.b - origin)) > near) return false;
        // The braces matter: this overload of `std::minmax` returns values. The one with two
        // arguments would return references to temporaries that are already gone.
        const auto [from, to] =
            std::minmax({dot(other.a - origin, way), dot(other.b - origin, way)});
        // A negative gap is an overlap. For a line from 0 to 10, another from 12 to 15 gives 12 -
        // 10 = 2 and stays apart, one from 10 to 15 gives 0 and touches, and one from 8 to 15
        // gives -2.
        const double gap = std::max(from, 0.0) - std::min(to, length);
        return rule.overlap_only ? gap < -near : gap <= near;
    }
    void take(const Line& other) {
        const auto [from, to] =
            std::minmax({dot(other.a - origin, way), dot(other.b - origin, way)});
        // The end is calculated before `origin` moves, because `to` and `length` are measured from
        // the old origin. If a line from 0 to 10 takes one from -3 to 4, the end stays at 10, the
        // origin moves to -3 and the length becomes 13.
        const P end = origin + way * std::max(to, length);
        origin = origin + way * std::min(from, 0.0);
        length = distance(origin, end);
    }
    Line shape() const { return {origin, origin + way * length}; }
};

/// The lines by the place where they lie.
class LineIndex {
  public:
    explicit LineIndex(const std::vector<JoinPiece>& pieces) {
        // Seen along the longest line, long parallel lines have thin boxes.
        double longest = 0;
        for (const JoinPiece& piece : pieces) {
            if (!is_line(piece) || !(piece.segs.front().length() > longest)) continue;
            longest = piece.segs.front().length();
            turned_ = Affine::rotate({}, -direction(piece.segs.front().b - piece.segs.front().a));
        }
        // Both vectors have a slot for every piece, so the number of a piece is its index here,
        // too. Pieces that aren't lines keep empty slots and don't get into the index.
        boxes_.resize(pieces.size());
        lines_.resize(pieces.size());
        std::vector<std::uint32_t> order;
        for (std::size_t i = 0; i < pieces.size(); ++i) {
            if (!is_line(pieces[i])) continue;
            lines_[i] = {pieces[i].segs.front().a, pieces[i].segs.front().b};
            boxes_[i] = box(lines_[i]);
            order.push_back(static_cast<std::uint32_t>(i));
        }
        order.resize(order_by_place(order, boxes_));
        index_.load(boxes_, order);
    }
    static bool is_line(const JoinPiece& piece) {
        return piece.segs.size() == 1 && !piece.segs.front().arc;
    }

    /// Lines after `piece` that join a growing one, in ascending order.
    std::vector<std::uint32_t> joining(const Growing& line, const CollinearRule& rule,
                                       std::size_t piece) const {
        std::vector<std::uint32_t> found;
        visit_joining(line, rule, piece, [&](std::uint32_t i) {
            found.push_back(i);
            return true;
        });
        // Sorting makes the order of the merged sources independent of how the index is laid out.
        // The caller may also remove lines from the index while it goes through this finished
        // list.
        std::ranges::sort(found);
        return found;
    }
    /// Which lines have any to join. Most have none, and all cores can tell.
    std::vector<std::uint8_t> that_grow(const CollinearRule& rule) const {
        // Bytes instead of `std::vector<bool>`, whose packed bits can't be written by several
        // threads at once.
        std::vector<std::uint8_t> grows(lines_.size());
        const auto look = [&](std::size_t i) {
            // A line without length has no direction to grow in, but an earlier line can still
            // take it in. The negated comparison also skips NaN.
            if (!(distance(lines_[i].a, lines_[i].b) >= 1e-12)) return;
            // The visitor stops at the first match, so a false result means that there is a line
            // to join.
            grows[i] =
                !visit_joining(Growing(lines_[i]), rule, i, [](std::uint32_t) { return false; });
        };
        tasks::for_each_index(lines_.size(), look, 64);
        return grows;
    }
    const Line& line(std::uint32_t piece) const { return lines_[piece]; }
    void remove(std::uint32_t piece) { index_.remove(boxes_[piece], piece); }

  private:
    template <class Visit>
    bool visit_joining(const Growing& line, const CollinearRule& rule, std::size_t piece,
                       const Visit& visit) const {
        // The box is only a coarse filter and must not miss a line that `joins` would accept
        // across a small gap, so it is wider than the tolerance.
        const BBox around = box(line.shape()).grown(2 * line.tolerance(rule));
        return index_.query(around, [&](std::uint32_t i) {
            return i <= piece || !line.joins(lines_[i], rule) || visit(i);
        });
    }
    BBox box(const Line& line) const { return BBox::around(turned_(line.a), turned_(line.b)); }

    Affine turned_;
    std::vector<Line> lines_;  // close together, since most are only looked at
    std::vector<BBox> boxes_;
    BoxIndex index_;
};

}  // namespace

void merge_collinear_lines(std::vector<JoinPiece>& pieces, const CollinearRule& rule) {
    LineIndex lines(pieces);
    // These marks stay valid during the merge: lines only leave the index, and a line without a
    // partner never grows towards one.
    const std::vector<std::uint8_t> grows = lines.that_grow(rule);
    for (std::size_t k = 0; k < pieces.size(); ++k) {
        JoinPiece& piece = pieces[k];
        if (!grows[k] || piece.segs.empty()) continue;
        Growing line(lines.line(static_cast<std::uint32_t>(k)));
        // A grown line may reach lines that it didn't touch before. From 0 to 10 it finds one from
        // 9 to 15, and only then one from 14 to 20. The loop ends after a round that takes
        // nothing, even if lines that aren't alike are found again.
        for (bool grown = true; grown;) {
            grown = false;
            for (const std::uint32_t j : lines.joining(line, rule, k)) {
                JoinPiece& other = pieces[j];
                if (!rule.alike(piece.sources.front(), other.sources.front())) continue;
                line.take(lines.line(j));
                piece.sources.insert(piece.sources.end(), other.sources.begin(),
                                     other.sources.end());
                other.segs.clear();
                lines.remove(j);
                grown = true;
            }
        }
        if (piece.sources.size() > 1) {
            piece.segs.front() = PathSeg::line(line.shape().a, line.shape().b);
        }
    }
    std::erase_if(pieces, [](const JoinPiece& piece) { return piece.segs.empty(); });
}

}  // namespace quv::commands
