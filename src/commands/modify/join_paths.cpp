#include "commands/modify/join_paths.h"

#include <algorithm>
#include <deque>
#include <functional>
#include <map>
#include <unordered_map>

#include "base/tasks.h"
#include "commands/constrained.h"
#include "commands/modify/collinear.h"
#include "commands/modify/end_points.h"
#include "commands/modify/slits.h"
#include "model/geometry/outline.h"
#include "model/geometry/spatial_order.h"

namespace quv::commands {
namespace {

std::vector<JoinPiece> open_pieces(const Document& document, const Picks& objects) {
    std::vector<JoinPiece> pieces(objects.size());
    constexpr std::size_t slice = 1024;
    const auto take = [&](std::size_t i) {
        const Entity* entity = document.entity(objects[i]);
        if (!entity || entity->is_construction_line()) return;
        auto path = path::from_entity(*entity);
        if (path && !path->closed) pieces[i] = {std::move(path->segs), {objects[i]}, false};
    };
    tasks::for_each_index(objects.size(), take, slice);
    std::erase_if(pieces, [](const JoinPiece& piece) { return piece.segs.empty(); });
    return pieces;
}

bool is_arc(const JoinPiece& piece) { return piece.segs.size() == 1 && piece.segs.front().arc; }

/// Whether the arc `next` begins where `arc` ends, and continues on the same circle in the same
/// direction.
bool continues(const PathSeg& arc, const PathSeg& next) {
    return touch(arc.c, next.c) && std::abs(arc.r - next.r) <= (arc.r + 1) * 1e-6 &&
           arc.sweep * next.sweep >= 0 && touch(arc.last(), next.first());
}

/// Merges successive arcs of the same circle into one arc, or into a whole circle.
void merge_arcs(std::vector<JoinPiece>& pieces) {
    std::vector<EndPoints::End> starts;
    for (std::uint32_t i = 0; i < pieces.size(); ++i) {
        if (is_arc(pieces[i])) starts.push_back({pieces[i].segs.front().first(), i});
    }
    EndPoints remaining(starts);
    // The index that each piece gets in the result. If several arcs are merged into one piece, this
    // piece gets the lowest of their indices.
    std::vector<std::uint32_t> places(pieces.size());
    for (std::uint32_t i = 0; i < pieces.size(); ++i) places[i] = i;

    for (std::uint32_t k = 0; k < pieces.size(); ++k) {
        if (!is_arc(pieces[k])) continue;
        PathSeg& arc = pieces[k].segs.front();
        while (!pieces[k].closed) {
            const auto nearest = remaining.best_at(arc.last(), [&](std::uint32_t j) {
                return j != k && !pieces[j].closed && continues(arc, pieces[j].segs.front());
            });
            if (!nearest) break;
            const std::uint32_t next = nearest->piece;
            arc.sweep += pieces[next].segs.front().sweep;
            if (std::abs(arc.sweep) >= 2 * pi - 1e-9) {
                arc = PathSeg::around(arc.c, arc.r, 0, 2 * pi);
                pieces[k].closed = true;
            }
            std::vector<EntityIndex>& sources = pieces[k].sources;
            std::vector<EntityIndex>& more = pieces[next].sources;
            if (places[next] < places[k]) {
                std::swap(sources, more);
                places[k] = places[next];
            }
            sources.insert(sources.end(), more.begin(), more.end());
            pieces[next].segs.clear();
            remaining.remove(next);
        }
    }

    std::vector<JoinPiece> merged(pieces.size());
    for (std::uint32_t i = 0; i < pieces.size(); ++i) {
        if (!pieces[i].segs.empty()) merged[places[i]] = std::move(pieces[i]);
    }
    std::erase_if(merged, [](const JoinPiece& piece) { return piece.segs.empty(); });
    pieces = std::move(merged);
}

/// A chain of connected pieces, to which more pieces can be added at both ends.
class Chain {
  public:
    explicit Chain(JoinPiece first)
        : segs_(first.segs.begin(), first.segs.end()),
          sources_(std::move(first.sources)),
          closed_(first.closed) {}

