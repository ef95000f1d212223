#include "formats/output/gradient.h"

#include <algorithm>
#include <cmath>

namespace quv::output {
namespace {

constexpr int deepest_split = 10;
/// Smaller pieces would only fill the file, and so would larger ones with little contrast:
/// nobody sees a millimetre that differs from the next one by this many steps.
constexpr double smallest_piece = 0.3, faint_contrast = 6;

int channel(ColorWord color, int index) { return static_cast<int>(color >> (8 * index) & 255); }

ColorWord average(std::span<const ColorWord> colors) {
    ColorWord mixed = 0;
    for (int i = 0; i < 4; ++i) {
        std::size_t sum = 0;
        for (const ColorWord color : colors) sum += static_cast<std::size_t>(channel(color, i));
        mixed |= static_cast<ColorWord>(sum / colors.size()) << (8 * i);
    }
    return mixed;
}

int difference(const std::array<ColorWord, 3>& colors) {
    int largest = 0;
    for (int i = 0; i < 4; ++i) {
        const auto [least, most] =
            std::minmax({channel(colors[0], i), channel(colors[1], i), channel(colors[2], i)});
        largest = std::max(largest, most - least);
    }
    return largest;
}

bool is_fine(const ShadedTriangle& piece) {
    const auto [a, b, c] = piece.corners;
    const double longest = std::max({distance(a, b), distance(b, c), distance(c, a)});
    // Round outlines fall into slivers, which needn't be as short as they are thin.
    const bool is_sliver = longest < 4 * smallest_piece &&
                           std::abs(cross(b - a, c - a)) < smallest_piece * smallest_piece;
    return longest < smallest_piece || is_sliver ||
           longest * difference(piece.colors) < faint_contrast;
}

/// Along the longest side, so that slivers fall into few pieces, until the colours of the
/// corners differ by at most `steps`.
void split(const ShadedTriangle& whole, int steps, std::vector<FlatTriangle>& pieces,
           int depth = 0) {
    const auto& [corners, colors] = whole;
    if (depth > deepest_split || difference(colors) <= steps || is_fine(whole)) {
        pieces.push_back({corners, average(colors)});
        return;
    }
    const auto side = [&](std::size_t i) {
        return distance(whole.corners[i], whole.corners[(i + 1) % 3]);
    };
    std::size_t from = 0;
    for (const std::size_t i : {1, 2}) from = side(i) > side(from) ? i : from;
    const std::size_t to = (from + 1) % 3;
    const P middle = midpoint(corners[from], corners[to]);
    const ColorWord between = average(std::array{colors[from], colors[to]});
    for (const std::size_t moved : {from, to}) {
        ShadedTriangle half = whole;
        half.corners[moved] = middle;
        half.colors[moved] = between;
        split(half, steps, pieces, depth + 1);
    }
}

void add_pieces(std::span<const ShadedTriangle> gradient, int steps,
                std::vector<FlatTriangle>& all) {
    const auto first = static_cast<std::ptrdiff_t>(all.size());
    for (const ShadedTriangle& triangle : gradient) split(triangle, steps, all);
    std::ranges::stable_sort(all.begin() + first, all.end(), {}, &FlatTriangle::color);
}

}  // namespace

std::vector<FlatTriangle> flatten_gradient(std::span<const ShadedTriangle> gradient) {
    constexpr int invisible = 2, coarse = 32;
    std::vector<ColorWord> colors;
    for (const ShadedTriangle& triangle : gradient) {
        colors.insert(colors.end(), triangle.colors.begin(), triangle.colors.end());
    }
    const auto [lowest, highest] = std::ranges::minmax(colors);
    std::vector<FlatTriangle> pieces;
    if (lowest != highest && lowest >> 24 == 255) {
        // Between neighbours the paper would shine through. So the pieces lie on
        // coarser ones, and these on the whole area in one colour.
        const ColorWord ground = average(colors);
        for (const ShadedTriangle& triangle : gradient)
            pieces.push_back({triangle.corners, ground});
        add_pieces(gradient, coarse, pieces);
    }
    add_pieces(gradient, invisible, pieces);
    return pieces;
}

}  // namespace quv::output
