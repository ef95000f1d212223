#include <algorithm>
#include <map>
#include <unordered_map>

#include "base/json.h"
#include "base/text.h"
#include "commands/awaited_task.h"
#include "commands/constrained.h"
#include "commands/conversations.h"
#include "commands/modify/collinear.h"
#include "commands/modify/join_paths.h"
#include "commands/modify/shape_records.h"
#include "commands/picks.h"

namespace quv::commands {
namespace {

struct Comparison {
    double grid = 1e-6;
    std::string ignored = "None";

    /// Writes the properties of an object, such as its layer and colour, into `record`. Objects
    /// with equal records are duplicates. Leaves out the property that the user wants to ignore.
    /// The shape and the draw order are not added here.
    void add_properties(Record& record, const Entity& entity) const;
};

void Comparison::add_properties(Record& record, const Entity& entity) const {
    const bool any_color = ignored == "Color", any_layer = ignored == "Layer";
    const bool any_linetype = ignored == "Linetype", any_lineweight = ignored == "Lineweight";
    record.add(any_layer ? 0.0 : entity.layer);
    record.add(any_color ? std::string() : entity.color.record_text());
    record.add(any_linetype ? 0.0 : entity.lt);
    record.add(any_lineweight ? 0.0 : entity.lw);
    record.add(static_cast<double>(entity.hidden));
    record.add(static_cast<double>(entity.group));
    if (!entity.props.empty()) record.add(json_text(Json(entity.props.entries())));
}

/// The changes that OVERKILL will make to the chosen objects.
struct CleanUp {
    std::vector<PartOf> duplicates;
    /// New draw orders of objects that remain while their duplicates are erased. Each gets the
    /// highest draw order among itself and its duplicates.
    std::unordered_map<EntityIndex, std::int32_t> raised;
    std::vector<JoinedObjects> merged;

    std::int32_t order(const Document& document, EntityIndex index) const {
        const auto found = raised.find(index);
        return found == raised.end() ? document.entity(index)->dorder : found->second;
    }
};

/// Finds objects that are equal to an earlier object in the list, and adds them to
/// `plan.duplicates`. Returns all other objects.
Picks find_duplicates(const Document& document, const Picks& objects, const Comparison& comparison,
                      CleanUp& plan) {
    const auto first = first_alike(objects.size(), [&](Record& record, std::size_t i) {
        const Entity* entity = document.entity(objects[i]);
        if (!entity || !add_shape(record, *entity, comparison.grid)) return false;
        comparison.add_properties(record, *entity);
        return true;
    });
    Picks survivors;
    for (std::size_t i = 0; i < objects.size(); ++i) {
        if (first[i] == none) continue;
        if (first[i] == i) {
            survivors.push_back(objects[i]);
        } else if (objects[first[i]] != objects[i]) {  // false if an object is listed twice
            const EntityIndex remaining = objects[first[i]];
            plan.duplicates.push_back({objects[i], remaining});
            const std::int32_t order = document.entity(objects[i])->dorder;
            if (order > plan.order(document, remaining)) plan.raised[remaining] = order;
        }
    }
    return survivors;
}

/// Merges overlapping lines of the same draw order. Lines of different draw orders are not merged:
/// another object may lie between them in the draw order, and the merged line would be above or
/// below it as a whole.
std::vector<JoinedObjects> merge_overlapping(const Document& document, const Picks& objects,
                                             const Comparison& comparison, const CleanUp& plan) {
    Picks lines;
    std::ranges::copy_if(objects, std::back_inserter(lines),
                         [&](EntityIndex i) { return document.entity(i)->as<Line>(); });
    const auto first = first_alike(lines.size(), [&](Record& record, std::size_t i) {
        comparison.add_properties(record, *document.entity(lines[i]));
        record.add(static_cast<double>(plan.order(document, lines[i])));
        return true;
    });
    std::vector<std::uint32_t> properties(document.entities.size());
    std::vector<JoinPiece> pieces;
    pieces.reserve(lines.size());
    for (std::size_t i = 0; i < lines.size(); ++i) {
        properties[lines[i]] = first[i];
        const Line& line = *document.entity(lines[i])->as<Line>();
        pieces.push_back({{PathSeg::line(line.a, line.b)}, {lines[i]}, false});
    }
    merge_collinear_lines(pieces, {.overlap_only = true,
                                   .tolerance = comparison.grid,
                                   .alike = [&](EntityIndex a, EntityIndex b) {
                                       return properties[a] == properties[b];
                                   }});
    std::vector<JoinedObjects> merged;
    for (JoinPiece& piece : pieces) {
        if (piece.sources.size() < 2) continue;
        merged.push_back({std::move(piece.sources), path::segment_geom(piece.segs.front())});
    }
    return merged;
}

CleanUp plan_clean_up(const Document& document, const Picks& objects,
                      const Comparison& comparison) {
    CleanUp plan;
    const Picks survivors = find_duplicates(document, objects, comparison, plan);
    plan.merged = merge_overlapping(document, survivors, comparison, plan);
    return plan;
}

void erase_duplicates(const Answer& a, const CleanUp& plan) {
    join_constrained(a, plan.duplicates, [&] {
        Picks doubled;
        for (const PartOf& duplicate : plan.duplicates) doubled.push_back(duplicate.part);
        a.edit().erase_entities(std::move(doubled));
    });
    std::map<std::int32_t, Picks> rising;
    for (const auto& [index, order] : plan.raised) rising[order].push_back(index);
    for (const auto& [order, objects] : rising) {
        a.edit().change_entities(objects, [&](Entity& entity) { entity.dorder = order; });
    }
}

}  // namespace

Conversation overkill(CommandStart) {
    Comparison comparison;
    Prompt next = ask::objects("Select objects to clean up or", {"Tolerance", "Ignore"});
    Prompt ask_grid =
        ask::number("Specify duplicate comparison grid spacing:").above(0).enter_ends();
    Prompt ask_ignored =
        ask::option("Ignore property", {"None", "Color", "Layer", "Linetype", "Lineweight"})
            .enter_ends();
    for (;;) {
        Answer a = co_await next;
        if (a.chose("Tolerance")) {
            comparison.grid = (co_await ask_grid).number();
        } else if (a.chose("Ignore")) {
            comparison.ignored = (co_await ask_ignored).option();
        } else {
            auto plan = [document = a.document(), comparison,
                         objects = still_editable(a, a.objects())] {
                return plan_clean_up(document, objects, comparison);
            };
            CleanUp found =
                co_await in_background_if_many("Cleaning up objects", a.objects().size(), plan);
            erase_duplicates(a, found);
            const std::size_t deleted = found.duplicates.size();
            const Joined joined = join_objects(a, std::move(found.merged));
            const std::size_t merged = joined.sources - joined.results;
            co_return a.say(message("{} duplicate{} deleted, {} overlapping object{} merged.",
                                    deleted, plural(deleted), merged, plural(merged)));
        }
    }
}

}  // namespace quv::commands
