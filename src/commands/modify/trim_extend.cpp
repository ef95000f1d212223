#include <algorithm>
#include <map>

#include "commands/constrained.h"
#include "commands/conversations.h"
#include "commands/draw/preview.h"
#include "commands/modify/edges.h"
#include "commands/modify/path_edit.h"
#include "display/scene/scene.h"

namespace quv::commands {
namespace {

/// The parts that remain of an object after TRIM or EXTEND, or the reason why the object can't be
/// changed.
using Pieces = Result<std::vector<Path>>;

// --- TRIM --------------------------------------------------------------------

/// Returns the positions where edges cross a path, in ascending order.
std::vector<double> cuts_of(const Path& path, const Path& edges, path::OwnSides own) {
    std::vector<double> cuts = path::cuts(path, edges, own);
    if (!path.closed) {
        // An edge at an end of an open path cuts nothing off.
        std::erase_if(cuts, [&](double t) { return t == 0 || t == path.end(); });
    }
    return cuts;
}

Pieces trimmed(const StepContext& here, Edges& edges, const PickedObject& pick, const Path& path) {
    const auto own = edges.is_edge(pick.index) ? path::OwnSides::Cut : path::OwnSides::Ignored;
    const std::vector<double> cuts = cuts_of(path, edges.near(here, path.segs, pick.index), own);
    if (path.closed && cuts.size() < 2) {
        return Failure{"A closed shape needs at least two cutting edges crossing it."};
    }
    if (cuts.empty()) {
        if (!edges.chosen()) return std::vector<Path>{};
        return Failure{"The selected cutting edges do not cross this object."};
    }

    // A picked point that lies exactly on an edge belongs to the piece after that edge.
    const double at = path::nearest_param(path.segs, pick.at);
    const auto next = std::ranges::upper_bound(cuts, at);
    if (path.closed) {
        const double from = next == cuts.end() ? cuts.front() : *next;
        const double to = next == cuts.begin() ? cuts.back() : *(next - 1);
        return std::vector{path::sub_path(path, from, to)};
    }
    std::vector<Path> pieces;
    if (next != cuts.begin()) pieces.push_back(path::sub_path(path, 0, *(next - 1)));
    if (next != cuts.end()) pieces.push_back(path::sub_path(path, *next, path.end()));
    return pieces;
}

// --- EXTEND ------------------------------------------------------------------

/// Returns a distance from the point `end` that is large enough to reach any object in the drawing.
double reach_from(const StepContext& here, P end) {
    BBox all = here.extents;
    for (const EntityIndex index : here.scene.construction_lines()) {
        all.add(here.scene.bounds(index));
    }
    return all.valid() ? all.width() + all.height() + distance(end, all.center()) + 1 : 0;
}

/// Returns a segment that continues the last segment of a path. For a line, the new segment is at
/// least `reach` long. For an arc, it completes the circle.
PathSeg way_on(const PathSeg& end, double reach) {
    if (end.arc) {
        const double rest = std::copysign(2 * pi, end.sweep) - end.sweep;
        return PathSeg::around(end.c, end.r, end.start + end.sweep, rest);
    }
    // A multiplication by a power of two causes no rounding errors.
    const double factor = std::exp2(std::ceil(std::log2(reach / end.length())));
    return PathSeg::line(end.b, end.b + (end.b - end.a) * factor);
}

/// Returns how far the nearest edge is along the segment `ahead`, as a fraction of its length. For
/// example, 0.5 means that an edge crosses the middle of the segment. Returns 1 if no edge crosses
/// it.
double way_to_edge(const StepContext& here, Edges& edges, EntityIndex own, const Path& path,
                   const PathSeg& ahead) {
    std::vector<PathSeg> in_the_way = edges.near(here, {&ahead, 1}, own).segs;
    if (edges.is_edge(own)) {
        in_the_way.insert(in_the_way.end(), path.segs.begin(), path.segs.end() - 1);
    }
    double nearest = 1;
    for (const PathSeg& edge : in_the_way) {
        for (const auto& [share, on_edge] : path::segment_intersections(ahead, edge)) {
            if (share > 0) nearest = std::min(nearest, share);
        }
    }
    return nearest;
}

Outcome extend_last(const StepContext& here, Edges& edges, EntityIndex own, Path& path) {
    PathSeg& last = path.segs.back();
    const Failure nothing{"Nothing is in the way of that end to extend to."};
    if (!(last.length() > 1e-9)) return nothing;
    const double farthest = reach_from(here, last.last());
    // Searches a short segment first, and makes it longer until it meets an edge. The edge is
    // usually near, and in a large map a long segment would cross very many objects.
    const double near = (here.visible.width() + here.visible.height()) / 16;
    double reach = !last.arc && near > 0 ? std::min(near, farthest) : farthest;
    PathSeg ahead;
    double nearest = 1;
    for (;; reach = std::min(4 * reach, farthest)) {
        ahead = way_on(last, reach);
        nearest = way_to_edge(here, edges, own, path, ahead);
        if (nearest < 1 || !(reach < farthest)) break;
    }
    // No edge crosses the line or arc, however far it is lengthened.
    if (nearest == 1) return nothing;
    if (last.arc) {
        last.sweep += ahead.sweep * nearest;
    } else {
        last.b = ahead.at(nearest);
    }
    return Done{};
}

Pieces extended(const StepContext& here, Edges& edges, const PickedObject& pick, const Path& path) {
    const double at = path::nearest_param(path.segs, pick.at);
    const bool at_start =
        path::length(path::sub_path(path, 0, at).segs) < path::length(path.segs) / 2;
    const auto longer = change_end(
        path, at_start, [&](Path& turned) { return extend_last(here, edges, pick.index, turned); });
    if (!longer) return Failure{longer.reason()};
    return std::vector{*longer};
}

// --- TRIM and EXTEND ---------------------------------------------------------

/// The running command: the function, question and rules of either TRIM or EXTEND, and the edges
/// that the user has chosen.
struct EdgeCommand {
    Pieces (*edit)(const StepContext&, Edges&, const PickedObject&, const Path&);
    std::string_view question;
    std::vector<PickRule> rules;
    Edges edges = {};

