/*
 * Checks each object against the rules for its kind, and repairs what it can in model space.
 * audit() runs audit_entity() over the drawing's own objects, which tests the layer first and then
 * hands the shape to `Check`. Errors in the model keep their slot index, because repair() needs
 * it, while errors elsewhere become finished sentences. repair() acts on the indices of an earlier
 * audit, so the drawing must not change between the two calls.
 */
#include "model/upkeep/audit.h"

#include <algorithm>
#include <cmath>
#include <unordered_set>

#include "base/text.h"
#include "model/every_entity.h"
#include "model/layouts/title_block.h"

namespace quv::manage {
namespace {

using Problem = std::optional<std::string_view>;

constexpr std::string_view bad_coordinates = "has bad coordinates",
                           few_points = "has too few or bad points";

// NaN fails both tests. Infinity passes `value > 0`, so isfinite() is needed to reject it.
bool is_size(double value) { return std::isfinite(value) && value > 0; }

template <class List>
bool all_finite(const List& points) {
    return std::ranges::all_of(points, [](P p) { return finite(p); });
}
Problem needs_points(const Points& points, std::string_view problem) {
    if (points.size() < 2 || !all_finite(points)) return problem;
    return {};
}

// std::visit picks the overload for the shape, so a new kind of shape needs one here, even if it
// only returns nothing, as for Table and Other.
struct Check {
    const Document& document;

    Problem operator()(const Line& line) const {
        // This comes first because the distance between bad coordinates can be NaN, which is not
        // equal to 0 and would pass the next test.
        if (!finite(line.a) || !finite(line.b)) return bad_coordinates;
        if (distance(line.a, line.b) == 0) return "is a line of zero length";
        return {};
    }
    Problem operator()(const Circle& circle) const { return round(circle.c, circle.r); }
    Problem operator()(const Arc& arc) const { return round(arc.c, arc.r); }
    Problem operator()(const Pline& pline) const {
        if (pline.pts.size() < 2) return "is a polyline with fewer than two points";
        const bool sound = all_finite(pline.pts) && std::ranges::all_of(pline.bulges, [](double b) {
                               return std::isfinite(b);
                           });
        return sound ? Problem() : bad_coordinates;
    }
    Problem operator()(const Ellipse& ellipse) const {
        if (finite(ellipse.c) && ellipse.rx > 0 && ellipse.ry > 0) return {};
        return "has a bad center or size";
    }
    Problem operator()(const Text& text) const {
        if (!finite(text.p) || !is_size(text.h)) return "has a bad position or height";
        if (trim(text.s.view()).empty()) return "is empty text";
        return {};
    }
    Problem operator()(const Point& point) const {
        return finite(point.p) ? Problem() : bad_coordinates;
    }
    Problem operator()(const Spline& spline) const { return needs_points(spline.pts, few_points); }
    Problem operator()(const Insert& insert) const {
        // A negative scale such as -1 is accepted, but 0 is not, as it would collapse the block.
        const auto scales = [](double s) { return std::isfinite(s) && s != 0; };
        if (!document.blocks.find(insert.name)) return "inserts a block that does not exist";
        if (finite(insert.p) && scales(insert.sx) && scales(insert.sy)) return {};
        return "has a bad position or scale";
    }
    Problem operator()(const Shared<Hatch>& hatch) const {
        // One loop with three or more points is enough: loops of 2 and 4 points pass, loops of 2
        // and 2 don't.
        const bool bounded =
            std::ranges::any_of(hatch->loops, [](const auto& loop) { return loop.size() >= 3; });
        return bounded ? Problem() : "is a hatch with no boundary";
    }
    Problem operator()(const Solid& solid) const { return needs_points(solid.pts, few_points); }
    Problem operator()(const Wipeout& cover) const { return needs_points(cover.pts, few_points); }
    Problem operator()(const Donut& donut) const {
        return finite(donut.c) && donut.ro > 0 ? Problem() : "has a bad center or size";
    }
    Problem operator()(const Leader& leader) const {
        return needs_points(leader.pts, "is a leader with too few points");
    }
    Problem operator()(const Shared<Dim>& dim) const {
        return finite(dim->a) && finite(dim->b) && finite(dim->loc) ? Problem() : bad_coordinates;
    }
    Problem operator()(const Shared<Table>&) const { return {}; }
    Problem operator()(const Other&) const { return {}; }