    P first() const { return segs_.front().first(); }
    P last() const { return segs_.back().last(); }
    bool closed() const { return closed_; }
    /// Returns the distance between the first and the last point of the chain, if it is so small
    /// that the chain can be closed. Otherwise returns nothing.
    std::optional<double> own_gap() const {
        if (segs_.size() < 2 || !touch(first(), last())) return {};
        return distance(first(), last());
    }
    void close() { closed_ = true; }

    /// Connects a piece to the start or to the end of the chain. Reverses the piece if necessary,
    /// so that its nearer end is connected.
    void attach(const JoinPiece& piece, bool at_start) {
        const P here = at_start ? first() : last();
        const double start = distance(piece.segs.front().first(), here);
        const double end = distance(piece.segs.back().last(), here);
        const double rounding = geom::point_tolerance({here});
        const bool turned = at_start ? start < end - rounding : end < start - rounding;
        const auto segs = turned ? path::reversed_segments(piece.segs) : piece.segs;
        segs_.insert(at_start ? segs_.begin() : segs_.end(), segs.begin(), segs.end());
        sources_.insert(sources_.end(), piece.sources.begin(), piece.sources.end());
    }
    JoinPiece piece() && { return {{segs_.begin(), segs_.end()}, std::move(sources_), closed_}; }

  private:
    std::deque<PathSeg> segs_;
    std::vector<EntityIndex> sources_;
    bool closed_;
};

/// Builds chains from pieces whose ends touch. A chain begins with one piece, and other pieces are
/// added at both ends.
std::vector<JoinPiece> chained(std::vector<JoinPiece> pieces) {
    std::vector<EndPoints::End> ends;
    for (std::uint32_t i = 0; i < pieces.size(); ++i) {
        ends.push_back({pieces[i].segs.front().first(), i});
        ends.push_back({pieces[i].segs.back().last(), i});
    }
    EndPoints remaining(ends);
    for (std::uint32_t i = 0; i < pieces.size(); ++i) {
        if (pieces[i].closed) remaining.remove(i);
    }

    // Finds the pieces that touch no other piece, on all cores. In many drawings, these are most
    // pieces.
    std::vector<std::uint8_t> is_alone(pieces.size());
    constexpr std::size_t slice = 1024;
    const auto look = [&](std::size_t i) {
        const auto meets = [&](P end) {
            return remaining.meets_others(end, static_cast<std::uint32_t>(i), 1);
        };
        const std::vector<PathSeg>& segs = pieces[i].segs;
        is_alone[i] = !meets(segs.front().first()) && !meets(segs.back().last());
    };
    tasks::for_each_index(pieces.size(), look, slice);

    std::vector<JoinPiece> chains;
    for (std::uint32_t i = 0; i < pieces.size(); ++i) {
        if (pieces[i].segs.empty()) continue;
        if (is_alone[i] && pieces[i].segs.size() == 1) {
            chains.push_back(std::move(pieces[i]));
            continue;
        }
        remaining.remove(i);
        Chain chain(std::exchange(pieces[i], {}));
        while (!chain.closed()) {
            const double rounding = geom::point_tolerance({chain.first(), chain.last()});
            const auto ahead = remaining.best_at(chain.last());
            const auto behind = remaining.best_at(chain.first());
            const bool at_start = behind && (!ahead || behind->comes_before(*ahead, rounding));
            const auto next = at_start ? behind : ahead;
            const auto own_gap = chain.own_gap();
            if (own_gap && (!next || *own_gap <= next->gap + rounding)) {
                chain.close();
            } else if (next) {
                remaining.remove(next->piece);
                chain.attach(std::exchange(pieces[next->piece], {}), at_start);
            } else {
                break;
            }
        }
        chains.push_back(std::move(chain).piece());
    }
    return chains;
}

/// Joins all pieces that touch: overlapping lines, successive arcs of a circle, and paths with a
/// common end.
std::vector<JoinPiece> join_touching(std::vector<JoinPiece> pieces) {
    merge_collinear_lines(pieces, {});
    merge_arcs(pieces);
    return chained(std::move(pieces));
}

/// Joins pieces that touch, but doesn't join slits to outlines. A slit is a line or a chain of
/// lines that begins at a closed outline and has a free end, like a cut into a sheet of cardboard.
///
/// If the user joins objects onto `polyline`, this polyline comes first in `pieces`. If it is part
/// of a slit, all touching pieces are joined, even slits with outlines.
std::vector<JoinPiece> join_without_slits(std::vector<JoinPiece> pieces,
                                          std::optional<EntityIndex> polyline) {
    const std::vector<bool> is_slit = find_slits(pieces);
    if (polyline && is_slit.front()) return join_touching(std::move(pieces));
    std::vector<JoinPiece> outlines, slits;
    for (std::size_t i = 0; i < pieces.size(); ++i) {
        (is_slit[i] ? slits : outlines).push_back(std::move(pieces[i]));
    }
    outlines = join_touching(std::move(outlines));
    std::ranges::move(join_touching(std::move(slits)), std::back_inserter(outlines));
    return outlines;
}

/// The properties by which a drawing for a cutting machine distinguishes the outline to cut from
/// fold lines and engraved lines.
struct Look {
    std::uint32_t layer;
    Rgb24 color;
    std::uint8_t linetype;

