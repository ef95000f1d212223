#include "display/search/lines.h"

#include <algorithm>

namespace quv::hatch {

void Lines::move(Patch& patch, P place, double reach) {
    constexpr std::size_t each_time = 800, each_patch = 1000;
    spend(each_time + patch.lines.size());
    if (patch.box.contains(BBox{place, place}.grown(reach))) return;
    spend(each_patch);
    // If the square around `place` has more lines than this, a smaller square is read. The limit
    // grows with the number of lines in the last square: where many lines lie on each other, a
    // smaller square would have nearly as many.
    const std::size_t many = std::max<std::size_t>(60, patch.lines.size() * 5 / 4);
    constexpr std::size_t too_many_to_see = 20'000;
    const double least = 1.25 * reach;
    for (patch.half = patch.half > 0 ? 2 * patch.half : last_half_;; patch.half /= 4) {
        const bool is_least = patch.half <= least;
        if (is_least) patch.half = least;
        patch.box = BBox{place, place}.grown(patch.half);
        last_half_ = patch.half;
        if (fill(patch, is_least ? too_many_to_see : many)) return;
        // A search rolls a disc along the lines in this square. The square is already as small as
        // the size of the disc allows, but still has too many lines. So the search gives up.
        if (is_least) spend(most_spent_);
        if (exhausted()) return;
    }
}

}  // namespace quv::hatch
