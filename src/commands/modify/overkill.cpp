#include <algorithm>

#include "base/json.h"
#include "base/text.h"
#include "commands/conversations.h"
#include "commands/modify/collinear.h"
#include "commands/modify/records.h"

namespace quv::commands {
namespace {

struct Comparison {
    double grid = 1e-6;
    std::string_view ignored = "None";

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

/// Erases what an earlier object of the list doubles; returns the others.
Picks erase_duplicates(EditContext& edit, const Picks& objects, const Comparison& comparison) {
    RecordNumbers known;
    Record record;
    Picks survivors;
    for (const EntityIndex index : objects) {
        const Entity* entity = edit.document().entity(index);
        if (!entity) continue;  // listed twice
        record.clear();
        if (!comparison.add_shape(record, *entity)) continue;
        comparison.add_properties(record, *entity);
        const std::size_t count = known.size();
        if (known.number_of(record) < count) {
            edit.erase_entity(index);
        } else {
            survivors.push_back(index);
        }
    }
    return survivors;
}

/// Merges lines that overlap; returns how many went into others.
std::size_t merge_overlapping(EditContext& edit, const Picks& objects,
                              const Comparison& comparison) {
    std::vector<JoinPiece> pieces;
    std::unordered_map<EntityIndex, std::size_t> properties;
    RecordNumbers known;
    Record record;
    for (const EntityIndex index : objects) {
        const Entity& entity = *edit.document().entity(index);
        const Line* line = entity.as<Line>();
        if (!line) continue;
        record.clear();
        comparison.add_properties(record, entity);
        properties[index] = known.number_of(record);
        pieces.push_back({{PathSeg::line(line->a, line->b)}, {index}, false});
    }
    merge_collinear_lines(pieces, {.overlap_only = true,
                                   .tolerance = comparison.grid,
                                   .alike = [&](EntityIndex a, EntityIndex b) {
                                       return properties.at(a) == properties.at(b);
                                   }});
    std::size_t merged = 0;
    for (const JoinPiece& piece : pieces) {
        if (piece.sources.size() < 2) continue;
        edit.set_geom(piece.sources.front(), path::segment_geom(piece.segs.front()));
        for (std::size_t i = 1; i < piece.sources.size(); ++i) edit.erase_entity(piece.sources[i]);
        merged += piece.sources.size() - 1;
    }
    return merged;
}

void clean_up(const Answer& a, const Picks& objects, const Comparison& comparison) {
    const std::size_t before = a.document().entities.live_count();
    const Picks survivors = erase_duplicates(a.edit(), objects, comparison);
    const std::size_t deleted = before - a.document().entities.live_count();
    const std::size_t merged = merge_overlapping(a.edit(), survivors, comparison);
    a.say(message("{} duplicate{} deleted, {} overlapping object{} merged.", deleted,
                  plural(deleted), merged, plural(merged)));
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
            co_return clean_up(a, a.document().unlocked_only(a.objects()), comparison);
        }
    }
}

}  // namespace quv::commands
