#include "formats/output/sink.h"

#include <algorithm>
#include <cmath>

#include "formats/output/clip.h"

namespace quv::output {
namespace {

constexpr ColorWord white = 0xFFFFFF;
constexpr ColorWord alpha_bits = 0xFF000000;
/// Longer paths can take a viewer minutes.
constexpr std::size_t most_triangles = 20'000;

double width_of(std::int16_t lineweight, double factor) {
    // No viewer shows a line without width; the thinnest one has the next weight.
    if (lineweight == 0) return 0.05;
    return (lineweight < 0 ? 0.25 : lineweight / 100.0) * factor;
}

/// How much of a translucent gradient covers what lies below it; none for one that is
/// opaque, of one colour, or not the same everywhere.
std::optional<std::uint8_t> veil_of(std::span<const ShadedTriangle> gradient) {
    const ColorWord first = gradient.front().colors[0];
    bool blends = false;
    for (const ShadedTriangle& triangle : gradient) {
        for (const ColorWord color : triangle.colors) {
            if ((color ^ first) & alpha_bits) return {};
            blends |= color != first;
        }
    }
    if (!blends || first >= alpha_bits) return {};
    return static_cast<std::uint8_t>(first >> 24);
}

}  // namespace

PlotSink::PlotSink(PlotGroup& group, const Affine& to_paper, const BBox& frame,
                   const PlotOptions& options)
    : group_(group), to_paper_(to_paper), frame_(frame), options_(options) {
    PlotSink::set_line_style({});
}

void PlotSink::set_line_style(const LineStyle& style) {
    flush_gradient();
    style_ = style;
    width_ = width_of(style.lw, options_.lw_mul);
}

void PlotSink::end_object() {
    flush_gradient();
    same_object_ = false;
}

ColorWord PlotSink::on_paper(ColorWord color, bool adaptive) const {
    const bool black = options_.mono || (adaptive && (color & white) == white);
    return black ? color & alpha_bits : color;
}

void PlotSink::line(P a, P b, ColorWord color) {
    line_on_paper(to_paper_(a), to_paper_(b), color);
}

void PlotSink::marker_line(P at, P from, P to, double, ColorWord color) {
    constexpr double pixel = 0.25;  // as large as a sheet in true size shows it
    const P middle = to_paper_(at);
    line_on_paper(middle + from * pixel, middle + to * pixel, color);
}

void PlotSink::line_on_paper(P a, P b, ColorWord color) {
    flush_gradient();
    if (!finite(a) || !finite(b)) return;
    if (!frame_.contains(a) || !frame_.contains(b)) {
        const auto part = clip_line(a, b, frame_);
        if (!part) return;
        std::tie(a, b) = *part;
    }
    color = on_paper(color, style_.adaptive == 1);
    std::vector<P>& points = group_.points;
    if (!group_.items.empty()) {
        auto* last = std::get_if<PlotStroke>(&group_.items.back());
        if (last && last->color == color && last->lt_scale == style_.lt_scale &&
            last->dash == style_.pattern && std::abs(last->width - width_) <= 1e-12 &&
            distance(points.back(), a) <= 1e-9) {
            points.push_back(b);
            ++last->points.count;
            return;
        }
    }
    group_.items.push_back(PlotStroke{
        {points.size(), 2}, style_.lt_scale, width_, color, style_.pattern, style_.thin()});
    points.insert(points.end(), {a, b});
}

void PlotSink::mask_triangle(P a, P b, P c) {
    flush_gradient();
    add_fill({to_paper_(a), to_paper_(b), to_paper_(c)}, alpha_bits | white);
}

void PlotSink::triangle(P a, P b, P c, ColorWord color) {
    flush_gradient();
    add_fill({to_paper_(a), to_paper_(b), to_paper_(c)}, on_paper(color, style_.adaptive == 1));
}

void PlotSink::shaded_triangle(const P (&corners)[3], const ColorWord (&colors)[3]) {
    ShadedTriangle& shaded = gradient_.emplace_back();
    for (std::size_t i = 0; i < 3; ++i) {
        shaded.corners[i] = to_paper_(corners[i]);
        shaded.colors[i] = on_paper(colors[i], false);
    }
}

void PlotSink::flush_gradient() {
    if (gradient_.empty()) return;
    const std::optional<std::uint8_t> veil = veil_of(gradient_);
    if (veil) {
        for (ShadedTriangle& triangle : gradient_) {
            for (ColorWord& color : triangle.colors) color |= alpha_bits;
        }
        group_.items.emplace_back(PlotVeil{*veil, true});
    }
    for (const FlatTriangle& piece : flatten_gradient(gradient_)) {
        add_fill(piece.corners, piece.color);
    }
    if (veil) group_.items.emplace_back(PlotVeil{*veil, false});
    gradient_.clear();
}

void PlotSink::add_fill(const std::array<P, 3>& corners, ColorWord color) {
    const auto [a, b, c] = corners;
    if (!finite(a) || !finite(b) || !finite(c)) return;
    if (frame_.contains(a) && frame_.contains(b) && frame_.contains(c)) {
        return add_triangle(a, b, c, color);
    }
    const std::vector<P> part = clip_outline(corners, frame_);
    for (std::size_t i = 2; i < part.size(); ++i)
        add_triangle(part[0], part[i - 1], part[i], color);
}

void PlotSink::add_triangle(P a, P b, P c, ColorWord color) {
    PlotFill* last = nullptr;
    if (same_object_ && !group_.items.empty()) last = std::get_if<PlotFill>(&group_.items.back());
    if (!last || last->color != color || last->corners.count >= 3 * most_triangles) {
        group_.items.push_back(PlotFill{{group_.points.size(), 0}, color});
        last = &std::get<PlotFill>(group_.items.back());
        same_object_ = true;
    }
    if (cross(b - a, c - a) < 0) std::swap(b, c);
    group_.points.insert(group_.points.end(), {a, b, c});
    last->corners.count += 3;
}

}  // namespace quv::output