    Pieces pieces_of(const StepContext& here, const PickedObject& pick) {
        const auto object = picked_object(here.edit.document(), pick.index, rules);
        if (!object) return Failure{object.reason()};
        return edit(here, edges, pick, *path::from_entity(**object));
    }
};

/// Returns the objects that a fence crosses, each with the point of the first crossing. A fence is
/// a line that the user draws across objects to pick them. Leaves out chosen edges.
std::map<EntityIndex, P> crossed(const StepContext& here, const Edges& edges,
                                 const std::vector<P>& fence) {
    const Document& document = here.edit.document();
    std::map<EntityIndex, P> found;
    for (std::size_t i = 1; i < fence.size(); ++i) {
        const PathSeg segment = PathSeg::line(fence[i - 1], fence[i]);
        visit_passed(here, segment, [&](EntityIndex index) {
            const Entity* entity = document.entity(index);
            if (!entity || edges.is_chosen(index) || !document.is_visible(*entity)) return;
            const auto path = path::from_entity(*entity);
            if (!path || found.contains(index)) return;
            const auto crossings = path::intersection_params({{segment}}, *path);
            if (!crossings.empty()) found.emplace(index, segment.at(crossings.front()));
        });
    }
    return found;
}

Outcome apply(const Answer& a, Edges& edges, EntityIndex index, const Pieces& pieces) {
    if (!pieces) return pieces.failure();
    const auto added = leave_pieces(a, index, *pieces);
    if (!added) return added.failure();
    if (pieces->empty()) a.say("No cutting edge crosses that object, so it was erased.");
    edges.add_pieces(index, *added);
    return Done{};
}

/// Trims or extends all objects that a fence crosses. All results are calculated before the first
/// object changes. Otherwise a trimmed object would no longer cut the next one.
void apply_fence(const Answer& a, EdgeCommand& command, const std::vector<P>& fence) {
    std::vector<std::pair<EntityIndex, Pieces>> results;
    for (const auto& [index, at] : crossed(a.here(), command.edges, fence)) {
        results.emplace_back(index, command.pieces_of(a.here(), {index, at}));
    }
    for (const auto& [index, pieces] : results) {
        const Outcome applied = apply(a, command.edges, index, pieces);
        if (!applied) a.say(applied.failure());
    }
    a.edit().end_step();
}

Conversation choose_edges(EdgeCommand& command) {
    Prompt next = ask::objects("Select boundary edges or Enter for all:");
    Picks edges = (co_await next).objects();
    command.edges.choose(std::move(edges));
}

Conversation draw_fence(EdgeCommand& command) {
    std::vector<P> fence;
    Prompt next = ask::point("Specify fence point or Enter to apply:").to(Goal::Choice).or_enter();
    next.preview = [&](P cursor) { return open_through(fence, cursor); };
    Answer a = co_await next;
    while (!a.enter()) {
        fence.push_back(a.point());
        next.base = a.point();
        a = co_await next;
    }
    apply_fence(a, command, fence);
}

Conversation change_objects(EdgeCommand& command) {
    Prompt next = ask::object(std::string(command.question), {"Edges", "Fence"}).enter_ends();
    next.rules = command.rules;
    for (;;) {
        Answer a = co_await next;
        if (a.chose("Edges")) {
            co_await choose_edges(command);
        } else if (a.chose("Fence")) {
            co_await draw_fence(command);
        } else {
            const EntityIndex index = a.object().index;
            const Outcome applied =
                apply(a, command.edges, index, command.pieces_of(a.here(), a.object()));
            applied ? a.edit().end_step() : a.refuse(applied.reason());
        }
    }
}

}  // namespace

Conversation trim_or_extend(CommandStart start) {
    EdgeCommand command{trimmed,
                        "Select object to trim or",
                        {pick::unlocked, pick::can_be_trimmed, pick::has_path}};
    if (start.name == "EXTEND") {
        const PickRule has_ends{pick::open_path.met, "Closed shapes have no ends to extend."};
        command = {extended,
                   "Select object to extend or",
                   {pick::unlocked, pick::can_be_extended, pick::has_path, has_ends}};
    }
    co_await change_objects(command);
}

}  // namespace quv::commands
