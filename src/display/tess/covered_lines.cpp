/*
 * Cuts recorded lines down to the pieces that the masks leave visible, and drops everything but
 * lines and markers from the runs at `own_runs` and after. The old points and colours are moved
 * out, then read from front to back while the surviving shapes are appended to the emptied lists.
 * The list of runs keeps its length and order, but the counts are made anew, so a run may end up
 * with 0.
 */
#include <algorithm>
#include <limits>

#include "display/tess/block.h"
#include "display/tess/masks.h"

namespace quv::tess {
namespace {

using Kind = BlockRecording::Kind;

bool is_line(Kind kind) {
    return kind == Kind::Lines || kind == Kind::HatchLines || kind == Kind::HatchDashes ||
           kind == Kind::TableLines || kind == Kind::Markers;
}

}  // namespace

void hide_covered_lines(BlockRecording& recording, std::size_t own_runs) {
    std::int32_t lowest = std::numeric_limits<std::int32_t>::max();
    for (const BlockRecording::Run& run : recording.runs) {
        if (is_line(run.kind)) lowest = std::min(lowest, run.height);
    }
    const Masks masks(recording, lowest);
    // Even without masks, runs from `own_runs` on must still lose their areas and texts.
    if (masks.none() && own_runs >= recording.runs.size()) return;
    const std::vector<P> points = std::exchange(recording.points, {});
    const std::vector<ColorWord> colors = std::exchange(recording.colors, {});
    const P* p = points.data();
    const ColorWord* color = colors.data();
    recording.count = 0;
    for (std::size_t r = 0; r < recording.runs.size(); ++r) {
        BlockRecording::Run& run = recording.runs[r];
        const BlockRecording::Size size = BlockRecording::size_of(run.kind);
        const auto keep_line = [&](const Masks::Piece& piece) {
            const std::size_t first = recording.points.size();
            recording.points.insert(recording.points.end(), p, p + size.points);
            if (run.kind != Kind::Markers) {
                recording.points[first] = piece.a;
                recording.points[first + 1] = piece.b;
            }
            // A piece that is partly covered scales the alpha: 255 with a piece alpha of 128 gives
            // 255 * 128 / 255 = 128. Each piece adds one colour, so a line must have exactly one.
            recording.colors.push_back(
                piece.alpha == 255 ? *color
                                   : with_alpha(*color, alpha_of(*color) * piece.alpha / 255));
            ++run.count;
        };
        const std::size_t count = std::exchange(run.count, 0);
        // Steps past dropped shapes too, since later runs would otherwise read the wrong points
        // and colours.
        for (std::size_t i = 0; i < count; ++i, p += size.points, color += size.colors) {
            if (is_line(run.kind)) {
                // A marker is tested as a line of length 0.
                const P end = run.kind == Kind::Markers ? p[0] : p[1];
                std::ranges::for_each(masks.seen_pieces(p[0], end, run.height), keep_line);
            } else if (r < own_runs) {
                recording.points.insert(recording.points.end(), p, p + size.points);
                recording.colors.insert(recording.colors.end(), color, color + size.colors);
                ++run.count;
            }
        }
        recording.count += run.count;
    }
}

}  // namespace quv::tess
