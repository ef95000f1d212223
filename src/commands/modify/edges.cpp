#include "commands/modify/edges.h"

#include <algorithm>

#include "display/scene/scene.h"
#include "model/geometry/geom.h"

namespace quv::commands {
namespace {

/// Whether a line or arc passes through a box. The caller first has to make a quicker test: whether
/// the box meets the bounding box of the segment. The quick test isn't enough by itself: in a large
/// drawing, the bounding box of a long slanting line meets most objects, but the line itself passes
/// through few.
bool passes_through(const PathSeg& segment, const BBox& box) {
    if (!segment.arc) return geom::segment_hits_box(segment.a, segment.b, box);
    const P half = (box.max - box.min) * 0.5;
    const P away = box.center() - segment.c, gap{std::abs(away.x), std::abs(away.y)};
    const P nearest{std::max(gap.x - half.x, 0.0), std::max(gap.y - half.y, 0.0)};
    return length(nearest) <= segment.r && length(gap + half) >= segment.r;
}

/// Tests whether any segment of a path passes through a box. A path can have 100,000 segments. So
/// 64 successive segments share a bounding box, which is tested first.
class PathBoxTest {
  public:
    explicit PathBoxTest(std::span<const PathSeg> segments) : segments_(segments) {
        for (std::size_t i = 0; i < segments.size(); ++i) {
            if (i % run == 0) runs_.emplace_back();
            runs_.back().add(path::bounds(segments[i]));
        }
    }
    bool passes_through(const BBox& box) const {
        for (std::size_t r = 0; r < runs_.size(); ++r) {
            if (!runs_[r].meets(box)) continue;
            const auto rest = segments_.subspan(r * run);
            const auto passes = [&](const PathSeg& segment) {
                return path::bounds(segment).meets(box) && commands::passes_through(segment, box);
            };
            if (std::ranges::any_of(rest.first(std::min(run, rest.size())), passes)) return true;
        }
        return false;
    }

  private:
    static constexpr std::size_t run = 64;