    friend auto operator<=>(const Look&, const Look&) = default;
};

Look look_of(const Document& document, EntityIndex index) {
    const Entity& entity = *document.entity(index);
    const Layer& layer = document.layer_of(entity);
    const bool is_by_layer = entity.lt == linetype::by_layer;
    return {entity.layer, entity.color.resolve_rgb(layer.color),
            is_by_layer ? linetype::index_from_name(layer.linetype) : entity.lt};
}

/// Joins pieces with the same layer, colour and linetype. In a drawing for a cutting machine, this
/// closes the outline to cut, without the fold lines that end on it. If other objects are joined
/// onto a polyline, joins only pieces that look like the polyline.
std::vector<JoinPiece> join_alike(const Document& document, std::vector<JoinPiece> pieces,
                                  std::optional<EntityIndex> polyline) {
    std::vector<Look> looks(pieces.size());
    constexpr std::size_t slice = 1024;
    const auto look = [&](std::size_t i) {
        looks[i] = look_of(document, pieces[i].sources.front());
    };
    tasks::for_each_index(pieces.size(), look, slice);
    // If all pieces look alike, leaves them as they are, because `join_rest` joins them afterwards.
    if (std::ranges::adjacent_find(looks, std::not_equal_to()) == looks.end()) return pieces;

    std::map<Look, std::vector<JoinPiece>> groups;
    std::vector<std::size_t> places(document.entities.size());
    for (std::size_t i = 0; i < pieces.size(); ++i) {
        places[pieces[i].sources.front()] = i;
        groups[looks[i]].push_back(std::move(pieces[i]));
    }
    pieces.clear();
    for (auto& [shared, group] : groups) {
        const bool takes_part = !polyline || shared == look_of(document, *polyline);
        if (takes_part && group.size() > 1) group = join_without_slits(std::move(group), polyline);
        std::ranges::move(group, std::back_inserter(pieces));
    }
    std::ranges::sort(pieces, {},
                      [&](const JoinPiece& piece) { return places[piece.sources.front()]; });
    return pieces;
}

BBox box_of(const JoinPiece& piece) {
    BBox box;
    for (const PathSeg& segment : piece.segs) box.add(path::bounds(segment));
    return box;
}

/// Joins the open pieces that `join_alike` has returned, even if they look different. There is one
/// exception: inside a closed outline, pieces that look different are probably slits and fold
/// lines. They are only joined if they form a closed path.
std::vector<JoinPiece> join_rest(const Document& document, std::vector<JoinPiece> alike,
                                 std::optional<EntityIndex> polyline) {
    std::vector<BBox> outlines;
    for (const JoinPiece& piece : alike) {
        if (!piece.closed) continue;
        const BBox box = box_of(piece);
        outlines.push_back(box.grown(touching_distance(box.max)));
    }
    if (outlines.empty()) return join_touching(std::move(alike));
    std::unordered_map<EntityIndex, const JoinPiece*> parts;
    for (const JoinPiece& piece : alike) parts[piece.sources.front()] = &piece;

    const BoxIndex places = index_over(outlines);
    const auto lies_inside = [&](const BBox& box) {
        return !places.query(box, [&](std::uint32_t i) { return !outlines[i].contains(box); });
    };
    const auto is_mixed = [&](const JoinPiece& chain) {
        const Look first = look_of(document, chain.sources.front());
        return std::ranges::any_of(
            chain.sources, [&](EntityIndex source) { return look_of(document, source) != first; });
    };
    std::vector<JoinPiece> joined;
    for (JoinPiece& chain : join_touching(alike)) {
        const bool stays_open = !chain.closed && chain.sources.front() != polyline;
        if (!stays_open || !is_mixed(chain) || !lies_inside(box_of(chain))) {
            joined.push_back(std::move(chain));
            continue;
        }
        for (const EntityIndex source : chain.sources) {
            if (const auto part = parts.find(source); part != parts.end())
                joined.push_back(*part->second);
        }
    }
    return joined;
}

}  // namespace

std::vector<JoinedObjects> plan_join(const Document& document, const Picks& objects,
                                     std::optional<EntityIndex> polyline) {
    std::vector<JoinPiece> alike = join_alike(document, open_pieces(document, objects), polyline);
    std::vector<JoinPiece> chains = join_rest(document, std::move(alike), polyline);
    std::erase_if(chains, [&](const JoinPiece& chain) {
        if (chain.sources.size() > 1) return false;
        const Pline* alone = document.entity(chain.sources.front())->as<Pline>();
        return polyline || !chain.closed || !alone || !geom::comes_back(*alone);
    });
    std::vector<JoinedObjects> joined(chains.size());
    constexpr std::size_t slice = 64;
    const auto shape = [&](std::size_t i) {
        const EntityIndex first = chains[i].sources.front();
        if (chains[i].sources.size() == 1) {
            joined[i] = {{first}, geom::closed(*document.entity(first)->as<Pline>())};
            return;
        }
        const Path path{std::move(chains[i].segs), chains[i].closed};
        joined[i] = {std::move(chains[i].sources),
                     first == polyline ? std::optional<Geom>(path::to_polyline(path))
                                       : path::to_geom(path, *document.entity(first))};
    };
    tasks::for_each_index(chains.size(), shape, slice);
    std::erase_if(joined, [](const JoinedObjects& one) { return !one.shape; });
    return joined;
}

Joined join_objects(EditContext& edit, std::vector<JoinedObjects> plan) {
    Joined joined;
    std::vector<EntityIndex> gone;
    for (JoinedObjects& one : plan) {
        edit.set_geom(one.sources.front(), std::move(*one.shape));
        gone.insert(gone.end(), one.sources.begin() + 1, one.sources.end());
        if (one.sources.size() == 1) {
            ++joined.closed;
            continue;
        }
        joined.sources += one.sources.size();
        ++joined.results;
    }
    edit.erase_entities(std::move(gone));
    return joined;
}

Joined join_objects(const Answer& a, std::vector<JoinedObjects> plan) {
    std::vector<PartOf> parts;
    for (const JoinedObjects& one : plan) {
        for (const EntityIndex source : one.sources) parts.push_back({source, one.sources.front()});
    }
    Joined joined;
    join_constrained(a, parts, [&] { joined = join_objects(a.edit(), std::move(plan)); });
    return joined;
}

Joined join_onto(const Answer& a, EntityIndex polyline, const Picks& objects) {
    Picks all{polyline};
    for (const EntityIndex index : objects) {
        if (index != polyline) all.push_back(index);
    }
    return join_objects(a, plan_join(a.document(), all, polyline));
}

}  // namespace quv::commands