  private:
    static Problem round(P center, double radius) {
        return finite(center) && is_size(radius) ? Problem() : "has a bad center or radius";
    }
};

std::string place_of(const EntitySpan& span) {
    return message("{} {}", span.in == EntitySpan::In::Sheet ? "Layout" : "Block", span.name);
}

/// Returns the objects whose id belongs to an earlier object, too.
std::vector<EntityIndex> with_used_ids(const Document& document) {
    std::uint64_t last = 0;
    bool ascending = true;  // whether the ids ascend, as in most drawings; then none occurs twice
    document.entities.for_each([&](EntityIndex, const Entity& entity) {
        // The ids 3, 7, 7 clear the flag as well, since 7 > 7 is false. So a flag that is still
        // set proves, without a set of ids, that none repeats.
        ascending &= entity.id > std::exchange(last, entity.id);
    });
    std::vector<EntityIndex> found;
    if (ascending) return found;
    std::unordered_set<std::uint64_t> ids;
    ids.reserve(document.entities.live_count());
    document.entities.for_each([&](EntityIndex index, const Entity& entity) {
        // insert() fails for an id that is already in the set. The ids 5, 9, 5 therefore give only
        // the third object, and the first keeps its id.
        if (!ids.insert(entity.id).second) found.push_back(index);
    });
    return found;
}

/// Whether an entity is an empty cell of a title block. That is no error: the cell for the scale is
/// empty until the sheet has a viewport.
bool is_empty_cell(const Entity& entity) {
    const Text* text = entity.as<Text>();
    return text && text->s.view().empty() && layout::is_title_block_part(entity);
}

}  // namespace

Problem audit_entity(const Entity& entity, const Document& document) {
    // The layer is tested before the shape, so an entity with both errors is reported as a stray,
    // and repair() moves it to layer 0 instead of erasing it.
    if (entity.layer >= document.layers.size()) return stray_layer;
    // Without this line, `Check` would report the cell as empty text.
    if (is_empty_cell(entity)) return {};
    return std::visit(Check{document}, entity.geom);
}

Audit audit(const Document& document, std::optional<std::string_view> edited_block) {
    Audit result;
    struct Found {
        std::vector<Document::AuditFinding> model;
        std::vector<std::string> elsewhere;
    };
    const auto look = [&](const Entity& entity, const EntitySpan& span, Found& found) {
        if (span.in == EntitySpan::In::Block && span.name == edited_block) return;
        const Problem problem = audit_entity(entity, document);
        if (!problem) return;
        if (span.in != EntitySpan::In::Model) {
            found.elsewhere.push_back(
                message("{}, object {} {}.", place_of(span), entity.id, *problem));
            return;
        }
        // The position within the span plus the first slot of the span gives the slot in the whole
        // model: position 5 in a span that starts at 1000 is slot 1005.
        const auto slot = static_cast<std::size_t>(&entity - span.entities.data()) + span.first;
        found.model.push_back({static_cast<EntityIndex>(slot), std::string(*problem)});
    };
    for (Found& found : look_through<Found>(own_entity_spans(document), look)) {
        std::ranges::move(found.model, std::back_inserter(result.findings));
        std::ranges::move(found.elsewhere, std::back_inserter(result.elsewhere));
    }
    result.doubles = with_used_ids(document);
    result.current_layer_is_bad = document.current_layer >= document.layers.size();
    return result;
}

Repair repair(EditContext& edit, const Audit& audit) {
    Repair done;
    std::vector<EntityIndex> strays;
    for (const Document::AuditFinding& finding : audit.findings) {
        if (finding.problem == stray_layer) {
            strays.push_back(finding.index);
        } else {
            // Erasing must leave the other slots where they are, because the remaining findings
            // and the doubles are still looked up by index.
            edit.erase_entity(finding.index);
            ++done.removed;
        }
    }
    edit.change_entities(strays, [](Entity& entity) { entity.layer = 0; });
    done.fixed = strays.size();
    for (const EntityIndex index : audit.doubles) {
        // An object can be in both lists and so be erased already. Only calls that return true are
        // counted.
        if (edit.give_new_id(index)) ++done.fixed;
    }
    if (audit.current_layer_is_bad) {
        edit.set_current_layer(0);
        ++done.fixed;
    }
    return done;
}

}  // namespace quv::manage