    std::span<const PathSeg> segments_;
    std::vector<BBox> runs_;  // one bounding box for every 64 successive segments
};

std::vector<PathSeg> segments_of(const std::vector<tess::Chords>& outlines) {
    std::vector<PathSeg> segments;
    for (const tess::Chords& chords : outlines) {
        const std::vector<P>& points = chords.points;
        for (std::size_t i = 1; i < points.size(); ++i) {
            segments.push_back(PathSeg::line(points[i - 1], points[i]));
        }
        if (chords.closed && points.size() > 2) {
            segments.push_back(PathSeg::line(points.back(), points.front()));
        }
    }
    return segments;
}

/// Returns the pieces of an ellipse or spline that the path `course` may meet. `shown` are the
/// lines that the screen shows for the curve, and `shown_within` is the tolerance of these lines.
///
/// The returned pieces follow the curve much more closely. So an object that is cut at the curve
/// still ends exactly there when the user zooms in.
std::vector<PathSeg> fine_pieces(const Entity& curve, std::span<const PathSeg> shown,
                                 const PathBoxTest& course, double shown_within) {
    std::vector<BBox> places;
    for (const PathSeg& chord : shown) {
        const BBox place = path::bounds(chord).grown(shown_within);
        if (course.passes_through(place)) places.push_back(place);
    }
    if (places.empty()) return {};
    auto path = path::from_entity_sampled(curve, places);
    if (!path) return {};
    std::erase_if(path->segs, [&](const PathSeg& piece) {
        const BBox box = path::bounds(piece);
        return std::ranges::none_of(places, [&](const BBox& place) { return place.meets(box); });
    });
    return std::move(path->segs);
}

/// Whether an entity is a dimension or leader. Lines of such an entity only point at drawn objects,
/// so users don't expect TRIM or EXTEND to end an object there.
bool only_annotates(const Entity& entity) { return entity.dim() || entity.as<Leader>(); }

std::vector<PathSeg> lines_of(const StepContext& here, const Entity& entity) {
    const StyleContext& styles = here.scene.styles(here.edit.document(), here.toggles);
    return segments_of(tess::outlines(entity, styles, here.pick_tolerance / 25));
}

}  // namespace

void visit_passed(const StepContext& here, const PathSeg& segment,
                  const std::function<void(EntityIndex)>& visit) {
    const auto& endless = here.scene.construction_lines();
    const auto look_at = [&](EntityIndex index) {
        const BBox box = here.scene.bounds(index).grown(here.pick_tolerance);
        if (passes_through(segment, box) || endless.contains(index)) visit(index);
        return true;
    };
    here.scene.query(path::bounds(segment).grown(here.pick_tolerance), look_at, Sought::Outlines);
}

void Edges::choose(Picks edges) {
    std::ranges::sort(edges);
    edges.erase(std::unique(edges.begin(), edges.end()), edges.end());
    chosen_ = std::move(edges);
}

bool Edges::is_chosen(EntityIndex index) const {
    return std::ranges::binary_search(chosen_, index);
}

void Edges::add_pieces(EntityIndex edge, const Picks& pieces) {
    if (!is_chosen(edge)) return;
    Picks all = chosen_;
    all.insert(all.end(), pieces.begin(), pieces.end());
    choose(std::move(all));
}

const std::vector<PathSeg>& Edges::shown_lines(const StepContext& here, EntityIndex index) {
    const auto [place, added] = shown_lines_.try_emplace(index);
    if (added) place->second = lines_of(here, *here.edit.document().entity(index));
    return place->second;
}

/// Returns the edges whose bounding boxes the path `course` passes through. Leaves out the object
/// `own`, to which the path belongs.
Picks Edges::passed(const StepContext& here, std::span<const PathSeg> course, EntityIndex own) {
    Picks found;
    for (const PathSeg& segment : course) {
        visit_passed(here, segment, [&](EntityIndex index) {
            if (index != own && is_edge(index)) found.push_back(index);
        });
    }
    std::ranges::sort(found);
    found.erase(std::unique(found.begin(), found.end()), found.end());
    return found;
}

Path Edges::near(const StepContext& here, std::span<const PathSeg> course, EntityIndex own) {
    if (scene_ != here.scene.generation() || tolerance_ != here.pick_tolerance) {
        shown_lines_.clear();
    }
    scene_ = here.scene.generation();
    tolerance_ = here.pick_tolerance;

    BBox reach;
    for (const PathSeg& segment : course) reach.add(path::bounds(segment));
    reach = reach.grown(here.pick_tolerance);
    const PathBoxTest way(course);
    Path edges;
    const auto take = [&](const PathSeg& segment) {
        if (path::bounds(segment).meets(reach)) edges.segs.push_back(segment);
    };
    const auto take_all = [&](const Entity& entity, const auto& shown_lines) {
        if (!chosen() && only_annotates(entity)) return;
        if (entity.is_construction_line()) {
            if (const auto part = geom::clip_construction_line(entity, reach)) {
                take(PathSeg::line(part->first, part->second));
            }
        } else if (const auto path = path::from_entity(entity)) {
            std::ranges::for_each(path->segs, take);
        } else if (const Donut* donut = entity.as<Donut>()) {
            for (const double r : {donut->ri, donut->ro}) {
                if (r > 0) take(PathSeg::around(donut->c, r, 0, 2 * pi));
            }
        } else if (entity.as<Ellipse>() || entity.as<Spline>()) {
            const std::vector<PathSeg>& shown = shown_lines();
            std::ranges::for_each(fine_pieces(entity, shown, way, here.pick_tolerance), take);
        } else if (!entity.as<Insert>()) {
            std::ranges::for_each(shown_lines(), take);
        }
    };
    const Document& document = here.edit.document();
    for (const EntityIndex index : passed(here, course, own)) {
        const Entity* entity = document.entity(index);
        if (!entity || !document.is_visible(*entity)) continue;
        take_all(
            *entity, [&]() -> auto& { return shown_lines(here, index); });
        if (!entity->as<Insert>()) continue;
        const StyleContext& styles = here.scene.styles(document, here.toggles);
        for (const Entity& piece : blocks_.explode_inserts_in_rect(
                 styles, *entity, reach, Sought::Boxes, tess::Annotations::Whole, display_budget,
                 tess::deepest_reference + 1)) {
            take_all(piece, [&] { return lines_of(here, piece); });
        }
    }
    return edges;
}

}  // namespace quv::commands
