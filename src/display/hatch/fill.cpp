#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "display/hatch/hatch.h"
#include "display/hatch/placed_pattern.h"
#include "model/geometry/geom.h"

namespace quv::hatch {
namespace {

using Form = Gradient::Form;

constexpr ColorWord friendly_yellow = rgb24(255, 225, 77);

std::uint8_t channel(ColorWord color, int index) {
    return static_cast<std::uint8_t>(color >> (8 * index));
}

ColorWord resolved(const std::optional<Color>& color, ColorWord otherwise) {
    return color ? color->resolve_rgb(Color::aci(7)) : otherwise;
}

/// A hatch's own transparency on top of its colour's.
class Fade {
  public:
    explicit Fade(double opacity) : factor_(saturate<unsigned>(std::round(opacity * 255))) {}
    ColorWord operator()(ColorWord color) const {
        return with_alpha(color, factor_ * alpha_of(color) / 255);
    }
    /// For a colour without an alpha.
    ColorWord of_rgb(ColorWord color) const { return color | factor_ << 24; }

  private:
    unsigned factor_;
};

void fill(std::span<const Loop> loops, ColorWord color, DisplaySink& sink) {
    for (const Triangle& t : triangulate_fill(loops)) sink.triangle(t.a, t.b, t.c, color);
}

void fill_ground(std::span<const Loop> loops, ColorWord color, DisplaySink& sink) {
    for (const Triangle& t : triangulate_fill(loops)) {
        sink.shaded_triangle({t.a, t.b, t.c}, {color, color, color});
    }
}

/// Corners are shaded and the sink blends between them, so triangles have to be
/// small against the gradient.
class GradientShading {
  public:
    GradientShading(const GradientField& field, Fade fade, double longest, DisplaySink& sink)
        : field_(field), fade_(fade), longest_(longest), sink_(sink) {}

    void shade(P a, P b, P c, int depth = 0) const {
        const double ab = distance(a, b), bc = distance(b, c), ca = distance(c, a);
        const double edge = std::max({ab, bc, ca});
        if (depth > 8 || !(edge > longest_)) return emit(a, b, c);
        if (edge == ab) return halve(c, a, b, depth);
        if (edge == bc) return halve(a, b, c, depth);
        halve(b, c, a, depth);
    }

  private:
    void halve(P tip, P from, P to, int depth) const {
        const P middle = midpoint(from, to);
        shade(tip, from, middle, depth + 1);
        shade(tip, middle, to, depth + 1);
    }
    void emit(P a, P b, P c) const {
        if (field_.begins_by_block()) {
            const auto share = [this](P p) { return field_.share_of_reference(p); };
            return sink_.mixed_triangle({a, b, c}, {share(a), share(b), share(c)},
                                        fade_(field_.rest()));
        }
        const auto color = [this](P p) { return fade_(field_.color_at(p)); };
        sink_.shaded_triangle({a, b, c}, {color(a), color(b), color(c)});
    }

