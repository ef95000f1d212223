#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <limits>

#include "base/text.h"
#include "display/hatch/hatch.h"
#include "display/tess/curves.h"
#include "formats/dxf/entities.h"
#include "model/geometry/geom.h"
#include "model/stored_names.h"

// Reads hatches. Boundaries with arcs and other curves become closed polygons.
namespace quv::io_dxf {
namespace {

template <std::size_t N>
bool is_one_of(std::int32_t code, const std::int32_t (&codes)[N]) {
    return std::find(std::begin(codes), std::end(codes), code) != std::end(codes);
}

void append_arc(std::vector<P>& loop, const PathSeg& arc, double tolerance) {
    const unsigned count = tess::chord_count(arc.sweep, std::abs(arc.r), tolerance);
    for (unsigned i = 0; i <= count; ++i) {
        loop.push_back(arc.at(static_cast<double>(i) / static_cast<double>(count)));
    }
}

/// The angles of an arc in a boundary: where it starts, and the signed angle that it runs through.
/// The file stores clockwise arcs with the signs of their angles changed.
struct Sweep {
    double start, length;
};
Sweep edge_sweep(const Groups& edge, double start, double end) {
    const double way = sweep_between(start, end);
    const bool clockwise = edge.has(73) && edge.integer(73) == 0;
    return clockwise ? Sweep{-start, -way} : Sweep{start, way};
}

void append_arc_edge(std::vector<P>& loop, const Groups& edge, double tolerance) {
    const Sweep sweep = edge_sweep(edge, edge.angle(50), edge.angle(51));
    append_arc(loop, PathSeg::around(edge.point(10), edge.number(40), sweep.start, sweep.length),
               tolerance);
}

void append_ellipse_edge(std::vector<P>& loop, const Groups& edge, double tolerance) {
    const P major = edge.point(11);
    const double rx = length(major);
    const double ratio = edge.number(40);
    const auto parameter = [&](double angle) {
        return std::atan2(std::sin(angle), ratio * std::cos(angle));
    };
    const Sweep sweep = edge_sweep(edge, parameter(edge.angle(50)), parameter(edge.angle(51)));
    const Ellipse ellipse{edge.point(10), rx, rx * ratio, direction(major), {}, {}};
    const unsigned chords = tess::chord_count(sweep.length, std::max(rx, ellipse.ry), tolerance);
    const auto points = geom::ellipse_points(ellipse, sweep.start, sweep.length, chords);
    loop.insert(loop.end(), points.begin(), points.end());
}

void append_spline_edge(std::vector<P>& loop, const Groups& edge, double tolerance) {
    const auto degree = static_cast<std::uint64_t>(std::max(edge.integer(94), 1));
    const std::optional<Spline> spline = read_curve(edge, degree, 42);
    if (!spline) return;
    BBox box;
    for (const P point : spline->pts) box.add(point);
    const auto points =
        geom::spline_points(*spline, std::min(tolerance, distance(box.min, box.max) * 2e-4));
    loop.insert(loop.end(), points.begin(), points.end());
}

using Edge = std::vector<P>;

/// Reverses edges of a boundary so that each begins where the one before it ends. Some programs
/// write edges in any direction.
void turn_to_each_other(std::vector<Edge>& edges) {
    if (edges.size() < 2) return;
    const auto stands_at = [](const Edge& edge, P end, P place) {
        return distance(end, place) <= 1e-3 * distance(edge.front(), edge.back());
    };
    const auto meets_second = [&](P end) {
        return stands_at(edges[0], end, edges[1].front()) ||
               stands_at(edges[0], end, edges[1].back());
    };
    if (!meets_second(edges[0].back()) && meets_second(edges[0].front())) {
        std::ranges::reverse(edges[0]);
    }
    for (std::size_t i = 1; i < edges.size(); ++i) {
        Edge& edge = edges[i];
        const P before = edges[i - 1].back();
        if (!stands_at(edge, edge.front(), before) && stands_at(edge, edge.back(), before)) {
            std::ranges::reverse(edge);
        }
    }
}

/// Returns the name that quvCAD has for a pattern. `name` is in capitals. Some programs put a
/// prefix before the names of ISO patterns, which is removed.
std::string our_name(const std::string& name) {
    constexpr std::string_view prefix = "ACAD_";
    if (!name.starts_with(prefix)) return name;
    const std::string rest = name.substr(prefix.size());
    return hatch::find_pattern(rest) ? rest : name;
}

/// Reads the groups of a HATCH one after another, since the meaning of a code depends on its place:
/// code 10 may belong to a vertex or to the centre of an arc.
class HatchReader {
  public:
    explicit HatchReader(const Record& record)
        : units_(record.pattern_units()), at_(record.begin()), end_(record.end()) {}

