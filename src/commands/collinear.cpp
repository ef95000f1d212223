#include "commands/collinear.h"

#include <algorithm>

#include "display/box_index.h"
#include "display/spatial_order.h"

namespace quv::commands {
namespace {

/// A line that takes others in and grows, but never turns.
struct Growing {
    P origin, way;  // of length 1
    double length;

    explicit Growing(const PathSeg& line)
        : origin(line.a), way(unit_towards(line.a, line.b)), length(line.length()) {}

    double tolerance(const CollinearRule& rule) const {
        return rule.tolerance.value_or((length + 1) * 1e-6);
    }
    bool joins(const PathSeg& other, const CollinearRule& rule) const {
        const double near = tolerance(rule);
        if (std::abs(cross(way, other.a - origin)) > near) return false;
        if (std::abs(cross(way, other.b - origin)) > near) return false;
        const auto [from, to] = std::minmax({dot(other.a - origin, way), dot(other.b - origin, way)});
        const double gap = std::max(from, 0.0) - std::min(to, length);
        return rule.overlap_only ? gap < -near : gap <= near;
    }
    void take(const PathSeg& other) {
        const auto [from, to] = std::minmax({dot(other.a - origin, way), dot(other.b - origin, way)});
        const P end = origin + way * std::max(to, length);
        origin = origin + way * std::min(from, 0.0);
        length = distance(origin, end);
    }
    PathSeg segment() const { return PathSeg::line(origin, origin + way * length); }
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
        boxes_.resize(pieces.size());
        std::vector<std::uint32_t> order;
        for (std::size_t i = 0; i < pieces.size(); ++i) {
            if (!is_line(pieces[i])) continue;
            boxes_[i] = box(pieces[i].segs.front());
            order.push_back(static_cast<std::uint32_t>(i));
        }
        order.resize(order_by_place(order, boxes_));
        index_.load(boxes_, order);
    }
    static bool is_line(const JoinPiece& piece) {
        return piece.segs.size() == 1 && !piece.segs.front().arc;
    }

    /// Lines after `piece` that may touch a segment, in ascending order.
    std::vector<std::uint32_t> near(const PathSeg& segment, double reach, std::size_t piece) const {
        std::vector<std::uint32_t> found;
        index_.query(box(segment).grown(reach), [&](std::uint32_t i) {
            if (i > piece) found.push_back(i);
            return true;
        });
        std::ranges::sort(found);
        return found;
    }
    void remove(std::uint32_t piece) { index_.remove(boxes_[piece], piece); }

  private:
    BBox box(const PathSeg& line) const { return BBox::around(turned_(line.a), turned_(line.b)); }

    Affine turned_;
    std::vector<BBox> boxes_;
    BoxIndex index_;
};

}  // namespace

void merge_collinear_lines(std::vector<JoinPiece>& pieces, const CollinearRule& rule) {
    LineIndex lines(pieces);
    for (std::size_t k = 0; k < pieces.size(); ++k) {
        JoinPiece& piece = pieces[k];
        if (!LineIndex::is_line(piece) || !(piece.segs.front().length() >= 1e-12)) continue;
        Growing line(piece.segs.front());
        for (bool grown = true; grown;) {
            grown = false;
            for (const std::uint32_t j :
                 lines.near(line.segment(), 2 * line.tolerance(rule), k)) {
                JoinPiece& other = pieces[j];
                if (!line.joins(other.segs.front(), rule)) continue;
                if (!rule.alike(piece.sources.front(), other.sources.front())) continue;
                line.take(other.segs.front());
                piece.sources.insert(piece.sources.end(), other.sources.begin(),
                                     other.sources.end());
                other.segs.clear();
                lines.remove(j);
                grown = true;
            }
        }
        if (piece.sources.size() > 1) piece.segs.front() = line.segment();
    }
    std::erase_if(pieces, [](const JoinPiece& piece) { return piece.segs.empty(); });
}

}  // namespace quv::commands
