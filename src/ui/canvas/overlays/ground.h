#pragma once

#include <algorithm>
#include <array>

#include "app/view/view.h"

namespace quv::ui {

/// What lies below the overlays: around the paper of a sheet, and behind the model, it is
/// dark.
class Ground {
  public:
    static constexpr ScreenRect nowhere{0, 0, 0, 0};
    /// Light are the paper, and the model in the viewport that is worked in.
    explicit Ground(const ScreenRect& paper = nowhere, const ScreenRect& viewport = nowhere)
        : light_{paper, viewport} {}

    bool is_light(ScreenPoint at) const { return light_[0].contains(at) || light_[1].contains(at); }

    /// Cuts a line where the ground changes: calls `use` with the shares of the way at which
    /// each piece begins and ends, and whether it lies on light ground.
    template <class Use>
    void each_piece(ScreenPoint a, ScreenPoint b, const Use& use) const {
        std::array<float, 10> cuts{0};  // at most four for each part
        std::size_t count = 1;
        const auto cut = [&](float edge, float from, float to) {
            const float share = (edge - from) / (to - from);
            if (share > 0 && share < 1) cuts[count++] = share;
        };
        for (const ScreenRect& part : light_) {
            for (const float edge : {part.left, part.right}) cut(edge, a.x, b.x);
            for (const float edge : {part.top, part.bottom}) cut(edge, a.y, b.y);
        }
        cuts[count] = 1;
        std::sort(cuts.begin(), cuts.begin() + count);
        const auto is_light_after = [&](std::size_t i) {
            const float middle = (cuts[i] + cuts[i + 1]) / 2;
            return is_light({a.x + (b.x - a.x) * middle, a.y + (b.y - a.y) * middle});
        };
        float start = 0;
        bool light = is_light_after(0);
        for (std::size_t i = 1; i < count; ++i) {
            if (is_light_after(i) == light) continue;
            use(start, cuts[i], light);
            start = cuts[i];
            light = !light;
        }
        use(start, 1.0f, light);
    }

  private:
    std::array<ScreenRect, 2> light_;
};

}  // namespace quv::ui