    Hatch read() {
        Hatch hatch;
        std::string pattern = "SOLID";
        while (at_ != end_) {
            const Group& group = *at_++;
            switch (group.code) {
                case 2:
                    pattern = read_text(trim(group.value()));
                    break;
                case 41:
                    hatch.scale = number_or_zero(group.value());
                    break;
                case 52:
                    hatch.angle = number_or_zero(group.value()) * radians_per_degree;
                    break;
                case 53:
                    if (!first_line_) first_line_ = Groups({&group, end_});
                    break;
                case 92:
                    read_path(group, hatch.loops);
                    break;
            }
        }
        add_text_boxes(hatch.loops);
        if (!(hatch.scale > 0)) hatch.scale = 1;
        set_pattern(hatch, our_name(ascii_upper(pattern)));
        if (hatch.htype == HatchType::Pattern) fit_pattern(hatch);
        return hatch;
    }

  private:
    static void set_pattern(Hatch& hatch, const std::string& name) {
        const bool gradient = hatch::find_gradient(name) != nullptr;
        hatch.pattern = name;
        hatch.htype = name == "SOLID" ? HatchType::Solid
                      : gradient      ? HatchType::Gradient
                                      : HatchType::Pattern;
        if (gradient) hatch.grad.name = name;
    }

    /// Changes the scale of a hatch, and sometimes its angle, so that our pattern looks like the
    /// lines in the file.
    ///
    /// The file has the name and scale of a pattern, but not the unit of that pattern. It also has
    /// the lines themselves, as they are drawn. So the first of these lines is compared with each
    /// line of our pattern. An example: the file has lines 3.175 mm apart, and the lines of our
    /// pattern are 0.125 inches apart, which is the same. The scale is then 1, whatever the file
    /// says.
    void fit_pattern(Hatch& hatch) const {
        const hatch::Pattern* known = hatch::find_pattern(hatch.pattern);
        const bool metric = known && known->metric;
        if (!metric) hatch.scale *= units_.hatch_scale_factor;
        const hatch::Pattern& pattern = known ? *known : *hatch::find_pattern("ANSI31");
        if (!first_line_ || pattern.lines.empty()) return;

        std::vector<Fit> fits = fits_of(pattern, metric ? 1 : 25.4 / units_.unit_factor);
        const auto is_turned = [&](const Fit& fit) {
            return std::abs(std::sin(fit.turn - hatch.angle)) > 1e-6;
        };
        // When a hatch is mirrored, other programs change the angle of its lines, but not the angle
        // that the file states for the hatch.
        if (fits.size() == 1 && is_turned(fits[0])) hatch.angle = fits[0].turn;
        const auto turned = std::stable_partition(fits.begin(), fits.end(), std::not_fn(is_turned));
        const bool compares = turned != fits.begin();
        if (compares) fits.erase(turned, fits.end());
        // The file tells the scale of the pattern twice: as a number, and by the distance between
        // the pattern's lines. If the two scales differ too much, the scale that follows from the
        // distance is used instead of the number.
        //
        // The distance is taken from the first line of the file's pattern, and compared with a line
        // of our pattern. If our pattern has a line with the same angle, the two scales may differ
        // by 0.1 %. Otherwise a line with another angle has to serve. Its distance agrees only
        // roughly, so one scale may be up to twice the other.
        const double widest_ratio = compares ? 1.001 : 2;
        const bool is_as_told = std::ranges::any_of(fits, [&](const Fit& fit) {
            return fit.scale > hatch.scale / widest_ratio && fit.scale < hatch.scale * widest_ratio;
        });
        const double scale = fits[0].scale;
        if (!is_as_told && scale > 0 && std::isfinite(scale)) hatch.scale = scale;
    }

