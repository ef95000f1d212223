#pragma once

#include <optional>
#include <utility>
#include <vector>

#include "display/hatch/hatch.h"

namespace quv::hatch {

struct Strokes {
    std::vector<std::pair<P, P>> lines;
    std::vector<P> dots;
    std::size_t size() const { return lines.size() + dots.size(); }
};

/// What a pattern draws inside the loops of a hatch. Nothing when its lines would
/// stand closer than five pixels, or be too many.
std::optional<Strokes> pattern_strokes(const Hatch& hatch, double unit_factor, double pixel);

}  // namespace quv::hatch
