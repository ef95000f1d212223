#include "display/search/lines.h"

#include <algorithm>

namespace quv::hatch {

void Lines::move(Patch& patch, P place, double reach) {
    constexpr std::size_t each_time = 800, each_patch = 1000;
    spend(each_time + patch.lines.size());
    if (patch.box.contains(BBox{place, place}.grown(reach))) return;
    spend(each_patch);
    // The lines around the rolling disc are read for one square after another. This is the largest
    // number of lines in a square. If squares are small, they have to be read often, but in a large
    // one, the search has to look at many lines. If the last square had many lines, the limit is
    // higher. Many lines may lie on each other there, and then even a much smaller square has
    // nearly as many lines.
    const std::size_t many = std::max<std::size_t>(60, patch.lines.size() * 5 / 4);
    constexpr std::size_t too_many_to_see = 20'000;
    const double least = 1.25 * reach;
    for (patch.half = patch.half > 0 ? 2 * patch.half : last_half_;; patch.half /= 4) {
        const bool is_least = patch.half <= least;
        if (is_least) patch.half = least;
        patch.box = BBox{place, place}.grown(patch.half);
        last_half_ = patch.half;
        if (fill(patch, is_least ? too_many_to_see : many)) return;
        // The square is only as large as the rolling disc needs, but still has too many lines. So
        // the search ends here.
        if (is_least) spend(most_spent_);
        if (exhausted()) return;
    }
}

}  // namespace quv::hatch