    /// The angle and the scale at which a line of our pattern looks like the first line of the
    /// pattern in the file.
    struct Fit {
        double turn, scale;
    };
    std::vector<Fit> fits_of(const hatch::Pattern& pattern, double unit) const {
        const double angle = first_line_->angle(53);
        const P next{first_line_->number(45), first_line_->number(46)};
        const double apart = std::abs(cross(at_angle(angle), next)) / unit;
        std::vector<Fit> fits;
        for (const hatch::PatternLine& line : pattern.lines) {
            fits.push_back(
                {angle - line.angle * radians_per_degree, apart / std::abs(line.offset.y)});
        }
        return fits;
    }

    void read_path(const Group& group, std::vector<hatch::Loop>& loops) {
        constexpr std::int32_t polyline = 2, text_box = 8;
        const std::int32_t flags = read_integer(group.value()).value_or(0);
        const auto read = [&, start = at_](double tolerance) {
            at_ = start;
            tolerance_ = tolerance;
            return flags & polyline ? read_polyline_path() : read_edge_path();
        };
        // The size of a boundary decides how fine the chords of its curves are. So a boundary with
        // curves is read twice: first for its size, and then with the right tolerance.
        hatch::Loop loop = read(std::numeric_limits<double>::infinity());
        if (has_curves_) loop = read(tess::tolerance_for(hatch::box_of(loop)));
        has_curves_ = false;
        if (loop.size() < 3) return;
        (flags & text_box ? text_boxes_ : loops).push_back(std::move(loop));
    }

    /// Adds the boxes around texts as holes, so that nothing is drawn behind a text. A box inside
    /// another hole is left out, because a hole in a hole would be filled.
    void add_text_boxes(std::vector<hatch::Loop>& loops) const {
        std::vector<hatch::Loop> holes = text_boxes_;
        std::erase_if(holes, [&](const hatch::Loop& box) {
            return !loops.empty() && !hatch::point_in_loops(loops, midpoint(box[0], box[2]));
        });
        std::ranges::move(holes, std::back_inserter(loops));
    }

    std::vector<P> read_polyline_path() {
        std::uint64_t count = 0;
        for (; at_ != end_ && at_->code != 10; ++at_) {
            if (at_->code == 93) count = count_of(*at_);
        }
        std::vector<P> vertices;
        std::vector<double> bulges;
        while (vertices.size() < count && end_ - at_ >= 2 && at_->code == 10) {
            vertices.push_back({number_or_zero(at_[0].value()), number_or_zero(at_[1].value())});
            at_ += 2;
            const bool bulged = at_ != end_ && at_->code == 42;
            bulges.push_back(bulged ? number_or_zero(at_++->value()) : 0);
        }
        std::vector<P> loop;
        for (std::size_t i = 0; i < vertices.size(); ++i) {
            const P from = vertices[i];
            const P to = vertices[(i + 1) % vertices.size()];
            loop.push_back(from);
            if (std::abs(bulges[i]) < 1e-9 || distance(from, to) < 1e-9) continue;
            append_arc(loop, path::bulge_segment(from, to, bulges[i]), tolerance_);
            has_curves_ = true;
        }
        return loop;
    }

