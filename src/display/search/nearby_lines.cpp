#include "display/search/nearby_lines.h"

#include <algorithm>
#include <atomic>
#include <cmath>

#include "base/tasks.h"
#include "display/search/free_space.h"
#include "display/tess/block_table.h"
#include "display/tess/short_lines.h"
#include "model/geometry/geom.h"

namespace quv::hatch {
namespace {

/// In pixels, how far chords are from their curves.
constexpr double chord_error = 0.5;

auto meets(const BBox& window) {
    return [=](const Segment& line) { return BBox::around(line.a, line.b).meets(window); };
}

/// An endless line loses precision with its length. It is cut off well outside the window,
/// and only now and then elsewhere, since each change asks for another search.
double reach_of_endless(double window) { return std::exp2(20 * std::ceil(std::log2(window) / 20)); }

void add_part(const Entity& endless, const BBox& window, std::vector<Segment>& lines) {
    const auto part = geom::clip_construction_line(endless, window);
    if (part) lines.push_back({part->first, part->second});
}

}  // namespace

NearbyLines::NearbyLines(const Sight& sight, P point)
    : sight_(sight), styles_(sight.scene.styles(sight.document)), point_(point) {
    for (const SceneChunk& chunk : sight.scene.chunks()) everything_.add(chunk.bounds);
    is_outside_ = !everything_.contains(point);
    everything_.add(point);
    known_.resize(sight.document.entities.size());
    find_cover();
}

bool NearbyLines::end_at(const BBox& window, double tolerance) const {
    if (is_outside_ && endless_.empty()) return true;
    constexpr double rounding = 0x1p-48;
    const double next = 2 * window.width();
    const double farthest = endless_.empty() ? next : reach_of_endless(next);
    return window.contains(everything_) || farthest * rounding > tolerance;
}

void NearbyLines::find_cover() {
    const BBox there{point_, point_};
    sight_.scene.query_visible(sight_.document, {}, there, [&](EntityIndex index) {
        const Entity& entity = *sight_.document.entity(index);
        const auto is_clear = [&](const Entity& object, const Affine& placement,
                                  const StyleContext&) {
            return !covers(object, placement, point_);
        };
        const bool is_cover = covers(entity, {}, point_) ||
                              !sight_.blocks.visit_in_rect(sight_.document, styles_, entity, there,
                                                           Sought::Boxes, is_clear);
        if (is_cover && !covered(index)) cover_ = index;
        return true;
    });
}

void NearbyLines::find_new_objects(const BBox& window) {
    // The second look goes somewhat farther than the area that was found in a window.
    const BBox there = window.grown(4 * widest_gap * sight_.pixel);
    std::vector<EntityIndex> near;
    const auto add = [&](EntityIndex index) {
        if (!known_[index]) near.push_back(index);
        return true;
    };
    sight_.scene.query(there, add, Sought::Outlines);
    enum Found : std::uint8_t { Nothing, Speck, Other };
    std::vector<Found> found(near.size());
    tasks::for_each_index(
        near.size(),
        [&](std::size_t i) {
            const Entity* entity = sight_.document.entity(near[i]);
            const bool runs_there = entity && tess::may_bound(entity->kind()) &&
                                    !covered(near[i]) && sight_.document.is_visible(*entity) &&
                                    runs_through(*entity, there);
            if (!runs_there) return;
            const BBox box = sight_.scene.bounds(near[i]);
            const bool is_speck =
                is_small(box) && !box.contains(point_) && !entity->is_construction_line();
            found[i] = is_speck ? Speck : Other;
        },
        per_task);
    specks_.clear();
    for (std::size_t i = 0; i < near.size(); ++i) {
        if (found[i] == Nothing || known_[near[i]]) continue;  // a long outline comes several times
        known_[near[i]] = true;
        if (found[i] == Speck) {
            specks_.push_back(near[i]);
            continue;
        }
        const BBox box = sight_.scene.bounds(near[i]);
        const Entity& entity = *sight_.document.entity(near[i]);
        if (entity.is_construction_line()) {
            endless_.push_back(&entity);
        } else {
            (entity.as<Insert>() ? references_ : objects_).push_back({&entity, {}, box, {}});
        }
    }
    for (const EntityIndex speck : specks_) known_[speck] = false;
}

bool NearbyLines::look_at(const BBox& window) {
    objects_.resize(loose_);
    find_new_objects(window);
    loose_ = objects_.size();
    return loose_ <= most_objects && std::ranges::all_of(references_, [&](const Object& known) {
               return add_reference(known, {window, objects_.size()}, 0);
           });
}

bool NearbyLines::add_reference(const Object& reference, const Look& look, int depth) {
    if (look.whole || !is_small(reference.box) || reference.box.contains(point_))
        return look_into(*reference.entity, reference.placement, look, depth);
    objects_.push_back(reference);
    return objects_.size() <= most_objects;
}

bool NearbyLines::look_into(const Entity& reference, Affine around, const Look& look, int depth) {
    if (!tess::shows_anything(*reference.as<Insert>(), styles_, depth)) return true;
    const auto add = [&](const Entity& entity, const Affine& placement, const StyleContext&) {
        const auto found = [&] {
            return Object{&entity, placement, placement.box_of(tess::bounds(entity, styles_)), {}};
        };
        if (entity.as<Insert>()) return add_reference(found(), look, depth + 1);
        // In a block that, too, is what has come before.
        if (covers(entity, placement, point_)) objects_.resize(look.first);
        if (tess::may_bound(entity.kind())) objects_.push_back(found());
        return objects_.size() <= most_objects;
    };
    return sight_.blocks.visit_in_rect(sight_.document, styles_, reference, look.window,
                                       Sought::Boxes, add, 1, around);
}

std::optional<std::vector<Segment>> NearbyLines::within(const BBox& window) {
    small_ = 3 * Clusters::cell_for(window, widest_gap * sight_.pixel);
    if (!look_at(window)) return {};
    std::vector<Segment> found;
    const BBox part = BBox{point_, point_}.grown(reach_of_endless(window.width()));
    for (const Entity* line : endless_) add_part(*line, part, found);
    tasks::for_each_index(
        objects_.size(),
        [&](std::size_t i) {
            if (!is_small(objects_[i].box)) chords_of(objects_[i]);
        },
        per_task / 16);
    if (lies_open(window, found)) return std::vector<Segment>();
    if (objects_.size() + specks_.size() > most_objects) return {};
    for (const EntityIndex speck : specks_)
        objects_.push_back({sight_.document.entity(speck), {}, sight_.scene.bounds(speck), {}});
    Clusters clusters = clusters_in(window, found);
    const std::size_t seen = objects_.size();
    std::vector<std::size_t> around;
    for (std::uint32_t i = 0; i < seen; ++i) {
        if (!clusters.reach_around(point_, i)) continue;
        const Object& object = objects_[i];
        if (!object.entity->as<Insert>()) {
            around.push_back(i);
        } else if (!look_into(*object.entity, object.placement, {window, objects_.size(), true})) {
            return {};
        }
    }
    for (std::size_t i = seen; i < objects_.size(); ++i) around.push_back(i);
    tasks::for_each_index(
        around.size(), [&](std::size_t i) { chords_of(objects_[around[i]]); }, per_task / 16);
    // Thousands of lines may lie within a few pixels, where one seldom sees more than a few.
    tess::ShortLines short_lines(widest_gap / 2 * sight_.pixel);
    const auto is_there = meets(window);
    for (const std::size_t i : around) {
        for (const Segment& line : objects_[i].lines) {
            if (is_there(line) && short_lines.seen_apart(line.a, line.b)) found.push_back(line);
        }
        if (found.size() > most_gathered) return {};
    }
    return found;
}

bool NearbyLines::lies_open(const BBox& window, std::span<const Segment> more) {
    if (objects_.size() + specks_.size() < few_lines) return false;
    FreeSpace space(window, widest_gap * sight_.pixel, cells_);
    for (const Segment& line : more) space.add(line);
    const auto add_box = [&](const BBox& box) {
        const auto corners = box.corners();
        for (std::size_t i = 0; i < 4; ++i) space.add({corners[i], corners[(i + 1) % 4]});
    };
    tasks::for_each_index(
        specks_.size(), [&](std::size_t i) { add_box(sight_.scene.bounds(specks_[i])); }, per_task);
    tasks::for_each_index(
        objects_.size(),
        [&](std::size_t i) {
            if (is_small(objects_[i].box)) return add_box(objects_[i].box);
            for (const Segment& line : chords_of(objects_[i])) space.add(line);
        },
        per_task / 16);
    return !space.enclose(point_);
}

Clusters NearbyLines::clusters_in(const BBox& window, std::span<const Segment> more) {
    Clusters clusters(window, widest_gap * sight_.pixel, objects_.size() + more.size());
    std::uint32_t item = 0;
    for (Object& object : objects_) {
        if (is_small(object.box)) {
            clusters.add_box(item, object.box);
        } else {
            for (const Segment& line : chords_of(object)) clusters.add_line(item, line.a, line.b);
        }
        ++item;
    }
    for (const Segment& line : more) clusters.add_line(item++, line.a, line.b);
    return clusters;
}

template <class Counts>
std::optional<std::vector<Segment>> NearbyLines::finer(const Counts& counts, double tolerance,
                                                       std::size_t most) const {
    std::vector<std::vector<Segment>> parts(objects_.size());
    std::atomic<std::size_t> total = 0;
    tasks::for_each_index(
        objects_.size(),
        [&](std::size_t i) {
            const Object& object = objects_[i];
            if (total > most || std::ranges::none_of(object.lines, counts)) return;
            parts[i] = lines_of(object, tolerance, tess::bounding_outlines);
            std::erase_if(parts[i], [&](const Segment& line) { return !counts(line); });
            total += parts[i].size();
        },
        per_task);
    if (total > most) return {};
    std::vector<Segment> found;
    found.reserve(total);
    for (const auto& part : parts) found.insert(found.end(), part.begin(), part.end());
    return found;
}

std::optional<std::vector<Segment>> NearbyLines::around(const LoopEdges& loop, double near,
                                                        double tolerance) const {
    const BBox window = loop.box().grown(near);
    const auto is_there = meets(window);
    auto found = finer(is_there, tolerance, few_lines);
    if (!found) {
        const auto is_near = [&](const Segment& line) {
            return is_there(line) && loop.near(line, near);
        };
        found = finer(is_near, tolerance, most_segments);
    }
    if (!found) return {};
    for (const Entity* line : endless_) add_part(*line, window, *found);
    return found;
}

const std::vector<Segment>& NearbyLines::chords_of(Object& object) const {
    if (object.lines.empty())
        object.lines = lines_of(object, chord_error * sight_.pixel, tess::sparse_outlines);
    return object.lines;
}

std::vector<Segment> NearbyLines::lines_of(const Object& object, double tolerance,
                                           decltype(tess::bounding_outlines)& outlines_of) const {
    const Affine& at = object.placement;
    const double scale = std::max(length(at.turn({1, 0})), length(at.turn({0, 1})));
    std::vector<Segment> lines;
    for (const tess::Chords& chords :
         outlines_of(*object.entity, styles_, tolerance / std::max(scale, 1e-12), everything_)) {
        const std::vector<P>& points = chords.points;
        for (std::size_t i = chords.closed ? 0 : 1; i < points.size(); ++i) {
            lines.push_back({at(points[i == 0 ? points.size() - 1 : i - 1]), at(points[i])});
        }
    }
    std::erase_if(lines, [](const Segment& s) { return !finite(s.a) || !finite(s.b); });
    return lines;
}

}  // namespace quv::hatch