    const GradientField& field_;
    Fade fade_;
    double longest_;
    DisplaySink& sink_;
};

/// Calls it with the pieces of a triangle that don't cross the crease.
template <class Use>
void cut_at_crease(const GradientField& field, const Triangle& whole, const Use& use) {
    std::array<P, 3> corners{whole.a, whole.b, whole.c};
    const auto side = [&](std::size_t i) { return field.beside_crease(corners[i]); };
    const auto crosses = [&](std::size_t i) { return side(i) * side((i + 1) % 3) < 0; };
    if (!crosses(0) && !crosses(1) && !crosses(2)) return use(whole.a, whole.b, whole.c);
    // The first corner is the one that is alone on its side.
    const std::size_t first = !crosses(0) ? 2 : !crosses(1) ? 0 : 1;
    std::rotate(corners.begin(), corners.begin() + first, corners.end());
    const P alone = corners[0], next = corners[1], last = corners[2];
    const auto meeting = [&](P other) {
        const double from = field.beside_crease(alone), to = field.beside_crease(other);
        return alone + (other - alone) * (from / (from - to));
    };
    const P on_next = meeting(next), on_last = meeting(last);
    use(alone, on_next, on_last);
    use(on_next, next, last);
    use(on_next, last, on_last);
}

BBox box_of(std::span<const Loop> loops) {
    BBox box;
    for (const Loop& loop : loops) {
        for (const P p : loop) box.add(p);
    }
    return box;
}

void fill_gradient(const Hatch& hatch, double pixel, ColorWord color, Fade fade,
                   DisplaySink& sink) {
    const GradientField field(hatch, color);
    // Each corner of an outline is a sliver of its own, which falls into many pieces.
    std::vector<Loop> loops;
    for (const Loop& loop : hatch.loops) loops.push_back(straightened(loop, pixel / 4));
    const std::vector<Triangle> triangles = triangulate_fill(loops);
    const BBox box = box_of(hatch.loops);
    const double size = distance(box.min, box.max);
    // Round outlines fall into many slivers; longer pieces keep their number down.
    constexpr double pieces = 200'000;
    const double slivers = static_cast<double>(triangles.size()) / pieces;
    const double longest = field.is_even() ? std::numeric_limits<double>::infinity()
                                           : std::max({size / 32, pixel * 20, size * slivers});
    const GradientShading shading(field, fade, longest, sink);
    for (const Triangle& t : triangles)
        cut_at_crease(field, t, [&](P a, P b, P c) { shading.shade(a, b, c); });
}

/// Nothing when they are too dense or too many.
std::optional<PatternStrokes> strokes_of(const Hatch& hatch, double unit_factor, double pixel,
                                         double dot_size, PatternDetail& detail) {
    const PlacedPattern pattern(hatch, unit_factor);
    const double coarsest = pattern.coarsest_pixel();
    if (!(pixel <= coarsest)) {
        detail.finest = std::max(detail.finest, coarsest);
        return {};
    }
    detail.coarsest = std::min(detail.coarsest, coarsest);
    if (detail.room == 0) {
        detail.left_out = true;
        return {};
    }
    const bool cut = detail.window && !detail.window->contains(box_of(hatch.loops));
    detail.cut |= cut;
    auto strokes = pattern.draw(hatch.loops, cut ? detail.window : std::nullopt, dot_size);
    if (!strokes || strokes->size() > detail.room) {
        detail.left_out = true;
        return {};
    }
    detail.room -= strokes->size();
    return strokes;
}

void draw_pattern(const Hatch& hatch, double unit_factor, double tolerance, ColorWord color,
                  DisplaySink& sink) {
    const auto strokes =
        strokes_of(hatch, unit_factor, sink.pattern_pixel(tolerance), 6 * tolerance, sink.patterns);
    if (!strokes) {
        const auto alpha = static_cast<unsigned>(alpha_of(color) * opacity_of_dense_lines);
        return fill(hatch.loops, with_alpha(color, alpha), sink);
    }
    sink.lines(strokes->lists(), color);
}

constexpr Gradient all_gradients[] = {
    {"LINEAR", Form::Linear, true},
    {"CYLINDER", Form::Cylinder, true},
    {"INVCYLINDER", Form::Cylinder, false},
    {"SPHERICAL", Form::Spherical, false},
    {"INVSPHERICAL", Form::Spherical, true},
    {"HEMISPHERICAL", Form::Hemispherical, false},
    {"INVHEMISPHERICAL", Form::Hemispherical, true},
    {"CURVED", Form::Curved, false},
    {"INVCURVED", Form::Curved, true},
};

}  // namespace

std::span<const Gradient> gradients() { return all_gradients; }

const Gradient* find_gradient(std::string_view name) {
    const auto* found = std::ranges::find(all_gradients, name, &Gradient::name);
    return found == std::end(all_gradients) ? nullptr : found;
}

ColorWord mixed(ColorWord from, ColorWord to, double share) {
    ColorWord result = 0;
    for (int i = 0; i < 4; ++i) {
        const double start = channel(from, i), end = channel(to, i);
        const auto value = saturate<std::uint8_t>(std::round(start + (end - start) * share));
        result |= ColorWord{value} << (8 * i);
    }
    return result;
}

GradientField::GradientField(const Hatch& hatch, ColorWord color) {
    constexpr ColorWord white = 0xffffff, black = 0;
    const Grad& grad = hatch.grad;
    const Gradient* found = find_gradient(grad.name);
    const Gradient& gradient = found ? *found : all_gradients[0];
    form_ = gradient.form;

    const double towards = std::min(1.0, std::abs(grad.tint - 0.5) * 2);
    const ColorWord target = grad.tint >= 0.5 ? white : black;
    const unsigned alpha = alpha_of(color);
    by_block_ = is_by_block(color) && !grad.c1;
    if (by_block_) {
        rest_ = (grad.one ? target : resolved(grad.c2, friendly_yellow) & white) | alpha << 24;
        start_share_ = 1;
        end_share_ = grad.one ? 1 - towards : 0;
        if (!gradient.from_first) std::swap(start_share_, end_share_);
    } else {
        const ColorWord first = resolved(grad.c1, color) & white;
        const ColorWord second =
            (grad.one ? mixed(first, target, towards) : resolved(grad.c2, friendly_yellow)) & white;
        start_ = (gradient.from_first ? first : second) | alpha << 24;
        end_ = (gradient.from_first ? second : first) | alpha << 24;
    }

    along_ = at_angle(grad.angle * pi / 180);
    across_ = left_of(along_);
    // It lies in the box that turns with it, and so goes on looking the same in a turned object.
    BBox box;
    for (const Loop& loop : hatch.loops) {
        for (const P p : loop) box.add(P{dot(p, along_), dot(p, across_)});
    }
    center_ = along_ * box.center().x + across_ * box.center().y;
    radius_ = std::max(distance(box.min, box.max) / 2, 1e-12);
    along_range_ = {-box.width() / 2, box.width() / 2};
    across_range_ = {-box.height() / 2, box.height() / 2};
    if (!grad.centered) {
        shift_ = (across_ * across_range_.size() - along_ * along_range_.size()) * 0.2;
    }
}

double GradientField::place_of(P point) const {
    const P from_center = point - center_;
    const double width = across_range_.size();
    switch (form_) {
        case Form::Linear:
            return (dot(from_center, along_) - along_range_.min) /
                   std::max(along_range_.size(), 1e-12);
        case Form::Cylinder:
            return 1 - std::abs(2 * (dot(from_center, across_) - across_range_.min) /
                                    std::max(width, 1e-12) -
                                1);
        case Form::Spherical:
            return length(from_center - shift_) / (1.05 * radius_);
        case Form::Hemispherical:
            return length(from_center - across_ * across_range_.min - shift_) /
                   (1.1 * std::max(radius_, width));
        case Form::Curved: {
            const P pivot = across_ * (across_range_.min - 1.2 * width) + shift_;
            return (length(from_center - pivot) - 1.2 * width) / std::max(width, 1e-12);
        }
    }
    return 0;
}

double GradientField::share_at(P point) const {
    const double share = place_of(point);
    return share > 0 ? std::min(share, 1.0) : 0;
}

ColorWord GradientField::color_at(P point) const { return mixed(start_, end_, share_at(point)); }

float GradientField::share_of_reference(P point) const {
    return static_cast<float>(std::lerp(start_share_, end_share_, share_at(point)));
}

double opacity(const Hatch& hatch) {
    return 1 - std::clamp(hatch.transp > 0 ? hatch.transp : 0, 0.0, 90.0) / 100;
}

void tessellate_hatch(const Hatch& hatch, double unit_factor, double tolerance, ColorWord color,
                      DisplaySink& sink, bool show_transparency) {
    if (hatch.loops.empty()) return;
    const Fade fade(show_transparency ? opacity(hatch) : 1);
    switch (hatch.htype) {
        case HatchType::Solid:
            return fill(hatch.loops, fade(color), sink);
        case HatchType::Gradient:
            return fill_gradient(hatch, sink.pixel(tolerance), color, fade, sink);
        case HatchType::Pattern:
        case HatchType::User:
            break;
    }
    if (hatch.bg) fill_ground(hatch.loops, fade.of_rgb(resolved(hatch.bg, 0)), sink);
    draw_pattern(hatch, unit_factor, tolerance, fade(color), sink);
}

double stroke_count(const Hatch& hatch, double unit_factor, double pixel,
                    const std::optional<BBox>& window) {
    if (!has_lines(hatch)) return 0;
    const PlacedPattern pattern(hatch, unit_factor);
    if (!(pixel <= pattern.coarsest_pixel())) return 0;
    double area = 0;
    for (const Loop& loop : hatch.loops) area += std::abs(geom::polygon_area_signed(loop));
    if (window) {
        const BBox seen = box_of(hatch.loops).common(*window);
        area = seen.valid() ? std::min(area, seen.width() * seen.height()) : 0;
    }
    return pattern.strokes_in(hatch.loops, window, area);
}

double largest_pattern(std::vector<PatternCount> counts) {
    constexpr double most = 1'000'000, most_of_one = 0.9 * Strokes::most;  // by estimate
    std::ranges::sort(counts, {}, &PatternCount::strokes);
    double total = 0;
    for (const auto& [strokes, times] : counts) {
        total += strokes * times;
        // All of one size look alike.
        if (!(total <= most && strokes <= most_of_one)) return std::nextafter(strokes, 0.0);
    }
    return std::numeric_limits<double>::infinity();
}

double weight_of(const Hatch& hatch, double unit_factor) {
    double points = 0;
    for (const Loop& loop : hatch.loops) points += static_cast<double>(loop.size());
    constexpr double for_triangles = 8;  // for each point
    if (!has_lines(hatch)) {
        return for_triangles * points;
    }
    // So many hatches share a chunk at least; a view has no room for all their strokes.
    constexpr double most = 4096;
    const double strokes = stroke_count(hatch, unit_factor);
    return points + (strokes < most ? strokes : most);
}

}  // namespace quv::hatch