    std::vector<P> read_edge_path() {
        const std::uint64_t count =
            at_ != end_ && at_->code == 93 ? count_of(*at_++) : std::uint64_t{0};
        std::vector<Edge> edges;
        for (std::uint64_t i = 0; i < count && at_ != end_ && at_->code == 72; ++i) {
            const std::int32_t type = read_integer(at_++->value()).value_or(1);
            const Groups edge = take_edge(type == 4);
            has_curves_ |= type >= 2 && type <= 4;
            Edge points;
            switch (type) {
                case 2:
                    append_arc_edge(points, edge, tolerance_);
                    break;
                case 3:
                    append_ellipse_edge(points, edge, tolerance_);
                    break;
                case 4:
                    append_spline_edge(points, edge, tolerance_);
                    break;
                default:
                    points.push_back(edge.point(10));
                    if (edge.has(11)) points.push_back(edge.point(11));
            }
            if (!points.empty()) edges.push_back(std::move(points));
        }
        turn_to_each_other(edges);
        std::vector<P> loop;
        for (const Edge& edge : edges) {
            // The end of a straight edge is left out, since the next edge begins there.
            const bool is_line = edge.size() == 2;
            loop.insert(loop.end(), edge.begin(), edge.end() - (is_line ? 1 : 0));
        }
        return loop;
    }

    /// Returns the groups of the next edge of a boundary. The edge ends at the first code that
    /// can't belong to it. `spline` is true for a spline, which may have other codes than a line or
    /// an arc.
    Groups take_edge(bool spline) {
        constexpr std::int32_t of_spline[] = {94, 73, 74, 95, 96, 40, 10, 20,
                                              42, 97, 11, 21, 12, 22, 13, 23};
        constexpr std::int32_t of_others[] = {72, 75, 76, 92, 97, 98};
        const Group* begin = at_;
        while (at_ != end_ &&
               (spline ? is_one_of(at_->code, of_spline) : !is_one_of(at_->code, of_others))) {
            ++at_;
        }
        return Groups(std::span(begin, at_));
    }

    static std::uint64_t count_of(const Group& group) {
        return read_integer<std::uint64_t>(group.value()).value_or(0);
    }

    const PatternUnits& units_;
    std::optional<Groups> first_line_;  // groups of the first line of the pattern
    std::vector<hatch::Loop> text_boxes_;
    const Group* at_;
    const Group* end_;
    double tolerance_ = 0;  // largest distance between a curve and its chords
    bool has_curves_ = false;
};

/// Returns the mean of a gradient's two colours. Returns nothing if the file has no colours for it.
std::optional<Color> color_in_middle(const Record& record) {
    std::vector<ColorWord> colors;
    for (const Group& group : record) {
        if (group.code != 421) continue;
        if (const auto color = read_true_color(group.value())) {
            colors.push_back(color->resolve_rgb({}));
        }
    }
    if (colors.empty()) return {};
    const ColorWord mean = hatch::mixed(colors.front(), colors.back(), 0.5);
    const auto part = [&](int shift) { return static_cast<std::uint8_t>(mean >> shift); };
    return Color::rgb(part(0), part(8), part(16));
}

}  // namespace

std::optional<std::string> replaced_pattern(const Record& record) {
    if (record.name() != "HATCH") return {};
    const std::string name = our_name(ascii_upper(record.name(2)));
    const bool is_known = hatch::find_pattern(name) || hatch::find_gradient(name);
    // quvCAD shows an unknown pattern as ANSI31, which has only parallel continuous lines. If the
    // pattern in the file has only such lines, too, ANSI31 gets their angle and distance and looks
    // the same.
    const bool is_plain = record.integer(78) == 1 && record.has(79) && record.integer(79) == 0;
    if (is_known || is_plain || name.empty()) return {};
    return name;
}

bool is_gradient(const Record& record) {
    return record.name() == "HATCH" && record.integer(450) == 1;
}

bool read_hatch(const Record& record, Entity& entity) {
    Hatch hatch = HatchReader(record).read();
    if (hatch.loops.empty()) return false;
    if (is_gradient(record) && hatch.htype == HatchType::Solid) {
        if (const auto color = color_in_middle(record)) entity.color = *color;
    }
    // Moves the transparency from the object to its fill. The object itself gets a transparency of
    // 0, because without a value, the transparency of its layer would be added.
    if (const auto own = entity.object_transparency()) {
        hatch.transp = *own;
        entity.props.set_number(stored::object_transparency, 0);
    }
    entity.geom = Shared<Hatch>(std::move(hatch));
    return true;
}

}  // namespace quv::io_dxf
