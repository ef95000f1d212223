#include <algorithm>
#include <array>
#include <optional>

#include "display/tess/block.h"

namespace quv::tess {
namespace {

using Kind = BlockRecording::Kind;

struct Mask {
    std::array<P, 3> corners;
    BBox box;
    std::size_t run;
};

/// The shares of a line between which it lies inside a mask.
std::optional<std::pair<double, double>> covered_part(P a, P b, const Mask& mask) {
    const auto& [c0, c1, c2] = mask.corners;
    const double turn = cross(c1 - c0, c2 - c0);
    double from = 0, to = 1;
    for (int i = 0; i < 3; ++i) {
        const P corner = mask.corners[i], edge = mask.corners[(i + 1) % 3] - corner;
        const double at_a = cross(edge, a - corner) * turn, at_b = cross(edge, b - corner) * turn;
        if (at_a < 0 && at_b < 0) return {};
        if (at_a < 0) from = std::max(from, at_a / (at_a - at_b));
        if (at_b < 0) to = std::min(to, at_a / (at_a - at_b));
    }
    if (!(from < to) || turn == 0) return {};
    return {{from, to}};
}

/// What the masks from `first` on leave of a line.
std::vector<std::pair<P, P>> seen_pieces(P a, P b, std::span<const Mask> masks) {
    std::vector<std::pair<P, P>> pieces{{a, b}};
    for (const Mask& mask : masks) {
        if (!BBox::around(a, b).meets(mask.box)) continue;
        std::vector<std::pair<P, P>> left;
        for (const auto& [from, to] : pieces) {
            const auto part = covered_part(from, to, mask);
            // Less than this between two triangles of one mask is no gap.
            constexpr double seam = 1e-9;
            const P way = to - from;
            if (!part) left.emplace_back(from, to);
            if (part && part->first > seam) left.emplace_back(from, from + way * part->first);
            if (part && part->second < 1 - seam) left.emplace_back(from + way * part->second, to);
        }
        pieces = std::move(left);
    }
    return pieces;
}

std::vector<Mask> masks_of(const BlockRecording& recording) {
    std::vector<Mask> masks;
    const P* p = recording.points.data();
    for (std::size_t r = 0; r < recording.runs.size(); ++r) {
        const BlockRecording::Run& run = recording.runs[r];
        const std::size_t corners = BlockRecording::size_of(run.kind).points;
        for (std::size_t i = 0; i < run.count; ++i, p += corners) {
            if (run.kind != Kind::Masks) continue;
            Mask& mask = masks.emplace_back(Mask{{p[0], p[1], p[2]}, {}, r});
            for (const P corner : mask.corners) mask.box.add(corner);
        }
    }
    return masks;
}

}  // namespace

void hide_covered_lines(BlockRecording& recording, bool keep_masks) {
    const std::vector<Mask> masks = masks_of(recording);
    const std::vector<P> points = std::exchange(recording.points, {});
    const std::vector<ColorWord> colors = std::exchange(recording.colors, {});
    const P* p = points.data();
    const ColorWord* color = colors.data();
    recording.count = 0;
    for (std::size_t r = 0; r < recording.runs.size(); ++r) {
        BlockRecording::Run& run = recording.runs[r];
        const BlockRecording::Size size = BlockRecording::size_of(run.kind);
        const std::span later(std::ranges::upper_bound(masks, r, {}, &Mask::run), masks.end());
        const auto keep = [&](std::span<const P> places) {
            recording.points.insert(recording.points.end(), places.begin(), places.end());
            recording.colors.insert(recording.colors.end(), color, color + size.colors);
            ++run.count;
        };
        const std::size_t count = std::exchange(run.count, 0);
        for (std::size_t i = 0; i < count; ++i, p += size.points, color += size.colors) {
            if (run.kind == Kind::Lines || run.kind == Kind::TableLines) {
                std::array<P, 4> line;
                std::copy_n(p, size.points, line.begin());
                for (const auto& [a, b] : seen_pieces(p[0], p[1], later)) {
                    line[0] = a;
                    line[1] = b;
                    keep({line.data(), size.points});
                }
            } else if (run.kind == Kind::Markers) {
                if (!seen_pieces(p[0], p[0], later).empty()) keep({p, size.points});
            } else if (run.kind != Kind::Masks || keep_masks) {
                keep({p, size.points});
            }
        }
        recording.count += run.count;
    }
}

}  // namespace quv::tess
