#include <algorithm>

#include "base/json.h"
#include "base/text.h"
#include "commands/constrained.h"
#include "commands/conversations.h"
#include "commands/errand.h"
#include "commands/modify/collinear.h"
#include "commands/modify/join_paths.h"
#include "commands/modify/records.h"

namespace quv::commands {
namespace {

struct Comparison {
    double grid = 1e-6;
    std::string ignored = "None";

    /// Everything but the shape.
    void add_properties(Record& record, const Entity& entity) const;
    /// False for kinds that are never compared.
    bool add_shape(Record& record, const Entity& entity) const;

  private:
    double rounded(double value) const {
        const double steps = value / grid;
        return std::isfinite(steps) ? std::round(steps) : value;
    }
    P rounded(P p) const { return {rounded(p.x), rounded(p.y)}; }
    static void add(Record& record, P p) {
        record.add(p.x);
        record.add(p.y);
    }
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
    record.add(static_cast<double>(entity.dorder));
    if (entity.props.present()) record.add(json_text(Json(entity.props.entries())));
}

bool Comparison::add_shape(Record& record, const Entity& entity) const {
    record.add(static_cast<double>(entity.geom.index()));
    if (const auto* line = entity.as<Line>()) {
        if (entity.is_construction_line()) return false;
        P a = rounded(line->a), b = rounded(line->b);
        if (b.x < a.x || (b.x == a.x && b.y < a.y)) std::swap(a, b);
        add(record, a);
        add(record, b);
    } else if (const auto* circle = entity.as<Circle>()) {
        add(record, rounded(circle->c));
        record.add(rounded(circle->r));
    } else if (const auto* arc = entity.as<Arc>()) {
        add(record, rounded(arc->c));
        record.add(rounded(arc->r));
        record.add(full_turn_remainder(arc->a1));
        record.add(full_turn_remainder(arc->a2));
    } else if (const auto* pline = entity.as<Pline>()) {
        for (std::size_t i = 0; i < pline->pts.size(); ++i) {
            add(record, rounded(pline->pts[i]));
            record.add(pline->bulge(i));
        }
        record.add(pline->closed ? 1.0 : 0.0);
    } else if (entity.as<Text>()) {
        record.add(record_text(entity.geom));
    } else if (const auto* point = entity.as<Point>()) {
        add(record, rounded(point->p));
    } else if (const auto* insert = entity.as<Insert>()) {
        add(record, rounded(insert->p));
        Insert elsewhere = *insert;
        elsewhere.p = {};
        record.add(record_text(elsewhere));
    } else {
        return false;
    }
    return true;
}

/// What to do with some objects.
struct CleanUp {
    std::vector<PartOf> duplicates;
    std::vector<JoinedObjects> merged;
};

/// Finds what an earlier object of the list doubles; returns the others.
Picks find_duplicates(const Document& document, const Picks& objects, const Comparison& comparison,
                      std::vector<PartOf>& duplicates) {
    const auto first = first_alike(objects.size(), [&](Record& record, std::size_t i) {
        const Entity* entity = document.entity(objects[i]);
        if (!entity || !comparison.add_shape(record, *entity)) return false;
        comparison.add_properties(record, *entity);
        return true;
    });
    Picks survivors;
    for (std::size_t i = 0; i < objects.size(); ++i) {
        if (first[i] == none) continue;
        if (first[i] == i) {
            survivors.push_back(objects[i]);
        } else if (objects[first[i]] != objects[i]) {  // else listed twice
            duplicates.push_back({objects[i], objects[first[i]]});
        }
    }
    return survivors;
}

/// Merges lines that overlap.
std::vector<JoinedObjects> merge_overlapping(const Document& document, const Picks& objects,
                                             const Comparison& comparison) {
    Picks lines;
    std::ranges::copy_if(objects, std::back_inserter(lines),
                         [&](EntityIndex i) { return document.entity(i)->as<Line>(); });
    const auto first = first_alike(lines.size(), [&](Record& record, std::size_t i) {
        comparison.add_properties(record, *document.entity(lines[i]));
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
    const Picks survivors = find_duplicates(document, objects, comparison, plan.duplicates);
    plan.merged = merge_overlapping(document, survivors, comparison);
    return plan;
}

void erase_duplicates(const Answer& a, const std::vector<PartOf>& duplicates) {
    join_constrained(a, duplicates, [&] {
        Picks doubled;
        for (const PartOf& duplicate : duplicates) doubled.push_back(duplicate.part);
        a.edit().erase_entities(std::move(doubled));
    });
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
                         objects = a.document().unlocked_only(a.objects())] {
                return plan_clean_up(document, objects, comparison);
            };
            CleanUp found = co_await work_out("Cleaning up objects", a.objects().size(), plan);
            erase_duplicates(a, found.duplicates);
            const std::size_t deleted = found.duplicates.size();
            const Joined joined = join_objects(a, std::move(found.merged));
            const std::size_t merged = joined.sources - joined.results;
            co_return a.say(message("{} duplicate{} deleted, {} overlapping object{} merged.",
                                    deleted, plural(deleted), merged, plural(merged)));
        }
    }
}

}  // namespace quv::commands
