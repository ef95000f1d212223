#pragma once

#include <array>
#include <span>
#include <vector>

#include "display/tess/sink.h"

namespace quv::output {

struct ShadedTriangle {
    std::array<P, 3> corners;  // on paper
    std::array<ColorWord, 3> colors;
};
struct FlatTriangle {
    std::array<P, 3> corners;
    ColorWord color;
};

/// A gradient as triangles of one colour each, in the order in which to draw them;
/// those of one colour follow each other.
std::vector<FlatTriangle> flatten_gradient(std::span<const ShadedTriangle> gradient);

}  // namespace quv::output
