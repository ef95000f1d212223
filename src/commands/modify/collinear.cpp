#include "commands/modify/collinear.h"

#include <algorithm>
#include <array>

#include "base/numbers.h"
#include "base/tasks.h"
#include "model/geometry/box_index.h"
#include "model/geometry/spatial_order.h"

namespace quv::commands {
namespace {

/// A line that becomes longer while other lines are merged into it. Its direction never changes.
struct MergedLine {
    P origin, way;  // start, and unit vector in the line's direction
    double length;

    explicit MergedLine(const Line& line)
        : origin(line.a), way(unit_towards(line.a, line.b)), length(distance(line.a, line.b)) {}

    double tolerance(const CollinearRule& rule) const {
        return rule.tolerance.value_or((length + 1) * 1e-6);
    }
    bool joins(const Line& other, const CollinearRule& rule) const {
        const double near = tolerance(rule);
        if (std::abs(cross(way, other.a - origin)) > near) return false;
        if (std::abs(cross(way, other.b - origin)) > near) return false;
        const auto [from, to] =
            std::minmax({dot(other.a - origin, way), dot(other.b - origin, way)});
        const double gap = std::max(from, 0.0) - std::min(to, length);
        return rule.overlap_only ? gap < -near : gap <= near;
    }
    void take(const Line& other) {
        const auto [from, to] =
            std::minmax({dot(other.a - origin, way), dot(other.b - origin, way)});
        const P end = origin + way * std::max(to, length);
        origin = origin + way * std::min(from, 0.0);
        length = distance(origin, end);
    }
    Line shape() const { return {origin, origin + way * length}; }
};

/// Finds the lines that lie on the same straight line as a given one. The lines are grouped by
/// direction, and each group has a spatial index. So a search compares only a few lines, even if
/// many others cross at the same point or run side by side.
class LineIndex {
  public:
    LineIndex(const std::vector<JoinPiece>& pieces, const CollinearRule& rule)
        : boxes_(pieces.size()), lines_(pieces.size()), homes_(pieces.size(), directions) {
        BBox all;
        for (std::size_t i = 0; i < pieces.size(); ++i) {
            if (!is_line(pieces[i])) continue;
            lines_[i] = {pieces[i].segs.front().a, pieces[i].segs.front().b};
            all.add(BBox::around(lines_[i].a, lines_[i].b));
        }
        // Lines up to this length are not grouped by direction. A line that is so short can lie
        // within the tolerance of another line even if it runs across that line.
        const double widest = rule.tolerance.value_or((all.width() + all.height() + 1) * 1e-6);
        const double shortest = 4 * directions / pi * widest;

        std::vector<std::uint32_t> members[directions + 1];
        for (std::uint32_t i = 0; i < pieces.size(); ++i) {
            if (!is_line(pieces[i])) continue;
            const P way = lines_[i].b - lines_[i].a;
            if (length(way) > shortest) homes_[i] = direction_of(way);
            members[homes_[i]].push_back(i);
        }
        for (std::size_t home = 0; home <= directions; ++home) load(home, members[home]);
    }
    static bool is_line(const JoinPiece& piece) {
        return piece.segs.size() == 1 && !piece.segs.front().arc;
    }

    /// Returns the indices of the lines that can be merged into `line`, in ascending order. `piece`
    /// is the index of `line` itself. Only lines with a higher index are returned, because lines
    /// are always merged into the first of them.
    std::vector<std::uint32_t> joining(const MergedLine& line, const CollinearRule& rule,
                                       std::size_t piece) const {
        std::vector<std::uint32_t> found;
        visit_joining(line, rule, piece, [&](std::uint32_t i) {
            found.push_back(i);
            return true;
        });
        std::ranges::sort(found);
        return found;
    }
    /// Returns for each line whether a later line can be merged into it. Works on all cores. For
    /// most lines the answer is no, so that merging can skip them.
    std::vector<std::uint8_t> lines_with_partners(const CollinearRule& rule) const {
        std::vector<std::uint8_t> has_partner(lines_.size());
        const auto look = [&](std::size_t i) {
            if (!(distance(lines_[i].a, lines_[i].b) >= 1e-12)) return;
            has_partner[i] =
                !visit_joining(MergedLine(lines_[i]), rule, i, [](std::uint32_t) { return false; });
        };
        tasks::for_each_index(lines_.size(), look, 64);
        return has_partner;
    }
    const Line& line(std::uint32_t piece) const { return lines_[piece]; }
    void remove(std::uint32_t piece) { groups_[homes_[piece]].index.remove(boxes_[piece], piece); }

  private:
    static constexpr std::size_t directions = 256;
    struct Group {
        /// Rotates the longest line of the group into the x direction. All lines of the group then
        /// have thin bounding boxes, since they are nearly parallel.
        Affine turned;
        BoxIndex index;

        BBox box(const Line& line) const { return BBox::around(turned(line.a), turned(line.b)); }
    };

    /// Returns the index of the group for lines in this direction. Opposite directions belong to
    /// the same group.
    static std::size_t direction_of(P way) {
        const double half_turns = direction(way) / pi;
        const double share = half_turns - std::floor(half_turns);
        return std::min(saturate<std::size_t>(share * directions), directions - 1);
    }

    void load(std::size_t home, std::vector<std::uint32_t>& members) {
        if (members.empty()) return;
        const auto length = [&](std::uint32_t i) {
            return std::max(0.0, distance(lines_[i].a, lines_[i].b));  // 0 instead of NaN
        };
        const Line& longest = lines_[*std::ranges::max_element(members, {}, length)];
        Group& group = groups_[home];
        group.turned = Affine::rotate({}, -direction(longest.b - longest.a));
        for (const std::uint32_t i : members) boxes_[i] = group.box(lines_[i]);
        members.resize(order_by_place(members, boxes_));
        group.index.load(boxes_, members);
    }

    template <class Visit>
    bool visit_joining(const MergedLine& line, const CollinearRule& rule, std::size_t piece,
                       const Visit& visit) const {
        const std::size_t own = direction_of(line.way);
        const std::size_t homes[] = {(own + directions - 1) % directions, own,
                                     (own + 1) % directions, directions};
        return std::ranges::all_of(homes, [&](std::size_t home) {
            const Group& group = groups_[home];
            const BBox around = group.box(line.shape()).grown(2 * line.tolerance(rule));
            return group.index.query(around, [&](std::uint32_t i) {
                return i <= piece || !line.joins(lines_[i], rule) || visit(i);
            });
        });
    }

    std::vector<BBox> boxes_;
    std::vector<Line> lines_;                   // copies of the lines, close together in memory
    std::vector<std::size_t> homes_;            // index of each line's group in `groups_`
    std::array<Group, directions + 1> groups_;  // the last has lines too short for a direction
};

}  // namespace

void merge_collinear_lines(std::vector<JoinPiece>& pieces, const CollinearRule& rule) {
    LineIndex lines(pieces, rule);
    const std::vector<std::uint8_t> has_partner = lines.lines_with_partners(rule);
    for (std::size_t k = 0; k < pieces.size(); ++k) {
        JoinPiece& piece = pieces[k];
        if (!has_partner[k] || piece.segs.empty()) continue;
        MergedLine line(lines.line(static_cast<std::uint32_t>(k)));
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
