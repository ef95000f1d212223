#include "formats/output/sink.h"

#include <algorithm>
#include <cmath>

#include "formats/output/marks.h"
#include "formats/output/outline.h"
#include "model/geometry/clip.h"
#include "model/geometry/geom.h"

namespace quv::output {
namespace {

constexpr ColorWord white = 0xFFFFFF;
constexpr ColorWord alpha_bits = 0xFF000000;
/// Greatest number of triangles in one fill. PDF viewers may need minutes for longer paths.
constexpr std::size_t most_triangles = 20'000;
constexpr double highest_text = 10'000;

double width_of(std::int16_t lineweight, double factor) {
    // PDF viewers don't show lines without a width. Weight 0 gets 0.05 mm, which is the next
    // weight.
    if (lineweight == 0) return 0.05;
    return (lineweight < 0 ? 0.25 : lineweight / 100.0) * factor;
}

/// Cuts off the parts of a triangle that lie outside of a box. Calls `use` for each triangle of the
/// rest, with the corners in counter-clockwise order.
template <class Use>
void cut(const std::array<P, 3>& corners, const BBox& box, const Use& use) {
    const auto turned = [&](P a, P b, P c) {
        cross(b - a, c - a) < 0 ? use(a, c, b) : use(a, b, c);
    };
    const auto [a, b, c] = corners;
    if (!finite(a) || !finite(b) || !finite(c)) return;
    if (box.contains(a) && box.contains(b) && box.contains(c)) return turned(a, b, c);
    const std::vector<P> part = geom::clip_outline(corners, box);
    for (std::size_t i = 2; i < part.size(); ++i) turned(part[0], part[i - 1], part[i]);
}

}  // namespace

PlotSink::PlotSink(PaintPasses& passes, const Affine& to_paper, const Paper& paper,
                   const PlotOptions& options)
    : passes_(passes), to_paper_(to_paper), paper_(paper), options_(options) {
    whole_gradients = true;
    PlotSink::set_line_style({});
}

std::vector<PlotItem>& PlotSink::items(PaintPasses::Pass pass) {
    return depth() == 0 ? passes_.items[pass] : deeper_[{~depth(), pass}];
}

void PlotSink::set_line_style(const LineStyle& style) {
    flush_gradient();
    style_ = style;
    width_ = width_of(style.lw, options_.lw_mul);
}

void PlotSink::begin_object() {
    flush_gradient();
    same_object_ = false;
}

void PlotSink::set_depth(std::uint32_t depth) {
    if (depth == this->depth()) return;
    begin_object();
    DisplaySink::set_depth(depth);
}

void PlotSink::finish_object() {
    begin_object();
    std::vector<PlotItem>& areas = passes_.items[PaintPasses::Areas];
    if (!deeper_.empty()) {
        std::vector<PlotItem> below;
        for (auto& [place, items] : deeper_) std::ranges::move(items, std::back_inserter(below));
        deeper_.clear();
        current_line_ = {};
        areas.insert(areas.begin() + static_cast<std::ptrdiff_t>(first_area_),
                     std::move_iterator(below.begin()), std::move_iterator(below.end()));
    }
    first_area_ = areas.size();
}

void PlotSink::text(const TextLabel& label) {
    PlotText text;
    text.p = to_paper_(label.p);
    text.text = label.text;
    text.font = label.font;
    text.height = label.height * geom::length_factor(to_paper_);
    text.rotation = label.rotation;
    text.color = on_paper(label.color, label.adaptive == adapts::like_foreground);
    text.align = label.align;
    set_depth(label.depth);
    if (paper_.frame.contains(text.p) && text.height > 0 && text.height < highest_text)
        items(PaintPasses::Texts).emplace_back(std::move(text));
    set_depth(0);
}

ColorWord PlotSink::on_paper(ColorWord color, bool adaptive) const {
    const bool black = options_.mono || (adaptive && (color & white) == white);
    return black ? color & alpha_bits : color;
}

void PlotSink::line(P a, P b, ColorWord color) { line_on_paper(to_paper_(a), to_paper_(b), color); }

void PlotSink::marker_line(P at, P from, P to, double, ColorWord color) {
    const P middle = to_paper_(at);
    const auto linetype = std::exchange(style_.pattern, 0);  // markers are too small for dashes
    line_on_paper(middle + from * marker_pixel, middle + to * marker_pixel, color);
    style_.pattern = linetype;
}

/// Whether a line may be visible on the paper. PDF viewers draw thin lines wider than they are, so
/// lines just outside of the paper count, too.
///
/// A translucent line always counts, even far outside of the paper. A curve arrives as many short
/// lines, which are joined to one stroke. Leaving out a line would divide the curve into two
/// strokes. If these cross each other, the crossing is darker than the rest, since both are
/// translucent. A single stroke has the same colour everywhere, even where it crosses itself.
bool PlotSink::may_show(P a, P b, ColorWord color) const {
    constexpr double widest_thin_line = 2;
    const BBox reach = paper_.shown.grown(std::max(width_, widest_thin_line) / 2);
    return (color & alpha_bits) != alpha_bits || geom::clip_line(a, b, reach);
}

void PlotSink::line_on_paper(P a, P b, ColorWord color) {
    flush_gradient();
    if (!finite(a) || !finite(b)) return;
    if (!paper_.frame.contains(a) || !paper_.frame.contains(b)) {
        const auto part = geom::clip_line(a, b, paper_.frame);
        if (!part) return;
        std::tie(a, b) = *part;
    }
    color = on_paper(color, style_.adaptive == adapts::like_foreground);
    std::vector<P>& points = passes_.points;
    std::vector<PlotItem>& lines = items(style_.thin() ? PaintPasses::Thin : PaintPasses::Wide);
    const bool goes_on = current_line_.items == &lines && current_line_.points == points.size() &&
                         current_line_.next.color == color &&
                         current_line_.next.lt_scale == style_.lt_scale &&
                         current_line_.next.dash == style_.pattern &&
                         std::abs(current_line_.next.width - width_) <= 1e-12 &&
                         distance(current_line_.end, a) <= 1e-9;
    if (!goes_on) current_line_ = {&lines, {{}, style_.lt_scale, width_, color, style_.pattern}};
    const bool shows = may_show(a, b, color);
    if (shows && current_line_.drawn) {
        points.push_back(b);
        ++std::get<PlotStroke>(lines.back()).points.count;
    } else if (shows) {
        current_line_.next.points = {points.size(), 2};
        lines.emplace_back(current_line_.next);
        points.insert(points.end(), {a, b});
    }
    if (style_.pattern != 0) current_line_.next.start += distance(a, b);
    current_line_.end = b;
    current_line_.points = points.size();
    current_line_.drawn = shows;
}

void PlotSink::mask_triangle(P a, P b, P c) {
    flush_gradient();
    add_fill({to_paper_(a), to_paper_(b), to_paper_(c)}, alpha_bits | white);
}

void PlotSink::triangle(P a, P b, P c, ColorWord color) {
    flush_gradient();
    add_fill({to_paper_(a), to_paper_(b), to_paper_(c)},
             on_paper(color, style_.adaptive == adapts::like_foreground));
}

void PlotSink::shaded_triangle(const P (&corners)[3], const ColorWord (&colors)[3]) {
    flush_gradient();
    add_fill({to_paper_(corners[0]), to_paper_(corners[1]), to_paper_(corners[2])},
             on_paper(colors[0], false));
}

void PlotSink::gradient_triangle(const P (&corners)[3], const hatch::GradientField& gradient) {
    if (gradient_ != gradient) flush_gradient();
    gradient_ = gradient;
    cut({to_paper_(corners[0]), to_paper_(corners[1]), to_paper_(corners[2])}, paper_.frame,
        [this](P a, P b, P c) {
            gradient_corners_.insert(gradient_corners_.end(), {a, b, c});
        });
}

void PlotSink::flush_gradient() {
    if (!gradient_) return;
    hatch::ColorRamp ramp = gradient_->ramp();
    gradient_.reset();
    const std::vector<P> corners = std::exchange(gradient_corners_, {});
    for (ColorWord& color : ramp.colors) color = on_paper(color, false);
    ramp.frame = to_paper_ * ramp.frame;
    // The least area of a gradient, in square millimetres. File formats can't store the position of
    // the colours for a smaller gradient, so it becomes a plain fill.
    constexpr double speck = 1e-6;
    const bool shows = std::abs(ramp.frame.determinant()) >= speck;
    if (!shows || std::ranges::count(ramp.colors, ramp.colors.front()) == std::ssize(ramp.colors)) {
        for (std::size_t i = 0; i < corners.size(); i += 3)
            add_triangle(corners[i], corners[i + 1], corners[i + 2], ramp.colors.front());
        return;
    }
    PlotGradient area{{}, std::move(ramp)};
    std::vector<P>& points = passes_.points;
    for (const std::vector<P>& loop : outline_of(corners)) {
        constexpr double invisible = 0.001;
        const hatch::Loop needed = hatch::straightened(loop, invisible);
        area.loops.push_back({points.size(), needed.size()});
        points.insert(points.end(), needed.begin(), needed.end());
    }
    if (!area.loops.empty()) items(PaintPasses::Areas).emplace_back(std::move(area));
}

void PlotSink::add_fill(const std::array<P, 3>& corners, ColorWord color) {
    BBox box;
    for (const P corner : corners) box.add(corner);
    if (!box.meets(paper_.shown)) return;
    cut(corners, paper_.frame, [&](P a, P b, P c) { add_triangle(a, b, c, color); });
}

void PlotSink::add_triangle(P a, P b, P c, ColorWord color) {
    std::vector<PlotItem>& areas = items(PaintPasses::Areas);
    std::vector<P>& points = passes_.points;
    PlotFill* last = nullptr;
    if (same_object_ && !areas.empty()) last = std::get_if<PlotFill>(&areas.back());
    if (!last || last->color != color || last->corners.count >= 3 * most_triangles ||
        last->corners.first + last->corners.count != points.size()) {
        areas.push_back(PlotFill{{points.size(), 0}, color});
        last = &std::get<PlotFill>(areas.back());
        same_object_ = true;
    }
    points.insert(points.end(), {a, b, c});
    last->corners.count += 3;
}

}  // namespace quv::output
