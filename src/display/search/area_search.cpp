#include "display/search/area_search.h"

#include <algorithm>
#include <cmath>

#include "base/tasks.h"
#include "display/hatch/loop_cutter.h"
#include "display/search/faces.h"
#include "display/search/free_space.h"
#include "display/search/nearby_lines.h"
#include "model/geometry/geom.h"

// The search looks twice. First at a window around the point, as coarsely as the
// screen shows it; the window grows until it holds a whole loop around the point. Where a way
// leads out of it, or most of a town stands beside the point, hardly any line has to be followed.
// Then at the surroundings of that loop, as finely as if they filled a large screen.
namespace quv::hatch {
namespace {

constexpr const char* not_closed_in_view =
    "No closed boundary in view. Make sure the area is fully closed, or use the Select option.";
constexpr const char* not_closed =
    "No closed boundary around that point. Make sure the area is fully closed.";

/// In pixels: no view reaches farther from the point.
constexpr double widest_view = 2000;
/// As a share of the loop's size, on the second look.
constexpr double fine_gap = 7.5e-5;

double length_around(const Loop& loop) {
    double total = 0;
    for (std::size_t i = 0; i < loop.size(); ++i) {
        total += distance(loop[i], loop[(i + 1) % loop.size()]);
    }
    return total;
}

std::optional<Loop> area_around(P point, std::span<const Segment> lines, double tolerance) {
    auto net = connect(lines, tolerance);
    if (!net) return {};
    Faces faces = faces_of(std::move(*net));
    const auto found = loop_at_point(faces.areas, point);
    if (!found) return {};
    return std::move(faces.areas[*found]);
}

/// Puts the lines first that pass a test, which happens on all cores; how many they are.
template <class Test>
std::size_t put_first(std::span<Segment> lines, const Test& test) {
    std::vector<std::uint8_t> passes(lines.size());
    tasks::for_each_index(
        lines.size(), [&](std::size_t i) { passes[i] = test(lines[i]); }, per_task);
    std::size_t count = 0;
    for (std::size_t i = 0; i < lines.size(); ++i) {
        if (passes[i]) std::swap(lines[i], lines[count++]);
    }
    return count;
}

std::size_t put_first_what_reaches_into(const Loop& area, std::span<Segment> lines) {
    const BBox box = box_of(area);
    const LoopCutter inside({&area, 1}, box);
    return put_first(lines, [&](const Segment& line) {
        bool reaches = false;
        if (BBox::around(line.a, line.b).meets(box))
            inside.cut(line.a, line.b, [&](P, P) { reaches = true; });
        return reaches;
    });
}

/// What a window shows of the area around a point.
struct SeenArea {
    std::optional<Loop> loop;
    bool fits = true;  // it isn't too much to be searched
};

/// Around an area that one sees hardly ever run so many, and joining more would hold the window.
constexpr std::size_t most_followed = 50'000;

/// Seldom more matters than the lines along the free space around the point. And an area among
/// some lines holds the one among all of them: only what reaches into it can make it smaller.
SeenArea area_in(const BBox& window, std::span<Segment> lines, P point, double tolerance) {
    if (lines.size() < few_lines) return {area_around(point, lines, tolerance)};
    FreeSpace::Cells room;
    FreeSpace around(window, tolerance, room);
    tasks::for_each_index(
        lines.size(), [&](std::size_t i) { around.add(lines[i]); }, per_task);
    if (!around.enclose(point)) return {};
    for (double farther = 0;; farther = 4 * std::max(farther, tolerance)) {
        std::size_t near = lines.size();
        if (around.widen(farther))
            near = put_first(lines, [&](const Segment& line) { return around.meets(line); });
        if (near > most_followed) return {{}, false};
        if (2 * near > lines.size()) near = lines.size();
        auto loop = area_around(point, lines.first(near), tolerance);
        if (near == lines.size()) return {std::move(loop)};
        if (!loop) continue;
        const std::size_t more = put_first_what_reaches_into(*loop, lines.subspan(near));
        if (more == 0) return {std::move(loop)};
        if (more <= 4 * near && near + more <= most_segments)
            return {area_around(point, lines.first(near + more), tolerance)};
    }
}

Result<Loop> first_look(NearbyLines& lines, P point, double pixel, double tolerance) {
    for (double reach = 7.5 * pixel;; reach *= 2) {
        const BBox window = BBox{point, point}.grown(reach);
        auto around = lines.within(window);
        const SeenArea found =
            around ? area_in(window, *around, point, tolerance) : SeenArea{{}, false};
        // Beyond the view nobody knows whether a larger area is closed.
        if (!found.fits)
            return Failure{reach > widest_view * pixel ? not_closed_in_view : too_many};
        // Outside the window other objects are missing.
        if (found.loop && window.contains(box_of(*found.loop))) return *found.loop;
        if (lines.end_at(window, tolerance)) return Failure{not_closed};
    }
}

/// Whether a loop keeps to another one, but for excursions that are tiny or no wider
/// than the tolerance: what is so narrow was closed when the other was found.
bool keeps_to(const Loop& loop, const LoopEdges& other, double tolerance) {
    const auto is_near = [&](P corner) { return other.near(corner, 3 * tolerance); };
    const auto home = std::ranges::find_if(loop, is_near);
    if (home == loop.end()) return false;
    const auto start = static_cast<std::size_t>(home - loop.begin());
    const double tiny = 1e-3 * std::abs(geom::polygon_area_signed(loop));
    Loop excursion;
    for (std::size_t i = 0; i <= loop.size(); ++i) {
        const P corner = loop[(start + i) % loop.size()];
        excursion.push_back(corner);
        if (!is_near(corner)) continue;
        const double area = std::abs(geom::polygon_area_signed(excursion));
        if (area > std::max(tiny, tolerance * length_around(excursion) / 2)) return false;
        excursion = {corner};
    }
    return true;
}

}  // namespace

bool is_hidden_by(const Document& document, EntityIndex cover, EntityIndex index) {
    return document.entity(index)->dorder < document.entity(cover)->dorder;
}

bool covers(const Entity& entity, const Affine& placement, P point) {
    const Wipeout* wipeout = entity.as<Wipeout>();
    if (!wipeout) return false;
    std::vector<P> outline = wipeout->pts.copy();
    for (P& p : outline) p = placement(p);
    return geom::point_in_polygon(outline, point);
}

namespace {

Result<FoundArea> find_area(const Sight& sight, P point, int nearer) {
    NearbyLines lines(sight, point);
    const double tolerance = std::max(widest_gap * sight.pixel, 1e-7);
    const auto rough = first_look(lines, point, sight.pixel, tolerance);
    if (!rough) return Failure{rough.reason()};

    const LoopEdges course(*rough);
    const double size = std::max(course.box().width(), course.box().height());
    const auto near =
        lines.around(course, 3 * tolerance, std::min(chord_error_in(course.box()), tolerance / 2));
    if (!near) return Failure{too_many};
    // Where lines leave a gap, the smallest tolerance that closes it will do.
    for (double finer = size * fine_gap;; finer *= 4) {
        finer = std::min(finer, tolerance);
        const auto fine = area_around(point, *near, finer);
        if (fine && keeps_to(*fine, course, tolerance) &&
            keeps_to(*rough, LoopEdges(*fine), tolerance)) {
            return FoundArea{straightened(*fine, finer / 4), finer, lines.cover()};
        }
        if (finer == tolerance) break;
    }
    // Where lines lie within a pixel, the rough look may have taken a part of the area for it.
    if (nearer > 0) {
        Sight from_near = sight;
        from_near.pixel /= 4;
        if (auto found = find_area(from_near, point, nearer - 1)) return found;
    }
    return FoundArea{straightened(*rough, tolerance / 4), tolerance, lines.cover()};
}

}  // namespace

Result<FoundArea> find_area(const Sight& sight, P point) {
    constexpr int most_looks_nearer = 2;
    return find_area(sight, point, most_looks_nearer);
}

}  // namespace quv::hatch
