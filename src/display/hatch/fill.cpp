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

/// Applies the hatch's own transparency to a colour, which may already be translucent.
class Fade {
  public:
    explicit Fade(double opacity) : factor_(saturate<unsigned>(std::round(opacity * 255))) {}
    ColorWord operator()(ColorWord color) const {
        return with_alpha(color, factor_ * alpha_of(color) / 255);
    }
    /// Adds the alpha of the hatch to a colour without alpha, such as 0x0000FF.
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

/// Fills triangles with a gradient. The sink blends the colours of the corners, which looks right
/// only in small triangles. So a triangle is halved as long as it has an edge longer than
/// `longest`.
class GradientShading {
  public:
    GradientShading(const GradientField& field, double longest, DisplaySink& sink)
        : field_(field), longest_(longest), sink_(sink) {}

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
            return sink_.mixed_triangle({a, b, c}, {share(a), share(b), share(c)}, field_.rest());
        }
        const auto color = [this](P p) { return field_.color_at(p); };
        sink_.shaded_triangle({a, b, c}, {color(a), color(b), color(c)});
    }

    const GradientField& field_;
    double longest_;
    DisplaySink& sink_;
};

/// Cuts a triangle at the crease of a gradient, the line at which its colours turn back to the
/// first one. Calls `use(a, b, c)` for each piece.
template <class Use>
void cut_at_crease(const GradientField& field, const Triangle& whole, const Use& use) {
    std::array<P, 3> corners{whole.a, whole.b, whole.c};
    const auto side = [&](std::size_t i) { return field.beside_crease(corners[i]); };
    const auto crosses = [&](std::size_t i) { return side(i) * side((i + 1) % 3) < 0; };
    if (!crosses(0) && !crosses(1) && !crosses(2)) return use(whole.a, whole.b, whole.c);
    // The crease is the line at which the colours of the gradient turn back. It cuts this triangle,
    // so one corner lies alone on its side of the crease. Puts this corner first.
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

void fill_gradient(const Hatch& hatch, double pixel, ColorWord color, DisplaySink& sink) {
    const GradientField field(hatch, color);
    // Leaves out vertices that are hardly visible. Each vertex would add a triangle, which may have
    // to be divided into many smaller ones.
    std::vector<Loop> loops;
    for (const Loop& loop : hatch.loops) loops.push_back(straightened(loop, pixel / 4));
    const std::vector<Triangle> triangles = triangulate_fill(loops);
    if (sink.whole_gradients) {
        for (const Triangle& t : triangles) sink.gradient_triangle({t.a, t.b, t.c}, field);
        return;
    }
    const BBox box = box_of(hatch.loops);
    const double size = distance(box.min, box.max);
    // A round outline gives many thin triangles, which are then divided into pieces. The more
    // triangles there are, the longer their pieces may be. This limits the number of pieces.
    constexpr double pieces = 200'000;
    const double slivers = static_cast<double>(triangles.size()) / pieces;
    const double longest = field.is_even() ? std::numeric_limits<double>::infinity()
                                           : std::max({size / 32, pixel * 20, size * slivers});
    const GradientShading shading(field, longest, sink);
    for (const Triangle& t : triangles)
        cut_at_crease(field, t, [&](P a, P b, P c) { shading.shade(a, b, c); });
}

/// Returns the strokes of a hatch pattern; nothing if they are too dense or too many. Stores in
/// `detail` the range of zooms in which this result is right.
std::optional<PatternStrokes> strokes_of(const Hatch& hatch, double unit_factor, double pixel,
                                         double dot_size, PatternDetail& detail) {
    const PlacedPattern pattern(hatch, unit_factor);
    const double coarsest = pattern.coarsest_pixel();
    if (!(pixel <= coarsest)) {
        detail.finest = std::max(detail.finest, coarsest);
        return {};
    }
    detail.coarsest = std::min(detail.coarsest, coarsest);
    if (!detail.show_strokes) return PatternStrokes(dot_size);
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
    sink.hatch_lines(strokes->lists(), color);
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

    place_frame(hatch, gradient.form);
}

void GradientField::place_frame(const Hatch& hatch, Form form) {
    const P along = at_angle(hatch.grad.angle * pi / 180), across = left_of(along);
    // The gradient fills a box that is turned by the angle of the gradient. So it looks the same
    // after the whole hatch was rotated.
    BBox box;
    for (const Loop& loop : hatch.loops) {
        for (const P p : loop) box.add(P{dot(p, along), dot(p, across)});
    }
    const auto turned = [&](P p) { return along * p.x + across * p.y; };
    middle_ = turned(box.center());
    const double width = box.width(), height = box.height();
    const double radius = distance(box.min, box.max) / 2;
    const auto lie = [&](P from, P x_axis, double size) {
        const P x = x_axis * std::max(size, 1e-12), y = left_of(x);
        frame_ = {x.x, y.x, x.y, y.y, from.x, from.y};
    };
    const auto lie_around = [&](double below_middle, double size) {
        round_ = true;
        const P aside = hatch.grad.centered ? P{} : P{-0.2 * width, 0.2 * height};
        lie(middle_ + turned(aside - P{0, below_middle}), along, size);
    };
    switch (form) {
        case Form::Linear:
            return lie(turned({box.min.x, box.center().y}), along, width);
        case Form::Cylinder:
            returns_ = true;
            return lie(turned({box.center().x, box.min.y}), across, height);
        case Form::Spherical:
            return lie_around(0, 1.05 * radius);
        case Form::Hemispherical:
            return lie_around(height / 2, 1.1 * std::max(radius, height));
        case Form::Curved:
            begin_ = 1.2 / 2.2;
            return lie_around(1.7 * height, 2.2 * height);
    }
}

ColorRamp GradientField::ramp() const {
    ColorRamp ramp{frame_, round_, begin_, {start_, end_}};
    if (returns_) ramp.colors.push_back(start_);
    return ramp;
}

GradientField GradientField::placed(const Affine& placement, ColorWord reference) const {
    GradientField field = *this;
    field.middle_ = placement(middle_);
    field.frame_ = placement * frame_;
    if (!by_block_) return field;
    field.rest_ = veiled(rest_, reference);
    field.by_block_ = is_by_block(reference);
    if (field.by_block_) return field;
    const ColorWord own = with_alpha(reference, alpha_of(field.rest_));
    field.start_ = mixed(field.rest_, own, start_share_);
    field.end_ = mixed(field.rest_, own, end_share_);
    return field;
}

P GradientField::in_frame(P point) const {
    const P x{frame_.m00, frame_.m10}, y{frame_.m01, frame_.m11};
    const P from = point - P{frame_.tx, frame_.ty};
    return P{cross(from, y), cross(x, from)} * (1 / cross(x, y));
}

double GradientField::share_at(P point) const {
    const P p = in_frame(point);
    const double place = ((round_ ? length(p) : p.x) - begin_) / (1 - begin_);
    const double share = returns_ ? 1 - std::abs(2 * place - 1) : place;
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
            return fill_gradient(hatch, sink.pixel(tolerance), fade(color), sink);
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
    // The most strokes that all patterns together may have, and the most that one pattern may have.
    // The second limit is a tenth below `Strokes::most_strokes`, because the numbers of strokes are
    // only estimates.
    constexpr double most_in_all = 1'000'000, most_of_one = 0.9 * Strokes::most_strokes;
    std::ranges::sort(counts, {}, &PatternCount::strokes);
    double total = 0;
    for (const auto& [strokes, occurrences] : counts) {
        total += strokes * occurrences;
        // Patterns with the same number of strokes probably look alike. So if one of them has to
        // become a fill, all of them become fills.
        if (!(total <= most_in_all && strokes <= most_of_one)) return std::nextafter(strokes, 0.0);
    }
    return std::numeric_limits<double>::infinity();
}

double weight_of(const Hatch& hatch, double unit_factor) {
    double points = 0;
    for (const Loop& loop : hatch.loops) points += static_cast<double>(loop.size());
    // Filling an area takes longer the more vertices it has: each vertex takes as long as drawing 8
    // lines.
    constexpr double for_triangles = 8;
    if (!has_lines(hatch)) {
        return for_triangles * points;
    }
    // Upper limit for the number of strokes in this estimate. A very dense pattern would have
    // millions of strokes, but a view never draws all of them.
    constexpr double most_strokes = 4096;
    const double strokes = stroke_count(hatch, unit_factor);
    return points + (strokes < most_strokes ? strokes : most_strokes);
}

}  // namespace quv::hatch
